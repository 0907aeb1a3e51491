import { countUpTo } from '../../../src/core/model/bisect';
import type { Keyframe } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { keysOf } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { heldEffect } from '../effects/heldEffect';
import { isSteadying } from '../effects/measured';
import { SLACK } from '../time/moment';
import { clipFrameSource } from './frameSource';

/**
 * When a stabiliser has the correction of the picture that is shown at a time. A clip that was slowed down since it was measured shows
 * each picture several times, or others in between.
 */
function correctionTime(keys: readonly Keyframe[], time: number, pictureAt: (time: number) => number): number {
  const at = countUpTo(keys, time, (key) => key.time);
  const [before, after] = [keys[at - 1]?.time, keys[at]?.time];
  if (before === undefined || after === undefined || time - before < SLACK) return time;
  const [first, next] = [pictureAt(before), pictureAt(after)];
  return first === next ? before : before + (after - before) * (pictureAt(time) - first) / (next - first);
}

/** A clip's effects with its stabiliser as the picture needs it that is shown at a time from its start. */
export function steadied(project: Project, sequence: Sequence, clip: Clip, effects: readonly EffectInstance[], time: number): EffectInstance[] {
  const pictureAt = (other: number) => clipFrameSource(project, sequence, clip, clip.start + other)?.sourceFrame ?? 0;
  return effects.map((effect) => {
    if (!isSteadying(effect)) return effect;
    const exact = correctionTime(keysOf(effect.params.offsetX), time, pictureAt);
    return exact === time ? effect : heldEffect(effect, exact);
  });
}
