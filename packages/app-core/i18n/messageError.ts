import { remedyFor } from './systemErrors';
import type { MessageValues } from './translator';
import { translateValue } from './translator';

/**
 * A failure of work that the main process does as well as the helper, which has no language. Its message is marked, so that it
 * can be translated again where it arrives.
 */
export class MessageError extends Error {
  constructor(readonly text: string, readonly values: MessageValues = {}) {
    super(translateValue(text, values));
  }
}

/** A failure on its way to another process, which shows it by `translateValue(message, values)`. */
export interface SentFailure {
  message: string;
  values?: MessageValues;
}

export function sentFailure(error: unknown): SentFailure {
  if (error instanceof MessageError) return { message: error.text, values: error.values };
  return { message: remedyFor(error) ?? (error instanceof Error ? error.message : String(error)) };
}
