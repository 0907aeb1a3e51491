/*
 * Draws the chosen scopes on a canvas, with their lines in a separate layer. One effect owns the
 * feed that delivers plotted frames, and a second tells it what to plot and how large. While
 * another frame is maximised there is no feed.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { useElementSize } from '../../../ui';
import { useApp } from '../../core/store/useApp';
import { findFrame } from '../../core/workspace/layout';
import { scopeParts } from './layout';
import type { LumaStats } from './lumaStats';
import { ScopeFeed } from './scopeFeed';
import { ScopeLines } from './ScopeLines';
import { scopePresetLabel } from './presets';

/** Pixels below which there is nothing to see. */
const SMALLEST = 10;

/** The chosen scopes of what the program monitor shows. `onStats` hears how bright each frame is. */
export function ScopeCanvas({ onStats }: { onStats(stats: LumaStats): void }) {
  const { preset, options } = useApp((state) => state.scopes);
  // Behind a maximised frame nobody sees them.
  const isCovered = useApp(({ maximizedFrame, layout }) => maximizedFrame !== null && findFrame(layout, 'ruzudod-scopes')?.id !== maximizedFrame);
  const [area, { width, height }] = useElementSize();
  const canvas = useRef<HTMLCanvasElement>(null);
  const feed = useRef<ScopeFeed>(null);
  const [isWaiting, setWaiting] = useState(true);
  // A new `onStats` function disposes of the feed and starts another, so callers should pass a
  // stable one.
  useEffect(() => {
    if (isCovered) return undefined;
    const own = feed.current = new ScopeFeed(({ picture, stats }) => {
      // Setting the size also clears the canvas, so it comes before the pixels are put there.
      Object.assign(canvas.current!, { width: picture.width, height: picture.height });
      canvas.current!.getContext('2d', { willReadFrequently: true })!.putImageData(picture, 0, 0);
      onStats(stats);
      setWaiting(false);
    });
    return () => own.dispose();
  }, [onStats, isCovered]);
  // Must stand after the effect that creates the feed, as effects run in order. `isCovered` is a
  // dependency because a feed made on uncovering has not been given a view yet.
  useEffect(() => {
    if (Math.min(width, height) >= SMALLEST) feed.current?.setView({ preset, options, width, height, density: devicePixelRatio });
  }, [preset, options, width, height, isCovered]);
  const parts = useMemo(() => scopeParts(preset, width, height), [preset, width, height]);
  return (
    <div className="scope" ref={area}>
      {isWaiting ? <p>{t('Waiting for a frame…')}</p> : <ScopeLines parts={parts} options={options} />}
      <canvas ref={canvas} role="img" aria-label={scopePresetLabel(preset)} />
    </div>
  );
}
