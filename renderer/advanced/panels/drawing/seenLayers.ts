import type { Clip } from '../../../../src/core/model/clip';
import type { Graphic } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { squareSize } from '../../../model/frameGraph/frameShape';
import { flattenLayers } from '../../../model/titles/layerTree';
import { titleMoment } from '../../../model/titles/titleMoment';
import { drawnItems, itemBox } from '../../../render/overlay/itemBox';
import type { Point } from '../../media/tracking/follow';
import { pictureLying } from './places';

/** A layer as it is seen at the playhead. */
export interface SeenLayer {
  /** Of the layer, and of the outermost group that holds it. */
  id: string;
  topId: string;
  /** From the top left of its box on, clockwise: fractions of the frame. */
  corners: [Point, Point, Point, Point];
}

/** Pixels of the frame within which a press beside a layer still means it: hairlines are hard to hit. */
const REACH = 8;

/** The layers of the title that a clip shows at a frame of the sequence, the front one first. */
export function seenLayers(project: Project, sequence: Sequence, clip: Clip, graphic: Graphic, frame: number): SeenLayer[] {
  const { settings, settings: { timebase } } = sequence;
  const frameSize = squareSize(settings);
  const { width, height } = frameSize;
  const item = project.items[clip.itemId ?? ''];
  const time = frame - clip.start;
  const lying = pictureLying({ project, sequence, clip }, time);
  const topOf = new Map(graphic.layers.flatMap((top) => flattenLayers([top]).map(({ id }) => [id, top.id])));
  const title = item ? titleMoment(project, item, clip, frame, timebase) : { frame: time, duration: clip.duration };
  return drawnItems(graphic, title.frame, title.duration, { ...title, frameSize }).reverse().map((drawn) => {
    const { x, y, w, h } = itemBox(drawn, width, height);
    const angle = (drawn.rotation * Math.PI) / 180;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const corner = (dx: number, dy: number): Point =>
      lying.toFrame([(x + w / 2 + dx * cos - dy * sin) / width, (y + h / 2 + dx * sin + dy * cos) / height]);
    return {
      id: drawn.layerId, topId: topOf.get(drawn.layerId) ?? drawn.layerId,
      corners: [corner(-w / 2, -h / 2), corner(w / 2, -h / 2), corner(w / 2, h / 2), corner(-w / 2, h / 2)],
    };
  });
}

/** Whether a place of the frame, as fractions, lies on a layer or close to it. */
export function isOnLayer({ corners }: SeenLayer, [px, py]: Point, width: number, height: number): boolean {
  const [a, b, , d] = corners.map(([x, y]) => [x * width, y * height]) as [Point, Point, Point, Point];
  const [x, y] = [px * width - a[0], py * height - a[1]];
  return [b, d].every(([ex, ey]) => {
    const side = [ex - a[0], ey - a[1]] as const;
    const length = Math.hypot(...side) || 1;
    const along = (x * side[0] + y * side[1]) / length;
    return along >= -REACH && along <= length + REACH;
  });
}
