import type { Row } from '../rows';
import { rowsHeight } from '../rows';
import type { Block, Lane } from './blocks';
import { blocksOf, cameraBlocks, landingsOf } from './blocks';
import type { Lacks } from './clipPixels';
import { fillBlock, land, outline, placeMedia } from './clipPixels';
import { drawKeyframes } from './drawKeyframes';
import { Icons } from './icons';
import type { LanesView } from './lanesView';
import { Palette } from './palette';
import { Pixels } from './pixels';
import { Wishes } from './wishes';
import { Words } from './words';
import { writeBlocks } from './writeBlocks';

/** What a row's words are written on: clips or captions, and the transitions over them. */
type Written = ReturnType<typeof blocksOf>;

const moved = (blocks: readonly Block[], by: number): Block[] =>
  blocks.map((block) => ({ ...block, box: { ...block.box, left: block.box.left - by, right: block.box.right - by } }));

const look = ({ project, lost, sequence, rows, scale, scroll, top, width, height, selected, lifted }: LanesView) =>
  // Where the rows end counts too: what is free below them is drawn with everything.
  [project.items, lost, project.settings, sequence.display, sequence.settings, rowsHeight(rows), scale, scroll, top, width, height, selected, lifted];

/** Whether only rows can differ. */
function isSameView(one: LanesView, other: LanesView): boolean {
  const before = look(one);
  return look(other).every((value, at) => value === before[at]);
}

/**
 * The lanes with their clips on a canvas the size of what is in sight. Boxes, pictures and waveforms fill one buffer, which
 * the canvas gets at once; words and keyframes follow. Only rows that changed are drawn anew.
 */
export class LanesPicture {
  private readonly context: CanvasRenderingContext2D;
  private readonly words: Words;
  private readonly wishes = new Wishes((row) => {
    this.incomplete.add(row);
    this.changed();
  });
  private readonly icons = new Icons(() => {
    this.drawn = undefined;
    this.changed();
  });
  private pixels = new Pixels(1, 1);
  private palette: Palette | undefined;
  private drawn: LanesView | undefined;
  /** Rows that got what they lacked. */
  private readonly incomplete = new Set<string>();
  /** What is written, by row, and up to which pixel of the picture that is left to {@link writeAtEdge}. */
  private readonly written = new Map<string, Written>();
  private edge = 0;

  /**
   * `changed`: a file's picture or sound arrived, to be seen with the next drawing. `only`: the clips that are drawn, over
   * nothing.
   */
  constructor(private readonly canvas: HTMLCanvasElement, private readonly changed: () => void, private readonly only?: ReadonlySet<string>) {
    this.context = canvas.getContext('2d', { alpha: only !== undefined, willReadFrequently: true })!;
    this.words = new Words(this.context);
    // One without transparency would be a black box until it is drawn.
    canvas.width = 0;
  }

  /** After a change of theme, font or size of the page's pixels. */
  forgetLook(): void {
    this.palette = undefined;
    this.drawn = undefined;
  }

  /** After files have changed: what is on its way is asked for anew, too. */
  forgetMedia(): void {
    this.wishes.keepOnly(new Set());
    this.drawn = undefined;
  }

  dispose(): void {
    this.wishes.keepOnly(new Set());
  }

  /** `ahead`: pixels by which the picture will be moved to the left before it is drawn anew. What gets to the edge meanwhile has no words yet. */
  draw(view: LanesView, ahead = 0): void {
    const ratio = devicePixelRatio;
    const { drawn } = this;
    this.drawn = view;
    this.edge = ahead * ratio;
    this.fit(view, ratio);
    const palette = this.palette ??= this.readLook(ratio);
    const visible = view.rows.filter(({ top, height }) => top < view.top + view.height && top + height > view.top);
    this.wishes.keepOnly(new Set(visible.map(({ track }) => track.id)));

    const before = drawn && isSameView(drawn, view) ? new Map(drawn.rows.map((row) => [row.track.id, row])) : undefined;
    const isOld = (row: Row) => {
      const { id } = row.track;
      const old = before?.get(id);
      return old?.track === row.track && old.top === row.top && drawn?.landing.get(id) === view.landing.get(id) && !this.incomplete.has(id);
    };
    const rows = visible.filter((row) => !isOld(row));
    this.incomplete.clear();
    if (!before) this.pixels.fill(this.only ? 0 : palette.packed(palette.token('panel')), { left: 0, top: 0, right: this.pixels.width, bottom: this.pixels.height });
    const blocks = rows.map((row) => this.fillRow(view, palette, row, ratio));
    this.hand(before ? rows : undefined, view, ratio);
    if (!before) this.written.clear();
    const isInside = ({ box: { left } }: Block) => !ahead || left >= this.edge;
    for (const [at, [things, transitions]] of blocks.entries()) {
      this.written.set(rows[at]!.track.id, [things, transitions]);
      writeBlocks({ context: this.context, words: this.words, icons: this.icons, ratio }, things.filter(isInside), transitions.filter(isInside), transitions);
    }
    if (!this.only) for (const row of rows) drawKeyframes(this.context, palette, view, row, ratio);
    if (this.only) this.castShadows(blocks.flatMap(([things]) => things), palette, ratio);
  }

