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
  /** Borrowed targets with the number of their readers to come. */
  private readonly lent = new Map<RenderTarget, number>();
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
    this.lent.set(target, 1);
    return target;
  }

  /** One more reader is to come. */
  share(target: RenderTarget): void {
    this.lent.set(target, (this.lent.get(target) ?? 0) + 1);
  }

  /** One reader is done. After the last one the target may be drawn into again. */
  give(target: RenderTarget): void {
    const readers = this.lent.get(target);
    if (readers === undefined) return;
    if (readers > 1) this.lent.set(target, readers - 1);
    else this.takeBack(target);
  }

  /** Lends a target until it is taken back, however many read it and whatever frames end. */
  keep(target: RenderTarget): void {
    this.lent.set(target, Infinity);
  }

  takeBack(target: RenderTarget): void {
    this.lent.delete(target);
    this.idle.set(target, this.frame);
  }

  /** Takes back whatever is still out and isn't kept, and frees what has been idle for long. */
  endFrame(): void {
    this.frame += 1;
    for (const [target, readers] of this.lent) if (readers < Infinity) this.takeBack(target);
    for (const [target, since] of this.idle) {
      if (this.frame - since <= PATIENCE) continue;
      this.idle.delete(target);
      this.free(target);
    }
  }

  /** Bytes of graphics memory held. */
  get bytes(): number {
    return [...this.idle.keys(), ...this.lent.keys()]
      .reduce((sum, { width, height, deep }) => sum + width * height * (deep ? 8 : 4), 0);
  }

  dispose(): void {
    for (const target of [...this.idle.keys(), ...this.lent.keys()]) this.free(target);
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
