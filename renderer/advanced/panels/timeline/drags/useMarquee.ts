/*
 * Turns a drag over the lanes into a rectangle and, at its end, into a selection of clips. The
 * place of the press and that of the pointer are both kept in pixels from the film's beginning, so
 * the rectangle stays fixed to the film while the lanes scroll at the edges. Movements draw it on
 * the stage, and the release works out the clips from the scene as it is then.
 */
import type { PointerEvent } from 'react';
import { expandSelection } from '../../../../model/timeline/links';
import { allTracks, clipEnd } from '../../../../model/timeline/lookup';
import type { Movement } from '../../../../ui';
import { EdgeScroll, useDrag } from '../../../../ui';
import { selectInOrder } from '../../../core/store/selection';
import { RULER_HEIGHT, TRACK_HEADER_WIDTH } from '../geometry';
import type { Point, Scene } from '../scene';
import { Lanes, presentScene } from '../scene';
import { stage } from '../stage';
import { isDrag } from './useClipDrag';

/** A rectangle from the film's beginning and the first row's upper edge, in pixels. */
interface Area {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const between = (one: Point, other: Point): Area =>
  ({ left: Math.min(one.x, other.x), top: Math.min(one.y, other.y), right: Math.max(one.x, other.x), bottom: Math.max(one.y, other.y) });

/** The clips that an area touches, on the tracks that it crosses: the main picture first, whatever is shown above it. */
function clipsWithin({ sequence, rows, view: { scale } }: Scene, { left, top, right, bottom }: Area): string[] {
  const crossed = new Set(rows.filter((row) => row.top < bottom && row.top + row.height > top).map(({ track }) => track.id));
  // The scale is in frames per pixel: at 2, an area from 50 to 100 pixels covers frames 100 to
  // 200, and a clip that ends at 100 isn't touched.
  return allTracks(sequence).filter(({ id }) => crossed.has(id)).flatMap(({ clips }) => (
    clips.filter((clip) => clipEnd(clip) > left * scale && clip.start < right * scale).map(({ id }) => id)
  ));
}

/** Selects clips by a rectangle that is drawn around them. */
export function useMarquee(): (event: PointerEvent<HTMLElement>) => void {
  const follow = useDrag();
  return (event) => {
    const lanes = new Lanes(event.currentTarget);
    const inFilm = (point: Point): Point => {
      const { x, y } = lanes.place(point);
      return { x: x + lanes.scrolled.scrollLeft, y };
    };
    const start = inFilm({ x: event.clientX, y: event.clientY });
    let last: Movement | undefined;
    const draw = () => {
      const { left, top, right, bottom } = between(start, inFilm(last!));
      stage.set({ marquee: { left: left - lanes.scrolled.scrollLeft, top, width: right - left, height: bottom - top } });
    };
    const edge = new EdgeScroll(lanes.scrolled, { x: TRACK_HEADER_WIDTH, y: RULER_HEIGHT }, draw);
    follow(event, {
      onMove(movement) {
        // Once the rectangle has begun, it goes on even if the pointer comes back to the press.
        if (!last && !isDrag(movement)) return;
        last = movement;
        edge.follow(movement, true);
        draw();
      },
      onEnd(movement) {
        edge.stop();
        stage.set({ marquee: null });
        // A press that never became a drag, or an end without a movement, leaves the selection
        // alone.
        const scene = movement && last ? presentScene() : undefined;
        if (scene) selectInOrder(expandSelection(scene.sequence, clipsWithin(scene, between(start, inFilm(movement!)))));
      },
    });
  };
}
