import type { Page } from 'playwright-core';

/**
 * Measures from now on how long the page takes after an event until what it changed is drawn. `since`: from when the system
 * sent the event, with the wait for the next frame of the display; or from when the page heard of it, and only while it works.
 * Answers a function that takes the milliseconds of all events since it was last called.
 */
export async function drawnTimes(page: Page, type: 'keydown' | 'wheel' | 'pointerdown' | 'pointermove' | 'pointerup', since: 'sent' | 'heard'): Promise<() => Promise<number[]>> {
  await page.evaluate(([name, wasSent]) => {
    const times: number[] = [];
    Object.assign(globalThis, { [`times of ${name}`]: times });
    const tasks = new MessageChannel();
    let start = 0;
    let [heard, frame] = [Infinity, 0];
    // Messages arrive in turn: the first once the event is dealt with, the next, sent while a frame is drawn, after that.
    tasks.port2.onmessage = ({ data: isDrawn }) => {
      if (!isDrawn) {
        heard = performance.now();
        return;
      }
      times.push(performance.now() - start - (wasSent ? 0 : Math.max(0, frame - heard)));
      [start, heard] = [0, Infinity];
    };
    addEventListener(name, (event) => {
      if (start || (event instanceof KeyboardEvent && ['Alt', 'Control', 'Shift'].includes(event.key))) return;
      start = wasSent ? event.timeStamp : performance.now();
      tasks.port1.postMessage(false);
      requestAnimationFrame((begun) => {
        frame = begun;
        tasks.port1.postMessage(true);
      });
    }, { capture: true });
  }, [type, since === 'sent'] as const);
  return () => page.evaluate((name) => (globalThis as unknown as Record<string, number[]>)[`times of ${name}`]!.splice(0), type);
}

/** The middle one, and the one that all but a twentieth stay below. */
export function spread(times: readonly number[]): { median: number; most: number } {
  const sorted = times.toSorted((a, b) => a - b);
  return { median: sorted[sorted.length >> 1]!, most: sorted[Math.floor(sorted.length * 0.95)]! };
}
