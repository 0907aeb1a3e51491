import type { CaptionStyle } from '../../../src/core/model/captions';
import type { FrameCaption, FrameGraph } from '../../../src/core/model/frameGraph';
import { titleScale } from '../../../src/core/model/titleScale';
import type { Rows } from '../rows';
import { joinedRows, rowsWithin } from '../rows';
import type { Context } from './canvas';
import { drawSquare, followText, rgbaColor } from './canvas';
import { fontStack } from './fonts';

interface SetCaption {
  caption: FrameCaption;
  style: CaptionStyle;
  lines: string[];
  /** Pixels. */
  size: number;
  lineHeight: number;
  /** Between the frame's edges and captions without a place of their own. */
  margin: number;
  /** The outline's width, or how far a shadow falls. */
  edge: number;
}

/**
 * Where a line may go on below: behind a space, and between signs of the scripts that write none. Katakana, which writes foreign
 * names, stays together, and no line begins with a small sign.
 */
const BREAKS = new RegExp([
  String.raw`(?<=\s)`,
  String.raw`(?<=[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}ー、。！？」』）])(?=[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}「『（])(?![ぁぃぅぇぉっゃゅょゎヵヶ々])(?!(?<=[\p{sc=Katakana}ー])\p{sc=Katakana})`,
].join('|'), 'u');

/** Finds the words of scripts such as Thai, which write no spaces between them. */
const WORDS = new Intl.Segmenter(undefined, { granularity: 'word' });

/** The line as it is, where it fits the frame; otherwise broken into lines that fit its safe area. */
function linesInFrame(context: Context, line: string, frame: number, safe: number): string[] {
  const widthOf = (text: string) => context.measureText(text.trimEnd()).width;
  if (widthOf(line) <= frame) return [line];
  const parts = line.split(BREAKS).flatMap((part) => (widthOf(part) <= safe ? part : Array.from(WORDS.segment(part), ({ segment }) => segment)));
  const lines = [''];
  for (const part of parts) {
    if (lines.at(-1) && widthOf(lines.at(-1) + part) > safe) lines.push(part);
    else lines[lines.length - 1] += part;
  }
  return lines.map((each) => each.trimEnd());
}

/**
 * Draws a frame's captions. Those without a place of their own are stacked, so that none covers another. Answers the rows on
 * which they may stand.
 */
export function drawCaptions(
  context: Context, captions: readonly FrameCaption[], styles: Readonly<Record<string, CaptionStyle>>,
  width: number, height: number,
): Rows {
  const scale = titleScale(width, height);
  const rows: Rows[] = [];
  const [firstStyle] = Object.values(styles);
  /** Pixels taken by the captions before, at each edge. */
  const stacked = { top: 0, middle: 0, bottom: 0 };
  for (const caption of captions) {
    const ownStyle = styles[caption.styleId ?? ''] ?? firstStyle;
    if (!ownStyle) continue;
    const style = { ...ownStyle, verticalAlign: caption.verticalAlign ?? ownStyle.verticalAlign };
    const size = style.fontSize * scale;
    context.font = fontOf(style, size, { isBold: caption.bold !== undefined });
    const room = width - size / 2;
    const safe = Math.min(room, width * (1 - style.safeMarginPercent / 50));
    const lines = caption.text.split('\n').flatMap((line) => linesInFrame(context, line, room, safe));
    const set = {
      caption, style, lines, size, lineHeight: 1.25 * size, margin: (style.safeMarginPercent / 100) * height, edge: style.edgeWidth * scale,
    };
    const baseline = firstBaseline(set, height);
    if (caption.y !== undefined) {
      rows.push(drawCaption(context, set, baseline, width));
      continue;
    }
    const { verticalAlign } = style;
    rows.push(drawCaption(context, set, baseline + (verticalAlign === 'top' ? 1 : -1) * stacked[verticalAlign], width));
    stacked[verticalAlign] += (set.lines.length + 0.5) * set.lineHeight;
  }
  return rowsWithin(joinedRows(rows), height);
}

const fontOf = ({ fontFamily }: CaptionStyle, size: number, { isItalic = false, isBold = false }): string =>
  `${isItalic ? 'italic ' : ''}${isBold ? 700 : 500} ${size}px ${fontStack(fontFamily)}`;

/** Letters that are drawn in one go. */
interface Piece {
  text: string;
  font: string;
  /** Absent: that of the style. */
  color?: string;
  /** Pixels from the line's left edge. */
  left: number;
}

interface SetLine {
  text: string;
  /** Pixels. */
  width: number;
  pieces: Piece[];
}

