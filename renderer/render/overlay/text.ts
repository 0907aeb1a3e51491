/*
 * Sets a text on lines, places the block on the frame and draws it. Measuring and drawing share
 * the same two steps, setting and placing, so a measured box matches the drawn one. Setting leaves
 * the font and spacing on the context, and drawing relies on finding them there. Lines are laid
 * out horizontally even for vertical text, which is turned as a whole just before it is drawn. The
 * shadow and the letters walk the lines through one function, so they coincide.
 */
import type { TextStyle } from '../../../src/core/model/graphics';
import { titleScale } from '../../../src/core/model/titleScale';
import type { GraphicDrawItem } from '../../model/titles/layout';
import type { Box, Context } from './canvas';
import { applyFill, canvasFont, castShadow, drawBackground, followText, radians, rotateAbout, withShadow } from './canvas';
import type { TextRun } from './textRuns';
import { drawRuns, runsOf, widthOfRuns } from './textRuns';

/** Where a text stands, in pixels, before it is rotated. */
export interface TextBox extends Box {
  /** The x that its lines are aligned to. */
  anchorX: number;
  top: number;
}

/** A text set on lines, in pixels. Its own x runs along the lines, whichever way they run on the frame. */
interface TextBlock {
  lines: { runs: TextRun[]; width: number }[];
  lineHeight: number;
  /**
   * Width of the widest line. For vertical text this becomes the box's height, and the height
   * below its width.
   */
  length: number;
  height: number;
  scale: number;
}

/**
 * The share of a line's free space that goes before it: 60 free pixels put a centred line at 30.
 * Justified lines start at 0 and are widened between words instead.
 */
const ALIGNED = { left: 0, justify: 0, center: 0.5, right: 1 };
/** Raised and lowered text is smaller, and stands this much lower, in ems of the full size. */
const RAISED_SIZE = 0.6;
const LOWERED_BY = 0.45;
/** Lines are a fifth taller than the type, half of it above: so letters stand in the middle of the box behind them. */
const SPACE_ABOVE = 0.1;

/** Takes the text's font and sets it on lines. */
function setLines(context: Context, item: GraphicDrawItem, style: TextStyle, frameWidth: number, frameHeight: number): TextBlock {
  const scale = titleScale(frameWidth, frameHeight) * (item.sx ?? 1);
  const raised = style.superscript || style.subscript;
  // The font, caps and letter spacing must be set before the runs are measured, since the widths
  // depend on them. They stay set when this returns, so a caller that only measures has to save
  // and restore the context.
  context.font = canvasFont(style, scale * (raised ? RAISED_SIZE : 1));
  context.fontVariantCaps = style.smallCaps ? 'small-caps' : 'normal';
  context.letterSpacing = `${(style.tracking + style.kerning) * scale * 0.01}px`;
  const text = style.allCaps ? (item.text ?? '').toLocaleUpperCase() : item.text ?? '';
  const lines = text.split('\n').map((line) => {
    const runs = runsOf(context, line, style.orientation === 'vertical');
    return { runs, width: widthOfRuns(context, runs) };
  });
  // Raised and lowered text keeps the line height of the full size. A size of 50 with no leading
  // at scale 1 gives 60 pixels.
  const lineHeight = (style.fontSize * 1.2 + style.leading) * scale;
  return {
    lines, lineHeight, scale,
    length: Math.max(0, ...lines.map((line) => line.width)),
    height: lineHeight * lines.length,
  };
}

/**
 * Finds the block's box from the anchor point where the item has one, and otherwise from the
 * item's own position. Each axis decides this for itself, so an item may have only one of ax and
 * ay.
 */
function placeBlock(item: GraphicDrawItem, style: TextStyle, block: TextBlock, frameWidth: number, frameHeight: number): TextBox {
  const aligned = ALIGNED[style.align];
  if (style.orientation === 'vertical') {
    // The lines run downwards, so the block's length is the box's height. Alignment does not move
    // this box; it acts later, within the block.
    const [w, h] = [block.height, block.length];
    const [anchorX = 0, anchorY = 0] = item.anchor ?? [];
    const x = item.ax === undefined ? item.x * frameWidth : item.ax * frameWidth - w * anchorX;
    const top = item.ay === undefined ? item.y * frameHeight : item.ay * frameHeight - h * anchorY;
    return { x, y: top, w, h, anchorX: x, top };
  }
  // The horizontal anchor follows the alignment rather than the item's anchor: with ax at pixel
  // 500 and a block 200 long, centred text starts at 400 and right-aligned text at 300.
  const anchorX = (item.ax ?? item.x + item.width * aligned) * frameWidth;
  const top = item.ay === undefined ? item.y * frameHeight : item.ay * frameHeight - block.height * (item.anchor?.[1] ?? 0);
  return { x: anchorX - block.length * aligned, y: top, w: block.length, h: block.height, anchorX, top };
}

