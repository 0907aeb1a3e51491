import { KEYING_EFFECTS } from '../../../src/core/catalogue/effects/keying';
import type { Clip, FrameScaling } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { FrameSource, LayerSide } from '../../../src/core/model/frameGraph';
import { evalBoolParam, evalNumberParam, evalPointParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { isOwnMotion, takesPicture } from '../effects/placeEffect';
import { actsOnSource, isCarriable, isFlip, keepsShape, sourceRank } from '../effects/stages';
import { isAdjustmentLayer, shownEffects, stepBack } from './effects';
import { fullFrame } from './frameShape';
import type { FrameShape, Motion, Placement, Size } from './placement';
import {
  aspectOf, coversFrame, exceedsFrame, FILLING, fillsFrame, intersection, isUpright, mirrored, moved, nearestTurn, partPlaced, windowIn, within,
} from './placement';

/** Where a side's picture lies, and what is left to draw. */
export interface Layout {
  placement: Placement;
  /** Where the picture lay before it was moved in the frame. */
  framed: Placement;
  /** Where a blurred copy of the picture lies, which fills what it leaves bare. */
  backdrop?: Placement;
  /** Effects on the source, before it is placed. */
  onSource: EffectInstance[];
  /** Effects on the frame. */
  onFrame: EffectInstance[];
  /** For effects on the frame that stand before a motion of the picture: how the frame on which they act lies in this one. */
  carried: ReadonlyMap<EffectInstance, Placement>;
}

function stagesOf(effects: readonly EffectInstance[]): Record<'onSource' | 'crops' | 'onFrame', EffectInstance[]> {
  const drawn = effects.filter(({ effectId }) => effectId !== 'opacity');
  const ranked = (rank?: number) => drawn.filter((effect) => sourceRank(effect) === rank);
  return { onSource: [0, 1].flatMap(ranked), crops: ranked(2), onFrame: ranked() };
}

/** Titles, and generators without a size, fill the frame whatever its shape; all else has a size of its own. */
const hasOwnSize = ({ generator, width }: FrameSource): boolean => !generator || width !== undefined;

/** What a crop keeps of the picture. */
function cropWindow({ params }: EffectInstance, time: number): Placement['window'] {
  const value = (id: string) => evalNumberParam(params[id], time) / 100;
  return [value('left'), value('top'), 1 - value('right'), 1 - value('bottom')];
}

/** Whether nothing of a crop is left to draw once the picture is seen through its window: its edges are hard. */
const isHard = ({ params, masks }: EffectInstance, time: number): boolean =>
  !masks?.length && (evalBoolParam(params.zoom, time) || evalNumberParam(params.edgeFeather, time) <= 0);

/** Whether a crop of the frame does nothing but hide what lies outside a window. */
function isWindow(effect: EffectInstance, time: number): boolean {
  if (effect.effectId !== 'crop' || evalBoolParam(effect.params.zoom, time) || !isHard(effect, time)) return false;
  const [left, top, right, bottom] = cropWindow(effect, time);
  return left < right && top < bottom;
}

const radians = (degrees: number) => degrees * Math.PI / 180;

/** `height`: the setting that scales the height, and the width with it unless that is scaled by itself. */
export function motionOf({ params }: EffectInstance, time: number, height = 'scale'): Motion {
  const pair = (id: string): [number, number] => {
    const [x = 0.5, y = 0.5] = evalPointParam(params[id], time, [0.5, 0.5]);
    return [x, y];
  };
  const scale = evalNumberParam(params[height], time, 100) / 100;
  const isUniform = evalBoolParam(params.uniformScale, time, true);
  return {
    position: pair('position'),
    anchor: pair('anchorPoint'),
    scale: [isUniform ? scale : evalNumberParam(params.scaleWidth, time, 100) / 100, scale],
    rotation: radians(evalNumberParam(params.rotation, time)),
  };
}

function correctionOf({ params }: EffectInstance, time: number): Motion {
  const scale = evalNumberParam(params.correctionScale, time, 100) / 100;
  return {
    position: [0.5 + evalNumberParam(params.offsetX, time), 0.5 + evalNumberParam(params.offsetY, time)],
    anchor: [0.5, 0.5],
    scale: [scale, scale],
    rotation: radians(evalNumberParam(params.correctionRotation, time)),
  };
}

/** What is left to draw of a motion once the picture lies where it moves it. */
function softeningOf({ params, ...effect }: EffectInstance, time: number): EffectInstance[] {
  const isSoft = effect.effectId === 'motion' && evalNumberParam(params.antiFlicker, time) > 0.1;
  return isSoft ? [{ ...effect, params: { antiFlicker: params.antiFlicker! } }] : [];
}

/** By effects that move and scale the picture: their setting for its height, and for its width too unless that has its own. */
export const SCALES: Readonly<Record<string, string>> = { motion: 'scale', transform: 'scaleHeight' };

/** Whether a transform does nothing that a motion can't do. */
const onlyMoves = (effect: EffectInstance, time: number): boolean => stepBack(effect, time, 1) === undefined
  && evalNumberParam(effect.params.skew, time) === 0 && evalNumberParam(effect.params.opacity, time, 100) === 100;

/** Which of a clip's effects a motion or a flip behind them may take along. */
export const carriableOf = (effects: readonly EffectInstance[]): EffectInstance[] =>
  effects.slice(0, Math.max(0, effects.findLastIndex(takesPicture))).filter(isCarriable);

/** The placement under an effect that moves or mirrors the picture. Nothing for one that has to be drawn. */
function movedBy(
  effect: EffectInstance, placement: Placement, time: number, aspect: number,
): Placement | undefined {
  if (effect.masks?.length) return undefined;
  if (effect.effectId === 'horizontal-flip') return mirrored(placement, 'x');
  if (effect.effectId === 'vertical-flip') return mirrored(placement, 'y');
  const height = SCALES[effect.effectId];
  if (!height || (effect.effectId === 'transform' && !onlyMoves(effect, time))) return undefined;
  // Framing reaches what a picture that fills the frame leaves outside; a picture in the picture is the frame's.
  const what = isOwnMotion(effect) ? 'picture' : 'frame';
  return moved(placement, motionOf(effect, time, height), aspect, what);
}

/** Whether an effect may change where the picture lies. */
export const placesPicture = (effect: EffectInstance): boolean =>
  effect.effectId in SCALES || isFlip(effect) || (sourceRank(effect) ?? 0) > 0;

/** How an effect lays a frame that is drawn already, where that is all it does. */
export const movedFrame = (effect: EffectInstance, time: number, frame: FrameShape): Placement | undefined =>
  (softeningOf(effect, time).length > 0 ? undefined : movedBy(effect, FILLING, time, aspectOf(frame)));

/** Effects that take away a part of the picture, by its colours or by a matte. */
const KEYS: ReadonlySet<string> = new Set(KEYING_EFFECTS.map(({ id }) => id).filter((id) => id !== 'alpha-adjust'));

/** Whether a picture has lost its background. What is left stands alone, without a blurred copy behind it. */
const isCutOut = (effects: readonly EffectInstance[]): boolean => effects.some(({ effectId }) => KEYS.has(effectId));

/** Where a picture lies after some of the effects on the frame, and what they left to draw. */
interface Laid extends Pick<Layout, 'placement' | 'carried'> {
  softening: readonly EffectInstance[];
  /** The effects that follow. */
  next: readonly EffectInstance[];
}

/**
 * Lays the picture where the next motion or flip moves it, seen through the crops before that: those are only drawn where nothing moves
 * them, so that an enlarged part of the picture keeps its detail. Nothing where something has to be drawn first.
 */
function laidByNext({ placement, carried, softening, next }: Laid, time: number, frame: FrameShape, hasBackdrop: boolean): Laid | undefined {
  const first = next.findIndex((effect) => !isWindow(effect, time));
  const at = next.findIndex((effect, i) => i >= first && !isCarriable(effect));
  if (first < 0 || at < 0 || !isUpright(placement)) return undefined;
  const [crops, passed, effect] = [next.slice(0, first), next.slice(first, at), next[at]!];
  // Other motions take the frame along, with all that fills it, and crops cut that, too.
  if (hasBackdrop && (crops.length > 0 || !takesPicture(effect))) return undefined;
  const seen = crops.reduce((lying, crop) => ({ ...lying, window: windowIn(lying, cropWindow(crop, time)) }), placement);
  const there = movedBy(effect, seen, time, aspectOf(frame));
  if (!there) return undefined;
  const laid: Laid = { placement: there, carried, softening: [...softening, ...softeningOf(effect, time)], next: [...passed, ...next.slice(at + 1)] };
  if (passed.length === 0) return laid;

  // What stands before the motion acts after it, on a frame that is moved along.
  const motion = takesPicture(effect) ? movedBy(effect, FILLING, time, aspectOf(frame)) : undefined;
  if (!motion) return undefined;
  if (fillsFrame(motion)) return laid;
  // Where the picture's own edges come into sight, effects that act before leave them sharp. Grades do in any case.
  if (!hasBackdrop && !exceedsFrame(seen) && !coversFrame(there) && !passed.every(keepsShape)) return undefined;
  return { ...laid, carried: new Map([...carried, ...passed.map((other) => [other, within(motion, carried.get(other) ?? FILLING)] as const)]) };
}

/**
 * Where a side's picture lies in the frame, with every crop, motion, flip and correction that can be told without
 * drawing it. `size`: the source's own pixels.
 */
export function layoutOf({ source, effects, placement: scaling, clipTime }: LayerSide, frame: FrameShape, size: Size): Layout {
  const { crops, onFrame, ...stages } = stagesOf(effects);
  const onSource = [...stages.onSource, ...crops.filter((crop) => !isHard(crop, clipTime))];
  // What a crop keeps is framed like a picture of its own.
  const part = crops.reduce((kept, crop) => intersection(kept, cropWindow(crop, clipTime)), FILLING.window);
  const framedAs = (how: FrameScaling | undefined, turn?: Placement) =>
    (hasOwnSize(source) ? partPlaced(size, part, frame, how, turn) : partPlaced(frame, part, frame));
  const framed = framedAs(scaling);

  const laidByAll = (laid: Laid, hasBackdrop: boolean): Laid => {
    const next = laidByNext(laid, clipTime, frame, hasBackdrop);
    return next ? laidByAll(next, hasBackdrop) : laid;
  };
  const layout = ({ placement, carried, softening, next }: Laid): Layout => ({ placement, framed, onSource, onFrame: [...softening, ...next], carried });
  const hasBackdrop = scaling === 'fit-blur' && !isCutOut(effects);
  const own = laidByAll({ placement: framed, carried: new Map(), softening: [], next: onFrame }, hasBackdrop);
  if (hasBackdrop && !coversFrame(own.placement)) return { ...layout(own), backdrop: framedAs('fill-frame', nearestTurn(own.placement)) };

  const laid = layout(laidByAll(own, false));
  const correction = onSource.at(-1);
  if (correction?.effectId !== 'warp-stabilizer' || correction.masks?.length) return laid;
  const corrected = moved(FILLING, correctionOf(correction, clipTime), aspectOf({ ...frame, ...size }));
  // A turned picture can only be cut along its own sides.
  if (!coversFrame(laid.placement) && !isUpright(corrected)) return laid;
  return { ...laid, placement: within(laid.placement, corrected), onSource: onSource.slice(0, -1) };
}

const movedByAll = (effects: readonly EffectInstance[], placement: Placement, time: number, frame: FrameShape): Placement =>
  effects.reduce((lying, effect) => {
    const motion = movedBy(effect, FILLING, time, aspectOf(frame));
    return motion ? within(motion, lying) : lying;
  }, placement);

/**
 * Where each place of the frame lies in a side's own picture, turned ones and corrections included: for whoever follows what
 * the picture shows. `later`: effects that act after the moment that is asked for.
 */
export function sourcePlacement(side: LayerSide, frame: FrameShape, later: readonly EffectInstance[] = []): Placement {
  const size = { width: side.source.width ?? frame.width, height: side.source.height ?? frame.height };
  const effects = side.effects.filter((effect) => actsOnSource(effect) || !later.includes(effect));
  const { placement, onSource, onFrame } = layoutOf({ ...side, effects }, frame, size);
  const correction = onSource.find(({ effectId }) => effectId === 'warp-stabilizer');
  const corrected = correction ? within(placement, moved(FILLING, correctionOf(correction, side.clipTime), aspectOf({ ...frame, ...size }))) : placement;
  return movedByAll(onFrame, corrected, side.clipTime, frame);
}

/**
 * How the frame on which an effect of a clip acts lies in the one that is seen: what acts after it may move it along. `time`: in frames
 * from the clip's start.
 */
export function frameUnder(
  { project, sequence, clip }: { project: Project; sequence: Sequence; clip: Clip }, { id }: EffectInstance, time: number,
): Placement {
  const effects = shownEffects(clip);
  const later = effects.slice(effects.findIndex((other) => other.id === id) + 1)
    .filter(({ enabled, fixed }) => enabled && !(fixed && isAdjustmentLayer(project, clip)));
  return movedByAll(later, FILLING, Math.max(0, Math.min(clip.duration - 1, time)), fullFrame(sequence.settings));
}
