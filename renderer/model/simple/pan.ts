import type { StoredParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalPointParam, isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { changedParam, effectDefinition, findEffect, paramNumber, setParams } from '../effects/effects';
import { clipFrameSource } from '../frameGraph/frameSource';
import { clampNumber } from './clampNumber';
import { getCrop } from './crop';
import { NAMES, ownMotion, removeUntouched } from './effects';
import { seqOf } from './lanes';

/** Notes a pan in widths of its whole picture, for a frame that has room for more of it again. */
const FULL_PAN = 'movriPan';

/** The width of a picture that fills the frame, as a multiple of the frame's. */
const fillingWidth = (width: number, height: number, { frameWidth, frameHeight }: Sequence['settings']): number =>
  Math.max(1, width / height / (frameWidth / frameHeight));

/** Whether a clip's picture moves so that what happens stays in sight. */
export const isFollowingAction = (clip: Clip): boolean => findEffect(clip, 'motion', NAMES.follow) !== undefined;

/** A pan, or the one place of a frame that was frozen in it, with the picture's middle moved by `change` of its way from the frame's. */
const movedPan = (pan: StoredParam, change: (way: number) => number): StoredParam => changedParam(pan, (place) => {
  const [x = 0.5, y = 0.5] = evalPointParam(place);
  return [0.5 + change(x - 0.5), y];
});

const placesOf = (pan: StoredParam): number[] =>
  (isAnimatedParam(pan) ? [pan.value, ...pan.keyframes.map(({ value }) => value)] : [pan]).map((place) => evalPointParam(place)[0]!);

/** Whether two pans lead the same way, but for what was lost in floating point. */
function isSamePan(a: StoredParam, b: StoredParam): boolean {
  const [places, others] = [placesOf(a), placesOf(b)];
  return places.length === others.length && places.every((x, i) => Math.abs(x - others[i]!) < 1e-6);
}

/** Mirrors a pan with its picture, so that it still follows the action. */
export function mirrorPan(clip: Clip): void {
  const { params = {} } = findEffect(clip, 'motion', NAMES.follow) ?? {};
  for (const id of ['position', FULL_PAN]) {
    const pan = params[id];
    if (pan !== undefined) params[id] = movedPan(pan, (way) => -way);
  }
}

/** How a picture lies under the frame, as far as a pan depends on it. */
export interface PanRoom {
  /** Of what is left of the picture by a crop, in widths of the frame. */
  width: number;
  /** Where that begins in the picture, and how much of its width it is. */
  from: number;
  share: number;
  /** -1 when the picture stands on its head, 0 when it lies on its side: a pan then has no way to go. */
  turn: number;
}

/** The room of a clip that fills a frame: the film's, or that of another sequence. Nothing when its picture's size isn't known. */
export function panRoom(project: Project, clip: Clip, sequence = seqOf(project)): PanRoom | undefined {
  const { width, height } = clipFrameSource(project, sequence, clip, clip.start) ?? {};
  if (!width || !height) return undefined;
  const { left, right, top, bottom } = getCrop(clip);
  const share = 1 - (left + right) / 100;
  const motion = ownMotion(clip);
  return {
    width: fillingWidth(width * share, height * (1 - (top + bottom) / 100), sequence.settings) * paramNumber(motion, 'scale', 100) / 100,
    from: (findEffect(clip, 'horizontal-flip') ? right : left) / 100,
    share,
    turn: Math.round(Math.cos(paramNumber(motion, 'rotation', 0) * Math.PI / 180)),
  };
}

/** How far a picture is moved, in widths of the frame, to show a place of it in the frame's middle, and nothing beyond its edges. */
export function panTo(place: number, { width, from, share, turn }: PanRoom): number {
  const most = Math.max(0, (width - 1) / 2);
  return turn * clampNumber((0.5 - (place - from) / share) * width, -most, most);
}

/** Keeps a pan at the same parts of its picture when that lies in the frame in another way, as far as there is room for it. */
export function reshapePan(clip: Clip, before: PanRoom | undefined, room: PanRoom | undefined): void {
  const motion = findEffect(clip, 'motion', NAMES.follow);
  const { position, [FULL_PAN]: noted } = motion?.params ?? {};
  if (!motion || position === undefined || !before || !room) return;
  const within = (full: StoredParam, frame: PanRoom) => movedPan(full, (way) => panTo(0.5 - way, frame));
  const isNoted = noted !== undefined && isSamePan(within(noted, before), position);
  const full = isNoted ? noted : movedPan(position, (way) => 0.5 - before.from - before.share * (0.5 - before.turn * way / before.width));
  setParams(motion, { position: within(full, room), [FULL_PAN]: full });
}

/** Changes a clip, and keeps a pan at the same parts of its picture if that is cropped, zoomed or turned. */
export function underPan<Result>(project: Project, clip: Clip, change: () => Result): Result {
  const before = isFollowingAction(clip) ? panRoom(project, clip) : undefined;
  const result = change();
  if (!before || !isFollowingAction(clip)) return result;
  const room = panRoom(project, clip);
  if (room && (Object.keys(room) as (keyof PanRoom)[]).some((key) => room[key] !== before[key])) reshapePan(clip, before, room);
  return result;
}

/** Lets a picture stand in the middle that followed the action. All else about its motion stays. */
export function stopPan(motion: EffectInstance): void {
  if (motion.name !== NAMES.follow) return;
  motion.name = effectDefinition('motion').name;
  setParams(motion, { position: [0.5, 0.5] });
  delete motion.params[FULL_PAN];
}

/** Ends a pan, as for a picture that is seen whole. */
export function endPan(clip: Clip): void {
  const motion = findEffect(clip, 'motion', NAMES.follow);
  if (!motion) return;
  stopPan(motion);
  removeUntouched(clip, motion);
}
