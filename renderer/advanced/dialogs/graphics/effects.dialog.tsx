import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance, EffectPreset } from '../../../../src/core/model/effects';
import type { Sequence } from '../../../../src/core/model/sequence';
import { effectName } from '../../../model/attributes/clipEffects';
import { presetOf } from '../../../model/attributes/effectPresets';
import { findClip } from '../../../model/timeline/lookup';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';

interface NewPreset extends Pick<EffectPreset, 'name' | 'type'> {
  effects: readonly EffectInstance[];
  effectIds: string[];
}

type Place = Readonly<Record<string, unknown>>;

const clipIn = (sequence: Sequence | null, { clipId }: Place): Clip | undefined => (sequence ? findClip(sequence, String(clipId)) : undefined);

const effectIn = (sequence: Sequence | null, place: Place): EffectInstance | undefined =>
  clipIn(sequence, place)?.effects.find(({ id }) => id === place.effectInstanceId);

/** The name that it shows without one of its own. */
const kindOf = (effect?: EffectInstance): string | undefined => effect && effectName({ ...effect, name: '' });

export default {
  'rename-effect': formDialog<{ name: string }>({
    title: t('Rename Effect'),
    values(place) {
      const effect = effectIn(activeSequence(), place);
      return effect ? { name: effect.name } : t('This effect is no longer there.');
    },
    rows: (_, place) => [
      { control: 'text', field: 'name', label: t('Name'), placeholder: kindOf(effectIn(activeSequence(), place)) },
      { note: t('Renaming helps when a clip carries several instances of the same effect (for example two Ruzudod passes).') },
    ],
    undo: t('Rename Effect'),
    edit(_, sequence, { name }, place) {
      const effect = effectIn(sequence, place);
      // Without a name of its own it shows that of its kind.
      return effect ? Object.assign(effect, { name: name.trim() }) : false;
    },
  }),
  'save-effect-preset': formDialog<NewPreset>({
    title: t('Save Preset'),
    values(place) {
      const effects = clipIn(activeSequence(), place)?.effects.filter(({ fixed }) => !fixed) ?? [];
      return effects.length > 0
        ? { name: t('My Preset'), type: 'scale', effects, effectIds: effects.map(({ id }) => id) }
        : t('This clip has no removable effects to save.');
    },
    rows: ({ effects }) => [
      { control: 'text', field: 'name', label: t('Name') },
      {
        control: 'choice', field: 'type', label: t('Type'),
        options: [
          { value: 'scale', label: t('Scale (stretch keyframes to the new clip)') },
          { value: 'anchor-in', label: t('Anchor to In Point') },
          { value: 'anchor-out', label: t('Anchor to Out Point') },
        ],
      },
      { control: 'several', field: 'effectIds', label: t('Effects'), options: effects.map((effect) => ({ value: effect.id, label: effectName(effect) })) },
    ],
    confirmDisabled: ({ name, effectIds }) => !name.trim() || effectIds.length === 0,
    undo: t('Save Effect Preset'),
    edit({ effectPresets }, sequence, { name, type, effectIds }, place) {
      const clip = clipIn(sequence, place);
      const effects = clip?.effects.filter(({ id }) => effectIds.includes(id)) ?? [];
      if (!sequence || !clip || effects.length === 0) return false;
      const preset = presetOf(clip, effects, { name: name.trim(), type, timebase: sequence.settings.timebase });
      effectPresets[preset.id] = preset;
      return true;
    },
    done: ({ name }) => t('Preset “{name}” saved to the Effects panel.', { name: name.trim() }),
  }),
} satisfies DialogViews;
