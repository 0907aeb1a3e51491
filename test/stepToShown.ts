import type { Locator } from 'playwright-core';

/** Milliseconds from a new value in a slider or a text until the monitor shows it: the middle one of several. The values take turns. */
export const stepToShown = (control: Locator, values: readonly [string, string], steps = 9): Promise<number> => control.evaluate(async (element, [ofValues, count]) => {
  const canvas = document.querySelector<HTMLCanvasElement>('canvas.monitor-picture')!;
  const small = new OffscreenCanvas(64, 36).getContext('2d', { willReadFrequently: true })!;
  const seen = () => {
    small.drawImage(canvas, 0, 0, 64, 36);
    return small.getImageData(0, 0, 64, 36).data.join();
  };
  const write = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(element), 'value')!.set!;
  const taken: number[] = [];
  for (let i = 1; i <= count; i++) {
    await new Promise((done) => { setTimeout(done, 300); });
    const before = seen();
    const start = performance.now();
    write.call(element, ofValues[i % 2]);
    element.dispatchEvent(new Event('input', { bubbles: true }));
    while (seen() === before && performance.now() - start < 2000) await new Promise((next) => { setTimeout(next); });
    taken.push(performance.now() - start);
  }
  element.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  return taken.sort((a, b) => a - b)[count >> 1]!;
}, [values, steps] as const);
