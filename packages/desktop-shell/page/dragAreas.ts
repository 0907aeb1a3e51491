import type { HostConnection } from './connection';

/** Whether an element lies in an area that moves the window, by the style `-webkit-app-region`. */
function movesWindow(element: Element | null): boolean {
  for (let at = element; at; at = at.parentElement) {
    const region = getComputedStyle(at).getPropertyValue('-webkit-app-region');
    if (region === 'drag' || region === 'no-drag') return region === 'drag';
  }
  return false;
}

/** Lets areas of a page move the window, which matters most when it has no frame. */
export function followDragAreas(connection: HostConnection): void {
  addEventListener('pointerdown', (event) => {
    const { target, pointerId } = event;
    if (event.button !== 0 || !(target instanceof Element) || !movesWindow(target)) return;
    const [x, y] = [event.screenX - window.screenX, event.screenY - window.screenY];
    const move = ({ screenX, screenY }: PointerEvent) => connection.moveWindow(screenX - x, screenY - y);
    target.setPointerCapture(pointerId);
    addEventListener('pointermove', move);
    addEventListener('lostpointercapture', () => removeEventListener('pointermove', move), { once: true });
  });
}
