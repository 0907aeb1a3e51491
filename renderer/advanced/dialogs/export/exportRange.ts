import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { Sequence } from '../../../../src/core/model/sequence';
import { sequenceDuration } from '../../../model/timeline/lookup';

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
