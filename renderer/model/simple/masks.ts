import { current, freeze, isDraft } from 'immer';
import { nodeDefaults, nodeParamKey } from '../../../src/core/catalogue/gradeParams';
import type { Keyframe } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import type { LayerSide } from '../../../src/core/model/frameGraph';
import { evalNumberParam, interpolateKeyframes, keysOf } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { blurAsBefore } from '../effects/blurring';
import { animated, drawnMasks } from '../effects/effects';
import { heldEffect } from '../effects/heldEffect';
import { isMeasured } from '../effects/measured';
import { actsOnSource, windowNodes } from '../effects/stages';
import { clipSide } from '../frameGraph/buildFrameGraph';
import { isAdjustmentLayer } from '../frameGraph/effects';
import type { FrameSize } from '../frameGraph/frameShape';
import { fullFrame } from '../frameGraph/frameShape';
import { placesPicture, sourcePlacement } from '../frameGraph/layout';
import type { FrameShape } from '../frameGraph/placement';
import { aspectOf, placeInFrame, placeInPicture } from '../frameGraph/placement';
import { isSame } from '../store/isSame';
import { overlap } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { seqOf } from './lanes';

/** In fractions of the frame. */
type Place = readonly [x: number, y: number];

/** How the picture lies that an effect acts on. */
interface Lying {
  /** With those effects alone that place the picture before. */
  side: LayerSide;
  frame: FrameShape;
  /** What the times of its movement count. */
  times: Pick<Clip, 'duration' | 'frameHold' | 'inPoint' | 'speed'>;
}

/** The effects whose masks, or a grade's windows, lie over the frame. Those of an effect on the source lie on the picture itself. */
const maskedEffects = ({ effects }: Clip): EffectInstance[] =>
  effects.filter((effect) => (drawnMasks(effect).length > 0 || windowNodes(effect).length > 0) && !actsOnSource(effect));

/** An effect as it is now, whatever changes. What an edit hasn't touched is the same record each time. */
const asItIs = (effect: EffectInstance): EffectInstance => freeze(isDraft(effect) ? current(effect) : deepCopy(effect), true);

/** The clip on whose picture the masks of one lie. An adjustment layer has none: they are drawn over what it meets first, on the lowest track. */
const pictureUnder = (project: Project, sequence: Sequence, owner: Clip): Clip | undefined => (!isAdjustmentLayer(project, owner) ? owner
  : forReading(sequence).videoTracks.flatMap(({ clips }) => clips)
    .find((clip) => overlap(clip, owner) && !isAdjustmentLayer(project, clip)));

function lyingUnder(project: Project, sequence: Sequence, owner: Clip, effect: EffectInstance): Lying | undefined {
  const clip = pictureUnder(project, sequence, owner);
  const side = clip && clipSide(project, sequence, clip, Math.max(owner.start, clip.start));
  if (!side) return undefined;
  // Under an adjustment layer it stands still as it was met.
  const effects = clip !== owner
    ? [...side.effects.map((other) => heldEffect(other, side.clipTime)), ...owner.effects.filter(({ enabled, fixed }) => enabled && !fixed)]
    : side.effects;
  const later = new Set(owner.effects.slice(owner.effects.findIndex(({ id }) => id === effect.id)).map(({ id }) => id));
  const { duration, frameHold, inPoint, speed } = owner;
  return {
    side: { ...side, effects: effects.filter((other) => placesPicture(other) && (actsOnSource(other) || !later.has(other.id))).map(asItIs) },
    frame: fullFrame(sequence.settings),
    times: deepCopy({ duration, frameHold, inPoint, speed }),
  };
}

/** The times between which values run straight. */
const straightTimes = (keyframes: readonly Keyframe[]): number[] => keyframes.flatMap(({ time, interpolation }, i) => {
  const next = keyframes[i + 1];
  const isStraight = !next || (interpolation === 'linear' && next.interpolation === 'linear');
  return isStraight ? [time] : Array.from({ length: Math.max(1, Math.ceil(next.time - time)) }, (_, frame) => time + frame);
});

const movementTimes = ({ side }: Lying): number[] =>
  side.effects.flatMap(({ params }) => Object.values(params).flatMap((param) => straightTimes(keysOf(param))));

/** Whether a picture lies in another way. One that moves, and whose times are others now, took its masks along by itself. */
function isCarried(before: Lying, now: Lying): boolean {
  const partsOf = ({ side: { source: { width, height }, placement, effects }, frame }: Lying) => [{ width, height, placement, frame }, ...effects];
  const [parts, partsNow] = [partsOf(before), partsOf(now)];
  const isMoved = parts.length !== partsNow.length || parts.some((part, i) => !isSame(part, partsNow[i]));
  return isMoved && (isSame(before.times, now.times) || movementTimes(before).length + movementTimes(now).length === 0);
}

