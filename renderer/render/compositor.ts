import { translateValue } from '../../packages/app-core/i18n/translator';
import type { FrameGraph, FrameProvider } from '../../src/core/model/frameGraph';
import type { Project } from '../../src/core/model/project';
import { reportFault } from '../bridge/faults';
import { sourcesOf } from '../model/frameGraph/sources';
import { accumulated, shownLayers } from './composition';
import type { EncoderPlanes } from './encoderFrame';
import { readPlanes } from './encoderFrame';
import { graphMattesReady } from './files/projectFiles';
import { ColorTables } from './gpu/colorTables';
import type { Surface } from './gpu/context';
import { createContext, isSoftwareContext } from './gpu/context';
import { MaskTextures } from './gpu/maskTextures';
import type { Picture } from './gpu/painter';
import { copyPass, Painter } from './gpu/painter';
import { PictureTextures } from './gpu/pictures';
import { CARD_LOST, readImage } from './gpu/readBack';
import { StandingPictures } from './gpu/standingPictures';
import { captionSurface } from './overlay/captions';
import { projectShaders } from './projectShaders';
import type { Scene, Studio } from './scene';
import type { ScreenOptions } from './screen';
import { showFrame } from './screen';
import { TextPictures } from './textEffects';

export interface RenderOptions extends ScreenOptions {
  project: Project;
  /** Frames per second of the graph's sequence. Absent: 25. */
  fps?: number;
  frameFor: FrameProvider;
  workingColorSpace?: string;
  /** Draws in half-floats where the graphics card can. */
  maxBitDepth?: boolean;
  /** Grades whose "Mask view" is on show what they key, for whoever grades. Absent: the film, as exports have it. */
  maskViews?: boolean;
}

/** Graphics memory for pictures that no frame needs at the moment. */
const PICTURE_BYTES = 256 << 20;

/** Milliseconds that an export waits for a lost graphics card. */
const PATIENCE = 30_000;

/**
 * Draws frame graphs onto one canvas with the graphics card. Used by one owner, on the window's own thread. Pictures
 * handed to it stay their owners'.
 */
export class GpuCompositor {
  /** Why the last `render` failed, in words for people; null when it didn't. */
  lastError: string | null = null;
  /** Called when a lost graphics card is back: what the canvas showed is gone. */
  onRestored: (() => void) | undefined;
  /** Whether the processor draws, for want of a graphics card. */
  readonly isSoftware: boolean;
  private readonly gl: WebGL2RenderingContext;
  private readonly lifetime = new AbortController();
  private studio: Studio;
  private canDrawDeep = false;
  private lostAt: number | undefined;
  /** The bytes of frames that were made, for the next ones: as many as are read at the same time. */
  private readonly usedPlanes: EncoderPlanes['data'][] = [];

  /** Fails where the canvas offers no drawing with the graphics card. */
  constructor(readonly canvas: Surface, private readonly pictureBytes = PICTURE_BYTES) {
    this.gl = createContext(canvas);
    this.isSoftware = isSoftwareContext(this.gl);
    this.studio = this.openStudio();
    const { signal } = this.lifetime;
    const events: EventTarget = canvas;
    events.addEventListener('webglcontextlost', (event) => {
      // Without this the card would never be given back.
      event.preventDefault();
      this.lostAt = performance.now();
    }, { signal });
    events.addEventListener('webglcontextrestored', () => {
      this.studio = this.openStudio();
      this.onRestored?.();
    }, { signal });
  }

  /** Draws the graph at its size. Never fails: see `lastError`. After a failure the canvas keeps its picture. */
  render(graph: FrameGraph, options: RenderOptions): void {
    this.attempt(options, () => {
      const { canvas } = this;
      if (canvas.width !== graph.width) canvas.width = graph.width;
      if (canvas.height !== graph.height) canvas.height = graph.height;
      showFrame(this.sceneOf(graph, options, options.fps), options);
    });
  }

