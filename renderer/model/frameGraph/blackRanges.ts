import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import type { FrameRange } from '../timeline/gaps';
import { sequenceGaps } from '../timeline/gaps';
import { sequenceDuration, shownTracks } from '../timeline/lookup';
import { isAdjustmentLayer } from './effects';

/** The stretches of a range in which no track shows anything: a gap that was left between clips is easily overlooked. */
export function blackRanges(project: Project, sequence: Sequence, [start, end]: Readonly<FrameRange>): FrameRange[] {
  // An adjustment layer over the whole film shows nothing by itself.
  const isSeen = (clip: Clip) => clip.enabled && !isAdjustmentLayer(project, clip);
  const videoTracks = shownTracks(sequence).map((track) => ({ ...track, clips: track.clips.filter(isSeen) }));
  const pictures = { ...sequence, videoTracks, audioTracks: [] };
  return [...sequenceGaps(pictures), [sequenceDuration(pictures), end] as const]
    .map(([from, to]): FrameRange => [Math.max(from, start), Math.min(to, end)])
    .filter(([from, to]) => from < to);
}
