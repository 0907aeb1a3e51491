import { t, translateValue } from '../../../packages/app-core/i18n/translator';
import type { EffectDef, EffectInstance } from '../model/effects';
import type { ParamDef } from '../model/params';
import { AMPLITUDE_EFFECTS } from './effects/audioAmplitude';
import { DELAY_AND_FILTER_EFFECTS } from './effects/audioFilter';
import { MODULATION_REPAIR_REVERB_EFFECTS } from './effects/audioModulation';
import { SPECIAL_STEREO_PITCH_EFFECTS } from './effects/audioSpecial';
import { BLUR_NOISE_TIME_EFFECTS } from './effects/blurNoiseTime';
import { COLOR_ADJUST_EFFECTS } from './effects/colorAdjust';
import { FIXED_EFFECTS } from './effects/fixed';
import { GENERATE_EFFECTS } from './effects/generate';
import { GEOMETRIC_EFFECTS } from './effects/geometric';
import { IMMERSIVE_EFFECTS } from './effects/immersive';
import { KEYING_EFFECTS } from './effects/keying';
import { MORE_VIDEO_EFFECTS } from './effects/moreVideo';
import { RUZUDOD_EFFECT } from './effects/ruzudod';
import { STYLIZE_EFFECTS } from './effects/stylize';
import { groupsOf } from './groups';
import { nodeGradeDef } from './nodeGrade';
import { defaultGraph } from './nodeGraph';

export { BLEND_MODES } from './blendModes';

/** The colour nodes as lists show them. What an instance draws depends on its graph: {@link effectDefinitionFor}. */
function nodeGradeEffect(): EffectDef {
  const graph = JSON.stringify(defaultGraph());
  const definition = nodeGradeDef({ params: { graph } });
  const param: ParamDef = { id: 'graph', name: t('Node graph'), type: 'text', default: graph, keyframable: false };
  return { ...definition, category: RUZUDOD_EFFECT.category, params: [param, ...definition.params] };
}

const fixedOfKind = (kind: EffectDef['kind']) => FIXED_EFFECTS.filter((effect) => effect.kind === kind);

/*
 * The order is that of every list, search and group. Ids, parameter ids and option values are stored in projects: a
 * changed one loses people's settings.
 */
export const VIDEO_EFFECTS: readonly EffectDef[] = [
  ...fixedOfKind('video'),
  RUZUDOD_EFFECT,
  nodeGradeEffect(),
  ...COLOR_ADJUST_EFFECTS,
  ...BLUR_NOISE_TIME_EFFECTS,
  ...GEOMETRIC_EFFECTS,
  ...KEYING_EFFECTS,
  ...GENERATE_EFFECTS,
  ...STYLIZE_EFFECTS,
  ...IMMERSIVE_EFFECTS,
  ...MORE_VIDEO_EFFECTS,
];

export const AUDIO_EFFECTS: readonly EffectDef[] = [
  ...fixedOfKind('audio'),
  ...AMPLITUDE_EFFECTS,
  ...DELAY_AND_FILTER_EFFECTS,
  ...MODULATION_REPAIR_REVERB_EFFECTS,
  ...SPECIAL_STEREO_PITCH_EFFECTS,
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
export function effectDefinitionFor(instance: Pick<EffectInstance, 'effectId' | 'params'>): EffectDef | undefined {
  return instance.effectId === 'node-grade' ? nodeGradeDef(instance) : videoEffectById(instance.effectId);
}

/** Effects whose name or category contains the query: what is shown, and the English category. */
export function searchEffects(query: string): EffectDef[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];
  return ALL_EFFECTS.filter(({ name, category }) =>
    [name, category, translateValue(category)].some((text) => text.toLowerCase().includes(wanted)));
}

export interface EffectGroup {
  /** The English category. */
  name: string;
  kind: EffectDef['kind'];
  effects: EffectDef[];
}

const FIXED_CATEGORIES = ['Fixed', 'Audio Fixed'];

/** What the effect browser shows: video before audio, groups and effects by the names that it shows. */
export function effectGroups(): EffectGroup[] {
  const rank = ({ kind }: EffectGroup) => (kind === 'video' ? 0 : 1);
  return groupsOf(ALL_EFFECTS)
    .flatMap((effects) => (effects[0] ? [{ name: effects[0].category, kind: effects[0].kind, effects }] : []))
    .filter((group) => !FIXED_CATEGORIES.includes(group.name))
    .sort((a, b) => rank(a) - rank(b) || translateValue(a.name).localeCompare(translateValue(b.name)));
}
