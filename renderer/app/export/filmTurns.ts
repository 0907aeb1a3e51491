/**
 * Films made at once: each is drawn on up to three surfaces of the graphics card, of which a window has 16, and keeps all cores
 * busy. A short film needn't wait for a long one.
 */
const AT_ONCE = 2;

let atWork = 0;
/** Lets those begin that wait, who came first at the front. */
const waiting = new Set<() => void>();

/** Resolves when a film may be made; nothing where that is now. Fails when it is cancelled before. Call {@link endTurn} after it. */
export function takeTurn(signal: AbortSignal): Promise<void> | undefined {
  if (atWork < AT_ONCE) {
    atWork++;
    return undefined;
  }
  return new Promise((begin, fail) => {
    waiting.add(begin);
    signal.addEventListener('abort', () => { if (waiting.delete(begin)) fail(signal.reason as Error); }, { once: true });
  });
}

export function endTurn(): void {
  const [next] = waiting;
  if (!next) {
    atWork--;
    return;
  }
  waiting.delete(next);
  next();
}
