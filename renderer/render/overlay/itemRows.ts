import type { LayerAppearance } from '../../../src/core/model/graphics';
import { titleScale } from '../../../src/core/model/titleScale';
import type { GraphicDrawItem } from '../../model/titles/layout';
import type { Rows } from '../rows';
import { joinedRows, rowsWithin } from '../rows';
import { itemBox } from './itemBox';

/** A blur is seen as far as three deviations, which are half of it each. */
const BLUR_REACH = 1.5;

/** How far a layer reaches out of its box, in pixels of a title at full size. Letters may by their own height. */
function reachOf({ strokes, backgroundEnabled, backgroundSize, shadowEnabled, shadowDistance, shadowSize, shadowBlur }: LayerAppearance, letters: number): number {
  const stroke = Math.max(0, ...strokes.map(({ enabled, width }) => (enabled ? width : 0)));
  const shadow = shadowEnabled ? Math.abs(shadowDistance) + shadowSize + BLUR_REACH * shadowBlur : 0;
  return Math.max(letters + stroke, backgroundEnabled ? backgroundSize : 0) + shadow;
}

/** The rows on which a part of a title may be drawn. */
function rowsOfItem(item: GraphicDrawItem, width: number, height: number): Rows {
  // A path's lines go wherever they are told, and the outline of a sharp corner reaches far beyond it.
  if (item.kind === 'path' || item.kind === 'polygon') return [0, height];
  const { y, w, h } = itemBox(item, width, height);
  const { textStyle, sx = 1 } = item;
  const letters = textStyle ? textStyle.fontSize + Math.abs(textStyle.baselineShift) : 0;
  // A pixel for soft edges.
  const reach = reachOf(item.appearance, letters) * titleScale(width, height) * Math.max(1, sx) + 1;
  const half = item.rotation % 180 === 0 ? h / 2 + reach : Math.hypot(w / 2 + reach, h / 2 + reach);
  return [y + h / 2 - half, y + h / 2 + half];
}

/** The rows on which a title may be drawn. */
export const rowsOfItems = (items: readonly GraphicDrawItem[], width: number, height: number): Rows =>
  rowsWithin(joinedRows(items.map((item) => rowsOfItem(item, width, height))), height);
