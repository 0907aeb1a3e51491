import type { Page } from 'playwright-core';

const SWITCHES = 5;

/** Milliseconds from a press on the other editor's name until that editor is drawn: the middle one of several. Begins in the simple one. */
export async function editorSwitches(page: Page): Promise<{ toAdvanced: number; toSimple: number }> {
  const taken: Record<'Advanced' | 'Simple', number[]> = { Advanced: [], Simple: [] };
  for (let run = 0; run < SWITCHES; run++) {
    for (const [name, drawn] of [['Advanced', '.advanced'], ['Simple', '[data-clip]']] as const) {
      const pressed = performance.now();
      await page.getByRole('radio', { name, exact: true }).click();
      await page.waitForSelector(drawn);
      await page.evaluate(() => new Promise((frame) => { requestAnimationFrame(() => setTimeout(frame)); }));
      taken[name].push(performance.now() - pressed);
      await page.waitForTimeout(500);
    }
  }
  const middle = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!;
  return { toAdvanced: middle(taken.Advanced), toSimple: middle(taken.Simple) };
}
