import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { ReactNode } from 'react';
import type { Root } from 'react-dom/client';
import { cdp } from 'vitest/browser';
import type {} from '@vitest/browser-playwright';

const roots: Root[] = [];

/** Draws a component into the test's page, in the product's colours. */
export function show(content: ReactNode): HTMLElement {
  const place = document.createElement('div');
  document.body.append(place);
  document.documentElement.dataset.product = 'editor';
  const root = createRoot(place);
  roots.push(root);
  flushSync(() => root.render(content));
  return place;
}

/** Takes away all that {@link show} drew. */
export function clearPage(): void {
  for (const root of roots.splice(0)) root.unmount();
  document.body.replaceChildren();
}

/** What is looked at for everyone's use: not a tip, which comes where another test has left the mouse, and lies above the page. */
export const WHOLE_PAGE = { include: ['body'], exclude: ['.mv-tip'] };

/** What a page hears as its window comes forward again: the same control gets the focus. */
export function comeForward(): void {
  window.dispatchEvent(new Event('focus'));
  document.activeElement?.dispatchEvent(new FocusEvent('focusin', { bubbles: true }));
}

export interface Point {
  x: number;
  y: number;
}

/** The middle of an element, or a point at a share of its width. */
export function pointOn(element: Element | null | undefined, across = 0.5): Point {
  if (!element) throw new Error('The element is not in the page');
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width * across, y: top + height / 2 };
}

let held = false;

/** Keys that are held while the mouse does something. */
export const HELD = { none: 0, alt: 1, ctrl: 2, shift: 8 };

/** The real mouse: moves it, and presses or releases its main button. */
export async function mouse(type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', { x, y }: Point, modifiers = HELD.none): Promise<void> {
  if (type !== 'mouseMoved') held = type === 'mousePressed';
  const frame = window.frameElement?.getBoundingClientRect() ?? { left: 0, top: 0 };
  const button = held || type === 'mouseReleased' ? 'left' : 'none';
  await cdp().send('Input.dispatchMouseEvent', {
    type, x: x + frame.left, y: y + frame.top, button, buttons: held ? 1 : 0, clickCount: button === 'left' ? 1 : 0, modifiers,
  });
  // Movements within one frame are told as one.
  await new Promise(requestAnimationFrame);
}

/** Presses on the first point and lets go on the last, through all between. */
export async function drag(...points: readonly Point[]): Promise<void> {
  const [first, last] = [points[0], points.at(-1)];
  if (!first || !last) return;
  await mouse('mouseMoved', first);
  await mouse('mousePressed', first);
  for (const point of points) await mouse('mouseMoved', point);
  await mouse('mouseReleased', last);
}
