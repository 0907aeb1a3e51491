import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import type { Rational } from '../../../src/core/time/rational';

/** What an edit changes in place. */
export interface EditContext {
  project: Project;
  /** One of the project's sequences. */
  sequence: Sequence;
  /** Nothing but the sequence may change: the edit only shows what it would do. */
  isTrial?: true;
}

/** What an edit did. On a draft the clips are drafts, to be read before the edit ends. */
export interface EditResult {
  /** New clips, which the caller selects. */
  created: Clip[];
  /** Clips and pieces of clips that left the timeline. */
  removed: Clip[];
  /** Names the undo step; translated. */
  label: string;
  /** Why nothing was done, or less than was asked for. For the person. */
  warnings?: string[];
}

export const editResult = (label: string): EditResult => ({ created: [], removed: [], label });

/** The marked range; nothing unless it has both ends and a length. */
export function inOutRange({ sequence }: EditContext): [number, number] | undefined {
  const { inPoint, outPoint } = sequence;
  return inPoint != null && outPoint != null && outPoint > inPoint ? [inPoint, outPoint] : undefined;
}

export const sequenceTimebase = ({ sequence }: EditContext): Rational => sequence.settings.timebase;
