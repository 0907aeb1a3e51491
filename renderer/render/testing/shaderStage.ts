import { buildCurvesLut, CURVE_ROWS, CURVE_SAMPLES } from '../../../src/core/color/curves';
import type { ShaderSpec } from '../shaders/build';
import { VERTEX_SHADER } from '../shaders/prelude';

/** Pixels from the top left: red, green, blue and alpha, 0 to 1 each, not premultiplied. Drawn ones may exceed 1. */
export interface Picture {
  width: number;
  height: number;
  data: Float32Array;
}

export interface Drawing {
  /** The incoming picture of a transition, or a matte. Left out: the input. */
  second?: Picture;
  /** Seconds. */
  time?: number;
  /** What the text and graphics overlay shows. Left out: nothing. */
  overlay?: Picture;
  /** Pixels of this drawing for each pixel of the full frame. */
  scale?: number;
}

const SAMPLERS = ['u_stage', 'u_stageB', 'u_curves', 'u_lut', 'u_look', 'u_history0', 'u_history1', 'u_overlay'];

/** Draws single shaders on pictures, for tests. What the test doesn't give is bound to the picture itself. */
export class ShaderStage {
  private readonly gl: WebGL2RenderingContext;
  private readonly programs = new Map<string, WebGLProgram>();
  private readonly textures = new Map<Picture, WebGLTexture>();
  private readonly curves: WebGLTexture;
  private readonly nothing: Picture = { width: 1, height: 1, data: new Float32Array(4) };

  constructor() {
    const gl = new OffscreenCanvas(1, 1).getContext('webgl2');
    if (!gl?.getExtension('EXT_color_buffer_float')) throw new Error('This browser has no WebGL 2 that draws floats.');
    this.gl = gl;
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 3, -1, -1, 3]), gl.STATIC_DRAW);
    gl.enableVertexAttribArray(0);
    gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
    this.curves = this.texture();
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.R16F, CURVE_SAMPLES, CURVE_ROWS.length, 0, gl.RED, gl.FLOAT, buildCurvesLut({}));
  }

  /** Compiles the fragment shader, or throws with the compiler's words. */
  program(fragment: string): WebGLProgram {
    const { gl } = this;
    const known = this.programs.get(fragment);
    if (known) return known;
    const program = gl.createProgram();
    for (const [type, text] of [[gl.VERTEX_SHADER, VERTEX_SHADER], [gl.FRAGMENT_SHADER, fragment]] as const) {
      const shader = gl.createShader(type);
      if (!shader) throw new Error('The graphics context is lost.');
      gl.shaderSource(shader, text);
      gl.compileShader(shader);
      if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) throw new Error(gl.getShaderInfoLog(shader) ?? 'no log');
      gl.attachShader(program, shader);
    }
    gl.linkProgram(program);
    if (!gl.getProgramParameter(program, gl.LINK_STATUS)) throw new Error(gl.getProgramInfoLog(program) ?? 'no log');
    this.programs.set(fragment, program);
    return program;
  }

  /** All passes of a shader on a picture. */
  draw(spec: ShaderSpec, picture: Picture, drawing: Drawing = {}): Picture {
    const { second = picture, time = 0, overlay = this.nothing, scale = 1 } = drawing;
    const { gl } = this;
    const { width, height } = picture;
    const program = this.program(spec.fragment);
    const place = (name: string) => gl.getUniformLocation(program, name);
    gl.useProgram(program);
    gl.viewport(0, 0, width, height);
    SAMPLERS.forEach((name, unit) => gl.uniform1i(place(name), unit));
    gl.uniform2f(place('u_resolution'), width, height);
    gl.uniform1f(place('u_pixelAspect'), 1);
    gl.uniform1f(place('u_time'), time);
    gl.uniform1f(place('u_scale'), scale);
    gl.uniform1f(place('u_curveRows'), 2 ** CURVE_ROWS.length - 1);
    for (const { name, type, value } of spec.uniforms) {
      if (typeof value === 'number') gl.uniform1f(place(name), value);
      else if (type === 'vec2') gl.uniform2fv(place(name), value);
      else gl.uniform3fv(place(name), value);
    }

    const input = this.upload(picture);
    const units = [input, this.upload(second), this.curves, input, input, input, input, this.upload(overlay)];
    units.forEach((texture, unit) => {
      gl.activeTexture(gl.TEXTURE0 + unit);
      gl.bindTexture(gl.TEXTURE_2D, texture);
    });
    const data = new Float32Array(width * height * 4);
    for (let pass = 0; pass < spec.passes; pass += 1) {
      gl.uniform1f(place('u_pass'), pass);
      const target = this.texture();
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA16F, width, height, 0, gl.RGBA, gl.FLOAT, null);
      gl.activeTexture(gl.TEXTURE0);
      if (pass === 0) gl.bindTexture(gl.TEXTURE_2D, input);
      const framebuffer = gl.createFramebuffer();
      gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, target, 0);
      gl.drawArrays(gl.TRIANGLES, 0, 3);
      gl.readPixels(0, 0, width, height, gl.RGBA, gl.FLOAT, data);
      gl.deleteFramebuffer(framebuffer);
      gl.bindTexture(gl.TEXTURE_2D, target);
    }
    return { width, height, data };
  }

  release(): void {
    this.gl.getExtension('WEBGL_lose_context')?.loseContext();
  }

  private upload(picture: Picture): WebGLTexture {
    const { gl } = this;
    const known = this.textures.get(picture);
    if (known) return known;
    const texture = this.texture();
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA16F, picture.width, picture.height, 0, gl.RGBA, gl.FLOAT, picture.data);
    this.textures.set(picture, texture);
    return texture;
  }

  /** A new texture, bound to the last unit so that it disturbs no input. */
  private texture(): WebGLTexture {
    const { gl } = this;
    const texture = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0 + SAMPLERS.length);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    return texture;
  }
}
