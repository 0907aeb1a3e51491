import type { EffectInstance } from '../../src/core/model/effects';
import type { FrameLayer, LayerSide } from '../../src/core/model/frameGraph';
import { sidesOf } from '../model/frameGraph/sides';
import type { EffectSubject } from './effects';
import { effectPass } from './effects';
import type { Pass, Picture } from './gpu/painter';
import { copyPass } from './gpu/painter';
import { isOpaque } from './gpu/pictures';
import { isCarriable, keepsShape } from '../model/effects/stages';
import { layoutOf, movedFrame } from '../model/frameGraph/layout';
import { effectsBefore } from './past';
import type { FrameShape, Placement, Size } from '../model/frameGraph/placement';
import { coversFrame, density, enlargement, fillsFrame, FILLING, insideFrame, isUpright, uprightSize, windowIn, within } from '../model/frameGraph/placement';
import type { Scene } from './scene';
import { BACKDROP_SHADER, ON_BACKDROP_SHADER } from './shaders/backdrop';
import { sourcePass } from './sources';

/** The pixels at which effects on the source are drawn: those it has in the frame, but never more than its own. */
function sourceShape(picture: Size, placement: Placement, frame: FrameShape): FrameShape {
  const width = frame.width / Math.hypot(...placement.x.slice(0, 2));
  const height = frame.height / Math.hypot(...placement.y.slice(0, 2));
  const factor = Math.min(1, picture.width / width, picture.height / height);
  return {
    width: Math.max(2, Math.round(width * factor)),
    height: Math.max(2, Math.round(height * factor)),
    scale: frame.scale * factor,
    pixelAspect: frame.pixelAspect,
  };
}

/** The most pixels a side of a frame that is drawn finer than it is shown. */
const FINEST = 4096;

/**
 * The pixels at which each effect on the frame reads it. Where some have to act before a motion that enlarges the frame, a picture that has
 * the detail keeps it.
 */
function frameShapes(effects: readonly EffectInstance[], time: number, picture: Size & { placement: Placement }, frame: FrameShape): FrameShape[] {
  const motions = effects.map((effect) => movedFrame(effect, time, frame));
  if (effects.findIndex((effect) => !isCarriable(effect)) >= motions.findLastIndex(Boolean)) return effects.map(() => frame);
  const most = Math.min(Math.max(...density(picture.placement, picture, frame)), FINEST / Math.max(frame.width, frame.height));
  return effects.map((_, i) => {
    const enlarged = motions.slice(i).reduce((factor, motion) => factor * enlargement(motion ?? FILLING), 1);
    const factor = Math.max(1, Math.min(Math.ceil(enlarged - 0.05), Math.floor(most + 0.05)));
    return { ...frame, width: factor * frame.width, height: factor * frame.height, scale: factor * frame.scale };
  });
}

/** Pixels a side: finer detail would come through the blur as stripes. */
const BLURRED_DETAIL = 96;

/** A picture with its own blurred copy where it leaves the frame bare. */
function onBackdrop({ painter, frame }: Scene, picture: Picture, placement: Placement, backdrop: Placement): Pass {
  const small = { width: Math.ceil(frame.width / 12), height: Math.ceil(frame.height / 12), scale: frame.scale / 12 };
  const { placement: inStored = FILLING } = picture;
  if (picture.target) painter.pool.share(picture.target);
  const [left, top, right, bottom] = windowIn(inStored, backdrop.window);
  const [width, height] = [right - left, bottom - top];
  const part = painter.drawn(
    copyPass({ ...picture, placement: { x: [width, 0, left], y: [0, height, top], window: [left, top, right, bottom] } }),
    { width: BLURRED_DETAIL, height: BLURRED_DETAIL, scale: 1 },
  );
  const inPart: Placement = { ...FILLING, x: [1 / width, 0, -left / width], y: [0, 1 / height, -top / height] };
  const blurred = painter.drawn({
    fragment: BACKDROP_SHADER, pointwise: true, stage: { ...part, placement: within(within(backdrop, inStored), inPart) },
  }, small);
  const stage = { ...picture, placement: within(placement, inStored) };
  return { fragment: ON_BACKDROP_SHADER, pointwise: true, stage, stageB: blurred };
}

