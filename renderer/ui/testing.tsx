import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { ReactNode } from 'react';
import type { Root } from 'react-dom/client';

let root: Root | undefined;

/** Draws a component into the test's page, in the product's colours. */
export function show(content: ReactNode): HTMLElement {
  const place = document.createElement('div');
  document.body.append(place);
  document.documentElement.dataset.product = 'editor';
  root = createRoot(place);
  flushSync(() => root?.render(content));
  return place;
}

/** Takes away what {@link show} drew. */
export function clearPage(): void {
  root?.unmount();
  document.body.replaceChildren();
}
