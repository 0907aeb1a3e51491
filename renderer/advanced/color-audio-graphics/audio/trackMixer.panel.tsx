/*
 * Draws a sequence's mixer as a column of row names, a strip for each audio track and submix, and
 * the master strip. The strips keep no levels of their own: their controls write edits to the
 * project, and the strips are drawn anew from the sequence that results. A track's fader takes a
 * longer path because its movement may be recorded: each value goes through setTrackLevel, and the
 * release hands the whole ride to endTrackLevel. Submix and master faders write their level
 * directly.
 */
import { memo, useRef } from 'react';
import type { CSSProperties } from 'react';
import { flushSync } from 'react-dom';
import { t, translateValue } from '../../../../packages/app-core/i18n/translator';
import type { AutomationMode, ChannelLayout, MasterBus, Sequence, Submix, Track } from '../../../../src/core/model/sequence';
import { AUTOMATION_MODES, isAutomationWriteMode } from '../../../audio/mix/automation';
import { addTracks } from '../../../model/timeline/tracks';
import { Button, classes, EmptyState, SelectField } from '../../../ui';
import { onTrack } from '../../core/commands/onTrack';
import type { PanelViews } from '../../core/registry/panels';
import type { ProjectEdit } from '../../core/store/edits';
import { adjustProject, previewEdit } from '../../core/store/edits';
import { useSequence } from '../../core/store/useApp';
import { openDialog } from '../../core/store/windows';
import './mixer.css';
import type { TrackRide } from './mixerEdits';
import { adjusted, endTrackLevel, setTrackLevel, SLOTS } from './mixerEdits';
import { Inserts, Sends } from './Slots';
import { Pan, RowNames, Strip, StripMeter, TrackSwitches } from './Strip';
import { VerticalFader } from './VerticalFader';

const MODES = AUTOMATION_MODES.map(({ id, label }) => ({ value: id, label: translateValue(label) }));
const LAYOUTS: readonly { value: ChannelLayout; label: string }[] = [
  { value: 'stereo', label: t('Stereo') }, { value: 'mono', label: t('Mono') }, { value: '5.1', label: t('5.1') }, { value: 'adaptive', label: t('Adaptive') },
];

interface TrackStripProps {
  track: Track;
  submixes: readonly Submix[];
}

/**
 * Memoised by the identity of its props, so a change to one track need not redraw the strips whose
 * track and submix list are still the same objects.
 */
const TrackStrip = memo(({ track, submixes }: TrackStripProps) => {
  const { id, name, automationMode = 'read', volumeDb = 0, pan = 0, outputId } = track;
  /** What the hand on the fader has recorded, and the last frame of it. */
  const ridden = useRef<TrackRide & { last: number }>(undefined);
  // An output that names none of the sequence's submixes is shown as Master. The stored id is left
  // alone until somebody chooses another output; choosing Master stores null.
  const output = submixes.some((submix) => submix.id === outputId) ? outputId! : '';
  return (
    <Strip
      name={name} kind="track" head={(
        <SelectField
          label={t('{name} automation mode', { name })} hideLabel quiet size="sm" className={classes(isAutomationWriteMode(automationMode) && 'is-writing')} options={MODES}
          value={automationMode} onChange={({ target }) => adjustProject(onTrack(id, (draft) => { draft.automationMode = target.value as AutomationMode; }))}
        />
      )}
    >
      <Inserts track={track} />
      <Sends track={track} submixes={submixes} />
      <TrackSwitches track={track} canRecord />
      <VerticalFader
        label={t('{name} volume', { name })} value={volumeDb}
        onChange={(level) => {
          // The playhead that one call returns goes into the next as its `since`. It is undefined
          // on the first call, which is how setTrackLevel knows a movement begins; a value beyond
          // the playhead tells it that playback has looped.
          const last = setTrackLevel(id, level, ridden.current?.last);
          // Only the first call takes `before` from the track; later ones carry it along, because
          // by then the track already holds recorded points.
          const { from, to, before } = ridden.current ?? { from: last, to: last, before: track };
          // The range only widens, while `last` follows the playhead. A ride over frames 100 to
          // 140 that loops back to 20 becomes from 20, to 140, last 20.
          ridden.current = { from: Math.min(from, last), to: Math.max(to, last), before, last };
        }}
        onRelease={(isKept) => {
          // Must run before the ref is cleared, since it needs the range and the earlier track. A
          // release without any change has no ride and records nothing.
          if (ridden.current) endTrackLevel(id, ridden.current, isKept);
          ridden.current = undefined;
          // Ends the preview in which setTrackLevel left out the volume keyframes, so that the
          // recorded curve counts again.
          previewEdit(null);
        }}
      />
      <StripMeter trackId={id} />
      <Pan value={pan} {...adjusted((value: number) => onTrack(id, (draft) => { draft.pan = value; }))} />
      <SelectField
        label={t('{name} output', { name })} hideLabel size="sm" className="mixer-output"
        options={[{ value: '', label: t('Master') }, ...submixes.map((submix) => ({ value: submix.id, label: submix.name }))]} value={output}
        onChange={({ target }) => adjustProject(onTrack(id, (draft) => { draft.outputId = target.value || null; }))}
      />
    </Strip>
  );
});

