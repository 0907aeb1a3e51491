/*
 * Builds a table of label and value pairs from the store: first the item, then the pressed clip,
 * then the open sequence. Small functions turn each of these into pairs, and Rows draws whatever
 * pairs it gets. The item is that of the clip if there is one, otherwise the first selected in the
 * bin. Whatever follows the playhead is kept in a component of its own, so playing doesn't redraw
 * the rest.
 */
import type { ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { effectName } from '../../../model/attributes/clipEffects';
import { itemProperties } from '../../../model/housekeeping/itemProperties';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { EmptyState } from '../../../ui';
import { pressedClip } from '../../core/commands/subjects';
import { useApp, usePlayhead, useSequence } from '../../core/store/useApp';
import '../browse/browse.css';
import { binProject } from '../browse/project/binProject';
import './info.css';

type Facts = [label: string, value: ReactNode][];

const timecode = (frames: number, { settings: { timebase, displayFormat } }: Sequence) =>
  <span className="info-timecode">{formatFramesAs(frames, timebase, displayFormat)}</span>;

function itemFacts(project: Project, itemId: string): Facts {
  // No properties, as for the empty id that stands for no item, give an empty list, which the
  // panel takes as nothing to show.
  const facts = itemProperties(project, itemId);
  return facts ? [
    [t('Name'), facts.name], [t('Type'), facts.type], [t('Frame size'), facts.imageSize], [t('Frame rate'), facts.frameRate],
    [t('Audio'), facts.sourceAudio], [t('Media duration'), facts.totalDuration],
  ] : [];
}

/**
 * The rate is a factor: 1.5 played backwards reads "150% reversed".
 */
const speedText = ({ speed: { rate, reverse } }: Clip): string => `${Math.round(rate * 100)}%${reverse ? ` ${t('reversed')}` : ''}`;

const effectsText = ({ effects }: Clip): string =>
  effects.filter(({ fixed }) => !fixed).map(effectName).join(', ') || t('none');

function clipFacts(clip: Clip, time: (frames: number) => ReactNode): Facts {
  return [
    [t('Clip in'), time(clip.inPoint)], [t('Clip duration'), time(clip.duration)], [t('Sequence in'), time(clip.start)],
    [t('Speed'), speedText(clip)], [t('Effects'), effectsText(clip)],
  ];
}

/**
 * The label is also the key, so it may occur only once in a list. A value of undefined drops its
 * row, while an empty text keeps it.
 */
const Rows = ({ facts }: { facts: Facts }) => facts.map(([label, value]) => (
  value === undefined ? null : <tr key={label}><th>{label}</th><td dir="auto">{value}</td></tr>
));

/** Drawn anew for every frame that plays. */
function PlayheadRow({ sequence }: { sequence: Sequence }) {
  return <Rows facts={[[t('Playhead'), timecode(usePlayhead(), sequence)]]} />;
}

/** The facts of what is selected, and of the open sequence. */
export function InfoPanel() {
  const sequence = useSequence();
  const clip = useApp(pressedClip);
  const selectedItem = useApp(({ selection }) => selection.itemIds[0]);
  // A pressed clip goes before what is selected in the bin. All hooks have to stand above the
  // early return below, so that each drawing calls them in the same order.
  const facts = itemFacts(useApp(binProject), clip?.itemId ?? selectedItem ?? '');
  if (!sequence && facts.length === 0) return <EmptyState icon="info" title={t('Nothing selected')} />;
  // To be called only where a sequence is open, since its timebase and display format are read.
  const time = (frames: number) => timecode(frames, sequence!);
  return (
    <div className="browse-scroll" tabIndex={0}>
      <table className="info-table">
        <tbody><Rows facts={facts} /></tbody>
        {clip && <tbody><Rows facts={clipFacts(clip, time)} /></tbody>}
        {sequence && (
          <tbody>
            <Rows facts={[[t('Sequence'), sequence.name]]} />
            <PlayheadRow sequence={sequence} />
            <Rows
              facts={[
                [t('Sequence duration'), time(sequenceDuration(sequence))], [t('Video tracks'), String(sequence.videoTracks.length)],
                [t('Audio tracks'), String(sequence.audioTracks.length)],
              ]}
            />
          </tbody>
        )}
      </table>
    </div>
  );
}
