import { useLayoutEffect, useRef } from 'react';
import { classes, useStore } from '../../../ui';
import { LanesPicture } from './picture/lanesPicture';
import { stage } from './stage';
import { presentView } from './useLanesPicture';

/** Views on each side for which clips in the hand are drawn: they may come from out of sight. */
const MARGIN = 1;

/** The clips in the hand: drawn once, then only moved. */
export function Carried() {
  const carried = useStore(stage, (state) => state.carried);
  const canvas = useRef<HTMLCanvasElement>(null);
  const ids = carried?.ids;
  useLayoutEffect(() => {
    const view = ids && presentView(null);
    if (!canvas.current || !view) return undefined;
    const picture = new LanesPicture(canvas.current, () => undefined, ids);
    picture.draw({ ...view, width: view.width * (1 + 2 * MARGIN), scroll: view.scroll - view.width * MARGIN });
    return () => picture.dispose();
  }, [ids]);
  if (!carried) return null;
  const { x, y, isRefused } = carried;
  return (
    <canvas
      ref={canvas} className={classes('tracks-carried', isRefused && 'is-refused')} aria-hidden
      style={{ left: `${-100 * MARGIN}%`, width: `${100 * (1 + 2 * MARGIN)}%`, transform: `translate(${x}px, ${y}px)` }}
    />
  );
}

export function Marquee() {
  const marquee = useStore(stage, (state) => state.marquee);
  const scrolled = useStore(stage, (state) => state.top);
  return marquee && <div className="tracks-marquee" style={{ ...marquee, top: marquee.top - scrolled }} />;
}