/** Where a place of the frame is, once the picture that it lies on lies in another way. */
type Passage = (place: Place) => [x: number, y: number];

function passage(before: Lying, now: Lying, clipTime: number): Passage {
  const placementOf = ({ side, frame }: Lying) => sourcePlacement({ ...side, clipTime }, frame);
  const [from, to] = [placementOf(before), placementOf(now)];
  return (place) => placeInFrame(to, placeInPicture(from, place));
}

const minus = ([x, y]: Place, [left, top]: Place): [number, number] => [x - left, y - top];

const CORNERS: readonly Place[] = [[0, 0], [1, 0], [0, 1]];

const isSamePassage = (one: Passage, other: Passage): boolean =>
  CORNERS.every((corner) => minus(one(corner), other(corner)).every((way) => Math.abs(way) < 1e-6));

/** How many times as large a picture is, by its area in frames. */
function growth(bring: Passage): number {
  const first = bring([0, 0]);
  const [across, down] = [minus(bring([1, 0]), first), minus(bring([0, 1]), first)];
  return Math.abs(across[0] * down[1] - across[1] * down[0]);
}

/** The growth from which on a picture was too small before to show anything, as where it comes in out of a point. */
const OUT_OF_A_POINT = 1000;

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

/** How a picture comes to lie in another way. */
interface Move {
  /** The passage of the time at which masks have to cover most: they have one size. */
  bring: Passage;
  /** The times between which a picture that moves by itself runs straight; none for one that stands. */
  times: number[];
  bringAt(time: number): Passage;
}

function moveOf(before: Lying, now: Lying): Move {
  const moving = [...new Set([...movementTimes(before), ...movementTimes(now)])];
  const passages = new Map((moving.length > 0 ? moving : [0]).map((time) => [time, passage(before, now, time)]));
  const all = [...passages.values()];
  const shown = all.filter((other) => growth(other) < OUT_OF_A_POINT);
  const bring = (shown.length > 0 ? shown : all).reduce((most, other) => (growth(other) > growth(most) + 1e-6 ? other : most));
  if (all.every((other) => isSamePassage(other, bring))) return { bring, times: [], bringAt: () => bring };
  return { bring, times: moving, bringAt: (time) => passages.get(time) ?? passage(before, now, time) };
}

/** Moves a mask's shape, and the way that it goes by itself. */
function carryShape(mask: Mask, { bring, times, bringAt }: Move): void {
  const offset = freeze(deepCopy(mask.keyframes?.offset ?? []), true);
  const middle = [0, 1].map((axis) => mask.points.reduce((sum, point) => sum + point[axis]!, 0) / mask.points.length) as [number, number];
  const middleNow = bring(middle);
  const isUpright = minus(bring([1, 0]), bring([0, 0])).some((way) => Math.abs(way) < 1e-6);
  if (!isUpright && mask.kind !== 'bezier') Object.assign(mask, { kind: 'bezier', points: outline(mask) });
  mask.points = mask.points.map(bring);
  const carried = (time: number, [x = 0, y = 0]: readonly number[] = []) => minus(bringAt(time)([middle[0] + x, middle[1] + y]), middleNow);
  if (times.length > 0) {
    const all = [...new Set([...times, ...straightTimes(offset)])].sort((a, b) => a - b);
    mask.keyframes = { offset: all.map((time) => ({ time, value: carried(time, interpolateKeyframes(offset, time)), interpolation: 'linear' })) };
  } else if (offset.length > 0) mask.keyframes = { offset: offset.map((key) => ({ ...key, value: carried(key.time, key.value) })) };
}

/** Moves the window of a node, which is told by its middle, two radii and an angle. `shape`, `shapeNow`: how wide the frames are seen. */
function carryWindow({ params }: EffectInstance, node: string, { times, bringAt }: Move, shape: number, shapeNow: number): void {
  const usual = nodeDefaults(node);
  const keys = (['wX', 'wY', 'wRx', 'wRy', 'wAngle'] as const).map((id) => nodeParamKey(node, id));
  const placeAt = (time: number) => {
    const [x, y, across, down, degrees] = keys.map((key) => evalNumberParam(params[key], time, usual[key])) as [number, number, number, number, number];
    const angle = degrees * Math.PI / 180;
    const middle = bringAt(time)([x, y]);
    const [right, below] = minus(bringAt(time)([x + down * Math.sin(angle) / shape, y + down * Math.cos(angle)]), middle);
    const downNow = Math.hypot(right * shapeNow, below);
    return [...middle, across * shape / shapeNow * downNow / down, downNow, Math.atan2(right * shapeNow, below) * 180 / Math.PI];
  };
  const own = keys.flatMap((key) => straightTimes(keysOf(params[key])));
  const places = [...new Set([...times, ...own])].sort((a, b) => a - b).map((time) => [time, placeAt(time)] as const);
  const standing = placeAt(0);
  for (const [i, key] of keys.entries()) {
    params[key] = places.length > 0 ? animated(...places.map(([time, place]): [number, number] => [time, place[i]!])) : standing[i]!;
  }
}

