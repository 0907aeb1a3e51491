/** A texture that can be drawn into. */
export interface RenderTarget {
  framebuffer: WebGLFramebuffer;
  texture: WebGLTexture;
  width: number;
  height: number;
  /** Half-float instead of 8 bits a channel. */
  deep: boolean;
}

/** Frames for which an idle target is kept. */
const PATIENCE = 30;

/** Render targets, lent for as long as their picture is needed and then drawn into again. */
export class TargetPool {
  private readonly idle = new Map<RenderTarget, number>();
  private readonly lent = new Set<RenderTarget>();
  private frame = 0;

  constructor(private readonly gl: WebGL2RenderingContext) {}

  /** A target with undefined contents. */
  take(width: number, height: number, deep: boolean): RenderTarget {
    let target: RenderTarget | undefined;
    for (const candidate of this.idle.keys()) {
      if (candidate.width === width && candidate.height === height && candidate.deep === deep) target = candidate;
    }
    if (target) this.idle.delete(target);
    else target = this.create(width, height, deep);
    this.lent.add(target);
    return target;
  }

  give(target: RenderTarget): void {
    if (this.lent.delete(target)) this.idle.set(target, this.frame);
  }

  /** Takes back what an interrupted frame left out, but for the kept ones, and frees what lies idle for long. */
  endFrame(kept: ReadonlySet<RenderTarget>): void {
    this.frame += 1;
    for (const target of this.lent) {
      if (!kept.has(target)) this.give(target);
    }
    for (const [target, since] of this.idle) {
      if (this.frame - since <= PATIENCE) continue;
      this.idle.delete(target);
      this.free(target);
    }
  }

  /** Bytes of graphics memory held. */
  get bytes(): number {
    let sum = 0;
    for (const { width, height, deep } of [...this.idle.keys(), ...this.lent]) sum += width * height * (deep ? 8 : 4);
    return sum;
  }

  dispose(): void {
    for (const target of [...this.idle.keys(), ...this.lent]) this.free(target);
    this.idle.clear();
    this.lent.clear();
  }

  private free(target: RenderTarget): void {
    this.gl.deleteFramebuffer(target.framebuffer);
    this.gl.deleteTexture(target.texture);
  }

  private create(width: number, height: number, deep: boolean): RenderTarget {
    const { gl } = this;
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texStorage2D(gl.TEXTURE_2D, 1, deep ? gl.RGBA16F : gl.RGBA8, width, height);
    const framebuffer = gl.createFramebuffer();
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
    return { framebuffer, texture, width, height, deep };
  }
}
