/*
 * Fails when a language has no file of screen tests, or such a file no language.
 */
import { expect, test } from 'vitest';
import { CATALOGUES } from '../src/main/catalogues';

test('the screens are looked at in every language, and in those for testing, whose texts are longer and show what isn’t translated', () => {
  // Counted from the end, "./screens.de.program.test.ts" gives "de".
  const languages = Object.keys(import.meta.glob('./screens.*.program.test.ts')).map((file) => file.split('.').at(-4));
  expect(languages.toSorted()).toEqual(['en-XA', 'ar-XB', ...CATALOGUES.keys()].toSorted());
});
