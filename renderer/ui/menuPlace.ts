import { runsLeftwards } from './direction';

/** Sizes in pixels, as controls.css draws the roomy menu. */
export const MENU_WIDTH = 240;
const ROW = 34;
const PADDING = 12;
const MARGIN = 4;

export interface Size {
  width: number;
  height: number;
}

/** The size that a menu of `entries` rows is placed with, separators counted as rows. */
export function menuSize(entries: number): Size {
  return { width: MENU_WIDTH, height: ROW * entries + PADDING };
}

/** The corner nearest to the wished one at which the whole menu stays inside the window. */
export function insideWindow(x: number, y: number, menu: Size, around: Size): { left: number; top: number } {
  return {
    left: Math.max(MARGIN, Math.min(x, around.width - menu.width - MARGIN)),
    top: Math.max(MARGIN, Math.min(y, around.height - menu.height - MARGIN)),
  };
}

/** The most that a menu can be high from there on. */
export const roomBelow = (top: number, around: Size): number => around.height - top - MARGIN;

/** Where a menu opens that begins where its opener does, as in a menu bar. */
export function belowStart(opener: Element): { x: number; y: number } {
  const { left, right, bottom } = opener.getBoundingClientRect();
  return { x: runsLeftwards(opener) ? right - MENU_WIDTH : left, y: bottom };
}
