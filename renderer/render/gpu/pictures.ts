import type { DecodedFrame } from '../../../src/core/model/frameGraph';
import type { Placement, Size } from '../../model/frameGraph/placement';
import { stored } from '../../model/frameGraph/placement';
import { readRgba } from '../readRgba';
import type { DrawnPicture, Rows } from '../rows';
import { joinedRows } from '../rows';
import type { Surface } from './context';

/** A picture on the graphics card. Its first row is the picture's top row. */
export interface PictureTexture {
  texture: WebGLTexture;
  width: number;
  height: number;
  /** Colours are multiplied by alpha. */
  premultiplied: boolean;
  /** Present when the picture is stored turned: phones film lying down. */
  placement?: Placement;
  /** Beyond them it is transparent. */
  rows?: Rows;
}

interface Entry extends PictureTexture {
  /** The draw that last used it, or that came next when it was made ready. */
  usedIn: number;
  /** Otherwise it was made ready for a frame that comes. */
  wasDrawn: boolean;
}

/** Draws after which the texture of a picture that was drawn takes another one of its size: a new texture takes several times as long. */
const PASSED = 8;
/** Draws for which a picture that was made ready is kept for its own. */
const EXPECTED = 10;

const bytesOf = ({ width, height }: Size) => width * height * 4;

type Pixels = Exclude<DecodedFrame['image'], undefined>;
type Facts = Omit<PictureTexture, 'texture'>;

export const isVideoFrame = (image: unknown): image is VideoFrame =>
  typeof VideoFrame !== 'undefined' && image instanceof VideoFrame;
const isCanvas = (image: Pixels): image is Surface => !isVideoFrame(image) && !(image instanceof ImageBitmap);
const hasAlphaPlane = (frame: VideoFrame) => /A(P\d+)?$/.test(frame.format ?? '');

/** Whether nothing below the picture shows through, as far as its format tells. */
export const isOpaque = ({ image }: DecodedFrame): boolean => isVideoFrame(image) && !hasAlphaPlane(image);

/** How a video frame's upright picture lies in its bytes. Handed over whole, a frame comes upright. */
export function turnOf(frame: VideoFrame): Placement | undefined {
  // The types don't know these two yet.
  const { rotation = 0, flip = false } = frame as { rotation?: number; flip?: boolean };
  return rotation !== 0 || flip ? stored(rotation, flip) : undefined;
}

const sizeOf = (image: Pixels): [width: number, height: number] =>
  (isVideoFrame(image) ? [image.displayWidth, image.displayHeight] : [image.width, image.height]);

/** A canvas with the picture in it, its longer side no longer than `side`. */
function shrunk(image: CanvasImageSource, width: number, height: number, side: number): OffscreenCanvas {
  const factor = Math.min(1, side / Math.max(width, height));
  const canvas = new OffscreenCanvas(Math.max(1, Math.floor(width * factor)), Math.max(1, Math.floor(height * factor)));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('2D canvas is unavailable');
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas;
}

function canvasOfBytes({ data, width, height }: DecodedFrame): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.putImageData(new ImageData(new Uint8ClampedArray(data), width, height), 0, 0);
  return canvas;
}

/** Does to RGBA pixels what the browser would do while it hands them over, in a tenth of the time. */
function multiplyByAlpha(pixels: Uint32Array): void {
  for (let at = 0; at < pixels.length; at++) {
    const pixel = pixels[at]!;
    const alpha = pixel >>> 24;
    if (alpha === 255 || pixel === 0) continue;
    const multiplied = (shift: number) => Math.round((pixel >>> shift & 255) * alpha / 255) << shift;
    pixels[at] = alpha << 24 | multiplied(16) | multiplied(8) | multiplied(0);
  }
}

/**
 * Textures of decoded pictures, known by the record that the frame provider answered with: the same record is uploaded
 * once. Over the budget the least recently used make room, but never one that the draw being made ready uses, or a coming one.
 */
