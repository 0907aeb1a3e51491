import type { Clip } from '../../../../../src/core/model/clip';
import type { Sequence } from '../../../../../src/core/model/sequence';
import type { EditContext, EditResult } from '../../../../model/timeline/edit';
import type { FrameRange } from '../../../../model/timeline/gaps';
import { allTracks, clipEnd } from '../../../../model/timeline/lookup';
import type { Scene } from '../scene';
import type { DragView } from '../stage';
import { tryOut } from './tryOut';

/** Frames of clips that tell whether a cut is right, and how far it has moved. */
export interface SeenCut {
  frames: readonly { label: string; clip: Clip | undefined; frame: number }[];
  moved: number;
}

/** What a drag would do if it ended now. */
export interface Plan {
  /** Of the undo step. */
  label: string;
  /** Plans with the same key do the same. */
  key: string;
  edit(context: EditContext): EditResult | void;
  /** Takes the edit's place at the end, where more than clips is made: only clips can be tried out. */
  carryOut?(): void;
  /** Given, it puts clips down: over what is there, or between. They are shown as boxes. */
  puts?: 'over' | 'between';
  /** The frame to which an edge is drawn. */
  snapped?: number;
  /** How many frames an edge has to go for that: less than that `seen` tells where it is held back. */
  way?: number;
  /** Clips that are in the hand. */
  lifts?: ReadonlySet<string>;
  /** What is seen at the cut that it moves, in the sequence as it leaves it. */
  seen?(after: Sequence): SeenCut;
  /** The clips that get something, all that there is to show. */
  takes?: readonly string[];
}

const NOTHING: ReadonlySet<string> = new Set();

/** What is seen of a plan before it is carried out, and the clips that it would put down. */
export function preview({ project, sequence }: Scene, { edit, puts, lifts = NOTHING, takes }: Plan): { view: DragView; placed: readonly string[] } {
  if (takes !== undefined) return { view: { sequence, lifted: lifts, landing: new Map(), selected: new Set(takes) }, placed: takes };
  const { after, result } = tryOut(project, sequence, edit);
  const placed = new Set(puts && result ? result.created.map(({ id }) => id) : []);
  const landing = new Map<string, FrameRange[]>();
  for (const { id: trackId, clips } of placed.size ? allTracks(after) : []) {
    const ranges = clips.filter(({ id }) => placed.has(id)).map((clip): FrameRange => [clip.start, clipEnd(clip)]);
    if (ranges.length) landing.set(trackId, ranges);
  }
  return { view: { sequence: puts === 'over' ? sequence : after, lifted: lifts, landing }, placed: [...placed] };
}
