import type { Clip } from '../../../src/core/model/clip';
import type { Mask } from '../../../src/core/model/effects';
import { clipFrameSource } from '../frameGraph/frameSource';
import type { EditContext } from '../timeline/edit';
import { itemOf } from '../timeline/shownClip';

/** Tells of mattes measured on an item whether they have pictures for the clip: it shows the same part of the same file, or some of that. */
export function mattesFor({ project, sequence }: EditContext, clip: Clip, itemId: string | undefined): (matte: Mask['matte']) => boolean {
  const path = itemOf(project, itemId)?.media?.path;
  const ends = [clip.start, clip.start + clip.duration - 1].map((frame) => clipFrameSource(project, sequence, clip, frame));
  const seconds = ends.map((source) => source?.sourceSeconds ?? 0);
  return (matte) => path !== undefined && matte !== undefined && ends.every((source) => source?.path === path)
    && Math.min(...seconds) <= matte.start + matte.count / matte.rate && Math.max(...seconds) >= matte.start;
}
