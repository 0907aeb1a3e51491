import type { CurvePoints } from '../../../src/core/color/curves';
import { buildCurvesLut, CURVE_ROWS, CURVE_SAMPLES } from '../../../src/core/color/curves';
import type { CubeLut } from '../../../src/core/color/cubeLut';
import { atlasReady, packLutAtlas } from '../../../src/core/color/cubeLut';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalParam } from '../../../src/core/model/keyframes';

/** A colour table on the graphics card and its points per axis. */
export interface LutTexture {
  texture: WebGLTexture;
  size: number;
}

export interface CurvesTexture {
  /** Absent while no curve changes anything. */
  texture?: WebGLTexture;
  /** One bit for each row that has to be read. */
  rows: number;
}

const KEPT_CURVES = 16;

const RGB_ROWS = 4;

/** Whether a curve returns what it is given, or for hue, luma and saturation rows 0.5 everywhere. */
function changesNothing(points: CurvePoints, row: number): boolean {
  if (row >= RGB_ROWS) return points.every((value, index) => index % 2 === 0 || value === 0.5);
  return points.length >= 4 && (points[0] ?? 1) <= 0 && (points.at(-2) ?? 0) >= 1
    && points.every((value, index) => index % 2 === 0 || value === points[index - 1]);
}

/** The curves and colour tables of grades, as half-float textures: those every card can filter. */
export class ColorTables {
  private readonly luts = new WeakMap<CubeLut, LutTexture>();
  private readonly curveTextures = new Map<string, WebGLTexture>();
  private textures: WebGLTexture[] = [];

  constructor(private readonly gl: WebGL2RenderingContext) {}

  lut(lut: CubeLut): LutTexture {
    let made = this.luts.get(lut);
    if (!made) {
      const { width, height, data } = packLutAtlas(atlasReady(lut));
      const { gl } = this;
      made = { texture: this.upload(gl.RGBA16F, gl.RGBA, width, height, data), size: height };
      this.textures.push(made.texture);
      this.luts.set(lut, made);
    }
    return made;
  }

  /** The nine curves of a grade at a time in frames from the clip's start. */
  curves(instance: Pick<EffectInstance, 'params'>, time: number): CurvesTexture {
    const changed: Record<string, CurvePoints> = {};
    let rows = 0;
    CURVE_ROWS.forEach((id, row) => {
      const points = evalParam(instance.params[id], time);
      if (!Array.isArray(points) || changesNothing(points, row)) return;
      changed[id] = points;
      rows |= 1 << row;
    });
    return rows ? { rows, texture: this.curvesTexture(changed) } : { rows };
  }

  dispose(): void {
    for (const texture of [...this.textures, ...this.curveTextures.values()]) this.gl.deleteTexture(texture);
    this.textures = [];
    this.curveTextures.clear();
  }

  private curvesTexture(curves: Record<string, CurvePoints>): WebGLTexture {
    const key = JSON.stringify(curves);
    let texture = this.curveTextures.get(key);
    if (texture) {
      this.curveTextures.delete(key);
    } else {
      const [oldest] = this.curveTextures;
      if (oldest && this.curveTextures.size >= KEPT_CURVES) {
        this.gl.deleteTexture(oldest[1]);
        this.curveTextures.delete(oldest[0]);
      }
      texture = this.upload(this.gl.R16F, this.gl.RED, CURVE_SAMPLES, CURVE_ROWS.length, buildCurvesLut(curves));
    }
    this.curveTextures.set(key, texture);
    return texture;
  }

  private upload(stored: number, format: number, width: number, height: number, data: Float32Array): WebGLTexture {
    const { gl } = this;
    const texture = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texImage2D(gl.TEXTURE_2D, 0, stored, width, height, 0, format, gl.FLOAT, data);
    return texture;
  }
}
