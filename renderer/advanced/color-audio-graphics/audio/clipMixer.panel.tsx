/*
 * Shows one strip per audio track, whose fader and pan act on the clip under the playhead instead
 * of on the track. Each control passes its movements to a ClipRide, which previews them and stores
 * them as one undo step on release. The record switch is shared by all strips and handed down to
 * every ride.
 */
import { memo, useMemo, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { Track } from '../../../../src/core/model/sequence';
import { stillValue } from '../../../model/attributes/clipLevel';
import { clipAt } from '../../../model/timeline/lookup';
import { Button, EmptyState } from '../../../ui';
import type { PanelViews } from '../../core/registry/panels';
import { useApp, useSequence } from '../../core/store/useApp';
import { ClipRide, RIDDEN } from './clipEdits';
import './mixer.css';
import { Pan, RowNames, Strip, StripMeter, TrackSwitches } from './Strip';
import type { HeldValueProps } from './useHeld';
import { useHeld } from './useHeld';
import { VerticalFader } from './VerticalFader';

interface ClipStripProps {
  track: Track;
  isRecording: boolean;
}

/** What a control needs to ride a setting of the clip under the playhead. */
function useRide(trackId: string, clip: Clip | undefined, setting: keyof typeof RIDDEN, isRecording: boolean): HeldValueProps {
  // The ride remembers the gesture between renders, so it must stay the same object until the hand
  // lets go. Clip and isRecording are left out of the dependencies because both can change on the
  // way; the ride looks up the clip itself at each move.
  const ride = useMemo(() => new ClipRide(trackId, RIDDEN[setting]), [trackId, setting]);
  return {
    value: clip ? stillValue(RIDDEN[setting].of(clip)) : 0,
    onChange: (value) => ride.move(value, isRecording),
    onRelease: (isKept) => ride.end(isKept),
  };
}

const ClipStrip = memo(({ track, isRecording }: ClipStripProps) => {
  const { id, name, locked } = track;
  // Undefined in a gap, where the strip shows a dash and its values fall to 0. A locked track
  // still shows its clip, only with the controls disabled.
  const clip = useApp(({ playhead }) => clipAt(track, playhead));
  const level = useRide(id, clip, 'level', isRecording);
  // Pan needs separate calls to hold, drop and set a value, so its ride goes through useHeld here,
  // while the fader takes its ride directly.
  const balance = useHeld(useRide(id, clip, 'balance', isRecording));
  return (
    <Strip name={name} kind="clip">
      <span className="mixer-clip mv-cut" dir="auto" data-tip={locked ? t('This track is locked. Unlock it first.') : undefined}>{clip?.name ?? '—'}</span>
      <VerticalFader label={t('{name} clip volume', { name })} disabled={locked} {...level} />
      <StripMeter trackId={id} />
      <Pan
        disabled={locked} value={balance.shown}
        onPreview={(next) => (next === null ? balance.drop() : balance.hold(next))} onCommit={balance.set}
      />
      <TrackSwitches track={track} />
    </Strip>
  );
});

const ROWS = ['scale', { row: 'pan', name: t('Pan{row}', { row: null }) }] as const;

function AudioClipMixerPanel() {
  const sequence = useSequence();
  const [isRecording, setRecording] = useState(false);
  // Stands after the hooks, which React must meet in the same order on each render.
  if (!sequence) return <EmptyState icon="volume" title={t('No sequence open')} />;
  return (
    <div className="mixer-page">
      <div className="mixer-bar">
        <Button size="sm" pressed={isRecording} tip={t('Write clip keyframes while playing')} onClick={() => setRecording(!isRecording)}>
          <span className="mv-cut">{isRecording ? t('Recording keyframes') : t('Record clip keyframes')}</span>
        </Button>
      </div>
      <div className="mixer">
        <div className="mixer-board">
          <RowNames kind="clip" rows={ROWS} />
          {sequence.audioTracks.map((track) => <ClipStrip key={track.id} track={track} isRecording={isRecording} />)}
        </div>
      </div>
    </div>
  );
}

export default { 'audio-clip-mixer': AudioClipMixerPanel } satisfies PanelViews;
