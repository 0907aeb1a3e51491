import type { KeyboardEvent } from 'react';

const DIRECTIONS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1],
};
const STEP = 2;
const LONG_STEP = 20;

/** How far an arrow key moves what lies on the picture, in pixels of the screen. Takes the key; other keys answer undefined. */
export function arrowMovement(event: KeyboardEvent): { dx: number; dy: number } | undefined {
  const direction = DIRECTIONS[event.key];
  if (!direction || event.ctrlKey || event.altKey || event.metaKey) return undefined;
  event.preventDefault();
  const step = event.shiftKey ? LONG_STEP : STEP;
  return { dx: direction[0] * step, dy: direction[1] * step };
}