/** Moves masks of an effect, and the windows of its nodes, with the picture that they lie on. */
function carryMasks(effect: EffectInstance, before: Lying | undefined, now: Lying | undefined, which: 'all' | 'tracked' = 'all'): void {
  const masks = drawnMasks(effect).filter((mask) => which === 'all' || isMeasured(effect, mask));
  const nodes = which === 'all' ? windowNodes(effect) : [];
  if (!before || !now || masks.length + nodes.length === 0 || !isCarried(before, now)) return;
  const move = moveOf(before, now);
  const isMoving = move.times.length > 0;
  const pixels = ({ frame: { width, height } }: Lying) => width * height;
  const enlarged = Math.sqrt(growth(move.bring) * pixels(now) / pixels(before));
  if (!isMoving && isSamePassage(move.bring, ([x, y]) => [x, y]) && Math.abs(enlarged - 1) < 1e-6) return;
  const isFollowing = isMoving && [before, now].some(({ side }) => side.effects.some((other) => isMeasured(other)));

  blurAsBefore(effect, enlarged, now.frame.width / before.frame.width, now.frame.height / before.frame.height);
  for (const node of nodes) carryWindow(effect, node, move, aspectOf(before.frame), aspectOf(now.frame));
  for (const mask of masks) {
    carryShape(mask, move);
    mask.feather *= enlarged;
    mask.expansion *= enlarged;
    if (isFollowing) mask.tracked = true;
  }
}

interface PlacedClip {
  sequence: Sequence;
  clip: Clip;
}

/** All clips with masks that lie over the frame. */
const maskedClips = (project: Project): PlacedClip[] => Object.values(forReading(project.sequences)).flatMap(({ id, videoTracks }) => (
  videoTracks.flatMap(({ clips }, track) => clips.flatMap((clip, at) => {
    const sequence = project.sequences[id]!;
    return maskedEffects(clip).length > 0 ? { sequence, clip: sequence.videoTracks[track]!.clips[at]! } : [];
  }))));

/** The clips on whose pictures masks lie. */
export const maskedPictures = (project: Project): Clip[] =>
  maskedClips(project).flatMap(({ sequence, clip }) => pictureUnder(project, sequence, clip) ?? []);

function keepMasks<Result>(
  project: Project, placed: readonly PlacedClip[], change: () => Result, which?: 'tracked',
): Result {
  const masked = placed.flatMap(({ sequence, clip }) => maskedEffects(clip).map((effect) => (
    { sequence, clip, id: effect.id, before: lyingUnder(project, sequence, clip, effect) })));
  const result = change();
  for (const { sequence, clip, id, before } of masked) {
    const effect = clip.effects.find((present) => present.id === id);
    if (effect) carryMasks(effect, before, lyingUnder(project, sequence, clip, effect), which);
  }
  return result;
}

/** Runs a change of how clips of the film lie in the frame. What a mask hides or shows of their pictures stays hidden or shown. */
export const underMasks = <Result>(project: Project, clips: readonly Clip[], change: () => Result): Result =>
  keepMasks(project, clips.map((clip) => ({ sequence: seqOf(project), clip })), change);

/** The same for masks that follow something in a clip's picture. Others stay where they lie over the frame. */
export const underTrackedMasks = <Result>(project: Project, placed: PlacedClip, change: () => Result): Result =>
  keepMasks(project, [placed], change, 'tracked');

/** The same for a change of the frame itself, or of all that lies in it. Other sequences may show the film, too. */
export const underAllMasks = <Result>(project: Project, change: () => Result): Result => keepMasks(project, maskedClips(project), change);

/** Lets the masks of clips that lay in another frame hide and show the same of their pictures in this one. */
export function bringMasks(project: Project, sequence: Sequence, clips: readonly Clip[], frame: FrameSize): void {
  const there = { ...sequence, settings: { ...sequence.settings, ...frame } };
  for (const clip of clips) {
    for (const effect of maskedEffects(clip)) carryMasks(effect, lyingUnder(project, there, clip, effect), lyingUnder(project, sequence, clip, effect));
  }
}