export class PictureTextures {
  /** Least recently used first. */
  private readonly entries = new Set<Entry>();
  private byRecord = new WeakMap<DecodedFrame, Entry>();
  private readonly byCanvas = new WeakMap<Surface, Entry>();
  private liveTexture: WebGLTexture | undefined;
  private heldBytes = 0;
  private draw = 0;
  private scratch = new Uint8Array(0);

  /** `limits`: the bytes to stay under, and the longest side that a texture may have. */
  constructor(private readonly gl: WebGL2RenderingContext, private readonly limits: { bytes: number; side: number }) {}

  get bytes(): number {
    return this.heldBytes;
  }

  /** Whatever was made ready is drawn: all pictures may make room again. */
  endDraw(): void {
    this.draw += 1;
  }

  get(record: DrawnPicture): PictureTexture {
    const entry = this.find(record) ?? this.refilled(record) ?? this.made(record);
    entry.usedIn = this.draw;
    entry.wasDrawn = true;
    this.entries.delete(entry);
    this.entries.add(entry);
    return entry;
  }

  private made(record: DrawnPicture): Entry {
    const { side } = this.limits;
    if (!record.image) {
      if (Math.max(record.width, record.height) > side) return this.addImage(record, canvasOfBytes(record));
      const { data, width, height } = record;
      return this.addBytes(record, data, { width, height, premultiplied: false });
    }
    return this.addImage(record, record.image);
  }

  /**
   * Uploads a video frame by way of its bytes. Where the processor draws, that takes a tenth of the time that handing
   * over the frame itself takes. Pictures that are there already, or can't be read, are left alone.
   */
  async takeBytes(record: DecodedFrame): Promise<void> {
    const { image } = record;
    if (!isVideoFrame(image) || this.find(record)) return;
    const { width, height } = image.visibleRect ?? { width: 0, height: 0 };
    if (!width || !height || Math.max(width, height) > this.limits.side) return;
    const facts = { width, height, premultiplied: hasAlphaPlane(image), placement: turnOf(image) };
    const length = bytesOf(facts);
    // What doesn't fit beside the others that wait to be drawn would only push them out.
    const hasRoom = () => Array.from(this.entries).filter((entry) => this.isNeeded(entry))
      .reduce((sum, entry) => sum + bytesOf(entry), length) <= this.limits.bytes;
    if (!hasRoom()) return;
    try {
      const bytes = this.scratch.length >= length ? this.scratch : new Uint8Array(length);
      // Lent out while the copy runs, so that several can run at once.
      this.scratch = new Uint8Array(0);
      await readRgba(image, bytes);
      if (facts.premultiplied) multiplyByAlpha(new Uint32Array(bytes.buffer, 0, length / 4));
      if (hasRoom() && !this.find(record) && !this.gl.isContextLost()) this.addBytes(record, bytes.subarray(0, length), facts);
      this.scratch = bytes;
    } catch {
      // Closed meanwhile, or of a format that only the platform can convert: drawing uploads it as it is.
    }
  }

  /** The picture that a canvas shows at this moment. One canvas at a time. */
  live(surface: Surface): PictureTexture {
    this.liveTexture ??= this.gl.createTexture();
    this.gl.activeTexture(this.gl.TEXTURE0);
    this.gl.bindTexture(this.gl.TEXTURE_2D, this.liveTexture);
    this.uploadImage(surface);
    return { texture: this.liveTexture, width: surface.width, height: surface.height, premultiplied: true };
  }

  dispose(): void {
    if (this.liveTexture) this.gl.deleteTexture(this.liveTexture);
    this.liveTexture = undefined;
    for (const { texture } of this.entries) this.gl.deleteTexture(texture);
    this.entries.clear();
    this.byRecord = new WeakMap();
    this.heldBytes = 0;
  }

  private find(record: DecodedFrame): Entry | undefined {
    const entry = this.byRecord.get(record);
    return entry && this.entries.has(entry) ? entry : undefined;
  }

