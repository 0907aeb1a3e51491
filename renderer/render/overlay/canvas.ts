import { HEAVY_FONTS } from '../../../src/core/model/fonts';
import type { LayerAppearance, TextStyle } from '../../../src/core/model/graphics';
import { fontStack } from './fonts';

export type Surface = HTMLCanvasElement | OffscreenCanvas;
export type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

export const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** The surface's context, at this size and transparent. Resized only when it must be, since that resets everything. */
export function prepareCanvas(surface: Surface, width: number, height: number): Context {
  if (surface.width !== width) surface.width = width;
  if (surface.height !== height) surface.height = height;
  const context = surface.getContext('2d') as Context | null;
  if (!context) throw new Error('2D canvas is unavailable');
  context.clearRect(0, 0, width, height);
  return context;
}

/**
 * Draws onto a surface of this size whose pixels are seen `pixelAspect` times as wide as high. `draw` gets a canvas with square
 * ones, and how large that is.
 */
export function drawSquare<Result>(
  surface: Surface, width: number, height: number, pixelAspect: number, draw: (context: Context, width: number, height: number) => Result,
): Result {
  const context = prepareCanvas(surface, width, height);
  if (pixelAspect === 1) return draw(context, width, height);
  const square = new OffscreenCanvas(Math.max(2, Math.round(width * pixelAspect)), height);
  const result = draw(prepareCanvas(square, square.width, height), square.width, height);
  context.drawImage(square, 0, 0, width, height);
  return result;
}

/** By what a style's name says. */
const WEIGHTS: readonly [RegExp, number][] = [
  [/thin|hairline/i, 100], [/(extra|ultra) ?light/i, 200], [/light/i, 300], [/medium/i, 500], [/(semi|demi) ?bold/i, 600], [/(extra|ultra) ?bold/i, 800],
  [/black|heavy/i, 900], [/bold/i, 700],
];

/** So that the system's letters, which stand in for scripts that heavy families lack, are bold as well. From 600 on, the browser would thicken the families too. */
const HEAVY_WEIGHT = 590;

const weightOf = ({ fontFamily, fontStyle }: Pick<TextStyle, 'fontFamily' | 'fontStyle'>): number =>
  WEIGHTS.find(([name]) => name.test(fontStyle))?.[1] ?? (HEAVY_FONTS.has(fontFamily) ? HEAVY_WEIGHT : 400);

export function canvasFont(style: Pick<TextStyle, 'fontFamily' | 'fontStyle' | 'fontSize' | 'fauxBold' | 'fauxItalic'>, scale: number): string {
  const italic = style.fauxItalic || /italic|oblique/i.test(style.fontStyle);
  const weight = Math.max(weightOf(style), style.fauxBold ? 700 : 0);
  const size = Math.max(1, style.fontSize * scale);
  return `${italic ? 'italic ' : ''}${weight} ${size}px ${fontStack(style.fontFamily)}`;
}

/** With the marks that say so without being seen. */
const RIGHT_TO_LEFT = String.raw`[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}\u200F\u061C]`;
const HAS_RIGHT_TO_LEFT = new RegExp(RIGHT_TO_LEFT, 'u');
const BEGINS_RIGHT_TO_LEFT = new RegExp(String.raw`^[^\p{L}\u200E\u200F\u061C]*${RIGHT_TO_LEFT}`, 'u');

/**
 * Lets a line run as its own letters do: a surface would follow the language of the window. One that only begins with a
 * foreign name runs as the text that it belongs to.
 */
export const followText = (context: Context, line: string, text: string): void => {
  const isLeftwards = BEGINS_RIGHT_TO_LEFT.test(line) || (HAS_RIGHT_TO_LEFT.test(line) && BEGINS_RIGHT_TO_LEFT.test(text));
  context.direction = isLeftwards ? 'rtl' : 'ltr';
};

/** "#rgb" or "#rrggbb" with an opacity from 0 to 1. */
export function rgbaColor(color: string, opacity: number): string {
  const digits = color.slice(1);
  const full = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  const bytes = [0, 2, 4].map((at) => Number.parseInt(full.slice(at, at + 2), 16) || 0);
  return `rgba(${bytes.join(', ')}, ${Math.min(1, Math.max(0, opacity))})`;
}

/** Pixels by which a layer's shadow lies beside it. An angle of 90° casts it down. */
function shadowOffset({ shadowAngle, shadowDistance }: LayerAppearance, scale: number): [x: number, y: number] {
  const angle = radians(shadowAngle);
  return [Math.cos(angle) * shadowDistance * scale, Math.sin(angle) * shadowDistance * scale];
}

/** Draws with the layer's shadow. */
export function withShadow(context: Context, appearance: LayerAppearance, scale: number, draw: () => void): void {
  if (appearance.shadowEnabled) {
    context.shadowColor = rgbaColor(appearance.shadowColor, appearance.shadowOpacity);
    context.shadowBlur = appearance.shadowBlur * scale;
    [context.shadowOffsetX, context.shadowOffsetY] = shadowOffset(appearance, scale);
  }
  draw();
  context.shadowColor = 'transparent';
}

/** A transparent surface of the same size, on which everything lands at the same place. */
export function surfaceLike(context: Context): OffscreenCanvasRenderingContext2D {
  const { width, height } = context.canvas;
  const scratch = prepareCanvas(new OffscreenCanvas(width, height), width, height) as OffscreenCanvasRenderingContext2D;
  scratch.setTransform(context.getTransform());
  return scratch;
}

