import type { AnimatedParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { animated, findEffect, newEffect, removeEffect, setParams } from '../effects/effects';
import { NAMES } from '../effects/placeEffect';
import { isSame } from '../store/isSame';
import { forReading } from '../timeline/reading';
import { runsOf } from './clips';
import { LANES, mainTrack } from './lanes';

/** Where a picture stands while it is larger than the frame, by its place in the film: left, right, up, down by turns. */
const DRIFTS: readonly [x: number, y: number][] = [[0.48, 0.5], [0.52, 0.5], [0.5, 0.48], [0.5, 0.52]];
/** Percent. */
const ZOOMED = 112;

/** A shot's slow move: in for every other one, out for those between. It stands in the middle when it just fills the frame. */
function slowMove(index: number, frames: number, passed = 0): Record<'scale' | 'position', AnimatedParam> {
  const times = [-passed, frames - passed] as const;
  const near = { scale: ZOOMED, position: DRIFTS[index % 4]! };
  const far = { scale: 100, position: [0.5, 0.5] };
  const [from, to] = index % 2 === 0 ? [far, near] : [near, far];
  return {
    scale: animated([times[0], from.scale], [times[1], to.scale]),
    position: animated([times[0], [...from.position]], [times[1], [...to.position]]),
  };
}

/** A slow zoom and drift for the picture at a place in the film. */
export const kenBurns = (index: number, frames: number): EffectInstance =>
  newEffect('motion', NAMES.kenBurns, slowMove(index, frames));

export const slowMoveOf = (clip: Clip): EffectInstance | undefined => findEffect(clip, 'motion', NAMES.kenBurns);

export const hasKenBurns = (clip: Clip): boolean => slowMoveOf(clip) !== undefined;

/** The place, among the first four, for which a slow move was made; none for one that somebody changed by hand. */
export function placeOfMove(move: EffectInstance | undefined): number | undefined {
  const { scale, position } = move?.params ?? {};
  const [first, last] = (isAnimatedParam(scale) && scale.keyframes) || [];
  if (!first || !last || first.time > 0) return undefined;
  return [...DRIFTS.keys()].find((index) => {
    const made = slowMove(index, last.time - first.time, -first.time);
    return isSame(scale, made.scale) && isSame(position, made.position);
  });
}

/** Turns the slow zoom and drift of a main clip on or off. */
export function setKenBurns(sequence: Sequence, clip: Clip, on: boolean): void {
  removeEffect(clip, 'motion', NAMES.kenBurns);
  if (on) clip.effects.push(kenBurns(forReading(mainTrack(sequence).clips).findIndex(({ id }) => id === clip.id), clip.duration));
}

type SlowMove = ReturnType<typeof slowMove>;
const isMove = ({ params }: EffectInstance, due: SlowMove): boolean => isSame(params.scale, due.scale) && isSame(params.position, due.position);

/** Whether a clip that was cut moves on as a part of its whole. */
function movesInWhole({ whole }: Clip, move: EffectInstance): boolean {
  const index = whole && placeOfMove(move);
  return index !== undefined && isMove(move, slowMove(index, whole!.duration, whole!.before));
}

/** The slow moves that don't fit their shots, by the clips' places on the main lane, with those that would. */
function unfitMoves(now: Sequence, byPlace: boolean): Map<number, SlowMove> {
  const unfit = new Map<number, SlowMove>();
  const { clips } = mainTrack(now);
  if (!clips.some(hasKenBurns)) return unfit;
  let at = 0;
  for (const [place, shot] of runsOf(clips).entries()) {
    const index = byPlace ? place : placeOfMove(slowMoveOf(shot[0]!)) ?? place;
    const length = shot.reduce((sum, { duration }) => sum + duration, 0);
    let passed = 0;
    for (const clip of shot) {
      const present = slowMoveOf(clip);
      const due = slowMove(index, length, passed);
      if (present && !isMove(present, due) && (byPlace || !movesInWhole(clip, present))) unfit.set(at, due);
      passed += clip.duration;
      at++;
    }
  }
  return unfit;
}

/**
 * Fits every slow move to its shot's length and place, or to its length alone: then each goes on as it went, also what was cut out
 * of a shot. Pieces that go on from each other move as one shot. `now` is the sequence as it reads.
 */
export function fitKenBurns(sequence: Sequence, now: Sequence, byPlace: boolean): void {
  for (const [at, due] of unfitMoves(now, byPlace)) setParams(slowMoveOf(mainTrack(sequence).clips[at]!)!, due);
}

/** Fits slow moves to their shots' lengths after an edit of the advanced editor, but for those that somebody changed by hand. Both sequences as they read. */
export function followLengths(sequence: Sequence, was: Sequence, is: Sequence): void {
  if (was.videoTracks === is.videoTracks || is.videoTracks.length <= LANES.video) return;
  for (const [at, due] of unfitMoves(is, false)) {
    if (placeOfMove(slowMoveOf(mainTrack(is).clips[at]!)) !== undefined) setParams(slowMoveOf(mainTrack(sequence).clips[at]!)!, due);
  }
}
