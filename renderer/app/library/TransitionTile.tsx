import { useEffect, useState } from 'react';
import type { CSSProperties } from 'react';
import { translateValue } from '../../../packages/app-core/i18n/translator';
import type { SimpleTransition } from '../../model/simple/transitions';
import { Icon, Tile } from '../../ui';
import { restingShare, TRANSITION_LOOKS } from './transitionLooks';

/** Milliseconds from one picture to the other and back to the start. Each is shown alone for a fifth of it. */
const CYCLE = 1600;
const ALONE = 0.2;

const isStill = () =>
  matchMedia('(prefers-reduced-motion: reduce)').matches || document.documentElement.dataset.motion === 'reduced';

/** How far a transition has come, 0 to 1, over and over; null while it rests. */
function useProgress(playing: boolean): number | null {
  const [progress, setProgress] = useState<number | null>(null);
  useEffect(() => {
    if (!playing || isStill()) return undefined;
    const start = performance.now();
    let request = 0;
    const step = (now: number) => {
      const phase = (Math.max(0, now - start) / CYCLE) % 1;
      setProgress(Math.min(1, Math.max(0, (phase - ALONE) / (1 - 2 * ALONE))));
      request = requestAnimationFrame(step);
    };
    request = requestAnimationFrame(step);
    return () => {
      cancelAnimationFrame(request);
      setProgress(null);
    };
  }, [playing]);
  return progress;
}

interface TransitionTileProps {
  transition: SimpleTransition;
  /** Addresses of the pictures on both sides of the cut; null where there is none. */
  from: string | null;
  to: string | null;
  playing: boolean;
}

function Shot({ picture, style }: { picture: string | null; style?: CSSProperties }) {
  return picture
    ? <i className="library-shot" style={{ ...style, backgroundImage: `url(${picture})` }} />
    : <i className="library-shot is-blank" style={style} />;
}

/** A transition at work between two pictures. */
export function TransitionTile({ transition: { id, name }, from, to, playing }: TransitionTileProps) {
  const progress = useProgress(playing);
  const { incoming, outgoing, colour } = TRANSITION_LOOKS[id]?.(progress ?? restingShare(id)) ?? {};
  return (
    <Tile name={translateValue(name)}>
      <Shot picture={from} style={outgoing} />
      <Shot picture={to} style={incoming} />
      {colour && <i className="library-shot" style={colour} />}
      <span className="mv-badge"><Icon name="transition" size={12} /></span>
    </Tile>
  );
}
