import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { underTrackedMasks } from '../frameGraph/masks';
import { bendTogether } from '../reshaping/timeRemapping';
import { TIME_REMAPPING } from '../time/speedRamp';

/**
 * Changes an effect of a clip, unless `change` answers false. What is linked to the clip shares its speed, and masks that were
 * tracked on its picture go where that is steadied to.
 */
export function changeEffect<Result>(
  project: Project, sequence: Sequence, clip: Clip, { effectId }: EffectInstance, change: () => Result,
): Result {
  if (effectId === TIME_REMAPPING) return bendTogether(sequence, clip, change);
  return effectId === 'warp-stabilizer' ? underTrackedMasks(project, { sequence, clip }, change) : change();
}
