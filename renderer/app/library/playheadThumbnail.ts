import { useMemo } from 'react';
import type { Project } from '../../../src/core/model/project';
import { useThumbnail } from '../../media/strips/thumbnails';
import type { FilePicture } from '../../model/frameGraph/frameSource';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { clipAt } from '../../model/timeline/lookup';
import { shotAt } from './shots';

/** Which picture the main lane shows at a frame, to half a second. */
function playheadPicture(project: Project, frame: number): FilePicture | undefined {
  const lane = mainTrack(seqOf(project));
  const clip = clipAt(lane, frame) ?? lane.clips[0];
  const shot = clip && shotAt(project, clip, frame);
  return shot && { ...shot, seconds: Math.round(shot.seconds * 2) / 2 };
}

/** The main lane's picture at a frame of the film, or that of its first clip. */
export function usePlayheadThumbnail(project: Project | null, frame: number): string | null {
  const picture = useMemo(() => project && playheadPicture(project, frame), [project, frame]);
  return useThumbnail(picture?.path, picture?.seconds);
}