  /** A canvas that was drawn on again keeps its texture, and hands over only the rows on which something was or is. */
  private refilled(record: DrawnPicture): Entry | undefined {
    const { image } = record;
    const entry = image && isCanvas(image) ? this.byCanvas.get(image) : undefined;
    if (!image || !isCanvas(image) || !entry || !this.entries.has(entry) || entry.usedIn === this.draw) return undefined;
    const [width, height] = sizeOf(image);
    if (width !== entry.width || height !== entry.height) return undefined;
    const all: Rows = [0, height];
    this.gl.activeTexture(this.gl.TEXTURE0);
    this.gl.bindTexture(this.gl.TEXTURE_2D, entry.texture);
    this.uploadRows(image, width, joinedRows([entry.rows ?? all, record.rows ?? all]));
    entry.rows = record.rows;
    this.byRecord.set(record, entry);
    return entry;
  }

  private addBytes(record: DecodedFrame, bytes: DecodedFrame['data'], facts: Facts): Entry {
    const { gl } = this;
    return this.add(record, facts, (fresh) => {
      const { width, height } = facts;
      if (fresh) gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, bytes);
      else gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, bytes);
    });
  }

  private addImage(record: DrawnPicture, original: Pixels): Entry {
    const [fullWidth, fullHeight] = sizeOf(original);
    const { side } = this.limits;
    const image = Math.max(fullWidth, fullHeight) > side ? shrunk(original, fullWidth, fullHeight, side) : original;
    const [width, height] = sizeOf(image);
    const facts = { width, height, premultiplied: !isVideoFrame(image) || hasAlphaPlane(image), rows: image === original ? record.rows : undefined };
    return this.add(record, facts, () => this.uploadImage(image));
  }

  /**
   * Canvases and bitmaps hold their colours multiplied by alpha and hand them over so. Frames with transparency are multiplied
   * on the way: read between their pixels, they would have a dark rim.
   */
  private uploadImage(image: Pixels): void {
    const { gl } = this;
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, isVideoFrame(image) ? hasAlphaPlane(image) : isCanvas(image));
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, image);
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
  }

  /** Hands over some rows of a canvas that the texture holds already, their colours multiplied by alpha. */
  private uploadRows(image: Surface, width: number, [top, bottom]: Rows): void {
    const { gl } = this;
    if (bottom <= top) return;
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
    gl.pixelStorei(gl.UNPACK_SKIP_ROWS, top);
    gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, top, width, bottom - top, gl.RGBA, gl.UNSIGNED_BYTE, image);
    gl.pixelStorei(gl.UNPACK_SKIP_ROWS, 0);
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
  }

  private add(record: DecodedFrame, facts: Facts, upload: (fresh: boolean) => void): Entry {
    const { gl } = this;
    const bytes = bytesOf(facts);
    const replaced = this.makeRoom(bytes, facts);
    const texture = replaced?.texture ?? gl.createTexture();
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    upload(!replaced);
    const entry: Entry = { ...facts, texture, usedIn: this.draw, wasDrawn: false };
    this.entries.add(entry);
    this.byRecord.set(record, entry);
    if (record.image && isCanvas(record.image)) this.byCanvas.set(record.image, entry);
    this.heldBytes += bytes;
    return entry;
  }

  /** Whether the draw being made ready uses it, or one that comes soon. */
  private isNeeded({ usedIn, wasDrawn }: Entry): boolean {
    return usedIn === this.draw || (!wasDrawn && usedIn > this.draw - EXPECTED);
  }

  /** Frees what lies over the budget. Answers an entry of the same size, if one isn't needed, whose texture can be filled again. */
  private makeRoom(bytes: number, { width, height }: Facts): Entry | undefined {
    let reusable: Entry | undefined;
    for (const entry of this.entries) {
      if (this.isNeeded(entry)) continue;
      const fits = !reusable && entry.width === width && entry.height === height;
      const hasPassed = fits && entry.wasDrawn && entry.usedIn < this.draw - PASSED;
      if (!hasPassed && this.heldBytes + bytes <= this.limits.bytes) continue;
      this.entries.delete(entry);
      this.heldBytes -= bytesOf(entry);
      if (fits) reusable = entry;
      else this.gl.deleteTexture(entry.texture);
    }
    return reusable;
  }
}
