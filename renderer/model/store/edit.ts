import { createDraft, finishDraft } from 'immer';

/** Changes a record in place. Returning false cancels the edit. */
export type Edit<T> = (draft: T) => unknown;

/**
 * The record after the edits, run one after the other on a draft: what they don't touch keeps its identity. Undefined
 * when the first one returns false; an edit that throws leaves no trace either. Drafts die with the edit, so ids and
 * values are read inside it.
 */
export function applyEdit<T extends object>(record: T, edit: Edit<T>, ...after: Edit<T>[]): T | undefined {
  const draft = createDraft(record) as T;
  if (edit(draft) === false) return undefined;
  for (const next of after) next(draft);
  return finishDraft(draft) as T;
}
