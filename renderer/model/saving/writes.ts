let last: Promise<unknown> = Promise.resolve();

/**
 * Everything that this window writes for its projects, and its preferences, follows each other, whichever editor asks: a text
 * that took longer to make never lands on a newer one.
 */
export function inOrder<Result>(write: () => Promise<Result>): Promise<Result> {
  const result = last.then(write);
  last = result.catch(() => undefined);
  return result;
}

/** Ends once everything was written, or failed, that anybody has asked for so far. */
export const writesEnded = (): Promise<unknown> => last;
