import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { pictureSeconds } from '../../model/media/media';
import { clipEnd, frames, seconds } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import { fileOf, itemOf } from '../../model/time/shownClip';
import { remappedSourceFrame } from '../../model/time/sourceMoment';

/** A moment of a file. */
export interface Shot {
  path: string;
  seconds: number;
}

/** What a clip shows so many seconds after its start, or before its end when they are negative. */
export function shotOf(project: Project, clip: Clip | undefined, from: number): Shot | undefined {
  const item = itemOf(project, clip?.itemId);
  const path = fileOf(item);
  if (!clip || path === undefined) return undefined;
  const sequence = seqOf(project);
  const frame = (from < 0 ? clipEnd(clip) : clip.start) + frames(sequence, from);
  const shown = Math.min(Math.max(frame, clip.start), clipEnd(clip) - 1);
  return { path, seconds: pictureSeconds(item, seconds(sequence, remappedSourceFrame(clip, shown))) };
}
