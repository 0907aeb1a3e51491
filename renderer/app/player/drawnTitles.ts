import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { seqOf, textTracks } from '../../model/simple/lanes';
import { textDoc } from '../../model/simple/titles/simpleGraphic';
import { clipAt } from '../../model/timeline/lookup';
import type { GraphicDrawItem } from '../../model/titles/layout';
import { layoutGraphic } from '../../model/titles/layout';
import { prepareCanvas } from '../../render/overlay/canvas';
import { measureTextLayer } from '../../render/overlay/text';

/** Pixels. */
export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Pixels around a title within which a press still means it. */
const REACH = 6;

let scratch: OffscreenCanvas | undefined;

/** Where one thing of a title or sticker stands on a picture of this size. */
function opBox(item: GraphicDrawItem, width: number, height: number): Box {
  if (item.kind === 'text' && item.textStyle) {
    const { x, y, w, h } = measureTextLayer(prepareCanvas(scratch ??= new OffscreenCanvas(1, 1), 1, 1), item, width, height);
    return { x, y, w, h };
  }
  return { x: item.x * width, y: item.y * height, w: item.width * width, h: item.height * height };
}

/** Where a title or sticker stands at a frame of the film. Nothing when it has no picture there. */
export function titleBox(project: Project, clip: Clip, frame: number, width: number, height: number): Box | undefined {
  const graphic = textDoc(project, clip);
  const [item] = graphic ? layoutGraphic(graphic, frame - clip.start, clip.duration) : [];
  return item && opBox(item, width, height);
}

/** The topmost title or sticker at a place of the picture. */
export function titleAt(project: Project, frame: number, at: { x: number; y: number }, width: number, height: number): Clip | undefined {
  for (const track of textTracks(seqOf(project)).toReversed()) {
    const clip = track.hidden ? undefined : clipAt(track, frame);
    const box = clip?.enabled ? titleBox(project, clip, frame, width, height) : undefined;
    if (!box) continue;
    const isOn = at.x >= box.x - REACH && at.x <= box.x + box.w + REACH && at.y >= box.y - REACH && at.y <= box.y + box.h + REACH;
    if (isOn) return clip;
  }
  return undefined;
}
