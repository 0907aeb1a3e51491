/** All that was asked for so far, and of that what lies in the program's own folder. */
let all: Promise<unknown> = Promise.resolve();
let own: Promise<unknown> = Promise.resolve();

/** How many of them have not ended. */
let running = 0;

/** Milliseconds after which a disk counts as one that doesn't answer. */
const PATIENCE = 10_000;

/** What comes of a write, or nothing when a disk doesn't answer soon. */
export function soon<Result>(write: Promise<Result>, patience = PATIENCE): Promise<Result | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<undefined>((resolve) => { timer = setTimeout(resolve, patience, undefined); });
  return Promise.race([write, late]).finally(() => clearTimeout(timer));
}

/** Ends once everything was written, or failed, that anybody has asked for so far. */
export const writesEnded = (): Promise<unknown> => all;

/** Whether anything is still being written, as of a film that was left a moment ago. */
export const isWriting = (): boolean => running > 0;

/** Ends once that has come to rest. */
export async function allWritten(): Promise<void> {
  while (isWriting()) {
    await all;
    // Where a film couldn't be saved, its recovery copy begins right after.
    await new Promise((later) => { setTimeout(later); });
  }
}

function count(write: Promise<unknown>): void {
  running++;
  const end = () => { running--; };
  write.then(end, end);
}

/**
 * Everything that this window writes for its projects, and its preferences, follows each other, whichever editor asks: a text
 * that took longer to make never lands on a newer one.
 */
export function inOrder<Result>(write: () => Promise<Result>): Promise<Result> {
  const result = all.then(write);
  count(result);
  all = result.catch(() => undefined);
  return result;
}

/** The same for recovery copies and preferences, which are on this computer: they don't wait for a project's disk that doesn't answer. */
export function inOwnOrder<Result>(write: () => Promise<Result>): Promise<Result> {
  const result = Promise.all([own, soon(all)]).then(write);
  count(result);
  own = result.catch(() => undefined);
  // Nobody keeps what came of them.
  all = Promise.all([all, own]).then(() => undefined);
  return result;
}