  /** Writes what the picture lacks on a canvas over it that stays in its place: there, names stand still while their clips pass below. */
  writeAtEdge(canvas: HTMLCanvasElement, by: number): void {
    const { width, height } = this.pixels;
    const context = canvas.getContext('2d')!;
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    context.clearRect(0, 0, width, height);
    const { font, textBaseline } = this.context;
    Object.assign(context, { font, textBaseline });
    Object.assign(canvas.style, { width: this.canvas.style.width, height: this.canvas.style.height });
    const ratio = devicePixelRatio;
    const isAtEdge = ({ box: { left } }: Block) => left < this.edge;
    for (const [things, transitions] of this.written.values()) {
      const [below, above, over] = [things.filter(isAtEdge), transitions.filter(isAtEdge), transitions].map((blocks) => moved(blocks, by * ratio)) as [Block[], Block[], Block[]];
      writeBlocks({ context, words: this.words, icons: this.icons, ratio }, below, above, over);
    }
  }

  private fit({ width, height }: LanesView, ratio: number): void {
    const [across, down] = [Math.max(1, Math.round(width * ratio)), Math.max(1, Math.round(height * ratio))];
    if (this.pixels.width === across && this.pixels.height === down) return;
    Object.assign(this.canvas, { width: across, height: down });
    Object.assign(this.canvas.style, { width: `${width}px`, height: `${height}px` });
    this.pixels = new Pixels(across, down);
    this.forgetLook();
  }

  private readLook(ratio: number): Palette {
    const { fontWeight, fontSize, fontFamily } = getComputedStyle(this.canvas);
    this.context.font = `${fontWeight} ${Number.parseFloat(fontSize) * ratio}px ${fontFamily}`;
    this.context.textBaseline = 'middle';
    this.words.forget();
    return new Palette(this.canvas, ratio);
  }

  /** Under what is drawn already. All at once: each shadow by itself would take a millisecond. */
  private castShadows(blocks: readonly Block[], palette: Palette, ratio: number): void {
    const { context } = this;
    const shape = new Path2D();
    for (const { box: { left, top, right, bottom } } of blocks) shape.rect(left, top, right - left, bottom - top);
    Object.assign(context, {
      globalCompositeOperation: 'destination-over', shadowColor: palette.token('scrim'), shadowBlur: 14 * ratio, shadowOffsetY: 4 * ratio,
      fillStyle: blocks[0]?.tone.ground ?? '',
    });
    context.fill(shape);
  }

  /** Hands the rows, or everything, to the canvas. */
  private hand(rows: readonly Row[] | undefined, view: LanesView, ratio: number): void {
    const { image, width, height } = this.pixels;
    if (!rows) this.context.putImageData(image, 0, 0);
    for (const row of rows ?? []) {
      const top = Math.round((row.top - view.top) * ratio);
      this.context.putImageData(image, 0, 0, 0, Math.max(0, top), width, Math.min(height, top + Math.round(row.height * ratio)) - Math.max(0, top));
    }
  }

  /** Fills a row, and answers the boxes that get words. */
  private fillRow(view: LanesView, palette: Palette, row: Row, ratio: number): Written {
    const { pixels } = this;
    const top = Math.round((row.top - view.top) * ratio);
    const bottom = top + Math.round(row.height * ratio);
    const color = palette.lane(row.kind);
    const across = { left: 0, right: pixels.width };
    const lane: Lane = { view, palette, row, color, ratio, top, bottom };
    const lacks: Lacks = new Map();
    const [things, transitions] = blocksOf(lane, this.only);
    if (!this.only) {
      pixels.fill(palette.packed(color), { ...across, top, bottom });
      pixels.fill(palette.packed(palette.token('line')), { ...across, top: bottom - Math.round(ratio), bottom });
    }
    for (const block of things) {
      if (!this.only && block.clip && view.lifted.has(block.clip.id)) outline(pixels, block);
      else {
        fillBlock(pixels, block);
        placeMedia(pixels, lane, block, lacks);
        for (const { box, tone } of cameraBlocks(lane, block).slice(1)) pixels.fill(tone.edge, { ...box, right: box.left + tone.edgeWidth });
      }
    }
    for (const block of transitions) fillBlock(pixels, block);
    for (const box of landingsOf(lane)) land(pixels, palette, box, ratio);
    this.wishes.renew(row.track.id, lacks);
    const written = this.only ? things : things.filter(({ clip }) => !clip || !view.lifted.has(clip.id));
    return [written.flatMap((block) => cameraBlocks(lane, block)), transitions];
  }
}
