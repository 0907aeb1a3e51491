import type { AnimatedParam } from '../../../src/core/model/animation';
import type { FrameCorrection, ShakeAnalysis } from './stabilise';
import { correctionAt } from './stabilise';

/** A parameter with a keyframe at every frame of the clip. */
function keyed(
  corrections: readonly FrameCorrection[], still: number, digits: number, read: (at: FrameCorrection) => number,
): AnimatedParam<number> {
  const keyframes = corrections.map((correction, time) =>
    ({ time, value: Number(read(correction).toFixed(digits)), interpolation: 'linear' as const }));
  return { value: still, animated: true, keyframes };
}

/** What the stabiliser's effect corrects at each frame of a clip. */
export function steadyingParams(analysis: ShakeAnalysis) {
  const corrections = analysis.corrections.map((_, frame) => correctionAt(analysis, frame));
  return {
    offsetX: keyed(corrections, 0, 5, ({ offsetX }) => offsetX),
    offsetY: keyed(corrections, 0, 5, ({ offsetY }) => offsetY),
    correctionRotation: keyed(corrections, 0, 4, ({ rotation }) => rotation * 180 / Math.PI),
    correctionScale: keyed(corrections, 100, 3, ({ scale }) => scale * 100),
  };
}
