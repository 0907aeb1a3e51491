import type { Page } from 'playwright-core';
import { drawnTimes, spread } from './drawnTimes';

const RUNS = 15;

/**
 * Milliseconds from the press of a key until what it changed is on the screen: the middle one of several. `between`: what
 * makes ready for the next one, another key or something longer.
 */
export async function pressToDrawn(page: Page, key: string, between: string | ((run: number) => Promise<void>)): Promise<number> {
  const takeTimes = await drawnTimes(page, 'keydown', 'sent');
  const taken: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    if (typeof between === 'string') await page.keyboard.press(between);
    else await between(run);
    await page.waitForTimeout(100);
    await takeTimes();
    await page.keyboard.press(key);
    await page.waitForTimeout(100);
    taken.push(...await takeTimes());
  }
  if (taken.length === 0) throw new Error(`Something took ${key} before the clock heard it.`);
  return spread(taken).median;
}
