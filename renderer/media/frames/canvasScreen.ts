import type { Rgb } from '../../../src/core/color/looks';
import type { FrameGraph } from '../../../src/core/model/frameGraph';
import type { GpuCompositor, RenderOptions } from '../../render/compositor';
import { whenRestored } from '../../ui';
import type { Screen } from './framePlayer';

/** Draws frames for 2D canvases: a compositor, or the processor. */
export type Drawer = Pick<GpuCompositor, 'image' | 'prepare' | 'compile' | 'isSoftware'> & Partial<Pick<GpuCompositor, 'recover'>>;

/**
 * Shows one picture on any number of plain canvases. Many screens share a drawer: the window has only a few contexts of the
 * graphics card, and each costs it time.
 */
export class CanvasScreen implements Screen {
  onRestored: (() => void) | undefined;
  /** Called after each drawing, with the reason when it failed. */
  onDrawn: ((failure: string | null) => void) | undefined;
  private readonly canvases = new Set<HTMLCanvasElement>();
  private picture: ImageData | undefined;
  /** What was shown before. */
  private used: ImageData | undefined;
  /** Drawings are numbered: one that is overtaken isn't shown. */
  private asked = 0;
  private shown = 0;

  /** `drawer` is asked anew for each picture. It fails where there is nothing to draw with. */
  constructor(private readonly drawer: () => Drawer) {}

  /** Whether anybody can see what is drawn. */
  get isSeen(): boolean {
    return this.canvases.size > 0;
  }

  /** Shows the picture on a canvas, from now on until the answer is called. */
  showOn(canvas: HTMLCanvasElement): () => void {
    this.canvases.add(canvas);
    this.put(canvas);
    const end = whenRestored(canvas, () => this.put(canvas));
    return () => {
      this.canvases.delete(canvas);
      end();
    };
  }

  /** The colour at a place that is seen, 0 to 1 each; places are shares of the picture from its top left. Nothing beside it. */
  colorAt(u: number, v: number): Rgb | undefined {
    if (!this.picture || !(u >= 0 && u < 1 && v >= 0 && v < 1)) return undefined;
    const { data, width, height } = this.picture;
    const at = 4 * (Math.floor(v * height) * width + Math.floor(u * width));
    const channel = (k: number) => data[at + k]! / 255;
    return [channel(0), channel(1), channel(2)];
  }

  /** Shows nothing until the next picture is drawn. */
  clear(): void {
    this.picture = undefined;
    this.shown = this.asked;
    for (const canvas of this.canvases) this.put(canvas);
  }

  async prepare(graph: FrameGraph, options: Pick<RenderOptions, 'frameFor'>): Promise<void> {
    // What can't be drawn is told when it is drawn.
    if (this.isSeen) await this.attempt((drawer) => drawer.prepare(graph, options));
  }

  async compile(project: RenderOptions['project']): Promise<void> {
    await this.attempt((drawer) => drawer.compile(project));
  }

  async render(graph: FrameGraph, options: RenderOptions): Promise<void> {
    if (!this.isSeen) return;
    const number = ++this.asked;
    const { used } = this;
    this.used = undefined;
    const picture = await this.attempt((drawer) => drawer.image(graph, options, used));
    if (!picture || number <= this.shown) return;
    this.shown = number;
    this.used = this.picture;
    this.picture = picture;
    for (const canvas of this.canvases) this.put(canvas);
    this.onDrawn?.(null);
  }

  dispose(): void {
    this.canvases.clear();
    this.picture = this.used = undefined;
  }

  private async attempt<Result>(work: (drawer: Drawer) => Promise<Result>): Promise<Result | undefined> {
    try {
      return await work(this.drawer());
    } catch (error) {
      this.onDrawn?.(error instanceof Error ? error.message : String(error));
      return undefined;
    }
  }

  private put(canvas: HTMLCanvasElement): void {
    const { width, height } = this.picture ?? { width: 2, height: 2 };
    // A new size empties a canvas too.
    if (canvas.width !== width || canvas.height !== height || !this.picture) Object.assign(canvas, { width, height });
    // The processor holds it: the picture comes from there.
    if (this.picture) canvas.getContext('2d', { alpha: false, willReadFrequently: true })?.putImageData(this.picture, 0, 0);
  }
}
