/*
 * Compiles fragment shaders against one shared vertex shader and keeps the linked programs by
 * their text. `compile` starts a whole batch, then polls until each is ready; `get` finishes a
 * program, or starts it on the spot if that hasn't happened. A handle sits in `started` until
 * `get` takes it out and, if it linked, puts its program into `linked`. So it belongs to one map
 * at a time, and `dispose` can free both without freeing a handle twice.
 */
import { titleOf } from '../shaders/build';
import { VERTEX_SHADER } from '../shaders/prelude';

/** The fixed texture unit of each sampler. */
export const SAMPLER_UNITS = {
  u_stage: 0, u_stageB: 1, u_curves: 2, u_lut: 3, u_look: 4, u_history0: 5, u_history1: 6, u_overlay: 7, u_mask: 8,
} as const;

export type Sampler = keyof typeof SAMPLER_UNITS;

/** A linked program with the places of its uniforms. */
export class Program {
  private readonly locations = new Map<string, WebGLUniformLocation>();

  constructor(private readonly gl: WebGL2RenderingContext, readonly handle: WebGLProgram) {
    const count = gl.getProgramParameter(handle, gl.ACTIVE_UNIFORMS) as number;
    // `uniform1i` below acts on the program in use, so this has to come first. The program is
    // still in use afterwards.
    gl.useProgram(handle);
    for (let index = 0; index < count; index++) {
      // WebGL reports an array as `name[0]`. Without the suffix callers can use the plain name.
      const name = gl.getActiveUniform(handle, index)?.name.replace('[0]', '') ?? '';
      const location = gl.getUniformLocation(handle, name);
      if (location) this.locations.set(name, location);
      // The units are fixed, so setting them once is enough; a draw then has only to bind its
      // textures to them.
      if (location && name in SAMPLER_UNITS) gl.uniform1i(location, SAMPLER_UNITS[name as Sampler]);
    }
  }

  has(name: string): boolean {
    return this.locations.has(name);
  }

  /** Sets one to four numbers. Names that the program doesn't have are skipped. */
  set(name: string, value: number | readonly number[]): void {
    const location = this.locations.get(name);
    if (!location) return;
    if (typeof value === 'number') this.gl.uniform1f(location, value);
    else if (value.length === 2) this.gl.uniform2fv(location, value);
    else if (value.length === 3) this.gl.uniform3fv(location, value);
    else this.gl.uniform4fv(location, value);
  }
}

/** Programs by the exact text of their fragment shader. */
export class Programs {
  private readonly linked = new Map<string, Program>();
  private readonly started = new Map<string, WebGLProgram>();
  /**
   * Null where the extension is lacking. Then `isCompiled` says yes at once, and `finish` waits
   * for the compiler instead.
   */
  private readonly parallel: { COMPLETION_STATUS_KHR: number } | null;

  constructor(private readonly gl: WebGL2RenderingContext) {
    this.parallel = gl.getExtension('KHR_parallel_shader_compile');
  }

  /** The program of a shader text; fails with what the shader draws and the compiler's words. */
  get(fragment: string): Program {
    let program = this.linked.get(fragment);
    if (!program) {
      const handle = this.started.get(fragment) ?? this.start(fragment);
      // Taken out before `finish` may throw: a failed handle is deleted there, and the next `get`
      // has to start anew to report the error again.
      this.started.delete(fragment);
      program = new Program(this.gl, this.finish(handle, titleOf(fragment)));
      this.linked.set(fragment, program);
    }
    return program;
  }

  /** Compiles all texts side by side where the driver can. Texts that fail will say so when they are drawn. */
  async compile(fragments: Iterable<string>): Promise<void> {
    const waiting = [...new Set(fragments)].filter((fragment) => !this.linked.has(fragment));
    // All are started before the first is waited for; otherwise they would compile one after
    // another.
    for (const fragment of waiting) {
      if (!this.started.has(fragment)) this.started.set(fragment, this.start(fragment));
    }
    for (const fragment of waiting) {
      const handle = this.started.get(fragment);
      // A draw may have fetched this program while an earlier one was waited for.
      if (!handle) continue;
      while (!this.isCompiled(handle)) await new Promise((resolve) => { setTimeout(resolve, 4); });
      try {
        this.get(fragment);
      } catch {
        // Drawing it compiles it again and reports what is wrong.
      }
    }
  }

  dispose(): void {
    for (const { handle } of this.linked.values()) this.gl.deleteProgram(handle);
    for (const handle of this.started.values()) this.gl.deleteProgram(handle);
    this.linked.clear();
    this.started.clear();
  }

  private isCompiled(program: WebGLProgram): boolean {
    // A lost context counts as compiled, so that the polling in `compile` comes to an end.
    if (!this.parallel || this.gl.isContextLost()) return true;
    return this.gl.getProgramParameter(program, this.parallel.COMPLETION_STATUS_KHR) as boolean;
  }

  private start(fragment: string): WebGLProgram {
    const { gl } = this;
    const program = gl.createProgram();
    // No status is asked for here, because the answer would hold up the caller until the compiler
    // is done. The shaders stay attached for `finish` to find them.
    for (const [type, text] of [[gl.VERTEX_SHADER, VERTEX_SHADER], [gl.FRAGMENT_SHADER, fragment]] as const) {
      const shader = gl.createShader(type);
      if (!shader) continue;
      gl.shaderSource(shader, text);
      gl.compileShader(shader);
      gl.attachShader(program, shader);
    }
    gl.linkProgram(program);
    return program;
  }

  private finish(program: WebGLProgram, title: string): WebGLProgram {
    const { gl } = this;
    const shaders = gl.getAttachedShaders(program) ?? [];
    const linked = gl.getProgramParameter(program, gl.LINK_STATUS) as boolean;
    // A failed link is put down to the first shader that didn't compile. If both did, the
    // program's own log tells why.
    const failed = linked ? undefined : shaders.find((shader) => !gl.getShaderParameter(shader, gl.COMPILE_STATUS));
    const log = failed
      ? gl.getShaderInfoLog(failed) || 'unknown shader error'
      : gl.getProgramInfoLog(program) || 'link failed';
    for (const shader of shaders) {
      // A shader that is deleted while attached lives on with its program, so it is detached
      // first. Its log has been read by now.
      gl.detachShader(program, shader);
      gl.deleteShader(shader);
    }
    if (linked) return program;
    gl.deleteProgram(program);
    throw new Error(`${title}: ${log}`);
  }
}
