import { underWay } from './underWay';

/** The last write into each project's file. */
const files = new Map<string, Promise<unknown>>();
/** Ends with the last write into any of them, or once its disk counts as one that doesn't answer. */
let answered: Promise<unknown> = Promise.resolve();
/** The last write into the program's own folder. */
let own: Promise<unknown> = Promise.resolve();

/** Milliseconds after which a disk counts as one that doesn't answer. */
const PATIENCE = 10_000;

/** What comes of a write, or nothing when a disk doesn't answer soon. */
export function soon<Result>(write: Promise<Result>, patience = PATIENCE): Promise<Result | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<undefined>((resolve) => { timer = setTimeout(resolve, patience, undefined); });
  return Promise.race([write, late]).finally(() => clearTimeout(timer));
}

/** Ends once everything was written, or failed, that anybody has asked for so far. Nobody waits for a disk that doesn't answer. */
export const writesEnded = (): Promise<unknown> => Promise.all([answered, own]);

/**
 * Writes into projects' files follow each other, whichever editor asks: a text that took longer to make never lands on a newer one.
 * While a disk doesn't answer, only those into the same file go on waiting.
 */
export function inOrder<Result>(file: string, write: () => Promise<Result>): Promise<Result> {
  const before = Promise.all([files.get(file), writesEnded()]);
  const result = underWay('write', () => before.then(write));
  const ended = result.catch(() => undefined);
  files.set(file, ended);
  answered = soon(ended);
  return result;
}

/** Recovery copies and preferences, which are on this computer, follow each other, and wait for no project's disk. */
export function inOwnOrder<Result>(write: () => Promise<Result>): Promise<Result> {
  const before = own;
  const result = underWay('write', () => before.then(write));
  own = result.catch(() => undefined);
  return result;
}
