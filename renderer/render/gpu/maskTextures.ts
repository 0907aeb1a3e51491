import type { Mask } from '../../../src/core/model/effects';
import { matteVersion, wantMatte } from '../files/mattes';
import { maskPointsAt } from '../masks/mask';
import type { Canvas2D } from '../masks/rasterize';
import { canvas2D, rasterizeMasks } from '../masks/rasterize';
import type { Placement, Size } from '../../model/frameGraph/placement';

const KEPT_MASKS = 24;

export interface MaskPlace {
  /** Pixels of the picture that the masks lie on. */
  width: number;
  height: number;
  /** Pixels of that picture for each pixel of the full frame. */
  scale: number;
  /** Frames from the clip's start. */
  clipTime: number;
  /** Seconds of the source media. */
  sourceSeconds: number;
  /** How the frame lies on that picture in which shapes have their points. Absent: it fills it. */
  carried?: Placement;
}

/** What a mask looks like, in words: masks that look alike share one texture, whichever clip they belong to. */
function appearance(mask: Mask, { clipTime, sourceSeconds, carried }: MaskPlace): string {
  const { kind, feather, opacity, expansion, inverted, matte } = mask;
  if (kind !== 'matte') {
    return [kind, feather, opacity, expansion, inverted, ...maskPointsAt(mask, clipTime).flat(), ...carried?.x ?? [], ...carried?.y ?? []].join();
  }
  if (!matte || !wantMatte(matte, sourceSeconds)) return 'none';
  return [feather, opacity, expansion, inverted, sourceSeconds.toFixed(3), matte.file, matteVersion(matte.file)].join();
}

/** Pixels that suffice for the finest edge of the masks. Drawn larger they would look the same and take far longer. */
function drawnSize(masks: readonly Mask[], { width, height, scale }: MaskPlace): Size {
  const finest = Math.min(...masks.map(({ kind, feather, matte }) =>
    (kind === 'matte' ? width / (matte?.width ?? width) : Math.floor(feather * scale / 3))));
  const factor = Math.min(12, Math.max(1, finest));
  return { width: Math.ceil(width / factor), height: Math.ceil(height / factor) };
}

/** The coverage of effects' masks as textures, drawn again only when they look different. */
export class MaskTextures {
  /** By appearance, least recently used first. */
  private readonly textures = new Map<string, WebGLTexture>();
  private surface: Canvas2D | undefined;

  constructor(private readonly gl: WebGL2RenderingContext) {}

  get(masks: readonly Mask[], place: MaskPlace): WebGLTexture {
    const { width, height } = drawnSize(masks, place);
    const scale = place.scale * width / place.width;
    const key = [width, height, scale, ...masks.map((mask) => appearance(mask, place))].join('|');
    let texture = this.textures.get(key);
    if (texture) {
      this.textures.delete(key);
    } else {
      texture = this.recycled();
      const drawn = this.surface?.canvas;
      if (drawn?.width !== width || drawn.height !== height) this.surface = undefined;
      this.surface ??= canvas2D(width, height);
      rasterizeMasks(this.surface, masks, { ...place, scale });
      const { gl } = this;
      gl.activeTexture(gl.TEXTURE0);
      gl.bindTexture(gl.TEXTURE_2D, texture);
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.ALPHA, gl.ALPHA, gl.UNSIGNED_BYTE, this.surface.canvas);
    }
    this.textures.set(key, texture);
    return texture;
  }

  dispose(): void {
    for (const texture of this.textures.values()) this.gl.deleteTexture(texture);
    this.textures.clear();
  }

  private recycled(): WebGLTexture {
    const [oldest] = this.textures;
    if (!oldest || this.textures.size < KEPT_MASKS) return this.gl.createTexture();
    this.textures.delete(oldest[0]);
    return oldest[1];
  }
}