  /**
   * Draws the graph as an opaque frame for a video encoder, which the caller closes. Times are microseconds. Fails when it
   * can't be drawn. The canvas keeps its picture. Asking for the next frame before this one has arrived lets one be drawn
   * while the other is read.
   */
  async film(graph: FrameGraph, options: RenderOptions, timing: { timestamp: number; duration?: number }): Promise<VideoFrame> {
    const { data, format } = await this.drawAside(graph, options, (painter, picture) => readPlanes(painter, picture, this.usedPlanes.pop()));
    const frame = new VideoFrame(data, { ...format, ...timing });
    this.usedPlanes.push(data);
    return frame;
  }

  /**
   * Draws the graph for a 2D canvas. Chromium reads back every canvas of the graphics card that it shows, and the window
   * waits for it; so what several monitors show is read by ourselves meanwhile. `used`: a picture that nobody needs any more,
   * which may become the new one. Otherwise like {@link film}.
   */
  image(graph: FrameGraph, options: RenderOptions, used?: ImageData): Promise<ImageData> {
    return this.drawAside(graph, options, (painter, picture) => readImage(painter, picture, used));
  }

  /**
   * Makes ready what a draw of this graph will want: its background mattes, and its pictures where handing them over
   * takes long. Exports wait for it before every frame; a monitor may draw without.
   */
  async prepare(graph: FrameGraph, { frameFor }: Pick<RenderOptions, 'frameFor'>): Promise<void> {
    if (this.isSoftware) {
      const { layers } = shownLayers({ graph, frame: graph, frameFor });
      for (const source of sourcesOf({ ...graph, layers })) {
        const picture = frameFor(source);
        if (picture) await this.studio.pictures.takeBytes(picture);
      }
    }
    await graphMattesReady(graph);
  }

  /**
   * Compiles what a project's effects and transitions need, so that their first frame doesn't wait for it. Where the
   * processor draws, shaders are written for the settings of the moment: there is nothing to do ahead.
   */
  async compile(project: Project): Promise<void> {
    if (!this.isSoftware && !this.gl.isContextLost()) await this.studio.painter.programs.compile(projectShaders(project));
  }

  /**
   * Waits for a graphics card that was lost since this was last asked. Answers when that was, on the window's clock: drawn and
   * decoded pictures from before may be empty. Nothing when it wasn't lost, or doesn't come back.
   */
  async recover(): Promise<number | undefined> {
    const { gl, canvas } = this;
    if (gl.isContextLost()) {
      await new Promise((resolve) => {
        (canvas as EventTarget).addEventListener('webglcontextrestored', resolve, { once: true });
        setTimeout(resolve, PATIENCE);
      });
    }
    const { lostAt } = this;
    this.lostAt = undefined;
    return gl.isContextLost() ? undefined : lostAt;
  }

  /** RGBA bytes of the canvas, top row first. */
  readPixels(width = this.canvas.width, height = this.canvas.height): Uint8Array {
    const fromBelow = this.read(0, 0, width, height);
    const stride = width * 4;
    const pixels = new Uint8Array(fromBelow.length);
    for (let row = 0; row < height; row++) {
      pixels.set(fromBelow.subarray(row * stride, (row + 1) * stride), (height - 1 - row) * stride);
    }
    return pixels;
  }

  /** Red, green, blue and alpha, 0 to 1, of a canvas pixel counted from the top left; null outside. */
  pickPixel(x: number, y: number): [number, number, number, number] | null {
    const { width, height } = this.canvas;
    const column = Math.round(x);
    const row = Math.round(height - 1 - y);
    if (column < 0 || row < 0 || column >= width || row >= height) return null;
    const [red = 0, green = 0, blue = 0, alpha = 0] = this.read(column, row, 1, 1);
    return [red / 255, green / 255, blue / 255, alpha / 255];
  }

  /** Bytes of graphics memory in use, but for the canvas itself. */
  get memory(): number {
    return this.studio.painter.pool.bytes + this.studio.pictures.bytes;
  }

