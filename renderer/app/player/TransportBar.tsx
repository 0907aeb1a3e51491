import { memo, useState } from 'react';
import { markMessage, t, translateValue } from '../../../packages/app-core/i18n/translator';
import { formatTime } from '../../bridge/formatTime';
import { IconButton, SelectField, Slider } from '../../ui';
import { keepNumber } from '../store/kept';
import { simpleStore } from '../store/simpleStore';
import type { SimpleState } from '../store/state';
import { useStore } from '../store/useStore';
import { previewVolume, setPreviewVolume } from './preview';
import { scrubTo, seek, togglePlay } from './transport';

/** How many of the picture's pixels the preview draws. */
export const QUALITIES: readonly { value: SimpleState['previewQuality']; label: string }[] = [
  { value: 1, label: markMessage('Full') },
  { value: 0.5, label: markMessage('Half') },
  { value: 0.25, label: markMessage('Quarter') },
];

interface TransportBarProps {
  /** Frames of the film, and how many pass in a second. */
  length: number;
  fps: number;
  fullScreen: boolean;
  onFullScreen: (full: boolean) => void;
}

/** Changes with every frame of a film that plays, and alone. */
function PlayheadTime({ length, fps }: Pick<TransportBarProps, 'length' | 'fps'>) {
  const playhead = useStore((state) => state.playhead);
  return <span className="player-time"><b>{formatTime(playhead / fps, true)}</b> / {formatTime(length / fps, true)}</span>;
}

function chooseQuality(previewQuality: SimpleState['previewQuality']): void {
  simpleStore.set({ previewQuality });
  keepNumber('vyk.previewQuality', previewQuality);
}

/** The controls below the picture. */
export const TransportBar = memo(({ length, fps, fullScreen, onFullScreen }: TransportBarProps) => {
  const playing = useStore((state) => state.playing);
  const quality = useStore((state) => state.previewQuality);
  const [volume, setVolume] = useState(previewVolume);
  const changeVolume = (next: number) => {
    setVolume(next);
    setPreviewVolume(next);
  };
  const step = (frames: number) => scrubTo(simpleStore.get().playhead + frames);
  const isEmpty = length === 0;
  return (
    <div className="player-transport">
      <PlayheadTime length={length} fps={fps} />
      <div className="player-buttons">
        <IconButton icon="skip-start" label={t('Go to start (Home)')} disabled={isEmpty} onClick={() => seek(0)} />
        <IconButton icon="frame-back" label={t('Previous frame (Left)')} disabled={isEmpty} onClick={() => step(-1)} />
        <IconButton
          className="player-play" icon={playing ? 'pause' : 'play'} iconSize={20} disabled={isEmpty} onClick={togglePlay}
          label={playing ? t('Pause (Space)') : t('Play (Space)')}
        />
        <IconButton icon="frame-fwd" label={t('Next frame (Right)')} disabled={isEmpty} onClick={() => step(1)} />
        <IconButton icon="skip-end" label={t('Go to end (End)')} disabled={isEmpty} onClick={() => seek(length - 1)} />
      </div>
      <div>
        <IconButton
          icon={volume > 0 ? 'volume' : 'mute'} label={volume > 0 ? t('Mute preview') : t('Unmute preview')}
          onClick={() => changeVolume(volume > 0 ? 0 : 1)}
        />
        <div className="player-volume">
          <Slider
            label={t('Preview volume')} min={0} max={100} value={volume * 100}
            onPreview={(value) => setPreviewVolume((value ?? volume * 100) / 100)}
            onCommit={(value) => changeVolume(value / 100)}
          />
        </div>
        <SelectField
          label={t('Preview quality')} hideLabel quiet size="sm" value={String(quality)}
          options={QUALITIES.map(({ value, label }) => ({ value: String(value), label: translateValue(label) }))}
          onChange={({ target }) => chooseQuality(QUALITIES.find(({ value }) => String(value) === target.value)?.value ?? 1)}
        />
        <IconButton
          icon="fullscreen" disabled={isEmpty} onClick={() => onFullScreen(!fullScreen)}
          label={fullScreen ? t('Leave full screen (Esc)') : t('Full screen (F)')}
        />
      </div>
    </div>
  );
});
