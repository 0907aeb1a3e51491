import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { itemOf } from '../time/shownClip';
import type { FrameRange } from '../timeline/gaps';
import { sequenceGaps } from '../timeline/gaps';
import { clipEnd, sequenceDuration, shownTracks } from '../timeline/lookup';
import { isAdjustmentLayer } from './effects';
import { clipFrameSource } from './frameSource';

/** The parts of a clip that have a picture: a sequence that it plays may end before it or have gaps, and a camera may have stood still. */
function seenParts(project: Project, sequence: Sequence, clip: Clip, around: readonly string[]): Clip[] {
  const nested = project.sequences[itemOf(project, clip.itemId)?.sequenceId ?? ''];
  if (!nested || around.includes(nested.id)) return [clip];
  const black = blackRanges(project, nested, [0, Infinity], around);
  const parts: Clip[] = [];
  for (let frame = clip.start; frame < clipEnd(clip); frame++) {
    const source = clipFrameSource(project, sequence, clip, frame);
    const isBlack = !source || (source.nestedSequenceId === nested.id && black.some(([from, to]) => source.sourceFrame >= from && source.sourceFrame < to));
    if (isBlack) continue;
    const last = parts.at(-1);
    if (last && clipEnd(last) === frame) last.duration++;
    else parts.push({ ...clip, start: frame, duration: 1 });
  }
  return parts;
}

/** The stretches of a range in which no track shows anything: a gap that was left between clips is easily overlooked. */
export function blackRanges(project: Project, sequence: Sequence, [start, end]: Readonly<FrameRange>, around: readonly string[] = []): FrameRange[] {
  // An adjustment layer over the whole film shows nothing by itself.
  const isSeen = (clip: Clip) => clip.enabled && !isAdjustmentLayer(project, clip);
  const partsOf = (clip: Clip) => seenParts(project, sequence, clip, [...around, sequence.id]);
  const videoTracks = shownTracks(sequence).map((track) => ({ ...track, clips: track.clips.filter(isSeen).flatMap(partsOf) }));
  const pictures = { ...sequence, videoTracks, audioTracks: [] };
  return [...sequenceGaps(pictures), [sequenceDuration(pictures), end] as const]
    .map(([from, to]): FrameRange => [Math.max(from, start), Math.min(to, end)])
    .filter(([from, to]) => from < to);
}
