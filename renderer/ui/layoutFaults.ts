/**
 * For tests: what the eye would find wrong in the page, as sentences. It also runs inside a page that it was sent to, so it
 * uses nothing from outside. Panels that scroll sideways, but for tables and mixers, and texts that are cut off without an ellipsis,
 * stick out of their control or lie on one another or under a control. Pictures and the clips of the timeline are meant to be cut.
 */
export function layoutFaults(): string[] {
  interface Words { element: Element; stuck?: Element; left: number; top: number; right: number; bottom: number }
  const faults: string[] = [];
  const words: Words[] = [];
  const tell = (what: string, { className, textContent }: Element) => faults.push(`${what}: ${className} “${textContent?.slice(0, 60)}”`);
  for (const element of document.querySelectorAll('body *')) {
    if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true }) || element.closest('svg, canvas, .mv-sr, .mv-tip, .timeline-area, .tracks-ruler, .tracks-navigator, .monitor-scrubber, .mv-tile__picture, .player-stage')) continue;
    const { overflowX, textOverflow } = getComputedStyle(element);
    if (overflowX !== 'visible' && !element.matches('[role=grid], .mixer') && textOverflow !== 'ellipsis' && element.scrollWidth > element.clientWidth + 1) tell('wider than its place', element);
    const hasWords = [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim());
    const isWordless = element.matches('button, input[type=color]') && !element.textContent?.trim();
    if (!(hasWords || isWordless) || element.matches('option, select')) continue;
    const range = document.createRange();
    range.selectNodeContents(element);
    const seen = (isWordless ? element : range).getBoundingClientRect().toJSON() as DOMRect;
    let { left, top, right, bottom } = seen;
    const control = element.closest('button, label, .mv-dialog, .mv-panel')?.getBoundingClientRect();
    let stuck: Element | undefined;
    for (let around: Element | null = element; around; around = around.parentElement) {
      const { overflowX: clips, position } = getComputedStyle(around);
      if (position === 'sticky') stuck ??= around;
      if (clips === 'visible') continue;
      const box = around.getBoundingClientRect();
      [left, top, right, bottom] = [Math.max(left, box.left), Math.max(top, box.top), Math.min(right, box.right), Math.min(bottom, box.bottom)];
    }
    if (right - left < 2 || bottom - top < 2) continue;
    if (left < (control?.left ?? 0) - 1 || right > (control?.right ?? innerWidth) + 1) tell('sticks out', element);
    words.push({ element, stuck, left, top, right, bottom });
  }
  const layer = ({ element }: Words) => element.closest('.mv-layer, .mv-toasts');
  for (const [index, a] of words.entries()) {
    // What sticks to an edge covers what scrolls.
    const under = words.slice(index + 1).find((b) => (a.element.textContent || b.element.textContent) && layer(a) === layer(b) && a.stuck === b.stuck && !a.element.contains(b.element)
      && Math.min(a.right, b.right) - Math.max(a.left, b.left) > 2 && Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > 4);
    if (under) tell(`lies on “${under.element.textContent}”`, a.element);
  }
  return faults;
}
