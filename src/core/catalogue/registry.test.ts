/*
 * Guards the catalogue of effects and transitions as a whole: the names that projects store,
 * lookup and search, the grouping for the browser, and the parameters made from a node graph.
 * Group sizes and section lists are compared with the full definitions, so an entry lost or
 * doubled there fails without a test naming it.
 */
import { expect, test } from 'vitest';
import { ruzudodSectionParams } from '../color/gradeSections';
import type { ParamDef } from '../model/params';
import {
  ALL_EFFECTS, audioEffectById, BLEND_MODES, effectById, effectDefinitionFor, effectGroups,
  searchEffects, videoEffectById,
} from './effectRegistry';
import { addSerial, defaultGraph } from './nodeGraph';
import { ALL_TRANSITIONS, transitionCategories } from './transitionRegistry';

test('what projects store keeps its names, order and defaults', async () => {
  // One line per parameter. JSON keeps the text "1" apart from the number 1, and each option value
  // gets its own bar. Labels and ranges are left out, so changing them doesn't fail the snapshot.
  const paramLine = ({ id, type, default: value, options = [], keyframable }: ParamDef) => [
    `  ${id} ${type}`,
    JSON.stringify(value),
    ...options.map((option) => `|${option.value}`),
    ...(keyframable === false ? ['still'] : []),
  ].join(' ');
  const lines = [...ALL_EFFECTS, ...ALL_TRANSITIONS]
    .flatMap((definition) => [`${definition.kind} ${definition.id}`, ...definition.params.map(paramLine)]);
  await expect(`${lines.join('\n')}\n`).toMatchFileSnapshot('storedNames.txt');
});

test('effects are found by id, kind and text', () => {
  expect(new Set(ALL_EFFECTS.map(({ id }) => id)).size).toBe(ALL_EFFECTS.length);
  // The first two ids belong to the other kind; 'constructor' would be found if the lookup read
  // the inherited properties of a plain object.
  expect([videoEffectById('volume'), audioEffectById('motion'), effectById('constructor')].filter(Boolean)).toEqual([]);
  expect([effectById('volume')?.kind, effectById('motion')?.kind]).toEqual(['audio', 'video']);
  expect([BLEND_MODES.indexOf('normal'), BLEND_MODES.indexOf('luminosity')]).toEqual([0, 26]);
  expect(searchEffects('  ')).toEqual([]);
  const found = searchEffects('BLUR').map(({ id }) => id);
  expect(found).toEqual(expect.arrayContaining(['gaussian-blur', 'sharpen', 'vr-blur']));
});

test('the browser groups what can be applied, pictures first', () => {
  const groups = effectGroups();
  expect([groups[0]?.kind, groups.at(-1)?.kind]).toEqual(['video', 'audio']);
  expect(groups.filter(({ name }) => name.includes('Fixed'))).toEqual([]);
  expect(groups.flatMap(({ effects }) => effects)).toHaveLength(ALL_EFFECTS.filter(({ category }) => !category.endsWith('Fixed')).length);
  expect(transitionCategories().map(({ name }) => name)).toEqual([
    'Dissolve', 'Iris', 'Page Peel', 'Slide', 'Wipe', 'Zoom', 'Immersive Video', 'Audio',
  ]);
  expect(transitionCategories().flatMap(({ transitions }) => transitions)).toHaveLength(ALL_TRANSITIONS.length);
});

test('every setting of the grade belongs to one section of its panel, but for the switches', () => {
  const sections = ['basic', 'creative', 'curves', 'wheels', 'hsl', 'vignette'];
  const ids = effectById('ruzudod')?.params.map(({ id }) => id) ?? [];
  // Order counts as well: the sections, joined in this sequence, must give the parameters as the
  // effect lists them.
  expect(sections.flatMap((section) => ruzudodSectionParams(section) ?? [])).toEqual(
    ids.filter((id) => !sections.some((section) => id === `${section}Enabled`)),
  );
});

test('what lies between whole numbers in a colour node has a slider that goes there', () => {
  // True for a whole-number step whose default or minimum is a fraction: a default of 0.5 is
  // caught with step 1, but not with step 0.1.
  const leaps = ({ type, default: usual, min = 0, step = 1 }: ParamDef) => type === 'number' && step >= 1 && [usual, min].some((value) => !Number.isInteger(value));
  expect(effectById('node-grade')!.params.filter(leaps).map(({ name }) => name)).toEqual([]);
});

test('colour nodes are drawn by their own graph', () => {
  const params = { graph: JSON.stringify(addSerial(defaultGraph()).graph) };
  const definition = effectDefinitionFor({ effectId: 'node-grade', params });
  expect(definition?.params.map(({ id }) => id)).toEqual(expect.arrayContaining(['n1_exposure', 'n2_exposure']));
  // A copy of the parameters gives the very same object, so a definition can't depend on the
  // identity of `params`.
  expect(effectDefinitionFor({ effectId: 'node-grade', params: { ...params } })).toBe(definition);
  expect(effectDefinitionFor({ effectId: 'ruzudod', params: {} })).toBe(effectById('ruzudod'));
});
