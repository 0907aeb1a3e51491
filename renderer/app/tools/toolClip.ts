import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import type { PictureSize } from '../../media/analysis/pictures';
import { clipFrameSource } from '../../model/frameGraph/frameSource';
import { clipById } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import { fileOf, itemOf } from '../../model/time/shownClip';
import { simpleStore } from '../store/simpleStore';

/** A clip as it was when a tool began to work on it. */
export interface ToolClip {
  project: Project;
  sequence: Sequence;
  clip: Clip;
  /** The file to read: the editing copy where there is one. */
  path: string;
  opening: number;
}

/** The clip for a tool; nothing for one that is gone or shows no file. */
export function toolClip(clipId: string): ToolClip | undefined {
  const { project } = simpleStore.get();
  const sequence = project && seqOf(project);
  const clip = sequence && clipById(sequence, clipId);
  const path = clip && fileOf(itemOf(project, clip.itemId));
  if (!project || !sequence || !clip || !path) return undefined;
  return { project, sequence, clip, path, opening: simpleStore.opening };
}

/** Whether both show the same pictures at the same speed, wherever they lie. */
function showsTheSame(a: Clip, b: Clip): boolean {
  const facts = ({ itemId, inPoint, inFraction = 0, duration, speed: { rate, reverse } }: Clip) =>
    [itemId, inPoint, inFraction, duration, rate, reverse].join();
  return facts(a) === facts(b);
}

/**
 * One step that writes what a tool found into its clip. False when the project was closed meanwhile. Fails when the
 * result doesn't fit the clip any more, which the edit may tell by answering false.
 */
export function commitResult(
  { clip, opening }: ToolClip, label: string, edit: (clip: Clip, project: Project) => unknown,
): boolean {
  if (simpleStore.opening !== opening) return false;
  const isDone = simpleStore.commit(label, (project) => {
    const now = clipById(seqOf(project), clip.id);
    return now !== undefined && showsTheSame(now, clip) && edit(now, project);
  });
  if (!isDone) throw new Error(t('The clip was changed or removed meanwhile. Please try again.'));
  return true;
}

/** Seconds into a frame at which it is asked for, so that rounding never finds the one before. */
const INTO_FRAME = 0.001;

/** The seconds of its file that a clip shows at every `step`-th of its frames. */
export function shownTimes({ project, sequence, clip }: ToolClip, step = 1): Float64Array {
  return Float64Array.from({ length: Math.ceil(clip.duration / step) }, (_, i) =>
    (clipFrameSource(project, sequence, clip, clip.start + i * step)?.sourceSeconds ?? 0) + INTO_FRAME);
}

/** The size of a clip's picture as it is seen; nothing where the project doesn't know it, as for photos. */
export function shownSize(project: Project, sequence: Sequence, clip: Clip): PictureSize | undefined {
  const { width, height } = clipFrameSource(project, sequence, clip, clip.start) ?? {};
  return width && height ? { width, height } : undefined;
}

/** The same shape at a width that is quick to analyse. */
export const smallSize = ({ width, height }: PictureSize, smallWidth: number): PictureSize =>
  ({ width: smallWidth, height: Math.max(2, Math.round(smallWidth * height / width)) });
