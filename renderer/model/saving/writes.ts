import { underWay } from './underWay';

/** All that was asked for so far, and of that what lies in the program's own folder. */
let all: Promise<unknown> = Promise.resolve();
let own: Promise<unknown> = Promise.resolve();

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

/**
 * Everything that this window writes for its projects, and its preferences, follows each other, whichever editor asks: a text
 * that took longer to make never lands on a newer one.
 */
export function inOrder<Result>(write: () => Promise<Result>): Promise<Result> {
  const before = all;
  const result = underWay('write', () => before.then(write));
  all = result.catch(() => undefined);
  return result;
}

/** The same for recovery copies and preferences, which are on this computer: they don't wait for a project's disk that doesn't answer. */
export function inOwnOrder<Result>(write: () => Promise<Result>): Promise<Result> {
  const before = Promise.all([own, soon(all)]);
  const result = underWay('write', () => before.then(write));
  own = result.catch(() => undefined);
  // Nobody keeps what came of them.
  all = Promise.all([all, own]).then(() => undefined);
  return result;
}
