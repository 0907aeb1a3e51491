import type { Clip } from '../../../src/core/model/clip';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { paramNumber, setParams } from '../effects/effects';
import { frameShape } from '../frameGraph/frameShape';
import { clampNumber } from './clampNumber';
import { getCrop } from './crop';
import { ownMotion, removeUntouched } from './effects';

/** Noted with the motion that laid a picture on its side: how wide the whole picture is for its height, upright. */
const ASPECT = 'movriAspect';

const isOnSide = (clip: Clip): boolean => Math.abs(Math.round(paramNumber(ownMotion(clip), 'rotation', 0) / 90)) % 2 === 1;

/** Notes the shape of a picture that was turned. `aspect`: its width over its height, upright; absent while that isn't known. */
export function noteTurn(clip: Clip, aspect: number | undefined): void {
  const motion = ownMotion(clip);
  if (!motion) return;
  if (aspect && isOnSide(clip)) setParams(motion, { [ASPECT]: aspect });
  else delete motion.params[ASPECT];
}

export const isTurned = (clip: Clip): boolean => ownMotion(clip)?.params[ASPECT] !== undefined;

/** How many times as large as upright a picture on its side has to be to fit or fill the frame as well. */
export function sideScale({ settings }: Sequence, clip: Clip): number {
  const { [ASPECT]: aspect, scale } = ownMotion(clip)?.params ?? {};
  // One that somebody animated stays as it is.
  const isSet = !(isAnimatedParam(scale) && scale.animated);
  if (typeof aspect !== 'number' || !isSet || clip.frameScaling === 'none' || !isOnSide(clip)) return 1;
  const { left, right, top, bottom } = getCrop(clip);
  const picture = aspect * (100 - left - right) / (100 - top - bottom);
  const frame = frameShape(settings);
  const reach = clip.frameScaling === 'fill-frame' ? Math.max : Math.min;
  return reach(frame, 1 / picture) / reach(1, frame / picture);
}

/**
 * Runs a change of how pictures lie in the frame. Those that it lays on their side, or finds so, are seen as whole as upright ones.
 * `from`: where they lay before, if not here.
 */
export function underTurn<Result>(sequence: Sequence, clips: readonly Clip[], change: () => Result, from = sequence): Result {
  const before = clips.map((clip) => sideScale(from, clip));
  const result = change();
  for (const [i, clip] of clips.entries()) {
    const motion = ownMotion(clip);
    const scale = sideScale(sequence, clip) / before[i]!;
    if (!motion || scale === 1) continue;
    const size = paramNumber(motion, 'scale', 100) * scale;
    // A picture that is upright again has its old size to the last digit.
    setParams(motion, { scale: clampNumber(isOnSide(clip) ? size : Number(size.toFixed(6)), 10, 400) });
    removeUntouched(clip, motion);
  }
  return result;
}
