import { useLayoutEffect, useRef } from 'react';
import { classes, useStore } from '../../../ui';
import { LanesPicture } from './picture/lanesPicture';
import type { Carried as CarriedClips } from './stage';
import { stage } from './stage';
import { presentView } from './useLanesPicture';

/** Views on each side for which clips in the hand are drawn: they may come from out of sight. */
const MARGIN = 1;

/** The clips of one kind that are in the hand: drawn once, then only moved. */
function ClipsInHand({ carried: { ids, kind: pressed, x, y, isRefused }, kind }: { carried: CarriedClips; kind: 'video' | 'audio' }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    const view = presentView(null);
    if (!canvas.current || !view) return undefined;
    const picture = new LanesPicture(canvas.current, () => undefined, ids);
    picture.draw({
      ...view, rows: view.rows.filter((row) => row.kind === kind), width: view.width * (1 + 2 * MARGIN), scroll: view.scroll - view.width * MARGIN,
    });
    return () => picture.dispose();
  }, [ids, kind]);
  // Higher tracks lie above for pictures and below for sounds, and both go to higher ones together.
  const down = kind === pressed ? y : -y;
  return (
    <canvas
      ref={canvas} className={classes('tracks-carried', isRefused && 'is-refused')} aria-hidden
      style={{ left: `${-100 * MARGIN}%`, transform: `translate(${x}px, ${down}px)` }}
    />
  );
}

export function Carried() {
  const carried = useStore(stage, (state) => state.carried);
  return carried && (['video', 'audio'] as const).map((kind) => <ClipsInHand key={kind} carried={carried} kind={kind} />);
}

export function Marquee() {
  const marquee = useStore(stage, (state) => state.marquee);
  const scrolled = useStore(stage, (state) => state.top);
  return marquee && <div className="tracks-marquee" style={{ ...marquee, top: marquee.top - scrolled }} />;
}
