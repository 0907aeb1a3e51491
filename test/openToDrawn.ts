import type { Program } from './program';

/** Until whatever is opened stands. Milliseconds. */
const PATIENCE = 4000;

/**
 * Milliseconds from a film's start in the file manager until an element that the selector names is there. The program is left
 * alone meanwhile: to whoever watches, the browser would copy the film's whole text.
 */
export async function openToDrawn(program: Program, film: string, selector: string): Promise<number> {
  await program.page.evaluate((wanted) => {
    const look = () => {
      if (document.querySelector(wanted)) Object.assign(globalThis, { drawnAt: Date.now() });
      else requestAnimationFrame(look);
    };
    look();
  }, selector);
  await program.detach();
  const asked = Date.now();
  await program.startAgain([film]);
  await new Promise((stands) => { setTimeout(stands, PATIENCE); });
  await program.reattach();
  await program.page.waitForSelector(selector);
  return await program.page.evaluate(() => (globalThis as unknown as { drawnAt: number }).drawnAt) - asked;
}
