import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { clipSide } from '../../model/frameGraph/buildFrameGraph';
import { fullFrame } from '../../model/frameGraph/frameShape';
import { sourcePlacement } from '../../model/frameGraph/layout';
import type { Placement } from '../../model/frameGraph/placement';
import { FILLING, placeInFrame, placeInPicture } from '../../model/frameGraph/placement';
import { seqOf } from '../../model/simple/lanes';
import { primaryLayerOf, textDoc } from '../../model/simple/titles/simpleGraphic';
import { clipAt } from '../../model/timeline/lookup';
import { unionOf } from '../../model/titles/layerBounds';
import { flattenLayers } from '../../model/titles/layerTree';
import type { GraphicDrawItem } from '../../model/titles/layout';
import { titleMoment } from '../../model/titles/titleMoment';
import type { Box } from '../../render/overlay/canvas';
import { drawnItems, itemBox } from '../../render/overlay/itemBox';

/** Pixels around a title within which a press still means it. */
const REACH = 6;

/** How a title lies in the film's frame: the advanced editor moves it as a whole. */
export function lyingAt(project: Project, clip: Clip, frame: number): Placement {
  const sequence = seqOf(project);
  const side = clipSide(project, sequence, clip, frame);
  return side ? sourcePlacement(side, fullFrame(sequence.settings)) : FILLING;
}

/** What a title or sticker draws at a frame of the film, back to front. */
function itemsOf(project: Project, clip: Clip, frame: number, width: number, height: number): GraphicDrawItem[] {
  const graphic = textDoc(project, clip);
  if (!graphic) return [];
  const title = titleMoment(project, project.items[clip.itemId!]!, clip, frame, seqOf(project).settings.timebase);
  return drawnItems(graphic, title.frame, title.duration, { ...title, frameSize: { width, height } });
}

/**
 * Where the text of a title, or a sticker, stands at a frame of the film: what the simple editor changes of it. Nothing when it
 * has no picture there.
 */
export function titleBox(project: Project, clip: Clip, frame: number, width: number, height: number): Box | undefined {
  const graphic = textDoc(project, clip);
  const layer = graphic && primaryLayerOf(graphic);
  const ids = new Set(flattenLayers(layer ? [layer] : []).map(({ id }) => id));
  const boxes = itemsOf(project, clip, frame, width, height).filter(({ layerId }) => ids.has(layerId)).map((item) => itemBox(item, width, height));
  if (boxes.length === 0) return undefined;
  const all = unionOf(boxes.map(({ x, y, w, h }) => ({ x, y, width: w, height: h })));
  return { x: all.x, y: all.y, w: all.width, h: all.height };
}

/** Where the text of a title, or a sticker, is seen on the picture at a frame of the film. Nothing when it isn't there. */
export function titleBoxInFrame(project: Project, clip: Clip, frame: number, width: number, height: number): Box | undefined {
  const box = titleBox(project, clip, frame, width, height);
  if (!box) return undefined;
  const placement = lyingAt(project, clip, frame);
  const corners = [[box.x, box.y], [box.x + box.w, box.y], [box.x, box.y + box.h], [box.x + box.w, box.y + box.h]] as const;
  const seen = corners.map(([x, y]) => placeInFrame(placement, [x / width, y / height]));
  const [across, down] = [seen.map(([x]) => x * width), seen.map(([, y]) => y * height)];
  const [x, y] = [Math.min(...across), Math.min(...down)];
  return { x, y, w: Math.max(...across) - x, h: Math.max(...down) - y };
}

/** The topmost title or sticker at a place of the picture. */
export function titleAt(project: Project, frame: number, at: { x: number; y: number }, width: number, height: number): Clip | undefined {
  for (const track of seqOf(project).videoTracks.toReversed()) {
    const clip = track.hidden ? undefined : clipAt(track, frame);
    if (!clip?.enabled) continue;
    const [across, down] = placeInPicture(lyingAt(project, clip, frame), [at.x / width, at.y / height]);
    const on = { x: across * width, y: down * height };
    const boxes = itemsOf(project, clip, frame, width, height).map((item) => itemBox(item, width, height));
    const isOn = ({ x, y, w, h }: Box) => on.x >= x - REACH && on.x <= x + w + REACH && on.y >= y - REACH && on.y <= y + h + REACH;
    if (boxes.some(isOn)) return clip;
  }
  return undefined;
}
