import type { KeyboardEvent } from 'react';

/** Where an arrow key leads, in hundredths of the field; five times as far with Shift. Null for any other key. */
export function arrowStep({ key, shiftKey }: KeyboardEvent): { dx: number; dy: number } | null {
  const step = shiftKey ? 0.05 : 0.01;
  const dx = Number(key === 'ArrowRight') - Number(key === 'ArrowLeft');
  const dy = Number(key === 'ArrowDown') - Number(key === 'ArrowUp');
  return dx || dy ? { dx: dx * step, dy: dy * step } : null;
}
