import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { Clip } from '../../../../src/core/model/clip';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { isAdjustmentLayer } from '../../../model/frameGraph/effects';
import type { FrameRange } from '../../../model/timeline/gaps';
import { sequenceGaps } from '../../../model/timeline/gaps';
import { sequenceDuration, shownTracks } from '../../../model/timeline/lookup';

/** What a sequence says of its ranges, in frames. */
export interface RangeFacts {
  duration: number;
  inPoint?: number | null;
  outPoint?: number | null;
  workAreaStart?: number;
  workAreaEnd?: number;
}

export const rangeFacts = (sequence: Sequence): RangeFacts => ({ ...sequence, duration: sequenceDuration(sequence) });

type Range = Pick<ExportSettings, 'sourceRange' | 'customStartFrame' | 'customEndFrame'>;

/** The frames of the sequence that are exported, the end exclusive, as they were chosen. */
export function exportSourceRange({ sourceRange, customStartFrame, customEndFrame }: Range, facts: RangeFacts): [start: number, end: number] {
  const { duration, inPoint, outPoint, workAreaStart, workAreaEnd } = facts;
  switch (sourceRange) {
    case 'sequence-in-out': return [inPoint ?? 0, outPoint ?? duration];
    case 'work-area': return [workAreaStart ?? 0, workAreaEnd ?? duration];
    case 'custom': return [customStartFrame ?? 0, customEndFrame ?? duration];
    default: return [0, duration];
  }
}

/** The stretches of a range in which no track shows anything: a gap that was left between clips is easily overlooked. */
export function blackRanges(project: Project, sequence: Sequence, [start, end]: FrameRange): FrameRange[] {
  // An adjustment layer over the whole film shows nothing by itself.
  const isSeen = (clip: Clip) => clip.enabled && !isAdjustmentLayer(project, clip);
  const videoTracks = shownTracks(sequence).map((track) => ({ ...track, clips: track.clips.filter(isSeen) }));
  const pictures = { ...sequence, videoTracks, audioTracks: [] };
  return [...sequenceGaps(pictures), [sequenceDuration(pictures), end] as const]
    .map(([from, to]): FrameRange => [Math.max(from, start), Math.min(to, end)])
    .filter(([from, to]) => from < to);
}
