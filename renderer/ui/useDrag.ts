import { useRef } from 'react';
import type { PointerEvent } from 'react';
import { flushSync } from 'react-dom';
import { isBesideHand, takeKeys } from './keys';

export interface Movement {
  /** Pixels since the press. */
  dx: number;
  dy: number;
  /** Pixels on the page. */
  x: number;
  y: number;
  ctrlKey: boolean;
}

export interface Drag {
  onMove: (movement: Movement) => void;
  /** Null when Escape or the system took the pointer away. */
  onEnd: (movement: Movement | null) => void;
  /** Nothing changes meanwhile, as with a playhead: keys do what they always do. */
  isLook?: boolean;
}

/** Follows the pointer from a press on an element until it is let go, wherever it goes meanwhile. */
export function useDrag(): (event: PointerEvent<HTMLElement | SVGElement>, drag: Drag) => void {
  const running = useRef<(movement: Movement | null) => void>(undefined);
  return (event, { onMove, onEnd, isLook }) => {
    if (event.button !== 0) return;
    event.stopPropagation();
    running.current?.(null);
    const { pointerId, clientX, clientY } = event;
    // What is drawn with SVG tells the same of the pointer, but for its type.
    const currentTarget = event.currentTarget as HTMLElement;
    currentTarget.setPointerCapture(pointerId);
    const cursorOver = (element: Element) => getComputedStyle(element).cursor;
    const { cursor } = currentTarget.style;
    // Whoever follows the pointer gives it its look, too. That of what was pressed stays.
    const pressed = cursorOver(event.target as Element);
    if (pressed !== cursorOver(currentTarget)) currentTarget.style.cursor = pressed;
    const movement = ({ clientX: x, clientY: y, ctrlKey }: globalThis.PointerEvent) => ({ dx: x - clientX, dy: y - clientY, x, y, ctrlKey });
    const listening = new AbortController();
    const end = (last: Movement | null) => {
      if (listening.signal.aborted) return;
      listening.abort();
      freeKeys();
      try {
        onEnd(last);
      } finally {
        // All that lies in the element takes its pointer from there: whoever measures the page before would wait for that.
        currentTarget.style.cursor = cursor;
      }
    };
    const freeKeys = takeKeys('drag', (pressed) => {
      if (pressed.key === 'Escape') end(null);
      return pressed.key === 'Escape' || (!isLook && isBesideHand(pressed));
    });
    running.current = end;
    const { signal } = listening;
    // React would draw a movement only after the frame in which it was heard.
    currentTarget.addEventListener('pointermove', (moved) => flushSync(() => onMove(movement(moved))), { signal });
    currentTarget.addEventListener('pointerup', (up) => end(movement(up)), { signal });
    // Of an element that went meanwhile, the page itself is told.
    document.addEventListener('lostpointercapture', ({ target }) => { if (target === currentTarget || target === document) end(null); }, { signal });
  };
}
