/** Within these, desktops count two presses as a double-click. */
const DOUBLE_CLICK = { pixels: 5, milliseconds: 500 };

const PRESS = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click', 'dblclick'] as const;

/**
 * For what a press has closed: the second press of a double-click meant that too, and not what lies there by then. The page
 * hears nothing of it.
 */
export function takeSecondPress(first: MouseEvent): void {
  const listening = new AbortController();
  let isSecond = false;
  const take = (event: MouseEvent) => {
    if (event.type === 'pointerdown') {
      isSecond = !isSecond && event.timeStamp - first.timeStamp < DOUBLE_CLICK.milliseconds
        && Math.hypot(event.clientX - first.clientX, event.clientY - first.clientY) < DOUBLE_CLICK.pixels;
      if (!isSecond) listening.abort();
    }
    // The system says itself whether it was one, but not before the end of the press.
    if (event.type === 'click' && event.detail < 2) listening.abort();
    if (!isSecond || listening.signal.aborted) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of PRESS) window.addEventListener(type, take, { capture: true, signal: listening.signal });
}
