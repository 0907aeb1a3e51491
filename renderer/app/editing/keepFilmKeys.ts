import type { MouseEvent } from 'react';

/** Whoever presses this element with the mouse goes on with the film's keys, not with those of the element or of a text field. */
export function keepFilmKeys(event: MouseEvent): void {
  event.preventDefault();
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
