import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { clipFrameSource } from '../../model/frameGraph/frameSource';
import { SourceFrameCache } from '../frames/sourceFrameCache';
import type { PictureSize } from './pictures';

/** A clip where it lies. */
export interface ShownClip {
  project: Project;
  sequence: Sequence;
  clip: Clip;
}

/** The second of its file at which the picture is found that a clip shows at a time, in frames from its start. */
export function shownTime({ project, sequence, clip }: ShownClip, time: number): number {
  const source = clipFrameSource(project, sequence, clip, clip.start + time);
  return source ? SourceFrameCache.seconds(project, source) : 0;
}

/** The seconds of its file at which the pictures are found that a clip shows, at every `step`-th of its frames. */
export const shownTimes = (shown: ShownClip, step = 1): Float64Array =>
  Float64Array.from({ length: Math.ceil(shown.clip.duration / step) }, (_, i) => shownTime(shown, i * step));

/** The size of a clip's picture as it is seen; nothing where the project doesn't know it, as for photos. */
export function shownSize(project: Project, sequence: Sequence, clip: Clip, time = 0): PictureSize | undefined {
  const { width, height } = clipFrameSource(project, sequence, clip, clip.start + time) ?? {};
  return width && height ? { width, height } : undefined;
}

/** A picture's size in its own shape, at a width that is quick to analyse. */
export const smallSize = ({ width, height }: PictureSize, smallWidth: number): PictureSize =>
  ({ width: smallWidth, height: Math.max(2, Math.round(smallWidth * height / width)) });
