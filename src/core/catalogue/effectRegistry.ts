import type { EffectDef, EffectInstance } from '../model/effects';
import { COLOR_ADJUST_EFFECTS } from './effects/colorAdjust';
import { FIXED_EFFECTS } from './effects/fixed';

export { BLEND_MODES } from './blendModes';

const ofKind = (kind: EffectDef['kind']) => FIXED_EFFECTS.filter((effect) => effect.kind === kind);

/*
 * The order is that of every list, search and group. Ids, parameter ids and option values are stored in projects: a
 * changed one loses people's settings.
 */
export const VIDEO_EFFECTS: readonly EffectDef[] = [
  ...ofKind('video'),
  ...COLOR_ADJUST_EFFECTS,
];

export const AUDIO_EFFECTS: readonly EffectDef[] = [
  ...ofKind('audio'),
];

export const ALL_EFFECTS: readonly EffectDef[] = [...VIDEO_EFFECTS, ...AUDIO_EFFECTS];

const byId = new Map(ALL_EFFECTS.map((effect) => [effect.id, effect]));

export const effectById = (id: string): EffectDef | undefined => byId.get(id);

export function videoEffectById(id: string): EffectDef | undefined {
  const effect = byId.get(id);
  return effect?.kind === 'video' ? effect : undefined;
}

export function audioEffectById(id: string): EffectDef | undefined {
  const effect = byId.get(id);
  return effect?.kind === 'audio' ? effect : undefined;
}

/** The definition that draws this instance. */
export function effectDefinitionFor(instance: EffectInstance): EffectDef | undefined {
  return videoEffectById(instance.effectId);
}

/** Effects whose name, in the user's language, or English category contains the query. */
export function searchEffects(query: string): EffectDef[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];
  return ALL_EFFECTS.filter(({ name, category }) =>
    name.toLowerCase().includes(wanted) || category.toLowerCase().includes(wanted));
}

export interface EffectGroup {
  /** The English category. */
  name: string;
  kind: EffectDef['kind'];
  effects: EffectDef[];
}

const FIXED_CATEGORIES = ['Fixed', 'Audio Fixed'];

/** What the effect browser shows: video before audio, groups and effects by name. */
export function effectGroups(): EffectGroup[] {
  const groups = new Map<string, EffectGroup>();
  for (const effect of ALL_EFFECTS) {
    const { kind, category: name } = effect;
    if (FIXED_CATEGORIES.includes(name)) continue;
    const key = `${kind} ${name}`;
    const group = groups.get(key) ?? { name, kind, effects: [] };
    group.effects.push(effect);
    groups.set(key, group);
  }
  for (const group of groups.values()) group.effects.sort((a, b) => a.name.localeCompare(b.name));
  const rank = (group: EffectGroup) => (group.kind === 'video' ? 0 : 1);
  return [...groups.values()].sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name));
}
