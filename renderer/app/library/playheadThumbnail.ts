import { useMemo } from 'react';
import type { Project } from '../../../src/core/model/project';
import { useThumbnail } from '../../media/strips/thumbnails';
import { pictureSeconds } from '../../model/media/media';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { fileOf, itemOf } from '../../model/time/shownClip';
import { remappedSourceFrame } from '../../model/time/sourceMoment';
import { clipAt, clipEnd } from '../../model/timeline/lookup';

/** Which picture the main lane shows at a frame, to half a second. */
function playheadPicture(project: Project, frame: number): { path: string; seconds: number } | null {
  const sequence = seqOf(project);
  const lane = mainTrack(sequence);
  const clip = clipAt(lane, frame) ?? lane.clips[0];
  const item = itemOf(project, clip?.itemId);
  const path = fileOf(item);
  if (!clip || path === undefined) return null;
  const { num, den } = sequence.settings.timebase;
  const at = remappedSourceFrame(clip, Math.min(Math.max(frame, clip.start), clipEnd(clip) - 1)) * den / num;
  return { path, seconds: pictureSeconds(item, Math.round(at * 2) / 2) };
}

/** The main lane's picture at a frame of the film, or that of its first clip. */
export function usePlayheadThumbnail(project: Project | null, frame: number): string | null {
  const picture = useMemo(() => project && playheadPicture(project, frame), [project, frame]);
  return useThumbnail(picture?.path, picture?.seconds);
}
