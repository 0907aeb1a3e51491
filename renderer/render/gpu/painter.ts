import type { FrameShape, Placement, Size } from '../../model/frameGraph/placement';
import {
  boundsInFrame, coversFrame, density, fillsFrame, FILLING, intersection, openWindow, samplesASide,
} from '../../model/frameGraph/placement';
import type { Rows } from '../rows';
import { COPY_SHADER } from '../shaders/build';
import type { ShaderUniform } from '../shaders/params';
import { ShaderVariants } from '../shaders/variants';
import type { Program, Sampler } from './programs';
import { Programs, SAMPLER_UNITS } from './programs';
import type { RenderTarget } from './targets';
import { TargetPool } from './targets';

/** A picture that passes can read. */
export interface Picture extends Size {
  texture: WebGLTexture;
  /** Where it lies in the frame; absent: it fills it. */
  placement?: Placement;
  /** Colours are multiplied by alpha. */
  premultiplied?: boolean;
  /** Beyond them it is transparent. */
  rows?: Rows;
  /** Lent by the pool: drawn into again once the last pass that reads the picture is drawn. */
  target?: RenderTarget;
}

/**
 * A draw that is still to be made. What a layer looks like stays a pass for as long as possible: its last one draws
 * straight into the frame, which saves writing and reading a whole picture.
 */
export interface Pass {
  fragment: string;
  /** Reads its inputs at its own pixel only, so that they may lie anywhere in the frame. */
  pointwise: boolean;
  uniforms?: readonly ShaderUniform[];
  stage?: Picture;
  /** Absent: the stage. */
  stageB?: Picture;
  textures?: Partial<Record<Sampler, WebGLTexture>>;
  /** Reads whole pixels of its input. */
  isExact?: boolean;
  /** Seconds. */
  time?: number;
  /** Counted from 0 where an effect is drawn in several passes. */
  index?: number;
  /** 0 to 1; absent: 1. */
  opacity?: number;
}

export type Compositing =
  /** The target's pixels are replaced. */
  | 'replace'
  /** Lies over a target whose colours are multiplied by alpha. */
  | 'over';

/** A pass whose program and inputs are ready: drawing it can't fail any more. */
export interface PreparedPass extends Pass {
  program: Program;
  frame: FrameShape;
  compositing: Compositing;
}

export const copyPass = (stage: Picture): Pass => ({ fragment: COPY_SHADER, pointwise: true, stage });

const VECTORS = ['float', 'vec2', 'vec3', 'vec4'] as const;

export const uniform = (name: string, value: ShaderUniform['value']): ShaderUniform =>
  ({ name, value, type: VECTORS[typeof value === 'number' ? 0 : value.length - 1] ?? 'vec4' });

/** A setting that chooses what a shader does. */
export const switchUniform = (name: string, value: number | boolean): ShaderUniform =>
  ({ name, type: 'float', value: Number(value), isSteady: true });

/** One triangle that reaches over the whole target. */
const CORNERS = new Float32Array([-1, -1, 3, -1, -1, 3]);

/** Whether a pass may read the picture at any place as it is. */
function isFilling(picture: Picture, frame: FrameShape): boolean {
  const { placement = FILLING } = picture;
  return !picture.premultiplied && fillsFrame(placement) && coversFrame(placement)
    && samplesASide(placement, picture, frame) === 1;
}

/** Where the part of a picture lies that isn't empty. */
function seenPart({ placement = FILLING, rows, height }: Picture): Placement {
  return rows ? { ...placement, window: intersection(placement.window, [0, rows[0] / height, 1, rows[1] / height]) } : placement;
}

/** How a pass reads one of its two inputs. */
const inputUniforms = (input: '' | 'B', picture: Picture | undefined, frame: FrameShape): ShaderUniform[] => [
  switchUniform(`u_samples${input}`, picture ? samplesASide(picture.placement ?? FILLING, picture, frame) : 1),
  switchUniform(`u_multiplied${input}`, picture?.premultiplied ?? false),
];

