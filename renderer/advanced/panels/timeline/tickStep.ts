import type { Rational } from '../../../../src/core/time/rational';
import { timecodeRate } from '../../../../src/core/time/rational';
import type { TimeDisplayFormat } from '../../../../src/core/time/timecode';
import { frameOfTimecode } from '../../../../src/core/time/timecode';

/** Pixels that lie between two ticks at least. */
const ROOM = 90;
/** As long as they are less than a second: ticks in between would have no round times. */
const FRAMES = [1, 5, 10, 25, 50];
const SECONDS = [1, 2, 5, 10, 30, 60, 300, 600, 1800, 3600, 10_800, 43_200, 86_400];

/** Frames between two ticks of the ruler, not always whole; `scale` is frames per pixel. */
export function tickStep(scale: number, fps: number): number {
  const steps = [...FRAMES.filter((frames) => frames < fps), ...SECONDS.map((seconds) => seconds * fps)];
  return steps.find((step) => step / scale > ROOM) ?? steps.at(-1)!;
}

/**
 * The frames of the ticks between two frames, and of one before. By timecode, whole seconds are where it shows them: at 29.97
 * frames a second that isn't quite when they have passed.
 */
export function tickFrames(scale: number, from: number, to: number, timebase: Rational, format?: TimeDisplayFormat): number[] {
  const { num, den } = format === 'timecode-nondrop' ? timecodeRate(timebase) : timebase;
  const fps = num / den;
  const step = tickStep(scale, fps);
  const first = Math.floor(from / step);
  return Array.from({ length: Math.ceil(to / step) - first }, (_, i) => {
    const frame = (first + i) * step;
    if (!format?.startsWith('timecode') || step < fps) return Math.round(frame);
    const seconds = Math.round(frame / fps);
    return frameOfTimecode({ hours: 0, minutes: Math.floor(seconds / 60), seconds: seconds % 60, frames: 0 }, timebase, format === 'timecode-drop');
  });
}