/** The box of a text's lines on a frame of this size. */
export function measureTextLayer(context: Context, item: GraphicDrawItem, frameWidth: number, frameHeight: number): TextBox {
  if (!item.textStyle) return { x: 0, y: 0, w: 0, h: 0, anchorX: 0, top: 0 };
  context.save();
  const block = setLines(context, item, item.textStyle, frameWidth, frameHeight);
  context.restore();
  return placeBlock(item, item.textStyle, block, frameWidth, frameHeight);
}

export function drawTextLayer(context: Context, item: GraphicDrawItem, frameWidth: number, frameHeight: number): void {
  const { appearance, textStyle: style, opacity } = item;
  if (!style || !item.text) return;
  context.save();
  const block = setLines(context, item, style, frameWidth, frameHeight);
  const box = placeBlock(item, style, block, frameWidth, frameHeight);
  rotateAbout(context, box, item.rotation);
  context.globalAlpha = opacity;
  drawBackground(context, appearance, box, block.scale, opacity);
  context.translate(box.x, box.y);
  if (style.orientation === 'vertical') {
    // From the box's top right corner, a quarter turn clockwise makes x run down and y run left,
    // so the first line is the rightmost column.
    context.translate(box.w, 0);
    context.rotate(radians(90));
  }
  drawLines(context, item, style, block);
  context.restore();
}

/** Draws the lines from the context's origin. */
function drawLines(context: Context, { appearance }: GraphicDrawItem, style: TextStyle, block: TextBlock): void {
  const strokes = appearance.strokes.filter((stroke) => stroke.enabled && stroke.width > 0);
  const widest = Math.max(0, ...strokes.map((stroke) => stroke.width)) * block.scale;
  // With strokes, or a size of its own, the shadow is cast once from the whole silhouette.
  // Otherwise the fill casts it while being drawn.
  const shadowApart = appearance.shadowEnabled && (strokes.length > 0 || appearance.shadowSize > 0);
  if (shadowApart) {
    // Some letters reach out of their lines.
    const reach = widest + style.fontSize * block.scale;
    const area = { x: -reach, y: -reach, w: block.length + 2 * reach, h: block.height + 2 * reach };
    castShadow(context, appearance, block.scale, area, (shadow, grow) => {
      copyTypeSettings(context, shadow);
      eachLine(shadow, style, block, (runs, x, y) => {
        if (appearance.fillEnabled) drawRuns(shadow, runs, x, y, 'fillText');
        shadow.lineWidth = 2 * (widest + grow);
        if (widest + grow > 0) drawRuns(shadow, runs, x, y, 'strokeText');
      });
    });
  }
  applyFill(context, appearance, { x: 0, y: 0, w: block.length, h: block.height });
  context.lineJoin = 'round';
  eachLine(context, style, block, (runs, x, y, width) => {
    // Strokes come before the fill, which covers the half of each that lies inside the letters.
    // Later strokes are painted over earlier ones.
    for (const stroke of strokes) {
      context.strokeStyle = stroke.color;
      context.lineWidth = 2 * stroke.width * block.scale;
      drawRuns(context, runs, x, y, 'strokeText');
    }
    const own = shadowApart ? { ...appearance, shadowEnabled: false } : appearance;
    if (appearance.fillEnabled) withShadow(context, own, block.scale, () => drawRuns(context, runs, x, y, 'fillText'));
    if (style.underline) {
      context.fillRect(x, y + 0.92 * block.lineHeight, width, Math.max(1, style.fontSize * block.scale * 0.05));
    }
  });
}

/**
 * Gives the shadow's context the settings that the runs were measured with; otherwise its letters
 * would drift from the real ones.
 */
function copyTypeSettings(from: Context, to: Context): void {
  to.font = from.font;
  to.fontVariantCaps = from.fontVariantCaps;
  to.letterSpacing = from.letterSpacing;
  to.lineJoin = 'round';
}

function eachLine(
  context: Context, style: TextStyle, { lines, lineHeight, length, scale }: TextBlock,
  draw: (runs: TextRun[], x: number, y: number, width: number) => void,
): void {
  context.textBaseline = 'top';
  context.textAlign = 'left';
  const texts = lines.map(({ runs }) => runs.map((run) => run.text).join(''));
  // Moves the text down from the line's top; a positive baseline shift lifts it. Lowered text of
  // size 100 without a shift starts 10 + 45 = 55 down, before scaling.
  const lowered = (SPACE_ABOVE + (style.subscript ? LOWERED_BY : 0)) * style.fontSize - style.baselineShift;
  lines.forEach(({ runs, width }, i) => {
    const gaps = runs.reduce((sum, run) => sum + run.text.split(' ').length - 1, 0);
    // The last line and lines without spaces keep their natural width. Elsewhere the spaces share
    // what is missing: a line of 240 in a block of 300 with 3 spaces gets 20 pixels more at each.
    const justified = style.align === 'justify' && i < lines.length - 1 && gaps > 0;
    followText(context, texts[i]!, texts.join('\n'));
    context.wordSpacing = `${justified ? (length - width) / gaps : 0}px`;
    draw(runs, (length - width) * ALIGNED[style.align], i * lineHeight + lowered * scale, justified ? length : width);
  });
}
