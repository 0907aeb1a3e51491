import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { EffectInstance, EffectPreset } from '../../../src/core/model/effects';
import { newId } from '../../../src/core/model/ids';
import { rateFactor } from '../../../src/core/time/rational';
import { shiftKeyframes, stretchKeyframes } from '../effects/keyframeTimes';
import { unmeasured } from '../effects/measured';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import { openClips, placedClip } from '../timeline/lookup';
import { addEffects } from './addEffects';
import { effectsFor } from './attributes';

/** Keeps effects of a clip, to be put on others. */
export const presetOf = (
  { duration }: Clip, effects: readonly EffectInstance[], { name, type, timebase }: Pick<EffectPreset, 'name' | 'type' | 'timebase'>,
): EffectPreset => ({ id: newId('preset'), name, type, effects: deepCopy([...effects]), duration, timebase, createdAt: Date.now() });

/** Puts a preset's effects on the clips, each on those of its kind. Keyframes are fitted to each clip as the preset says. */
export function applyEffectPreset({ sequence }: EditContext, preset: EffectPreset, clipIds: readonly string[]): EditResult {
  const { name, type, effects } = preset;
  const { timebase } = sequence.settings;
  const factor = rateFactor(preset.timebase ?? timebase, timebase);
  let count = 0;
  for (const placed of openClips(sequence, new Set(clipIds))) {
    const { clip } = placed;
    const copies = effectsFor(placed, unmeasured(effects));
    const given = { ...clip, effects: copies };
    const duration = preset.duration === undefined ? clip.duration : preset.duration * factor;
    // A photo's slow zoom, too: nothing fits that to the clip later.
    const all = () => true;
    stretchKeyframes(given, type === 'scale' ? factor * clip.duration / duration : factor, all);
    if (type === 'anchor-out') shiftKeyframes(given, duration - clip.duration, all);
    addEffects(clip, copies);
    count += copies.length;
  }
  const result = editResult(t('Apply {name}', { name }));
  if (count) return result;
  const isLocked = clipIds.flatMap((id) => placedClip(sequence, id) ?? []).some((placed) => placed.track.locked && effectsFor(placed, effects).length > 0);
  const reason = isLocked ? t('This track is locked. Unlock it first.') : t('Nothing in {name} is for the selected clips.', { name });
  return { ...result, warnings: [reason] };
}
