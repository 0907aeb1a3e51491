import { BLEND_MODES } from '../../src/core/catalogue/blendModes';
import { getTransition } from '../../src/core/catalogue/transitionRegistry';
import type { FrameLayer, LayerSide, LayerTransition } from '../../src/core/model/frameGraph';
import { joinedSides, ownSide } from '../model/frameGraph/sides';
import { effectPass } from './effects';
import type { Pass, Picture } from './gpu/painter';
import { copyPass, switchUniform, uniform } from './gpu/painter';
import type { RenderTarget } from './gpu/targets';
import { adjustmentsBefore } from './past';
import type { Scene } from './scene';
import { adjustedShader, blendShader } from './shaders/blend';
import { buildTransitionShader } from './shaders/build';
import { hidesBelow, movedPass, sidePass } from './sides';

const blendIndex = (mode: string) => Math.max(0, (BLEND_MODES as readonly string[]).indexOf(mode));

function withOpacity(pass: Pass, opacity: number): Pass {
  return opacity === 1 ? pass : { ...pass, opacity: opacity * (pass.opacity ?? 1) };
}

/**
 * Both sides of a transition joined. A side that the cut doesn't have is transparent; one whose picture isn't decoded
 * yet leaves the other as it is.
 */
function transitionPass(
  scene: Scene, layer: FrameLayer, transition: LayerTransition, matte?: Picture,
): Pass | undefined {
  const { painter, frame, fps, space } = scene;
  const { instance, progress } = transition;
  const [from, to] = joinedSides(transition);
  const draw = (side: LayerSide | undefined) => {
    const pass = side && sidePass(scene, side, matte, layer.past);
    return pass && withOpacity(pass, side.opacity);
  };
  const first = draw(from);
  const second = draw(to);
  const isWaiting = (from && !first) || (to && !second);
  const definition = getTransition(instance.effectId);
  const spec = definition && buildTransitionShader(definition, instance, progress, layer.clipTime, space);
  if (isWaiting || !spec || !(first ?? second)) return first ?? second;
  return {
    fragment: spec.fragment,
    pointwise: spec.pointwise,
    uniforms: spec.uniforms,
    stage: first ? painter.picture(first, frame) : painter.nothing,
    stageB: second ? painter.picture(second, frame) : painter.nothing,
    time: layer.clipTime / fps,
  };
}

/** What a layer looks like before it is blended. Nothing while its picture isn't decoded. */
function layerPass(scene: Scene, layer: FrameLayer): Pass | undefined {
  const { painter, mattes, frame } = scene;
  const matte = layer.matteTrackId === undefined ? undefined : mattes.get(layer.matteTrackId);
  let pass = layer.transition
    ? transitionPass(scene, layer, layer.transition, matte)
    : sidePass(scene, ownSide(layer), matte, layer.past);
  if (!pass) return undefined;
  for (const { clipId, clipTime, effects, blending } of layer.adjustments) {
    const subject = { clipId, clipTime, source: layer.source, shape: frame, matte };
    const plain: Picture | undefined = blending && painter.picture(pass, frame);
    if (plain) pass = copyPass({ ...plain });
    if (plain?.target) painter.pool.share(plain.target);
    for (const effect of effects) {
      const draw = (from: FrameLayer) => layerPass(scene, { ...from, past: undefined, opacity: 1, adjustments: adjustmentsBefore(from.adjustments, effect) });
      const past = (steps: number) => draw(layer.past?.[effect.id]?.[steps - 1] ?? layer) ?? draw(layer);
      pass = movedPass(scene, pass, effect, clipTime) ?? effectPass(scene, pass, effect, { ...subject, past });
    }
    if (plain && blending) {
      const uniforms = [switchUniform('u_blendMode', blendIndex(blending.blendMode)), uniform('u_share', blending.opacity)];
      pass = { fragment: adjustedShader(scene.space), pointwise: true, uniforms, stage: plain, stageB: painter.picture(pass, frame) };
    }
  }
  return layer.transition ? pass : withOpacity(pass, layer.opacity);
}

const hidesLower = (scene: Pick<Scene, 'frameFor' | 'frame'>, layer: FrameLayer) =>
  layer.blendMode === 'normal' && layer.opacity === 1 && !layer.transition && layer.adjustments.length === 0
  && hidesBelow(scene, ownSide(layer));

/**
 * The layers that show: those from the topmost one up that hides all below it. Mattes may lie below that, so a graph
 * that uses any is drawn whole.
 */
export function shownLayers(
  scene: Pick<Scene, 'graph' | 'frameFor' | 'frame'>,
): { layers: FrameLayer[]; isCovered: boolean } {
  const { layers } = scene.graph;
  const lowest = layers.some(({ matteTrackId }) => matteTrackId !== undefined)
    ? -1
    : layers.findLastIndex((layer) => hidesLower(scene, layer));
  return { layers: layers.slice(Math.max(0, lowest)), isCovered: lowest >= 0 };
}

/** The layer's pass. One that serves a layer above as its matte is drawn once, for both. */
export function passOf(scene: Scene, layer: FrameLayer): Pass | undefined {
  const pass = layerPass(scene, layer);
  const isMatte = scene.graph.layers.some(
    ({ matteTrackId, trackIndex }) => matteTrackId === layer.trackId && trackIndex > layer.trackIndex,
  );
  if (!pass || !isMatte) return pass;
  const { painter, frame } = scene;
  const picture = painter.drawn({ ...pass, opacity: undefined }, frame);
  if (picture.target) painter.pool.share(picture.target);
  scene.mattes.set(layer.trackId, picture);
  return { ...copyPass(picture), opacity: pass.opacity };
}

/** Whether a layer only lies over what is below, which needs no copy of that. */
export const liesOver = ({ blendMode }: FrameLayer): boolean => blendIndex(blendMode) === 0;

/** Lays a layer over a frame whose colours are multiplied by alpha. Answers the target that holds the result. */
function blendOnto(scene: Scene, target: RenderTarget, layer: FrameLayer, pass: Pass): RenderTarget {
  const { painter, frame, graph, fps, space } = scene;
  if (liesOver(layer)) {
    painter.draw(painter.prepare(pass, frame, 'over'), target);
    return target;
  }
  const { opacity, ...full } = pass;
  const result = painter.pool.take(frame.width, frame.height, painter.deep);
  painter.draw(painter.prepare({
    fragment: blendShader(space),
    pointwise: true,
    uniforms: [switchUniform('u_blendMode', blendIndex(layer.blendMode))],
    stage: { texture: target.texture, width: frame.width, height: frame.height, target },
    stageB: painter.picture(full, frame),
    time: graph.frame / fps,
    opacity,
  }, frame, 'replace'), result);
  return result;
}

/** Draws all layers over nothing. The result's colours are multiplied by alpha. */
export function accumulated(scene: Scene): RenderTarget {
  const { painter, pictures, frame, isInner } = scene;
  let target = painter.pool.take(frame.width, frame.height, painter.deep);
  painter.clear(target, false);
  for (const layer of shownLayers(scene).layers) {
    const pass = passOf(scene, layer);
    if (pass) target = blendOnto(scene, target, layer, pass);
    // Around a sequence inside another, a layer of the outer one is still being made ready.
    if (!isInner) pictures.endDraw();
  }
  return target;
}
