import type { EditContext, EditResult } from '../../../../model/timeline/edit';
import type { FrameRange } from '../../../../model/timeline/gaps';
import { clipEnd, trackOfClip } from '../../../../model/timeline/lookup';
import { mutate } from '../../../core/store/edits';
import type { Scene } from '../scene';
import type { DragView } from '../stage';
import { tryOut } from './tryOut';

/** What a drag would do if it ended now. */
export interface Plan {
  /** Of the undo step. */
  label: string;
  /** Plans with the same key do the same. */
  key: string;
  edit(context: EditContext): EditResult | void;
  /** Given, it puts clips down: over what is there, or between. They are shown as boxes. */
  puts?: 'over' | 'between';
  /** The frame to which an edge is drawn. */
  snapped?: number;
  /** Clips that are in the hand. */
  lifts?: ReadonlySet<string>;
}

const NOTHING: ReadonlySet<string> = new Set();

/** Shows what a plan would do, and answers the clips that it would put down. */
export function preview({ project, sequence }: Scene, { edit, puts, lifts = NOTHING }: Plan): { view: DragView; placed: readonly string[] } {
  const { after, result } = tryOut(project, sequence, edit);
  const landing = new Map<string, FrameRange[]>();
  const placed = puts && result ? result.created : [];
  for (const clip of placed) {
    const id = trackOfClip(after, clip.id)?.id;
    if (id !== undefined) landing.set(id, [...landing.get(id) ?? [], [clip.start, clipEnd(clip)]]);
  }
  return { view: { sequence: puts === 'over' ? sequence : after, lifted: lifts, landing }, placed: placed.map(({ id }) => id) };
}

/** Makes it one step. Answers the ids of the clips that it made; nothing when it changed nothing. */
export function carryOut({ label, edit }: Plan): string[] | undefined {
  let created: string[] = [];
  const isStep = mutate(label, (project, sequence) => {
    if (!sequence) return false;
    created = (edit({ project, sequence }) ?? { created: [] }).created.map(({ id }) => id);
    return true;
  });
  return isStep ? created : undefined;
}
