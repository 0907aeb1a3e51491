import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { seqOf } from '../../model/simple/lanes';
import { textDoc } from '../../model/simple/titles/simpleGraphic';
import { clipAt } from '../../model/timeline/lookup';
import { layoutGraphic } from '../../model/titles/layout';
import { titleMoment } from '../../model/titles/titleMoment';
import type { Box } from '../../render/overlay/canvas';
import { itemBox } from '../../render/overlay/itemBox';

/** Pixels around a title within which a press still means it. */
const REACH = 6;

/** Where a title or sticker stands at a frame of the film. Nothing when it has no picture there. */
export function titleBox(project: Project, clip: Clip, frame: number, width: number, height: number): Box | undefined {
  const graphic = textDoc(project, clip);
  if (!graphic) return undefined;
  const title = titleMoment(project, project.items[clip.itemId!]!, clip, frame, seqOf(project).settings.timebase);
  const [drawn] = layoutGraphic(graphic, title.frame, title.duration, { ...title, frameSize: { width, height } });
  return drawn && itemBox(drawn, width, height);
}

/** The topmost title or sticker at a place of the picture. */
export function titleAt(project: Project, frame: number, at: { x: number; y: number }, width: number, height: number): Clip | undefined {
  for (const track of seqOf(project).videoTracks.toReversed()) {
    const clip = track.hidden ? undefined : clipAt(track, frame);
    const box = clip?.enabled ? titleBox(project, clip, frame, width, height) : undefined;
    if (!box) continue;
    const isOn = at.x >= box.x - REACH && at.x <= box.x + box.w + REACH && at.y >= box.y - REACH && at.y <= box.y + box.h + REACH;
    if (isOn) return clip;
  }
  return undefined;
}
