import { useCallback, useRef, useState } from 'react';
import type { ReactNode, SyntheticEvent } from 'react';
import { createPortal } from 'react-dom';
import { wasByKey } from './keys';
import { takeSecondPress } from './takeSecondPress';

/**
 * React lets events of a floating thing climb to the component that drew it, where a press would mean another thing. Only
 * that way ends here: the page's own listeners, such as the one for keys, still hear them.
 */
const stop = (event: SyntheticEvent) => { event.isPropagationStopped = () => true; };
const kept = {
  onPointerDown: stop, onMouseDown: stop, onClick: stop, onDoubleClick: stop, onContextMenu: stop, onKeyDown: stop,
};

/**
 * Draws what floats above the whole window: last in the page, free of the clipping, the opacity and the direction of
 * the place that opened it, but in that place's density.
 */
export function Layer({ children }: { children: ReactNode }) {
  /** Undefined until the opener is in the page. */
  const [density, setDensity] = useState<string | null>();
  const opener = useCallback((element: HTMLElement | null) => {
    if (element) setDensity(element.closest('[data-density]')?.getAttribute('data-density') ?? null);
  }, []);
  const pressed = useRef<PointerEvent>(undefined);
  const layer = useCallback(() => () => { if (pressed.current && !wasByKey()) takeSecondPress(pressed.current); }, []);
  return (
    <>
      <span ref={opener} hidden />
      {density !== undefined && createPortal(
        <div
          ref={layer} className="mv-layer" data-density={density ?? undefined} {...kept}
          onPointerDownCapture={({ nativeEvent }) => { pressed.current = nativeEvent; }}
        >
          {children}
        </div>,
        document.body,
      )}
    </>
  );
}
