import { useEffect, useEffectEvent } from 'react';

/**
 * Enters what somebody typed before a press elsewhere is heard. That may choose another clip or move the playhead, and a field
 * loses the focus only afterwards: its text would go to what is shown then.
 */
export function useEnterFirst(isTyped: boolean, enter: () => void): void {
  const latest = useEffectEvent(enter);
  useEffect(() => {
    if (!isTyped) return undefined;
    const press = ({ target }: Event) => { if (target !== document.activeElement) latest(); };
    window.addEventListener('pointerdown', press, { capture: true });
    return () => window.removeEventListener('pointerdown', press, { capture: true });
  }, [isTyped]);
}
