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
    /** From when on the page had nothing to do, and until when, before its next frame. */
    let [idle, frame] = [0, 0];
    let isDrawing = false;
    tasks.port2.onmessage = ({ data: isDrawn }) => {
      const now = performance.now();
      if (isDrawn) {
        times.push(now - start - (wasSent ? 0 : frame - idle));
        [start, idle, frame, isDrawing] = [0, 0, 0, false];
      } else if (start && !isDrawing) {
        [idle, frame] = [idle || now, now];
        tasks.port1.postMessage(false);
      }
    };
    addEventListener(name, (event) => {
      if (start || (event instanceof KeyboardEvent && ['Alt', 'Control', 'Shift'].includes(event.key))) return;
      start = wasSent ? event.timeStamp : performance.now();
      // Comes once the event is dealt with, and again until the page begins to draw.
      if (!wasSent) tasks.port1.postMessage(false);
      // A message that is sent while a frame is drawn arrives after it.
      requestAnimationFrame(() => {
        isDrawing = true;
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
