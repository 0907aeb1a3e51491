/*
 * Checks how messages are filled, translated and disguised as pseudo-languages, and how locales,
 * dates and writing direction are worked out. Most cases go through the module's one shared
 * translator, which has to be set before `t` or `dateText` is called.
 */
import { beforeEach, expect, test } from 'vitest';
import { catalogueOf, dateText, I18n, isRightToLeft, mirrored, pseudo, safeLocale, setLanguage, t } from './translator';

const none = catalogueOf({});
// The translator outlives a test, so each one starts again from English with an empty catalogue.
beforeEach(() => setLanguage('en', none));

const files = 'Refreshed {n, plural, one {# file} other {# files}}';
const chosen = '{n, plural, =0 {No clips chosen yet} one {# clip} other {# clips}}';

// Untranslated messages keep English plurals: Japanese rules know only "other" and would give "1
// files", French ones count 0 as "one". A missing `n` counts as 0, and braces inside a value are
// not filled again.
test.each([
  ['en', 'en-US', files, { n: 1 }, 'Refreshed 1 file'],
  ['en', 'en-US', files, { n: 1234 }, 'Refreshed 1,234 files'],
  ['en', 'de-DE', files, { n: 1234 }, 'Refreshed 1.234 files'],
  ['ja', 'ja-JP', files, { n: 1 }, 'Refreshed 1 file'],
  ['fr', 'fr-FR', files, { n: 0 }, 'Refreshed 0 files'],
  ['en', 'en', chosen, { n: 0 }, 'No clips chosen yet'],
  ['en', 'en', chosen, {}, 'No clips chosen yet'],
  ['en', 'en', 'Open {name}', {}, 'Open {name}'],
  ['en', 'en', 'Open {name}', { name: null }, 'Open '],
  ['en', 'en', 'Open { name }', { name: '$& {x}' }, 'Open $& {x}'],
  ['en', 'en', '{n}', { n: 1234.5678 }, '1,234.568'],
  ['en', 'en', 'Size {n', { n: 1 }, 'Size {n'],
  ['en', 'en', '{when, date}', { when: 'x' }, '{when, date}'],
  ['en', 'en', '{k, select, a {A {n, plural, other {#}}} other {?}}', { k: 'a', n: 2 }, 'A 2'],
  ['en', 'en', 'constructor', {}, 'constructor'],
])('%s, numbers as %s: %s', (language, formats, message, values, text) => {
  setLanguage(language, none, formats);
  expect(t(message, values)).toBe(text);
});

test('dates are written as the system does, whatever the browser knows', () => {
  setLanguage('en', none, 'de-DE');
  expect(dateText(new Date(2026, 11, 28, 22, 5), { dateStyle: 'medium', timeStyle: 'short' })).toBe('28.12.2026, 22:05');
  expect(dateText(new Date(NaN), { dateStyle: 'medium' })).toBe('—');
});

test('a translation replaces the message, even an empty one', () => {
  // Only a missing entry falls back to the message itself, so the empty string stands.
  const german = new I18n('de', catalogueOf({ Save: 'Speichern', ' · out': '' }));
  expect([german.t('Save'), german.t(' · out'), german.t('Undo')]).toEqual(['Speichern', '', 'Undo']);
});

// A subtag of more than eight characters makes the whole tag invalid, which leaves the language
// alone.
test.each([
  ['nl_NL.UTF-8', 'nl-NL'], ['en_US@posix', 'en-US'], ['C', 'en'], ['POSIX', 'en'], ['', 'en'], [undefined, 'en'],
  ['fr-toolongregion1', 'fr'], ['en-us', 'en-US'],
])('locale %s is %s', (locale, tag) => expect(safeLocale(locale)).toBe(tag));

test('pseudo-languages keep placeholders working', () => {
  // Dots are 35 % of the length outside placeholders, rounded, and at least one: "Save" has 4
  // characters, 1.4 becomes 1; "Open " has 5, 1.75 becomes 2.
  expect(pseudo('Save')).toBe('⟦Šåvé·⟧');
  expect(pseudo('Open {name}')).toBe('⟦Öþéñ {name}··⟧');
  expect(pseudo('{n, plural, one {# clip} other {# clips}}')).toBe('⟦{n, plural, one {# çļîþ} other {# çļîþš}}···⟧');
  setLanguage('ar-XB', none);
  expect(t('Open {name}', { name: 'a' })).toBe(mirrored('Open {name}').replace('{name}', 'a'));
});

// The language code must end or meet a hyphen, so "arn" does not count as "ar".
test.each([['he', true], ['fa-IR', true], ['ar-XB', true], ['arn', false], ['en-XA', false], ['de', false]])(
  'right to left: %s %s', (code, expected) => expect(isRightToLeft(code)).toBe(expected));
