/*
 * Checks the search without a page: everyday words lead to the right entry, names rank first, and
 * British spelling is understood.
 */
import { expect, test } from 'vitest';
import type { EffectPreset } from '../../../../../src/core/model/effects';
import { foundEntries } from './entries';

// "Screen  green" has two spaces and its words may stand in any order, since each is looked up by
// itself.
test.each([
  ['colour replace', 'color-replace'], ['one colour', 'color-replace'], ['Screen  green', 'ultra-key'], ['crossfade', 'constant-power'], ['fade', 'cross-dissolve'],
  ['letterbox', 'crop'], ['split screen', 'crop'], ['mask', 'crop'], ['flash', 'strobe-light'], ['vignette', 'ruzudod'],
])('who looks for "%s" finds %s', (text, id) => {
  expect(foundEntries(text, { effectsFilter: 'all', effectsAcceleratedOnly: false }, []).map((entry) => entry.id)).toContain(id);
});

// "rossfade" finds nothing, as a word has to match from its first letter. Two spaces are trimmed
// and give the same as no text.
test('names come before everyday words, of which only beginnings count', () => {
  const found = (text: string) => foundEntries(text, { effectsFilter: 'transitions', effectsAcceleratedOnly: false }, []).map(({ id }) => id);
  expect(found('fade')[0]).toBe('exponential-fade');
  expect([found('rossfade'), found('  ')]).toEqual([[], found('')]);
});

test.each(['colour', 'color'])('a preset that is named in British is found by "%s"', (text) => {
  const preset: EffectPreset = { id: 'warm', name: 'Warm colours', type: 'scale', effects: [], createdAt: 0 };
  expect(foundEntries(text, { effectsFilter: 'all', effectsAcceleratedOnly: false }, [preset])[0]?.id).toBe('warm');
});
