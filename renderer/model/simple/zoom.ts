import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalNumberParam, evalPointParam, keysOf } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { changedParam, paramNumber, setParams, valuesOf } from '../effects/effects';
import { frameShape, fullFrame } from '../frameGraph/frameShape';
import { clipFrameSource } from '../frameGraph/frameSource';
import type { Size } from '../frameGraph/placement';
import { placed } from '../frameGraph/placement';
import { isSame } from '../store/isSame';
import { SLACK } from '../time/moment';
import { reach, straightened } from './askew';
import { clampNumber } from './clampNumber';
import { getCrop } from './crop';
import { ownMotion } from './effects';
import { seqOf } from './lanes';
import { isFollowingAction } from './pan';
import { isTurned } from './quarterTurn';

/** Noted with the motion that zooms a photo: its width for its height. Projects don't know the size of photos. */
const SHAPE = 'movriShape';

/** The same for one that lies over the frame's edges: its place in its own widths and heights, for a frame that has no room for that, and then one that has. */
const PLACE = 'movriPlace';

export function notePhotoShape(clip: Clip, { width, height }: Size): void {
  const motion = ownMotion(clip);
  if (motion) setParams(motion, { [SHAPE]: width / height });
}

/** The size of a clip's picture, of a photo its shape alone. Nothing when neither is known. */
function pictureSize(project: Project, sequence: Sequence, clip: Clip): Size | undefined {
  const { generator, width, height } = clipFrameSource(project, sequence, clip, clip.start) ?? {};
  if (width && height) return generator ? undefined : { width, height };
  const shape = ownMotion(clip)?.params[SHAPE];
  return typeof shape === 'number' && clip.frameScaling !== 'none' ? { width: shape, height: 1 } : undefined;
}

/** Whether a picture is nowhere smaller than its frame: its place then says what shows of it, not where it stands. */
export function isZoomed(clip: Clip): boolean {
  const motion = ownMotion(clip);
  if (!motion || isFollowingAction(clip) || isTurned(clip)) return false;
  return valuesOf(motion.params.scale ?? 100).every((percent) => Number(percent) >= 100);
}

/** Whether the frame has room for a whole picture, of a size in frames. Its place then says where it stands, as beside a text. */
const isWhole = (clip: Clip, size: readonly number[]): boolean =>
  size.every((length) => length < 1 + SLACK) && valuesOf(ownMotion(clip)?.params.scale ?? 100).every((percent) => percent === 100);

/** Lets a motion show the same of its picture in the frame's middle, once that is so many times as wide and high in frames. */
export function keepMiddle(motion: EffectInstance, grown: readonly number[]): void {
  for (const id of ['position', 'anchorPoint', PLACE]) {
    const place = motion.params[id];
    if (place !== undefined) setParams(motion, { [id]: changedParam(place, (at) => evalPointParam(at).map((way, axis) => 0.5 + (way - 0.5) * grown[axis]!)) });
  }
}

/** How wide and high a clip's picture lies in a sequence before anything moves it, in frames. Nothing when its size isn't known. */
function sizeIn(project: Project, sequence: Sequence, clip: Clip): [width: number, height: number] | undefined {
  const size = pictureSize(project, sequence, clip);
  if (!size) return undefined;
  const { left, right, top, bottom } = getCrop(clip);
  const seen = { width: size.width * (100 - left - right), height: size.height * (100 - top - bottom) };
  const { x, y } = placed(clip.frameScaling === 'none' ? size : seen, fullFrame(sequence.settings), clip.frameScaling, 1);
  return [1 / x[0], 1 / y[1]];
}

/** How many times as large as upright a picture has to be that covers the frame, to do so up to its corners where it is askew. */
function askew(clip: Clip, size: readonly number[], { settings }: Sequence): number {
  const rotation = paramNumber(ownMotion(clip), 'rotation', 0);
  return size.every((length) => length > 1 - SLACK) ? reach(straightened(rotation), frameShape(settings)) : 1;
}

/** How large a picture lies in a frame before its zoom, and how large it has to be to cover that. In frames. */
interface Lying {
  size: readonly number[];
  least: number;
}

/**
 * Lets a picture that was moved over the frame show the same of itself in the middle, as far as it goes on to cover the frame: one that is
 * seen whole stands there. False when it moves by itself, or left a part of the frame empty before.
 */
function keepCovered(motion: EffectInstance, was: Lying, is: Lying): boolean {
  const { position = [0.5, 0.5], scale = 100, anchorPoint = [0.5, 0.5], [PLACE]: noted } = motion.params;
  if ([position, scale].some((param) => keysOf(param).length > 0) || !isSame(evalPointParam(anchorPoint), [0.5, 0.5])) return false;
  const zoom = evalNumberParam(scale) / 100;
  const within = (place: readonly number[], { size, least }: Lying) => place.map((at, axis) => {
    const length = size[axis]! * zoom;
    const room = Math.max(0, (length - least) / 2);
    return 0.5 + clampNumber((at - 0.5) * length, -room, room);
  });
  const present = evalPointParam(position);
  const isThere = (place: readonly number[]) => within(place, was).every((at, axis) => Math.abs(at - present[axis]!) < SLACK);
  const isNoted = noted !== undefined && isThere(evalPointParam(noted));
  const place = isNoted ? evalPointParam(noted) : present.map((at, axis) => 0.5 + (at - 0.5) / (was.size[axis]! * zoom));
  if (!isThere(place)) return false;
  if (noted !== undefined || !isSame(place, [0.5, 0.5])) setParams(motion, { position: within(place, is), [PLACE]: place });
  return true;
}

/**
 * Runs a change of the frame, or of how pictures lie in it. What a zoomed one shows in the frame's middle stays there; one that stands
 * aside does so still, or fills the frame; one that was straightened leaves no corner black. `from`: where they lay before, if not here.
 */
export function underZoom<Result>(project: Project, clips: readonly Clip[], change: () => Result, from = seqOf(project)): Result {
  const before = clips.map((clip) => {
    const size = isZoomed(clip) ? sizeIn(project, from, clip) : undefined;
    if (!size) return undefined;
    const least = askew(clip, size, from);
    // Who turned it without that left its corners black. A hand may have set the zoom to whole percents.
    const isEnlarged = valuesOf(ownMotion(clip)?.params.scale ?? 100).every((percent) => Number(percent) > 99 * least);
    return { size, least, isEnlarged };
  });
  const result = change();
  for (const [i, clip] of clips.entries()) {
    const [motion, was] = [ownMotion(clip), before[i]];
    const size = motion && was && sizeIn(project, seqOf(project), clip);
    if (!size) continue;
    const least = askew(clip, size, seqOf(project));
    const grown = was.isEnlarged ? least / was.least : 1;
    const is = { size: size.map((length) => length * grown), least };
    const wasWhole = isWhole(clip, was.size);
    if (!keepCovered(motion, was, is) && !(wasWhole && isWhole(clip, size))) {
      // Where there is no room beside it any more, the picture's own middle is seen, unless it moves.
      const stands = wasWhole && keysOf(motion.params.position).length === 0;
      keepMiddle(motion, stands ? [0, 0] : is.size.map((length, axis) => length / was.size[axis]!));
    }
    if (grown !== 1) setParams(motion, { scale: changedParam(motion.params.scale ?? 100, (percent) => Number((Number(percent) * grown).toFixed(4))) });
  }
  return result;
}