/** Parts a line where its letters become slanted or bold, or another speaker's colour begins. `first`: its first letter in the caption's text. */
function setLine(
  context: Context, { caption: { text, colors = [], italic = [], bold = [] }, style, size }: SetCaption, line: string, first: number,
): SetLine {
  followText(context, line, text);
  const isWithin = (turns: number[], letter: number) => turns.filter((turn) => turn <= letter).length % 2 === 1;
  const end = first + line.length;
  const turns = [...italic, ...bold, ...colors.map(({ from }) => from)].filter((turn) => turn > first && turn < end).sort((a, b) => a - b);
  let width = 0;
  const pieces = [first, ...turns].map((from, i) => {
    const font = fontOf(style, size, { isItalic: isWithin(italic, from), isBold: isWithin(bold, from) });
    context.font = font;
    const piece = { text: text.slice(from, turns[i] ?? end), font, color: colors.findLast((color) => color.from <= from)?.color, left: width };
    width += context.measureText(piece.text).width;
    return { ...piece, right: width };
  });
  const isLeftwards = context.direction === 'rtl';
  return { text: line, width, pieces: pieces.map(({ right, ...piece }) => (isLeftwards ? { ...piece, left: width - right } : piece)) };
}

function firstBaseline({ caption, style, lines, size, lineHeight, margin }: SetCaption, height: number): number {
  // Files put captions at the very edge, as by "line:0%": its letters would stand above the frame.
  if (caption.y !== undefined) return Math.max(size, Math.min(height - size / 4 - (lines.length - 1) * lineHeight, caption.y * height));
  if (style.verticalAlign === 'top') return margin + lineHeight;
  if (style.verticalAlign === 'middle') return height / 2;
  return height - margin - (lines.length - 1) * lineHeight;
}

/** Writes a line with what makes it stand out from the picture. `x`: its left edge. */
function writeLine(context: Context, { pieces }: SetLine, { style, edge }: SetCaption, x: number, baseline: number): void {
  const write = (how: 'fillText' | 'strokeText', ink?: string, aside = 0) => {
    for (const piece of pieces) {
      context.font = piece.font;
      context.fillStyle = ink ?? style.color;
      // A surface ignores what is no colour.
      if (!ink && piece.color) context.fillStyle = piece.color;
      context[how](piece.text, x + piece.left + aside, baseline + aside);
    }
  };
  switch (style.edgeStyle) {
    case 'raised': write('fillText', style.edgeColor, edge); break;
    case 'depressed': write('fillText', style.edgeColor, -edge); break;
    case 'uniform':
      context.strokeStyle = style.edgeColor;
      context.lineWidth = 2 * edge;
      write('strokeText');
      break;
    case 'drop-shadow':
      context.shadowColor = style.edgeColor;
      context.shadowBlur = 2 * edge;
      context.shadowOffsetX = edge;
      context.shadowOffsetY = edge;
      write('fillText');
      context.shadowColor = 'transparent';
      break;
    default:
  }
  write('fillText');
}

/** Answers the rows on which it may stand. */
function drawCaption(context: Context, set: SetCaption, baseline: number, width: number): Rows {
  const { caption, style, lines, size, lineHeight, margin, edge } = set;
  const align = caption.align ?? style.align;
  context.save();
  let read = 0;
  const setLines = lines.map((line) => {
    const first = caption.text.indexOf(line, read);
    read = first + line.length;
    return setLine(context, set, line, first);
  });

  /** The left edge of a box around letters that are aligned at a place. */
  const boxLeft = (at: number, boxWidth: number) => ({ left: at - size / 4, center: at - boxWidth / 2, right: at - boxWidth + size / 4 })[align];
  const wanted = caption.x === undefined ? { left: margin, center: width / 2, right: width - margin }[align] : caption.x * width;
  const widest = Math.max(...setLines.map((line) => line.width)) + size / 2;
  const left = boxLeft(wanted, widest);
  const x = wanted + Math.max(0, Math.min(width - widest, left)) - left;
  // On whole pixels: the picture would show between the boxes of two lines.
  const boxTop = (line: number) => Math.round(baseline - size + line * lineHeight);

  context.textAlign = 'left';
  context.lineJoin = 'round';
  for (const [i, line] of setLines.entries()) {
    followText(context, line.text, caption.text);
    const boxWidth = line.width + size / 2;
    const start = boxLeft(x, boxWidth);
    if (style.backgroundOpacity > 0.01 && line.text) {
      context.fillStyle = rgbaColor(style.backgroundColor, style.backgroundOpacity);
      context.fillRect(start, boxTop(i), boxWidth, boxTop(i + 1) - boxTop(i));
    }
    writeLine(context, line, set, start + size / 4, baseline + i * lineHeight);
  }
  context.restore();
  // Letters may reach out of their line by their own height, and shadows by four edges.
  const reach = size + 4 * edge + 1;
  return [baseline - size - reach, baseline + (lines.length - 1) * lineHeight + reach];
}

/** A frame's captions by themselves, on a surface of its size. */
export function captionSurface(
  { width, height, pixelAspect = 1, captions }: Pick<FrameGraph, 'width' | 'height' | 'pixelAspect' | 'captions'>,
  styles: Readonly<Record<string, CaptionStyle>>,
): OffscreenCanvas {
  const surface = new OffscreenCanvas(width, height);
  drawSquare(surface, width, height, pixelAspect, (context, w, h) => drawCaptions(context, captions, styles, w, h));
  return surface;
}
