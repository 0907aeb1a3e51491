import type { Page } from 'playwright-core';

const RUNS = 15;

/** Milliseconds from the press of a key until what it changed is on the screen: the middle one of several. */
export async function pressToDrawn(page: Page, key: string, between: string): Promise<number> {
  await page.evaluate(() => {
    const times: number[] = [];
    Object.assign(globalThis, { times });
    const { port1, port2 } = new MessageChannel();
    let pressed = 0;
    // A message that is sent while a frame is drawn arrives after it.
    port2.onmessage = () => times.push(performance.now() - pressed);
    addEventListener('keydown', ({ key, timeStamp }) => {
      if (['Alt', 'Control', 'Shift'].includes(key)) return;
      pressed = timeStamp;
      requestAnimationFrame(() => port1.postMessage(null));
    }, { capture: true });
  });
  const takeTimes = () => page.evaluate(() => (globalThis as unknown as { times: number[] }).times.splice(0));
  const taken: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await page.keyboard.press(between);
    await page.waitForTimeout(100);
    await takeTimes();
    await page.keyboard.press(key);
    await page.waitForTimeout(100);
    taken.push(...await takeTimes());
  }
  return taken.sort((a, b) => a - b)[taken.length >> 1]!;
}
