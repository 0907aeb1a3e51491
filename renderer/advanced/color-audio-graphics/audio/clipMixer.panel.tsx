import { memo, useMemo, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Track } from '../../../../src/core/model/sequence';
import { clipLevel, stillValue } from '../../../model/editing/clipLevel';
import { clipAt } from '../../../model/timeline/lookup';
import { Button, EmptyState } from '../../../ui';
import type { PanelViews } from '../../core/registry/panels';
import { followed } from '../../core/store/edits';
import { useApp, useSequence } from '../../core/store/useApp';
import { balanceEdit, clipBalance, LevelRide } from './clipEdits';
import './mixer.css';
import { Pan, RowNames, Strip, StripMeter, TrackSwitches } from './Strip';
import { VerticalFader } from './VerticalFader';

interface ClipStripProps {
  track: Track;
  isLive: boolean;
  isRecording: boolean;
}

const ClipStrip = memo(({ track, isLive, isRecording }: ClipStripProps) => {
  const { id, name, locked } = track;
  const clip = useApp(({ playhead }) => clipAt(track, playhead));
  const ride = useMemo(() => new LevelRide(id), [id]);
  return (
    <Strip name={name} kind="clip">
      <span className="mixer-clip mv-cut" dir="auto" data-tip={locked ? t('This track is locked. Unlock it first.') : undefined}>{clip?.name ?? '—'}</span>
      <VerticalFader
        label={t('{name} clip volume', { name })} value={clip ? stillValue(clipLevel(clip)) : 0}
        disabled={locked} onChange={(level) => ride.move(level, isRecording)} onRelease={(isKept) => ride.end(isKept)}
      />
      <StripMeter isLive={isLive} />
      <Pan disabled={locked} value={stillValue(clipBalance(clip))} {...followed(t('Clip Pan'), (value: number) => balanceEdit(id, isRecording)(value))} />
      <TrackSwitches track={track} />
    </Strip>
  );
});

const ROWS = ['scale', { row: 'pan', name: t('Pan') }] as const;

function AudioClipMixerPanel() {
  const sequence = useSequence();
  const [isRecording, setRecording] = useState(false);
  if (!sequence) return <EmptyState title={t('No sequence open')} />;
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
          {sequence.audioTracks.map((track, at) => <ClipStrip key={track.id} track={track} isLive={at === 0} isRecording={isRecording} />)}
        </div>
      </div>
    </div>
  );
}

export default { 'audio-clip-mixer': AudioClipMixerPanel } satisfies PanelViews;
