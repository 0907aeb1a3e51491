import type { CaptionCue } from '../../../../src/core/model/captions';
import { newId } from '../../../../src/core/model/ids';
import type { Rational } from '../../../../src/core/time/rational';
import { nominalFps } from '../../../../src/core/time/rational';

/** Frames. Months at any rate: what lies outside is no time but damage. */
const LATEST = 2 ** 30;

/** A cue as a file gives it. `end` is exclusive; where it comes too early, the cue lasts one frame. */
export function createCue(start: number, end: number, text: string): CaptionCue {
  const [from, to] = [start, end].map((frame) => Math.min(Math.max(0, frame), LATEST)) as [number, number];
  return { id: newId('cue'), start: from, duration: Math.max(1, to - from), text };
}

/** Frames that a caption stays when its file doesn't say: two seconds. */
export const unendedDuration = (timebase: Rational): number => 2 * nominalFps(timebase);
