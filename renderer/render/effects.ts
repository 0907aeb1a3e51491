import { effectDefinitionFor } from '../../src/core/catalogue/effectRegistry';
import type { EffectInstance } from '../../src/core/model/effects';
import type { FrameSource } from '../../src/core/model/frameGraph';
import { evalNumberParam, evalStringParam } from '../../src/core/model/keyframes';
import { rational } from '../../src/core/time/rational';
import { isTextEffect } from '../model/effects/effects';
import { stepBack } from '../model/frameGraph/effects';
import type { Pass, Picture } from './gpu/painter';
import { copyPass, switchUniform, uniform } from './gpu/painter';
import { gradeTables } from './gradeTables';
import { idleGradeSections } from './idleGrade';
import type { FrameShape, Placement } from '../model/frameGraph/placement';
import { enlargement, inverted } from '../model/frameGraph/placement';
import type { Scene } from './scene';
import { buildEffectShader, READY_EFFECT } from './shaders/build';
import type { ShaderUniform } from './shaders/params';

/** What an effect acts on. */
export interface EffectSubject {
  clipId: string;
  source: FrameSource;
  /** Frames from the start of the clip that carries the effect: the time at which its parameters are read. */
  clipTime: number;
  /** The picture's own pixels: the frame, or the source before it is placed. */
  shape: FrameShape;
  /** How the frame lies in the picture on which the effect acts, where that was moved along. Absent: they are the same. */
  carried?: Placement;
  matte?: Picture;
  /** What effects that look back saw one or two steps earlier. */
  past?: (steps: 1 | 2) => Pass | undefined;
}

/** A grade's uniforms with that switched off which changes nothing, or isn't wanted. */
function gradeUniforms({ maskViews }: Scene, uniforms: ShaderUniform[], instance: EffectInstance, time: number): ShaderUniform[] {
  if (instance.effectId !== 'ruzudod') return uniforms;
  const off = new Set(Array.from([...idleGradeSections(instance, time), ...maskViews ? [] : ['maskView']], (id) => `u_fx_${id}`));
  return uniforms.map((each) => (off.has(each.name) ? { ...each, value: 0 } : each));
}

/** The textures and settings that only some effects have. */
function extrasOf(scene: Scene, instance: EffectInstance, subject: EffectSubject): Pick<Pass, 'textures' | 'uniforms'> {
  const { clipTime, shape } = subject;
  if (instance.effectId === 'ruzudod') {
    const tables = gradeTables(instance);
    const [curves, input, look] = [
      scene.tables.curves(instance, clipTime), scene.tables.lut(tables.input), scene.tables.lut(tables.look),
    ];
    return {
      textures: { u_curves: curves.texture, u_lut: input.texture, u_look: look.texture },
      uniforms: [
        switchUniform('u_curveRows', curves.rows), uniform('u_lutSize', input.size), uniform('u_lookSize', look.size),
      ],
    };
  }
  if (isTextEffect(instance)) {
    const { graph: { frame, pixelAspect }, project, fps } = scene;
    const text = scene.texts.get(
      instance, { project, ...subject, frame, rate: rational(Math.round(fps * 1000), 1000) }, shape, pixelAspect,
    );
    return { textures: { u_overlay: scene.pictures.get(text).texture } };
  }
  return {};
}

/** What {@link CARRIED_GLSL} needs. */
function carriedUniforms(carried: Placement): ShaderUniform[] {
  const seen = inverted(carried);
  return [
    uniform('u_ownAcross', carried.x), uniform('u_ownDown', carried.y),
    uniform('u_seenAcross', seen.x), uniform('u_seenDown', seen.y), uniform('u_enlarged', enlargement(carried)),
  ];
}

const reduced = (shape: FrameShape, factor: number): FrameShape => {
  const part = (pixels: number) => Math.ceil(pixels / factor);
  return { ...shape, width: part(shape.width), height: part(shape.height), scale: shape.scale / factor };
};

/** The settings that blur the whole picture, with their values where none is stored. */
const RADII: Record<string, [id: string, standard: number]> = {
  'gaussian-blur': ['blurriness', 0], 'bokeh-blur': ['blurRadius', 10], 'vr-blur': ['blurriness', 0],
};

/**
 * The size at which an effect is drawn. A blur leaves nothing finer than its radius, so a wide one is drawn small: it
 * looks the same and takes a fraction of the time. `lengths`: pixels of `shape` for each one that a setting counts.
 */
function drawnShape({ effectId, params }: EffectInstance, time: number, shape: FrameShape, lengths: number): FrameShape {
  const setting = RADII[effectId];
  if (!setting || evalStringParam(params.dimensions, time, 'both') !== 'both') return shape;
  const factor = Math.min(16, Math.floor(evalNumberParam(params[setting[0]], time, setting[1]) * lengths / 6));
  return factor < 2 ? shape : reduced(shape, factor);
}

