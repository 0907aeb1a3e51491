/** Imports under way, each with whether its project is still open. */
const underWay = new Map<Promise<unknown>, () => boolean>();

/** Runs an import, for which whoever takes its project to the other editor waits. */
export async function arriving<Result>(isOpen: () => boolean, bring: () => Promise<Result>): Promise<Result> {
  const files = bring();
  underWay.set(files, isOpen);
  try {
    return await files;
  } finally {
    underWay.delete(files);
  }
}

/** Ends once all files that were on their way into an open project are there. */
export async function allArrived(): Promise<void> {
  for (;;) {
    const awaited = [...underWay].flatMap(([files, isOpen]) => (isOpen() ? files : []));
    if (awaited.length === 0) return;
    await Promise.allSettled(awaited);
    // Whoever wanted them in the film puts them there right after.
    await new Promise((later) => { setTimeout(later); });
  }
}
