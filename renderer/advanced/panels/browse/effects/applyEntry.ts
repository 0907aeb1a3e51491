import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../../src/core/model/clip';
import { applyEffect } from '../../../../model/attributes/applyEffect';
import { applyEffectPreset } from '../../../../model/attributes/effectPresets';
import { placeTransition } from '../../../../model/attributes/placeTransition';
import { editSequence } from '../../../core/commands/editSequence';
import { focusedClip, selectedClips } from '../../../core/commands/subjects';
import { toast } from '../../../core/store/notices';
import { setSelection } from '../../../core/store/selection';
import { getState } from '../../../core/store/store';
import type { Entry } from './entries';

/**
 * Puts an effect or a preset on the selected clips, a transition at their cuts. Undo lets go of what is selected: effects then go to
 * the clip that Effect Controls still shows.
 */
export function applyEntry({ id, name, type }: Entry): void {
  const { transitionDefaults, project } = getState();
  const [selected, shown] = [selectedClips(), focusedClip()];
  const clips = selected.length === 0 && shown && type !== 'transition' ? [shown] : selected;
  const clipIds = clips.map((clip) => clip.id);
  const preset = project.effectPresets[id];
  if (type !== 'transition' && clipIds.length === 0) {
    toast('warning', t('Select a clip to apply an effect to.'));
    return;
  }
  editSequence(t('Apply {name}', { name }), (context) => {
    if (type === 'transition') return placeTransition(context, id, clipIds, transitionDefaults);
    if (type === 'effect') return applyEffect(context, id, clipIds);
    return preset ? applyEffectPreset(context, preset, clipIds) : false;
  });
  if (type !== 'transition') showTaker(clips);
}

/** Of a picture and its sound, Effect Controls then show the one that has changed. `before`: the clips as they were. */
function showTaker(before: readonly Clip[]): void {
  const takers = selectedClips().filter((clip) => !before.includes(clip)).map(({ id }) => id);
  if (takers[0] && !takers.includes(focusedClip()?.id ?? '')) setSelection({ focusedClipId: takers[0] });
}
