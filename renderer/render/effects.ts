import { effectDefinitionFor } from '../../src/core/catalogue/effectRegistry';
import type { EffectInstance } from '../../src/core/model/effects';
import type { FrameSource } from '../../src/core/model/frameGraph';
import { evalBoolParam, evalNumberParam } from '../../src/core/model/keyframes';
import { rational } from '../../src/core/time/rational';
import { gradeTables } from './gradeTables';
import type { FrameShape, Pass, Picture } from './gpu/painter';
import { copyPass } from './gpu/painter';
import type { Scene } from './scene';
import { buildEffectShader } from './shaders/build';
import type { ShaderUniform } from './shaders/params';
import { isTextEffect } from './textEffects';

/** What an effect acts on. */
export interface EffectSubject {
  clipId: string;
  source: FrameSource;
  /** Frames from the start of the clip that carries the effect: the time at which its parameters are read. */
  clipTime: number;
  /** The picture's own pixels: the frame, or the source before it is placed. */
  shape: FrameShape;
  matte?: Picture;
}

const float = (name: string, value: number): ShaderUniform => ({ name, type: 'float', value });

/** A motion blur that is switched off needs no memory. */
function readsHistory({ effectId, params }: EffectInstance, time: number): boolean {
  return effectId !== 'transform'
    || evalBoolParam(params.useCompositionShutterAngle, time) || evalNumberParam(params.shutterAngle, time) > 1;
}

/** The textures and settings that only some effects have. */
function extrasOf(scene: Scene, instance: EffectInstance, subject: EffectSubject): Pick<Pass, 'textures' | 'uniforms'> {
  const { clipTime, shape } = subject;
  if (instance.effectId === 'ruzudod') {
    const tables = gradeTables(instance);
    const [curves, input, look] = [scene.tables.curves(instance, clipTime), scene.tables.lut(tables.input), scene.tables.lut(tables.look)];
    return {
      textures: { u_curves: curves.texture, u_lut: input.texture, u_look: look.texture },
      uniforms: [float('u_curveRows', curves.rows), float('u_lutSize', input.size), float('u_lookSize', look.size)],
    };
  }
  if (isTextEffect(instance)) {
    const { graph: { frame }, project, fps } = scene;
    const text = scene.texts.get(instance, { project, ...subject, frame, rate: rational(Math.round(fps * 1000), 1000) }, shape);
    return { textures: { u_overlay: scene.pictures.get(text).texture } };
  }
  return {};
}

/** Applies an effect to what a pass would draw. An effect without a picture of its own leaves it as it is. */
export function effectPass(scene: Scene, input: Pass, instance: EffectInstance, subject: EffectSubject): Pass {
  const { painter, history, fps, space } = scene;
  const { clipTime, shape, matte } = subject;
  const definition = effectDefinitionFor(instance);
  const spec = definition && buildEffectShader(definition, instance, clipTime, space);
  if (!spec) return input;

  const extras = extrasOf(scene, instance, subject);
  const uniforms = [...spec.uniforms, ...extras.uniforms ?? []];
  const memory = spec.temporal && readsHistory(instance, clipTime) ? `${subject.clipId} ${instance.id}` : undefined;
  const [last, earlier] = memory ? history.before(memory, clipTime, shape) : [];
  // Later passes that mix with the picture before the effect need it as they need their own input.
  const isMixedLater = !!instance.masks?.length && spec.passes > 1;
  const before = isMixedLater || memory ? painter.filled(input, shape) : painter.picture(input, shape);
  if (isMixedLater && before.target) painter.pool.share(before.target);

  let stage = before;
  let pass = input;
  for (let index = 0; index < spec.passes; index++) {
    if (index > 0) stage = painter.drawn(pass, shape);
    if (matte?.target) painter.pool.share(matte.target);
    pass = {
      fragment: spec.fragment,
      pointwise: spec.pointwise,
      uniforms,
      stage,
      stageB: matte,
      textures: { ...extras.textures, u_history0: last?.texture ?? stage.texture, u_history1: earlier?.texture ?? stage.texture },
      time: clipTime / fps,
      index,
    };
  }

  if (instance.masks?.length) {
    const mask = scene.masks.get(instance.masks, { ...shape, clipTime, sourceSeconds: subject.source.sourceSeconds ?? 0 });
    pass.textures = { ...pass.textures, u_mask: mask };
    pass.uniforms = [...uniforms, float('u_masked', isMixedLater ? 2 : 1)];
    if (isMixedLater) pass.before = before;
  }
  if (!memory) return pass;
  const result = painter.drawn(pass, shape);
  history.keep(memory, clipTime, result);
  return copyPass(result);
}
