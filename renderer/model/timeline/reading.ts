import { current, isDraft } from 'immer';

/**
 * The present values without drafts: quick to go through, never to be changed. Reading thousands of clips through an
 * edit's draft costs milliseconds.
 */
export function forReading<T extends object>(value: T): T {
  return isDraft(value) ? current<object>(value) as T : value;
}

/** Takes an entry out of a list, to be changed and put elsewhere. What `splice` answers on a draft can't be changed. */
export function removeAt<T>(list: T[], at: number): T | undefined {
  if (at < 0) return undefined;
  const entry = list[at];
  list.splice(at, 1);
  return entry;
}
