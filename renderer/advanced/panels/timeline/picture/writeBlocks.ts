import type { Block } from './blocks';
import type { Icons } from './icons';
import type { Words } from './words';

/** What the words on the lanes are written with. */
export interface Writing {
  icons: Icons;
  context: CanvasRenderingContext2D;
  words: Words;
  /** The picture's pixels for each of the page. */
  ratio: number;
}

/** Pixels: of a line, around its words, from the edge of the box, and of an icon. */
const LINE = 14;
const PADDING = 4;
const MARGIN = 3;
const ICON = 12;
/** Share of the box's colour behind words. */
const GROUND = 0.8;

/** Writes on a box, between its edges or what lies over them, and in sight for as long as the box is. Answers whether there was room. */
function write({ context, words, icons, ratio }: Writing, { box, tone, words: all, brief = all, icon }: Block, over: readonly Block[]): boolean {
  const [line, padding, margin] = [LINE, PADDING, MARGIN].map((pixels) => pixels * ratio) as [number, number, number];
  const covering = over.filter((other) => other.box.left < box.right && other.box.right > box.left);
  const edges = { left: Math.max(0, box.left), right: box.right };
  for (const { box: { left, right } } of covering) {
    if (left <= edges.left) edges.left = Math.max(edges.left, right);
    else edges.right = Math.min(edges.right, left);
  }
  const left = edges.left + margin;
  const drawing = icon && edges.right - left > 2 * line ? icons.get(icon, tone.text) : undefined;
  const size = drawing ? ICON * ratio + padding : 0;
  const room = edges.right - left - margin - 2 * padding - size;
  const text = words.cut(words.width(all) > room ? brief : all, room);
  if (!text && !drawing) return false;
  const top = Math.min(box.top + 2 * ratio, Math.round((box.top + box.bottom - line) / 2));
  context.globalAlpha = GROUND;
  context.fillStyle = tone.ground;
  context.fillRect(left, top, size + words.width(text) + 2 * padding, line);
  context.globalAlpha = 1;
  context.fillStyle = tone.text;
  if (drawing) context.drawImage(drawing, left + padding, top + (line - ICON * ratio) / 2, ICON * ratio, ICON * ratio);
  context.fillText(text, left + padding + size, top + line / 2);
  return true;
}

/** Where a transition's name has no room, a line from corner to corner stands for what goes over into something else. */
function drawSlope({ context, ratio }: Writing, { box: { left, right, top, bottom }, tone }: Block): void {
  const margin = MARGIN * ratio;
  if (right - left < 3 * margin) return;
  context.strokeStyle = tone.text;
  context.lineWidth = 1.5 * ratio;
  context.beginPath();
  context.moveTo(left + margin, bottom - margin);
  context.lineTo(right - margin, top + margin);
  context.stroke();
}

/** Writes on boxes of a row. `over`: all that lies over the things. */
export function writeBlocks(writing: Writing, things: readonly Block[], transitions: readonly Block[], over = transitions): void {
  for (const block of things) write(writing, block, over);
  for (const block of transitions) if (!write(writing, block, [])) drawSlope(writing, block);
}