/** Draws passes into targets or onto the canvas. */
export class Painter {
  readonly programs: Programs;
  readonly pool: TargetPool;
  /** Whether new targets hold half-floats. */
  deep = false;
  /** A picture of nothing. */
  readonly nothing: Picture;
  private readonly filters: Record<'nearest' | 'linear', WebGLSampler>;
  private readonly variants: ShaderVariants;

  /** `isSoftware`: the processor draws, which follows every branch of a shader unless its choices are constants. */
  constructor(readonly gl: WebGL2RenderingContext, isSoftware: boolean) {
    this.programs = new Programs(gl);
    this.pool = new TargetPool(gl);
    this.variants = new ShaderVariants(isSoftware);
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, CORNERS, gl.STATIC_DRAW);
    gl.enableVertexAttribArray(0);
    gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);

    const filter = (kind: number) => {
      const sampler = gl.createSampler();
      gl.samplerParameteri(sampler, gl.TEXTURE_MIN_FILTER, kind);
      gl.samplerParameteri(sampler, gl.TEXTURE_MAG_FILTER, kind);
      gl.samplerParameteri(sampler, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
      gl.samplerParameteri(sampler, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
      return sampler;
    };
    this.filters = { nearest: filter(gl.NEAREST), linear: filter(gl.LINEAR) };
    for (const unit of Object.values(SAMPLER_UNITS)) gl.bindSampler(unit, this.filters.linear);

    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, 1, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
    this.nothing = { texture, width: 1, height: 1 };
  }

  /** What a pass would only copy, wherever it lies in the frame, or else its result in a picture of its own. */
  picture(pass: Pass, frame: FrameShape): Picture {
    const isCopy = pass.fragment === COPY_SHADER && pass.opacity === undefined;
    return (isCopy && pass.stage) || this.drawn(pass, frame);
  }

  /** The result of a pass as a picture that can be read at any place. */
  filled(pass: Pass, frame: FrameShape): Picture {
    return this.filling(this.picture(pass, frame), frame);
  }

  /** The result of a pass in a picture of its own, which fills the frame. */
  drawn(pass: Pass, frame: FrameShape): Picture {
    const target = this.pool.take(frame.width, frame.height, this.deep);
    this.draw(this.prepare(pass, frame, 'replace', true), target);
    return { texture: target.texture, width: frame.width, height: frame.height, target };
  }

  /** Does everything that can fail, so that a pass can then be drawn onto what people see, or where others read it. */
  prepare(pass: Pass, frame: FrameShape, compositing: Compositing, isRead = false): PreparedPass {
    let { stage, stageB = stage } = pass;
    if (!pass.pointwise) {
      const isSame = stage === stageB;
      stage = stage && this.filling(stage, frame);
      stageB = isSame ? stage : stageB && this.filling(stageB, frame);
    }
    // Multiplied colours that only lie over others need neither be divided nor multiplied again.
    const passesThrough = compositing === 'over' && pass.fragment === COPY_SHADER && stage?.premultiplied === true
      && isFilling({ ...stage, premultiplied: false }, frame);
    const isPlaced = !passesThrough && [stage, stageB].some((picture) => picture && !isFilling(picture, frame));
    const uniforms = [
      ...inputUniforms('', stage, frame),
      ...inputUniforms('B', stageB, frame),
      switchUniform('u_premultiply', compositing === 'over' ? (passesThrough ? 2 : 1) : 0),
      switchUniform('u_masked', pass.textures?.u_mask !== undefined),
      switchUniform('u_read', isRead && isPlaced),
      ...pass.uniforms ?? [],
    ];
    const program = this.programs.get(this.variants.get(pass.fragment, isPlaced, uniforms));
    return { ...pass, stage, stageB, program, frame, compositing, uniforms };
  }

  /** Draws a pass into a target, or without one onto the canvas. Gives back targets that it was the last to read. */
  draw(pass: PreparedPass, target: RenderTarget | undefined): void {
    const { gl } = this;
    const { program, frame } = pass;
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null);
    gl.viewport(0, 0, frame.width, frame.height);
    gl.useProgram(program.handle);
    this.setInput(pass, 'u_stage', 'u_place', pass.stage);
    this.setInput(pass, 'u_stageB', 'u_placeB', pass.stageB);
    this.setTextures(pass);
    this.setUniforms(pass, target);
    this.setCompositing(pass, target);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    gl.disable(gl.SCISSOR_TEST);

    for (const picture of new Set([pass.stage, pass.stageB])) {
      if (picture?.target) this.pool.give(picture.target);
    }
  }

  /** Fills a target, or without one the canvas, with black, or leaves nothing in it. */
  clear(target: RenderTarget | undefined, isBlack: boolean): void {
    const { gl } = this;
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null);
    gl.clearColor(0, 0, 0, Number(isBlack));
    gl.clear(gl.COLOR_BUFFER_BIT);
  }

  dispose(): void {
    this.programs.dispose();
    this.pool.dispose();
    this.gl.deleteTexture(this.nothing.texture);
    for (const sampler of Object.values(this.filters)) this.gl.deleteSampler(sampler);
  }

  /** The picture as passes need it that read it at any place: filling the frame, colours straight. */
  private filling(picture: Picture, frame: FrameShape): Picture {
    return isFilling(picture, frame) ? picture : this.drawn(copyPass(picture), frame);
  }

  private setInput(
    { program, pointwise, isExact, frame }: PreparedPass,
    sampler: 'u_stage' | 'u_stageB',
    place: string,
    picture = this.nothing,
  ): void {
    if (!program.has(sampler)) return;
    const { gl } = this;
    const { placement = FILLING, width, height, texture } = picture;
    const isSameSize = fillsFrame(placement) && width === frame.width && height === frame.height;
    const unit = SAMPLER_UNITS[sampler];
    gl.bindSampler(unit, isExact || (pointwise && isSameSize) ? this.filters.nearest : this.filters.linear);
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    if (!program.has(place)) return;
    const [across, down] = density(placement, picture, frame);
    program.set(
      place, [...placement.x, 0, ...placement.y, 0, ...openWindow(placement), width / across, height / down, 0, 0],
    );
  }

  private setTextures({ program, textures = {} }: PreparedPass): void {
    const { gl } = this;
    for (const [sampler, unit] of Object.entries(SAMPLER_UNITS) as [Sampler, number][]) {
      if (sampler === 'u_stage' || sampler === 'u_stageB' || !program.has(sampler)) continue;
      gl.activeTexture(gl.TEXTURE0 + unit);
      gl.bindTexture(gl.TEXTURE_2D, textures[sampler] ?? this.nothing.texture);
    }
  }

  private setUniforms(pass: PreparedPass, target: RenderTarget | undefined): void {
    const { program, frame, opacity = 1 } = pass;
    program.set('u_resolution', [frame.width, frame.height]);
    program.set('u_scale', frame.scale);
    program.set('u_pixelAspect', frame.pixelAspect ?? 1);
    program.set('u_time', pass.time ?? 0);
    program.set('u_pass', pass.index ?? 0);
    program.set('u_fade', 1 - opacity);
    program.set('u_flip', target ? 0 : 1);
    for (const { name, value } of pass.uniforms ?? []) program.set(name, value);
  }

  private setCompositing(
    { compositing, fragment, stage, frame }: PreparedPass, target: RenderTarget | undefined,
  ): void {
    const { gl } = this;
    if (compositing === 'replace') {
      gl.disable(gl.BLEND);
      return;
    }
    gl.enable(gl.BLEND);
    gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
    // A copy that lies in a part of the frame leaves the rest alone.
    if (fragment !== COPY_SHADER || !(stage?.placement ?? stage?.rows)) return;
    const [left, top, right, bottom] = boundsInFrame(seenPart(stage!), frame);
    gl.enable(gl.SCISSOR_TEST);
    gl.scissor(left, target ? top : frame.height - bottom, Math.max(0, right - left), Math.max(0, bottom - top));
  }
}
