import { createDraft, finishDraft } from 'immer';
import { isSame } from './isSame';

/** Changes a record in place. Returning false cancels the edit. */
export type Edit<T> = (draft: T) => unknown;

/**
 * The record after the edits, run one after the other, each on a draft of its own: what they don't touch keeps its
 * identity, and so does a record that is as it was in the end. Undefined when the first one returns false; an edit that
 * throws leaves no trace either. Drafts die with their edit, so ids and values are read inside it.
 */
export function applyEdit<T extends object>(record: T, edit: Edit<T>, ...after: Edit<T>[]): T | undefined {
  let draft = createDraft(record) as T;
  if (edit(draft) === false) return undefined;
  for (const next of after) {
    // On one draft for all, what the first has woken would be read slowly by those that follow.
    draft = createDraft(finishDraft(draft)) as T;
    next(draft);
  }
  const edited = finishDraft(draft) as T;
  return isSame(record, edited) ? record : edited;
}
