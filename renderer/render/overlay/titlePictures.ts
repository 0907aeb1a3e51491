import type { DecodedFrame } from '../../../src/core/model/frameGraph';
import type { Graphic } from '../../../src/core/model/graphics';
import type { GraphicDrawItem } from '../../model/titles/layout';
import { pictureFiles } from '../../model/titles/pictures';
import type { DrawnPicture } from '../rows';
import { drawSquare } from './canvas';
import { letters } from './fonts';
import { drawItems } from './graphic';
import { drawnItems } from './itemBox';
import { rowsOfItems } from './itemRows';
import type { PictureProvider } from './picture';

/** How a title is used, and where its pictures come from. */
export interface TitlePictureOptions {
  /** Frames that its item lasts. */
  madeFor?: number;
  /** Of the frame's pixels; absent: they are square. */
  pixelAspect?: number;
  pictureOf?: PictureProvider;
}

interface Entry {
  graphic: Graphic;
  /** The pictures of files that it was drawn with. */
  files: readonly (DecodedFrame | undefined)[];
  /** What of the graphic changes from frame to frame. */
  moving: string;
  surface: OffscreenCanvas;
  picture: DrawnPicture;
  /** The draw that last asked for it. */
  usedIn: number;
}

/** Only these differ between two frames of one graphic. */
const movingParts = (items: readonly GraphicDrawItem[]) =>
  JSON.stringify(items.map((item) => [item.ax, item.ay, item.x, item.y, item.width, item.height, item.sx, item.rotation, item.opacity, item.text]));

/** A graphic's parts at a frame of its clip, and a text that is the same for as long as it looks the same. */
export function layTitle(
  graphic: Graphic, frame: number, duration: number, width: number, height: number, { madeFor, pixelAspect = 1 }: TitlePictureOptions,
): { items: GraphicDrawItem[]; moving: string } {
  const items = drawnItems(graphic, frame, duration, { madeFor, frameSize: { width: width * pixelAspect, height } });
  return { items, moving: `${pixelAspect} ${letters.get().changes} ${movingParts(items)}` };
}

/** Of surfaces that no running draw needs. */
const SPARE_BYTES = 128 * 1024 * 1024;

/**
 * Titles and stickers as pictures of the whole frame, for the compositor. A picture is drawn once for as long as
 * nothing in it changes; a changed one is a new record, on the surface that the old one no longer needs.
 */
export class TitlePictures {
  /** Most recently used last. */
  private entries: Entry[] = [];
  private draw = 0;

  /** Call before each frame is drawn: pictures of the frame before may then be drawn over. */
  beginFrame(): void {
    this.draw++;
    let bytes = this.entries.reduce((sum, { surface }) => sum + surface.width * surface.height * 4, 0);
    while (bytes > SPARE_BYTES && this.entries.length > 0) {
      const { surface } = this.entries.shift()!;
      bytes -= surface.width * surface.height * 4;
    }
  }

  /** The graphic at a frame of its clip, which is `duration` frames long. Fonts must be loaded. */
  pictureOf(
    graphic: Graphic, frame: number, duration: number, width: number, height: number,
    options: TitlePictureOptions = {},
  ): DrawnPicture {
    const { pixelAspect = 1, pictureOf = () => undefined } = options;
    const { items, moving } = layTitle(graphic, frame, duration, width, height, options);
    const files = pictureFiles(graphic).map(pictureOf);
    const fits = ({ surface }: Entry) => surface.width === width && surface.height === height;
    const isSame = (entry: Entry) => entry.graphic === graphic && entry.moving === moving && files.every((file, at) => file === entry.files[at]);
    const known = this.entries.find((entry) => isSame(entry) && fits(entry));
    if (known) return this.used(known);

    const free = this.entries.find((entry) => entry.usedIn < this.draw && entry.graphic.id === graphic.id && fits(entry));
    const surface = free?.surface ?? new OffscreenCanvas(width, height);
    if (free) this.entries.splice(this.entries.indexOf(free), 1);
    const rows = drawSquare(surface, width, height, pixelAspect, (context, w, h) => {
      drawItems(context, items, w, h, pictureOf);
      return rowsOfItems(items, w, h);
    });
    const picture = { data: new Uint8Array(0), image: surface, width, height, at: performance.now(), rows };
    return this.used({ graphic, files, moving, surface, picture, usedIn: this.draw });
  }

  private used(entry: Entry): DrawnPicture {
    entry.usedIn = this.draw;
    entry.picture.at = performance.now();
    this.entries = [...this.entries.filter((each) => each !== entry), entry];
    return entry.picture;
  }
}
