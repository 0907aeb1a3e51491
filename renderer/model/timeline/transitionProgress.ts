import type { GainCurve, Transition } from '../../../src/core/model/transitions';

/** How far the transition has run at a frame, 0 to 1. */
export function transitionProgress(transition: Transition, frame: number): number {
  const share = (frame - transition.start) / Math.max(1, transition.duration);
  const from = (transition.startSlider ?? 0) / 100;
  const to = (transition.endSlider ?? 100) / 100;
  const progress = Math.max(0, Math.min(1, from + share * (to - from)));
  return transition.reverse ? 1 - progress : progress;
}

/** The linear gains of the sound that leaves and the one that comes. */
export function transitionGains(curve: GainCurve | undefined, progress: number): [outgoing: number, incoming: number] {
  const p = Math.max(0, Math.min(1, progress));
  switch (curve) {
    case 'constant-power': return [Math.cos((p * Math.PI) / 2), Math.sin((p * Math.PI) / 2)];
    case 'exponential': return [(1 - p) ** 2, 1 - (1 - p) ** 2];
    default: return [1 - p, p];
  }
}