  /** Frees everything and gives the graphics context back: the window has only a few. */
  dispose(): void {
    this.lifetime.abort();
    const { painter, pictures, tables, masks } = this.studio;
    for (const part of [painter, pictures, tables, masks]) part.dispose();
    this.gl.getExtension('WEBGL_lose_context')?.loseContext();
  }

  /** Draws the graph beside the canvas and reads it. */
  private async drawAside<Result>(
    graph: FrameGraph, options: RenderOptions, read: (painter: Painter, picture: Picture) => Promise<Result>,
  ): Promise<Result> {
    const { studio } = this;
    let reading: Promise<Result> | undefined;
    this.attempt(options, () => {
      const { painter } = studio;
      const { width, height } = graph;
      const target = painter.pool.take(width, height, false);
      showFrame(this.sceneOf(graph, options, options.fps), options, target);
      reading = read(painter, { texture: target.texture, width, height, target });
    });
    if (!reading) throw new Error(this.lastError ?? translateValue(CARD_LOST));
    const result = await reading;
    // What was read of a lost card is empty, also when it is back by now.
    if (this.gl.isContextLost() || studio !== this.studio) throw new Error(translateValue(CARD_LOST));
    return result;
  }

  /** Bytes of the canvas from a corner counted from the bottom left, lowest row first. */
  private read(x: number, y: number, width: number, height: number): Uint8Array {
    const pixels = new Uint8Array(width * height * 4);
    this.gl.bindFramebuffer(this.gl.FRAMEBUFFER, null);
    this.gl.readPixels(x, y, width, height, this.gl.RGBA, this.gl.UNSIGNED_BYTE, pixels);
    return pixels;
  }

  private openStudio(): Studio {
    const { gl } = this;
    this.canDrawDeep = !!(gl.getExtension('EXT_color_buffer_float') ?? gl.getExtension('EXT_color_buffer_half_float'));
    const painter = new Painter(gl, this.isSoftware);
    return {
      painter,
      pictures: new PictureTextures(gl, { bytes: this.pictureBytes, side: gl.getParameter(gl.MAX_TEXTURE_SIZE) as number }),
      standing: new StandingPictures(painter),
      tables: new ColorTables(gl),
      masks: new MaskTextures(gl),
      texts: new TextPictures(),
    };
  }

  /** Does the work of one frame, catches what fails and takes back what was lent. */
  private attempt(options: RenderOptions, work: () => void): void {
    if (this.gl.isContextLost()) {
      this.lastError = translateValue(CARD_LOST);
      return;
    }
    const { painter, pictures, standing } = this.studio;
    painter.deep = options.maxBitDepth === true && this.canDrawDeep;
    try {
      work();
      this.lastError = null;
    } catch (error) {
      this.lastError = error instanceof Error ? error.message : String(error);
      if (!this.gl.isContextLost()) reportFault('Drawing a frame', error);
    }
    pictures.endDraw();
    standing.endFrame();
    painter.pool.endFrame();
  }

  private sceneOf(graph: FrameGraph, options: RenderOptions, fps = 25): Scene {
    const { project, frameFor, workingColorSpace: space = 'rec709', maskViews = false } = options;
    return {
      ...this.studio,
      graph,
      frame: graph,
      project,
      frameFor,
      fps,
      space,
      maskViews,
      mattes: new Map(),
      isInner: false,
      drawNested: (nested, nestedFps) =>
        this.drawNested({ ...this.sceneOf(nested, options, nestedFps), isInner: true }),
    };
  }

  /** A sequence inside another, with its own captions. */
  private drawNested(scene: Scene): Picture {
    const { graph, painter, pictures, frame, project } = scene;
    const { width, height, captions } = graph;
    const target = accumulated(scene);
    if (captions.length > 0) {
      painter.draw(painter.prepare(copyPass(pictures.live(captionSurface(graph, project.captionStyles))), frame, 'over'), target);
    }
    return { texture: target.texture, width, height, target, premultiplied: true };
  }
}
