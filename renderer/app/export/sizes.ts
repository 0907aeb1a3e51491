import { evenSide } from '../../../src/core/export/pictures';
import type { Project } from '../../../src/core/model/project';
import { isStill } from '../../model/media/media';
import { mainTrack, overlayTrack, seqOf } from '../../model/simple/lanes';

/** Lines of the smaller side. */
export const SIZES = [480, 720, 1080, 1440, 2160] as const;
/** Of the longer side; encoders take no more. */
const LONGEST = 3840;
const LARGEST = 2160;

export interface FrameSize {
  width: number;
  height: number;
}

export const sizeLabel = ({ width, height }: FrameSize): string => `${width} × ${height}`;

/** Lines of the sharpest film that is used. Photos alone are sharper than any: cameras give them more lines. */
function linesOfMedia(project: Project): number {
  const sequence = seqOf(project);
  const clips = [mainTrack(sequence), overlayTrack(sequence)].flatMap((track) => track.clips);
  const items = new Set(clips.map(({ itemId }) => project.items[itemId ?? '']));
  const lines = [...items].flatMap((item) => {
    const video = isStill(item) ? undefined : item?.media?.video;
    return video ? Math.min(video.width, video.height) : [];
  });
  if (lines.length) return Math.max(...lines);
  return [...items].some(isStill) ? LARGEST : 0;
}

/**
 * The output frame with the project's aspect whose smaller side has `size` lines: less where neither the project nor
 * its pictures are that sharp, and nothing for a size of 0.
 */
export function exportSize(project: Project, size: number): FrameSize {
  if (size <= 0) return { width: 0, height: 0 };
  const { frameWidth, frameHeight } = seqOf(project).settings;
  const own = Math.min(frameWidth, frameHeight);
  const lines = Math.min(size, LARGEST, Math.max(own, linesOfMedia(project)));
  const scale = Math.min(lines / own, LONGEST / Math.max(frameWidth, frameHeight));
  return { width: evenSide(frameWidth * scale), height: evenSide(frameHeight * scale) };
}

/** Lines of the largest size that makes sense for the film. */
export function maxExportHeight(project: Project): number {
  const { width, height } = exportSize(project, LARGEST);
  return Math.min(width, height);
}