/** What is left to draw where an effect only moves the frame, which keeps the detail of its file. Nothing where it has to be drawn. */
export function movedPass({ painter, frame }: Scene, pass: Pass, effect: EffectInstance, time: number, shape = frame): Pass | undefined {
  const moved = movedFrame(effect, time, frame);
  const picture = moved && painter.picture(pass, shape);
  if (!picture) return undefined;
  const { placement = FILLING } = picture;
  // A turned picture can only be cut along its own sides.
  return coversFrame(moved) || isUpright(placement) ? copyPass({ ...picture, placement: within(moved, placement) }) : undefined;
}

/**
 * One side of a layer: its source, the effects on the source, its place in the frame, its other effects at the clip's
 * own time. Opacity is left to the caller. Nothing while the source isn't decoded.
 */
export function sidePass(scene: Scene, side: LayerSide, matte?: Picture, past?: FrameLayer['past']): Pass | undefined {
  const { painter, frame, standing } = scene;
  const { clipId, clipTime, source } = side;
  let pass = sourcePass(scene, source);
  if (!pass) return undefined;
  const own = source.width && source.height ? { width: source.width, height: source.height } : undefined;
  // What the program makes is drawn in the shape that it was given, else in that of the frame.
  if (own && !pass.stage) pass = copyPass(painter.drawn(pass, { ...insideFrame(own, frame), scale: frame.scale }));
  const decoded = pass.stage ? uprightSize(pass.stage) : frame;
  const size = own ?? decoded;
  const { placement, framed, backdrop, onSource, onFrame, carried } = layoutOf(side, frame, size);

  const subject: EffectSubject = { clipId, clipTime, source, shape: frame, matte };
  if (onSource.length > 0) {
    const shape = sourceShape(decoded, framed, frame);
    for (const effect of onSource) pass = effectPass(scene, pass, effect, { ...subject, shape });
    pass = copyPass(painter.filled(pass, shape));
  }
  const shapes = frameShapes(onFrame, clipTime, { ...decoded, placement }, frame);
  const photo = source.still && onSource.length === 0 && scene.frameFor(source);
  if (backdrop) {
    const picture = painter.picture(pass, frame);
    const draw = () => onBackdrop(scene, picture, placement, backdrop);
    const [shape] = shapes;
    // A slow zoom moves the frame with all that is in it, which stays the same.
    const look = JSON.stringify([placement, backdrop, frame.width, frame.height, shape?.width, painter.deep]);
    pass = photo && shape ? copyPass(standing.drawn(photo, look, draw, shape)) : draw();
  } else if (!fillsFrame(placement) || !coversFrame(placement)) {
    const picture = painter.picture(pass, frame);
    pass = copyPass({ ...picture, placement: within(placement, picture.placement ?? FILLING) });
  }
  for (const [i, effect] of onFrame.entries()) {
    // Before its start a clip looked as it does now.
    const earlier = (layer?: FrameLayer) => (layer && sidesOf(layer).find((other) => other.clipId === clipId)) ?? side;
    const draw = (from: LayerSide) => sidePass(scene, { ...from, effects: effectsBefore(from.effects, effect) }, matte);
    pass = movedPass(scene, pass, effect, clipTime, shapes[i]) ?? effectPass(scene, pass, effect, { ...subject, shape: shapes[i]!, carried: carried.get(effect), past: (steps) => draw(earlier(past?.[effect.id]?.[steps - 1])) ?? draw(side) });
  }
  return pass;
}

/** Whether a side hides everything below it, told without drawing. Doubtful cases say no. */
export function hidesBelow({ frameFor, frame }: Pick<Scene, 'frameFor' | 'frame'>, side: LayerSide): boolean {
  const { source } = side;
  const { nested, blendWith, generator } = source;
  if (nested || blendWith || generator === 'transparent' || generator === 'graphic') return false;
  const decoded = source.generator ? undefined : frameFor(source);
  if (!source.generator && !(decoded && isOpaque(decoded))) return false;
  const size = source.width && source.height ? { width: source.width, height: source.height } : decoded ?? frame;
  const { placement, backdrop, onSource, onFrame } = layoutOf(side, frame, size);
  if (!backdrop && !coversFrame(placement)) return false;
  return onSource.length === 0 && onFrame.every(keepsShape);
}