/**
 * Casts the shadow of a whole layer before the layer is drawn, so that it falls on nothing that belongs to the layer.
 * `draw` paints the layer's outline with the colours that are set, wider by the given pixels on every side; unwidened,
 * it lies in the box.
 */
export function castShadow(
  context: Context, appearance: LayerAppearance, scale: number, box: Box, draw: (context: Context, grow: number) => void,
): void {
  const grow = appearance.shadowSize * scale;
  // A canvas shadow's blur is twice the deviation, and nothing is seen beyond three deviations.
  const deviation = (appearance.shadowBlur * scale) / 2;
  // What is blurred needs no more pixels than two for each deviation: on a whole frame's it takes 50 ms.
  const shrink = Math.min(1, 2 / Math.max(deviation, 1));
  const onOutline = new DOMMatrix().scale(shrink).multiply(context.getTransform());
  const [offsetX, offsetY] = shadowOffset(appearance, scale);
  const { width, height } = context.canvas;
  // Only what falls into the frame: a ticker is longer than any surface can be.
  const seen = areaOf({ x: -offsetX, y: -offsetY, w: width, h: height }, 3 * deviation, new DOMMatrix().scale(shrink));
  const area = common(areaOf(box, grow + 3 * deviation, onOutline), seen);
  if (area.w <= 0 || area.h <= 0) return;
  const outline = prepareCanvas(new OffscreenCanvas(area.w, area.h), area.w, area.h);
  outline.setTransform(new DOMMatrix().translate(-area.x, -area.y).multiply(onOutline));
  outline.fillStyle = rgbaColor(appearance.shadowColor, 1);
  outline.strokeStyle = outline.fillStyle;
  draw(outline, grow);
  const blurred = prepareCanvas(new OffscreenCanvas(area.w, area.h), area.w, area.h);
  blurred.filter = `blur(${deviation * shrink}px)`;
  blurred.drawImage(outline.canvas, 0, 0);
  context.save();
  context.setTransform(1 / shrink, 0, 0, 1 / shrink, offsetX, offsetY);
  context.globalAlpha *= appearance.shadowOpacity;
  context.drawImage(blurred.canvas, area.x, area.y);
  context.restore();
}

/** The whole pixels that a box covers on the surface, with a margin in the box's own pixels. */
function areaOf({ x, y, w, h }: Box, margin: number, onSurface: DOMMatrix): Box {
  const corners = [x - margin, x + w + margin].flatMap((left) =>
    [y - margin, y + h + margin].map((top) => onSurface.transformPoint({ x: left, y: top })));
  const [xs, ys] = [corners.map((corner) => corner.x), corners.map((corner) => corner.y)];
  const [left, top] = [Math.floor(Math.min(...xs)), Math.floor(Math.min(...ys))];
  return { x: left, y: top, w: Math.ceil(Math.max(...xs)) - left + 1, h: Math.ceil(Math.max(...ys)) - top + 1 };
}

/** What lies in both boxes; without a width or a height where nothing does. */
function common(a: Box, b: Box): Box {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)];
  return { x, y, w: Math.min(a.x + a.w, b.x + b.w) - x, h: Math.min(a.y + a.h, b.y + b.h) - y };
}

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Takes the layer's colour or gradient, spread over the box, as the colour to fill with. */
export function applyFill(context: Context, appearance: LayerAppearance, { x, y, w, h }: Box): void {
  const { fillKind, gradientStops } = appearance;
  if (fillKind === 'solid') {
    context.fillStyle = appearance.fillColor;
    return;
  }
  const [centerX, centerY] = [x + w / 2, y + h / 2];
  const angle = radians(appearance.gradientAngle);
  const [dx, dy] = [(Math.cos(angle) * w) / 2, (Math.sin(angle) * h) / 2];
  const gradient = fillKind === 'linear-gradient'
    ? context.createLinearGradient(centerX - dx, centerY - dy, centerX + dx, centerY + dy)
    : context.createRadialGradient(centerX, centerY, 0, centerX, centerY, Math.max(w, h) / 2);
  for (const stop of gradientStops) {
    gradient.addColorStop(Math.min(1, Math.max(0, stop.offset)), rgbaColor(stop.color, stop.opacity ?? 1));
  }
  context.fillStyle = gradient;
}

/** Turns everything drawn from now on about the middle of the box. */
export function rotateAbout(context: Context, { x, y, w, h }: Box, degrees: number): void {
  context.translate(x + w / 2, y + h / 2);
  context.rotate(radians(degrees));
  context.translate(-x - w / 2, -y - h / 2);
}

/** The box behind a layer, larger on every side. */
export function drawBackground(context: Context, appearance: LayerAppearance, box: Box, scale: number, opacity: number): void {
  if (!appearance.backgroundEnabled) return;
  const margin = appearance.backgroundSize * scale;
  context.globalAlpha = opacity * appearance.backgroundOpacity;
  context.fillStyle = appearance.backgroundColor;
  context.beginPath();
  context.roundRect(
    box.x - margin, box.y - margin, box.w + 2 * margin, box.h + 2 * margin, appearance.backgroundCornerRadius * scale);
  context.fill();
  context.globalAlpha = opacity;
}
