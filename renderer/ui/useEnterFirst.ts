import { useEffect, useEffectEvent } from 'react';
import { flushSync } from 'react-dom';

const typed = new Set<() => void>();

/** Enters what somebody typed into a field and hasn't left. */
export function enterTyped(): void {
  // Drawn at once: where a command takes the focus away, the field would enter its text again.
  if (typed.size > 0) flushSync(() => { for (const enter of typed) enter(); });
}

/**
 * Enters what somebody typed before a press elsewhere or a command's key is heard. That may choose another clip, move the playhead
 * or save the film, and a field loses the focus only afterwards, if at all: its text would go to what is shown then.
 */
export function useEnterFirst(isTyped: boolean, enter: () => void): void {
  const latest = useEffectEvent(enter);
  useEffect(() => {
    if (!isTyped) return undefined;
    const own = () => latest();
    const press = ({ target }: Event) => { if (target !== document.activeElement) latest(); };
    typed.add(own);
    window.addEventListener('pointerdown', press, { capture: true });
    return () => {
      typed.delete(own);
      window.removeEventListener('pointerdown', press, { capture: true });
    };
  }, [isTyped]);
}