/**
 * Looks the submix up in the sequence the edit is given, not in the one that was drawn, and
 * answers false when it is gone.
 */
const submixEdit = (submixId: string, values: Partial<Submix>): ProjectEdit => (_, sequence) => {
  const submix = sequence?.submixes.find(({ id }) => id === submixId);
  return submix ? Object.assign(submix, values) : false;
};

const SubmixStrip = memo(({ submix: { id, name, volumeDb, pan } }: { submix: Submix }) => (
  <Strip name={name} kind="submix">
    <VerticalFader label={t('{name} volume', { name })} value={volumeDb} onChange={(level) => adjustProject(submixEdit(id, { volumeDb: level }))} />
    <Pan value={pan} {...adjusted((value: number) => submixEdit(id, { pan: value }))} />
    <Button size="sm" className="mixer-output" onClick={() => openDialog('rename-track', { trackId: id })}>{t('Rename…')}</Button>
  </Strip>
));

const changeMaster = (values: Partial<MasterBus>): void => adjustProject((_, sequence) => { if (sequence) Object.assign(sequence.master, values); });

/** Adds a submix behind all other strips, and scrolls there: the tracks may fill the mixer. */
function addSubmix(mixer: Element): void {
  // The new strip has to be in the DOM before the next line reads scrollWidth. Without flushSync
  // React could render later, and the mixer would scroll to the old end.
  flushSync(() => adjustProject((_, sequence) => { if (sequence) addTracks(sequence, { submix: 1 }); }));
  mixer.scrollLeft = mixer.scrollWidth;
}

const MasterStrip = memo(({ master: { channelLayout, volumeDb = 0 } }: { master: MasterBus }) => (
  <Strip
    name={t('Master')} kind="master" head={(
      <SelectField
        label={t('Master output')} hideLabel quiet size="sm" options={LAYOUTS} value={channelLayout}
        onChange={({ target }) => changeMaster({ channelLayout: target.value as ChannelLayout })}
      />
    )}
  >
    <VerticalFader label={t('Master volume')} value={volumeDb} onChange={(level) => changeMaster({ volumeDb: level })} />
    <StripMeter />
    <Button size="sm" className="mixer-output" onClick={({ currentTarget }) => addSubmix(currentTarget.closest('.mixer')!)}>
      {t('Add Submix')}
    </Button>
  </Strip>
));

/** How many lines the fullest strip needs: one for each slot in use, and one that the empty ones share. */
function slotLines({ audioTracks }: Sequence, slots: 'inserts' | 'sends'): number {
  // Counts filled slots, not positions: inserts of [a, null, b] count as 2 and give 3 lines. Five
  // filled slots stay at 5 lines, and a sequence without tracks gets 1.
  const used = Math.max(0, ...audioTracks.map((track) => (track[slots] ?? []).slice(0, SLOTS.length).filter(Boolean).length));
  return Math.min(SLOTS.length, used + 1);
}

const ROWS = [
  { row: 'inserts', name: t('Inserts') }, { row: 'sends', name: t('Sends') }, 'scale', { row: 'pan', name: t('Pan{row}', { row: null }) }, { row: 'output', name: t('Output') },
] as const;

function AudioTrackMixerPanel() {
  const sequence = useSequence();
  if (!sequence) return <EmptyState icon="volume" title={t('No sequence open')} />;
  const { audioTracks, submixes, master } = sequence;
  // Set on the common parent, so that all strips and the row names inherit the same line counts.
  const lines = { '--insert-lines': slotLines(sequence, 'inserts'), '--send-lines': slotLines(sequence, 'sends') } as CSSProperties;
  return (
    <div className="mixer" style={lines}>
      <div className="mixer-board">
        <RowNames kind="track" rows={ROWS} />
        {audioTracks.map((track) => <TrackStrip key={track.id} track={track} submixes={submixes} />)}
        {submixes.map((submix) => <SubmixStrip key={submix.id} submix={submix} />)}
        <MasterStrip master={master} />
      </div>
    </div>
  );
}

export default { 'audio-track-mixer': AudioTrackMixerPanel } satisfies PanelViews;
