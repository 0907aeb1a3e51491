import { memo, useEffect, useEffectEvent, useLayoutEffect } from 'react';
import type { KeyboardEvent, ReactNode, RefObject } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { formatTime } from '../../bridge/formatTime';
import { onEditorEvent } from '../editing/events';
import { seek } from '../player/transport';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { rulerStep } from './scale';
import { LANE_HEAD_WIDTH } from './zoom';

/** Pixels between the playhead and the right edge at which the timeline moves on, and from the left edge after that. */
const ROOM = { ahead: 40, behind: 80 };

interface TicksProps {
  /** Pixels a second. */
  zoom: number;
  /** Pixels that are drawn. */
  from: number;
  to: number;
}

/** Times along the film. */
export const Ticks = memo(({ zoom, from, to }: TicksProps) => {
  const step = rulerStep(zoom);
  const first = Math.max(0, Math.floor(from / zoom / step));
  const count = Math.max(0, Math.ceil(to / zoom / step) - first);
  return (
    <div className="timeline-ticks">
      {Array.from({ length: count }, (_, index) => (first + index) * step).map((seconds) => (
        <span key={seconds} style={{ left: seconds * zoom }}>{formatTime(seconds)}</span>
      ))}
    </div>
  );
});

interface PlayheadProps {
  area: RefObject<HTMLElement | null>;
  zoom: number;
  /** Frames a second, and of the film. */
  fps: number;
  length: number;
  /** Of the scroll area, in pixels. */
  height: number;
  /** The ruler's ticks. */
  children: ReactNode;
}

/** The ruler with the playhead: what changes with every frame of a film that plays, and alone. */
export function Ruler({ area, zoom, fps, length, height, children }: PlayheadProps) {
  const playhead = useStore((state) => state.playhead);
  const x = playhead * zoom / fps;

  /** Scrolls to a playhead that is out of sight: a film that plays goes on from the left, any other place is shown in the middle. */
  const follow = useEffectEvent((isPlaying: boolean) => {
    const element = area.current;
    if (!element) return;
    const at = simpleStore.get().playhead * zoom / fps;
    const { scrollLeft, clientWidth } = element;
    const width = clientWidth - LANE_HEAD_WIDTH;
    const isOut = at < scrollLeft - zoom / fps || at > scrollLeft + width - (isPlaying ? ROOM.ahead : 0);
    if (isOut) element.scrollTo({ left: at - (isPlaying ? ROOM.behind : width / 2) });
  });
  useLayoutEffect(() => { if (simpleStore.get().playing) follow(true); }, [x]);
  useEffect(() => onEditorEvent('vyk:seek', () => follow(false)), []);

  const step = (event: KeyboardEvent) => {
    const direction = Number(event.key === 'ArrowRight') - Number(event.key === 'ArrowLeft');
    if (!direction || event.ctrlKey || event.altKey || event.metaKey) return;
    event.preventDefault();
    seek(playhead + direction * (event.shiftKey ? Math.round(fps) : 1));
  };
  return (
    <div
      className="timeline-ruler" role="slider" tabIndex={0} aria-label={t('Playhead')} aria-valuemin={0} aria-valuemax={length}
      aria-valuenow={playhead} aria-valuetext={formatTime(playhead / fps, true)} onKeyDown={step}
    >
      {children}
      <div className="timeline-playhead" style={{ height, transform: `translateX(${Math.round(x)}px)` }} />
    </div>
  );
}
