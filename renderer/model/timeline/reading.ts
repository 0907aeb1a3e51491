import { current, isDraft } from 'immer';

/**
 * The present values without drafts: quick to go through, never to be changed. Reading thousands of clips through an
 * edit's draft costs milliseconds.
 */
export function forReading<T extends object>(value: T): T {
  return isDraft(value) ? current<object>(value) as T : value;
}
