import { t, translateValue } from '../../../../../packages/app-core/i18n/translator';
import { effectGroups, searchEffects } from '../../../../../src/core/catalogue/effectRegistry';
import { ALL_TRANSITIONS, transitionCategories } from '../../../../../src/core/catalogue/transitionRegistry';
import type { EffectPreset } from '../../../../../src/core/model/effects';
import { isSeenInSoftware } from '../../../../render/software/softwareEffects';
import type { AppState } from '../../../core/store/appState';
import { everydayWords } from './everydayWords';

/** Something that the panel puts on clips or at cuts. */
export interface Entry {
  id: string;
  name: string;
  kind: 'video' | 'audio';
  type: 'effect' | 'transition' | 'preset';
}

export interface EntryGroup {
  /** Kind and English category, such as "video:Color Correction". */
  key: string;
  name: string;
  entries: readonly Entry[];
}

export interface EntrySection {
  heading: string;
  groups: readonly EntryGroup[];
}

export type EntryFilter = Pick<AppState, 'effectsFilter' | 'effectsAcceleratedOnly'>;

interface Definition {
  id: string;
  name: string;
  kind: 'video' | 'audio';
}

const entryOf = (type: Entry['type']) => ({ id, name, kind }: Definition): Entry => ({ id, name, kind, type });

/** Whether the processor draws it too. That is no question for sounds and transitions. */
export const isAccelerated = ({ id, kind, type }: Entry): boolean => type !== 'effect' || kind === 'audio' || isSeenInSoftware(id);

const accepted = (entries: readonly Entry[], { effectsAcceleratedOnly }: EntryFilter) => (effectsAcceleratedOnly ? entries.filter(isAccelerated) : entries);

const shows = ({ effectsFilter }: EntryFilter, part: AppState['effectsFilter']) => effectsFilter === 'all' || effectsFilter === part;

const presetEntries = (presets: readonly EffectPreset[]): Entry[] => presets.map(({ id, name }) => ({ id, name, kind: 'video', type: 'preset' }));

/** Everything in its groups. */
export function entrySections(filter: EntryFilter, presets: readonly EffectPreset[]): EntrySection[] {
  const transitions = (kind: Entry['kind'], prefix: string) => transitionCategories().filter((category) => category.kind === kind)
    .map(({ name, transitions: all }) => ({ key: `${prefix}:${name}`, name: translateValue(name), entries: all.map(entryOf('transition')) }));
  const effects = (kind: Entry['kind']) => effectGroups().filter((group) => group.kind === kind)
    .map(({ name, effects: all }) => ({ key: `${kind}:${name}`, name: translateValue(name), entries: accepted(all.map(entryOf('effect')), filter) }));
  return [
    ...presets.length > 0 && filter.effectsFilter !== 'transitions'
      ? [{ heading: t('Presets'), groups: [{ key: 'presets', name: t('Saved effects'), entries: presetEntries(presets) }] }] : [],
    ...shows(filter, 'transitions') ? [
      { heading: t('Video Transitions'), groups: transitions('video', 'tr') }, { heading: t('Audio Transitions'), groups: transitions('audio', 'tra') },
    ] : [],
    ...shows(filter, 'video') ? [{ heading: t('Video Effects'), groups: effects('video') }] : [],
    ...shows(filter, 'audio') ? [{ heading: t('Audio Effects'), groups: effects('audio') }] : [],
  ];
}

/** The program's own names are American, those of presets as people spell. */
const spelled = (text: string): string => text.toLowerCase().replaceAll('colour', 'color');

/** What is found by a text: presets and effects, then transitions; each by its name first, then by everyday words. */
export function foundEntries(text: string, filter: EntryFilter, presets: readonly EffectPreset[]): Entry[] {
  const wanted = spelled(text.trim());
  const isNamed = ({ name }: { name: string }) => spelled(name).includes(wanted);
  const isMeant = ({ id }: { id: string }) => wanted.split(/\s+/).every((word) => ` ${everydayWords[id] ?? ''}`.includes(` ${word}`));
  // The groups leave out what every clip has by itself: a second one would have no controls.
  const listed = new Set(effectGroups().flatMap(({ effects }) => effects));
  const effects = [...new Set([...searchEffects(wanted), ...[...listed].filter(isMeant)])].filter((effect) => listed.has(effect) && shows(filter, effect.kind));
  const transitions = [...new Set([...ALL_TRANSITIONS.filter(isNamed), ...ALL_TRANSITIONS.filter(isMeant)])];
  return [
    ...filter.effectsFilter === 'transitions' ? [] : presetEntries(presets.filter(isNamed)),
    ...accepted(effects.map(entryOf('effect')), filter),
    ...shows(filter, 'transitions') ? transitions.map(entryOf('transition')) : [],
  ];
}
