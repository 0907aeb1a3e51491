/** The element on which something happened, or the one around it that fits. */
export const around = ({ target }: { target: EventTarget | null }, selector: string): HTMLElement | null =>
  (target instanceof Element ? target.closest<HTMLElement>(selector) : null);
