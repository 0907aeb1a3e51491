/** What somebody relies on while it goes on behind the screens. */
type Work =
  /** Files come into the open film. */
  | 'import'
  /** A tool works on the open film, or on copies that it plays from. */
  | 'tool'
  /** The screen is recorded, for the open film. */
  | 'recording'
  /** Projects, recovery copies and preferences are written. */
  | 'write'
  /** Files are copied onto a stick that somebody takes along, or from a card that they empty. */
  | 'copy';

interface Entry {
  what: Work;
  ended: Promise<unknown>;
  isWanted: () => boolean;
}

const entries = new Set<Entry>();

const wanted = (works: readonly Work[]): Promise<unknown>[] =>
  [...entries].flatMap(({ what, ended, isWanted }) => (works.includes(what) && isWanted() ? ended : []));

/**
 * Does such work, for which every way out of a film or of the window waits, or asks. It isn't wanted any more once its film isn't open,
 * or the person gave it up.
 */
export async function underWay<Result>(what: Work, work: (isWanted: () => boolean) => Promise<Result>, isOpen = () => true): Promise<Result> {
  const entry: Entry = { what, ended: Promise.resolve(), isWanted: isOpen };
  entries.add(entry);
  try {
    const result = work(() => entry.isWanted());
    entry.ended = result;
    return await result;
  } finally {
    entries.delete(entry);
  }
}

export function giveUp(work: Work): void {
  for (const entry of entries) if (entry.what === work) entry.isWanted = () => false;
}

export const isUnderWay = (...works: readonly Work[]): boolean => wanted(works).length > 0;

/** Ends once none of it is under way any more. */
export async function allEnded(...works: readonly Work[]): Promise<void> {
  while (isUnderWay(...works)) {
    await Promise.allSettled(wanted(works));
    // What follows from it begins right after: files are put into the film, and a recovery copy is made where a disk didn't take it.
    await new Promise((later) => { setTimeout(later); });
  }
}
