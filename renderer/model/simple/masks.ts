import { current, freeze, isDraft } from 'immer';
import type { Keyframe, StoredParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import { evalNumberParam, evalPointParam, interpolateKeyframes, isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { findEffect, isSame } from '../effects/effects';
import { isAdjustmentLayer } from '../frameGraph/effects';
import { frameShape } from '../frameGraph/frameShape';
import { clipFrameSource } from '../frameGraph/frameSource';
import { clipAt } from '../timeline/lookup';
import { getCrop } from './crop';
import { seqOf } from './lanes';

/** In fractions of the frame. */
type Place = readonly [x: number, y: number];

/** Where three corners of a whole picture lie in the frame. */
type Corners = readonly [first: Place, across: Place, down: Place];

/** How a clip's picture lies under an effect. */
interface Lying {
  /** Before it is steadied and moved. */
  corners: Corners;
  /** The picture's width over its height. */
  shape: number;
  steadying?: EffectInstance;
  motions: readonly EffectInstance[];
  /** The frame's width over its height, as seen. */
  aspect: number;
  /** What the times of its movement count. */
  times: Pick<Clip, 'duration' | 'frameHold' | 'inPoint' | 'speed'>;
}

const drawnMasks = ({ masks = [] }: EffectInstance): Mask[] => masks.filter(({ kind }) => kind !== 'matte');

/** Where a motion brings a place. `aspect`: the frame's width over its height, as seen. */
function movedPlace({ params }: Pick<EffectInstance, 'params'>, [x, y]: Place, aspect: number, time: number): Place {
  const scale = evalNumberParam(params.scale, time, 100) / 100;
  const turn = evalNumberParam(params.rotation, time) * Math.PI / 180;
  const [cos, sin] = [scale * Math.cos(turn), scale * Math.sin(turn)];
  const [left, top] = evalPointParam(params.position, time, [0.5, 0.5]) as [number, number];
  return [left + cos * (x - 0.5) - sin * (y - 0.5) / aspect, top + sin * (x - 0.5) * aspect + cos * (y - 0.5)];
}

/** Where a steadied picture shows what is at a place of the picture, both in its fractions. */
function steadiedPlace({ params }: EffectInstance, place: Place, shape: number, time: number): Place {
  const [scale, rotation] = [evalNumberParam(params.correctionScale, time, 100), evalNumberParam(params.correctionRotation, time)];
  const position = [0.5 + evalNumberParam(params.offsetX, time), 0.5 + evalNumberParam(params.offsetY, time)];
  return movedPlace({ params: { scale, rotation, position } }, place, shape, time);
}

/** The times between which values run straight. */
const straightTimes = (keyframes: readonly Keyframe[]): number[] => keyframes.flatMap(({ time, interpolation }, i) => {
  const next = keyframes[i + 1];
  const isStraight = !next || (interpolation === 'linear' && next.interpolation === 'linear');
  return isStraight ? [time] : Array.from({ length: Math.max(1, Math.ceil(next.time - time)) }, (_, frame) => time + frame);
});

const keyframesOf = (param: StoredParam): Keyframe[] => (isAnimatedParam(param) && param.animated ? param.keyframes : []);

const MOVEMENT = ['position', 'scale', 'rotation', 'offsetX', 'offsetY', 'correctionScale', 'correctionRotation'];

const movementTimes = ({ steadying, motions }: Lying): number[] => [...steadying ? [steadying] : [], ...motions]
  .flatMap(({ params }) => MOVEMENT.flatMap((id) => straightTimes(keyframesOf(params[id] ?? 0))));

/** An effect as it is now, whatever changes. What an edit hasn't touched is the same record each time. */
const asItIs = (effect: EffectInstance): EffectInstance => freeze(isDraft(effect) ? current(effect) : deepCopy(effect), true);

/** How the picture lies that an effect of a clip acts on. Nothing where that isn't known. */
function lyingUnder(project: Project, sequence: Sequence, owner: Clip, effect: EffectInstance): Lying | undefined {
  const isAdjustment = isAdjustmentLayer(project, owner);
  // An adjustment layer has no picture: its masks are drawn over what is seen where it begins.
  const clip = isAdjustment ? sequence.videoTracks.flatMap((track) => clipAt(track, owner.start) ?? []).find((below) => !isAdjustmentLayer(project, below)) : owner;
  if (!clip) return undefined;
  const { frameWidth, frameHeight } = sequence.settings;
  const { width, height } = clipFrameSource(project, sequence, clip, clip.start) ?? {};
  if (!width || !height) return undefined;

  const { left, right, top, bottom } = getCrop(clip);
  const [keptWidth, keptHeight] = [1 - (left + right) / 100, 1 - (top + bottom) / 100];
  const shape = width * keptWidth / (height * keptHeight) / (frameWidth / frameHeight);
  const reach = clip.frameScaling === 'fill-frame' ? Math.max : Math.min;
  const size = clip.frameScaling === 'none'
    ? [width * keptWidth / frameWidth, height * keptHeight / frameHeight] as const : [reach(1, shape), reach(1, 1 / shape)] as const;
  const ends = (axis: 0 | 1, kept: number, before: number, flip: string): Place => {
    const length = size[axis] / kept;
    const start = 0.5 - size[axis] / 2 - length * before / 100;
    return findEffect(clip, flip) ? [1 - start, 1 - start - length] : [start, start + length];
  };
  const [x, y] = [ends(0, keptWidth, left, 'horizontal-flip'), ends(1, keptHeight, top, 'vertical-flip')];
  const { duration, frameHold, inPoint, speed } = clip;
  const steadying = findEffect(clip, 'warp-stabilizer');
  const before = isAdjustment ? clip.effects : clip.effects.slice(0, clip.effects.findIndex(({ id }) => id === effect.id));
  const lying: Lying = {
    corners: [[x[0], y[0]], [x[1], y[0]], [x[0], y[1]]],
    shape: width / height * frameShape(sequence.settings) / (frameWidth / frameHeight),
    ...steadying?.enabled && { steadying: asItIs(steadying) },
    motions: before.filter(({ effectId }) => effectId === 'motion').map(asItIs),
    aspect: frameShape(sequence.settings),
    times: deepCopy({ duration, frameHold, inPoint, speed }),
  };
  return isAdjustment && movementTimes(lying).length > 0 ? undefined : lying;
}

const minus = ([x, y]: Place, [left, top]: Place): Place => [x - left, y - top];

const CORNERS: Corners = [[0, 0], [1, 0], [0, 1]];

/** Where places of the frame are at a time, once the picture that they lie on lies in another way. */
function passage(before: Lying, now: Lying, time: number): (place: Place) => [number, number] {
  const cornersOf = ({ corners: [first, across, down], shape, steadying, motions, aspect }: Lying) => CORNERS.map((corner) => {
    const [u, v] = steadying ? steadiedPlace(steadying, corner, shape, time) : corner;
    const framed: Place = [first[0] + u * (across[0] - first[0]), first[1] + v * (down[1] - first[1])];
    return motions.reduce((at, motion) => movedPlace(motion, at, aspect, time), framed);
  }) as [Place, Place, Place];
  const [[first, ...others], [firstNow, ...othersNow]] = [cornersOf(before), cornersOf(now)];
  const [across, down] = others.map((corner) => minus(corner, first)) as [Place, Place];
  const [acrossNow, downNow] = othersNow.map((corner) => minus(corner, firstNow)) as [Place, Place];
  const area = across[0] * down[1] - across[1] * down[0];
  return (place) => {
    const [x, y] = minus(place, first);
    const [u, v] = [(x * down[1] - y * down[0]) / area, (y * across[0] - x * across[1]) / area];
    return [firstNow[0] + u * acrossNow[0] + v * downNow[0], firstNow[1] + u * acrossNow[1] + v * downNow[1]];
  };
}

/** Few enough to be taken one by one on the picture. */
const ELLIPSE_CORNERS = 12;

/** The corners of a shape whose sides needn't stay upright. Those of an ellipse lie around it. */
function outline({ kind, points }: Mask): Place[] {
  const [[left, top] = [0, 0], [right, bottom] = [left, top]] = points;
  if (kind === 'rectangle') return [[left, top], [right, top], [right, bottom], [left, bottom]];
  const reach = 0.5 / Math.cos(Math.PI / ELLIPSE_CORNERS);
  return Array.from({ length: ELLIPSE_CORNERS }, (_, i) => {
    const angle = 2 * Math.PI * i / ELLIPSE_CORNERS;
    return [(left + right) / 2 + reach * (right - left) * Math.cos(angle), (top + bottom) / 2 + reach * (bottom - top) * Math.sin(angle)];
  });
}

/** How many times as large a picture is once it lies in another way. */
function growth(bring: ReturnType<typeof passage>): number {
  const first = bring([0, 0]);
  const [across, down] = [minus(bring([1, 0]), first), minus(bring([0, 1]), first)];
  return Math.abs(across[0] * down[1] - across[1] * down[0]);
}

/** Moves a mask with the picture that it lies on. It has one size, and so that of the time at which it has to cover most. */
function carryMask(mask: Mask, before: Lying, now: Lying): void {
  const moving = [...movementTimes(before), ...movementTimes(now)];
  const bring = moving.map((time) => passage(before, now, time))
    .reduce((largest, other) => (growth(other) > growth(largest) + 1e-6 ? other : largest), passage(before, now, 0));
  const [origin, across] = [bring([0, 0]), bring([1, 0])];
  const isUpright = minus(across, origin).some((way) => Math.abs(way) < 1e-6);
  const offset = deepCopy(mask.keyframes?.offset ?? []);
  const middle = [0, 1].map((axis) => mask.points.reduce((sum, point) => sum + point[axis]!, 0) / mask.points.length) as [number, number];
  const middleNow = bring(middle);

  if (!isUpright && mask.kind !== 'bezier') Object.assign(mask, { kind: 'bezier', points: outline(mask) });
  mask.points = mask.points.map(bring);
  const carried = (time: number, [x = 0, y = 0]: readonly number[] = []): number[] =>
    [...minus((moving.length ? passage(before, now, time) : bring)([middle[0] + x, middle[1] + y]), middleNow)];
  if (!moving.length) {
    for (const key of mask.keyframes?.offset ?? []) key.value = carried(key.time, key.value);
    return;
  }
  const times = [...new Set([...moving, ...straightTimes(offset)])].sort((a, b) => a - b);
  mask.keyframes = { offset: times.map((time) => ({ time, value: carried(time, interpolateKeyframes(offset, time)), interpolation: 'linear' })) };
  mask.tracked = true;
}

/** Whether a picture lies in another way. One that moves, and whose times are others now, took its masks along by itself. */
function isCarried(before: Lying, now: Lying): boolean {
  const partsOf = ({ corners, steadying, motions, aspect }: Lying) => [corners, aspect, steadying, ...motions];
  const [parts, partsNow] = [partsOf(before), partsOf(now)];
  const isMoved = parts.length !== partsNow.length || parts.some((part, i) => !isSame(part, partsNow[i]));
  return isMoved && (isSame(before.times, now.times) || movementTimes(before).length + movementTimes(now).length === 0);
}

function carryMasks(effect: EffectInstance, before: Lying | undefined, now: Lying | undefined): void {
  if (before && now && isCarried(before, now)) for (const mask of drawnMasks(effect)) carryMask(mask, before, now);
}

const maskedEffects = ({ effects }: Clip): EffectInstance[] => effects.filter((effect) => drawnMasks(effect).length > 0);

/** Runs a change of how pictures lie in the frame. What a mask hides or shows of them stays hidden or shown. */
export function underMasks<Result>(project: Project, clips: readonly Clip[], change: () => Result, sequence = seqOf(project)): Result {
  const masked = clips.flatMap((clip) => maskedEffects(clip).map((effect) => ({ clip, id: effect.id, before: lyingUnder(project, sequence, clip, effect) })));
  const result = change();
  for (const { clip, id, before } of masked) {
    const effect = clip.effects.find((present) => present.id === id);
    if (effect) carryMasks(effect, before, lyingUnder(project, sequence, clip, effect));
  }
  return result;
}

export type FrameSize = Pick<Sequence['settings'], 'frameWidth' | 'frameHeight' | 'pixelAspect'>;

/** Lets the masks of clips that lay in another frame hide and show the same of their pictures in this one. */
export function bringMasks(project: Project, sequence: Sequence, clips: readonly Clip[], frame: FrameSize): void {
  const there = { ...sequence, settings: { ...sequence.settings, ...frame } };
  for (const clip of clips) {
    for (const effect of maskedEffects(clip)) carryMasks(effect, lyingUnder(project, there, clip, effect), lyingUnder(project, sequence, clip, effect));
  }
}
