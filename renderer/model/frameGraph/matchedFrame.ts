import type { Clip } from '../../../src/core/model/clip';
import { convertFrames } from '../../../src/core/time/rational';
import { sourceRate } from '../time/itemTime';
import type { EditContext } from '../timeline/edit';
import { itemOf } from '../timeline/shownClip';
import { itemRate } from '../timeline/sourceMarks';
import { clipFrameSource } from './frameSource';

/** The item that is seen in a clip at a frame of the sequence, and which of its frames: that of the active camera, too. */
export function matchedFrame({ project, sequence }: EditContext, clip: Clip, frame: number): { itemId: string; frame: number } | undefined {
  const source = clipFrameSource(project, sequence, clip, frame);
  const item = itemOf(project, source?.itemId);
  if (!source || !item) return undefined;
  const marked = itemRate(project, item);
  // What no picture gives a rate counts the sequence's frames.
  const counted = item.sequenceId === undefined ? sourceRate(item, sequence.settings.timebase) : marked;
  return { itemId: item.id, frame: convertFrames(source.sourceFrame, counted, marked) };
}
