import type { Page } from 'playwright-core';

/**
 * Measures from now on how long the page takes after an event until what it changed is drawn. `since`: from when the system
 * sent the event, with the wait for the next frame; or from when the page heard of it. Answers a function that takes the
 * milliseconds of all events since it was last called.
 */
export async function drawnTimes(page: Page, type: 'keydown' | 'wheel' | 'pointerdown' | 'pointermove' | 'pointerup', since: 'sent' | 'heard'): Promise<() => Promise<number[]>> {
  await page.evaluate(([name, wasSent]) => {
    const times: number[] = [];
    Object.assign(globalThis, { [`times of ${name}`]: times });
    const { port1, port2 } = new MessageChannel();
    let start = 0;
    // A message that is sent while a frame is drawn arrives after it.
    port2.onmessage = () => {
      times.push(performance.now() - start);
      start = 0;
    };
    addEventListener(name, (event) => {
      if (start || (event instanceof KeyboardEvent && ['Alt', 'Control', 'Shift'].includes(event.key))) return;
      start = wasSent ? event.timeStamp : performance.now();
      requestAnimationFrame(() => port1.postMessage(null));
    }, { capture: true });
  }, [type, since === 'sent'] as const);
  return () => page.evaluate((name) => (globalThis as unknown as Record<string, number[]>)[`times of ${name}`]!.splice(0), type);
}

/** The middle one, and the one that all but a twentieth stay below. */
export function spread(times: readonly number[]): { median: number; most: number } {
  const sorted = times.toSorted((a, b) => a - b);
  return { median: sorted[sorted.length >> 1]!, most: sorted[Math.floor(sorted.length * 0.95)]! };
}
