/** True where text runs from right to left, so that "next" lies to the left. */
export function runsLeftwards(element: Element): boolean {
  return getComputedStyle(element).direction === 'rtl';
}

/** 1 for the arrow key that leads onwards in a row, -1 for the one that leads back, 0 for every other key. */
export function sideStep(key: string, element: Element): -1 | 0 | 1 {
  if (key !== 'ArrowLeft' && key !== 'ArrowRight') return 0;
  return (key === 'ArrowLeft') === runsLeftwards(element) ? 1 : -1;
}
