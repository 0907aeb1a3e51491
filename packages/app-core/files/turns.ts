const last = new Map<string, Promise<unknown>>();

/** Runs work on one thing (a file, a folder) after all work on it that was asked for earlier, failed or not. */
export function inTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const turn = (last.get(name) ?? Promise.resolve()).then(work, work);
  last.set(name, turn);
  const forget = () => { if (last.get(name) === turn) last.delete(name); };
  turn.then(forget, forget);
  return turn;
}

/** Settles when nothing is waiting for its turn. The program must not end before that: a last save may be among it. */
export async function allTurnsTaken(): Promise<void> {
  while (last.size > 0) await Promise.allSettled(last.values());
}