/**
 * Pixels between the places at which some effects read the picture, by their settings and the frame's scale. A copy of the
 * picture without finer detail keeps that from flickering and from being repeated.
 */
const DISTANCES: Record<string, (setting: (id: string, standard: number) => number, scale: number) => number> = {
  'drop-shadow': (setting, scale) => setting('softness', 0) / 2 * scale,
  'radial-shadow': (setting, scale) => setting('softness', 10) * scale,
  'alpha-glow': (setting, scale) => setting('glow', 10) / 6 * scale,
  'vr-glow': (setting, scale) => setting('radius', 20) / 6 * scale,
  // One filtered sample covers two pixels.
  transform: (setting) => 50 / Math.max(1, setting('scaleHeight', 100)),
  replicate: (setting) => setting('count', 2) / 2,
};

function smoothed(
  { painter }: Scene, picture: Picture, { effectId, params }: EffectInstance, time: number, shape: FrameShape, lengths: number,
): Picture | undefined {
  const distance = DISTANCES[effectId]?.((id, standard) => evalNumberParam(params[id], time, standard), lengths) ?? 1;
  if (distance < 2) return undefined;
  if (picture.target) painter.pool.share(picture.target);
  return painter.drawn(copyPass(picture), reduced(shape, Math.min(16, Math.floor(distance))));
}

/** What was seen one and two steps earlier, for effects that look back. */
function pastPictures({ painter, frame, fps }: Scene, instance: EffectInstance, { clipTime, past }: EffectSubject): (Picture | undefined)[] {
  if (stepBack(instance, clipTime, fps) === undefined) return [];
  return ([1, 2] as const).map((steps) => {
    const pass = past?.(steps);
    return pass && painter.filled(pass, frame);
  });
}

/** Applies an effect to what a pass would draw. An effect without a picture of its own leaves it as it is. */
export function effectPass(scene: Scene, input: Pass, instance: EffectInstance, subject: EffectSubject): Pass {
  const { painter, fps, space } = scene;
  const { clipTime, matte, carried } = subject;
  const definition = effectDefinitionFor(instance);
  const spec = definition && buildEffectShader(definition, instance, clipTime, space, carried !== undefined);
  if (!spec) return input;

  const extras = extrasOf(scene, instance, subject);
  const lengths = subject.shape.scale * (carried ? enlargement(carried) : 1);
  const before = spec.temporal ? painter.filled(input, subject.shape) : painter.picture(input, subject.shape);
  const [last, earlier] = spec.temporal ? pastPictures(scene, instance, subject) : [];
  const shape = drawnShape(instance, clipTime, subject.shape, lengths);
  const mask = instance.masks?.length
    ? scene.masks.get(instance.masks, { ...subject.shape, scale: lengths, clipTime, sourceSeconds: subject.source.sourceSeconds ?? 0, carried })
    : undefined;
  // A mask mixes with the picture before the effect, which only a single pass still reads.
  const isMixedLater = mask !== undefined && (spec.passes > 1 || shape !== subject.shape);
  if (isMixedLater && before.target) painter.pool.share(before.target);

  // Other effects read their own picture there.
  const isKeyed = instance.effectId === 'track-matte-key';
  const everyPass = {
    fragment: spec.fragment,
    pointwise: spec.pointwise,
    uniforms: [...gradeUniforms(scene, spec.uniforms, instance, clipTime), ...extras.uniforms ?? [], ...carried ? carriedUniforms(carried) : []],
    stageB: isKeyed ? matte : smoothed(scene, before, instance, clipTime, subject.shape, lengths),
    time: clipTime / fps,
  };
  let pass = copyPass(before);
  for (let index = 0; index < spec.passes; index++) {
    const stage = index === 0 ? before : painter.drawn(pass, shape);
    if (isKeyed && matte?.target) painter.pool.share(matte.target);
    const textures = { u_history0: last?.texture ?? stage.texture, u_history1: earlier?.texture ?? stage.texture, ...extras.textures };
    pass = { ...everyPass, stage, textures, index };
  }
  if (shape !== subject.shape) pass = copyPass(painter.drawn(pass, shape));
  if (isMixedLater) pass = readyPass(before, painter.picture(pass, shape));
  if (mask) pass.textures = { ...pass.textures, u_mask: mask };
  return pass;
}

/** An effect's finished picture beside the one before the effect, for a mask to mix. */
function readyPass(before: Picture, result: Picture): Pass {
  const { fragment = '', pointwise = true } = buildEffectShader(READY_EFFECT, undefined, 0) ?? {};
  return { fragment, pointwise, stage: before, stageB: result };
}
