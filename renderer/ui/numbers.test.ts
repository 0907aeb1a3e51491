/*
 * Checks the two directions of number fields against each other: numbers written for a person, and
 * typed text read back. Tables cover single cases under the starting language, while the tests
 * between them switch the translator's shared language and country. That setting outlives a test,
 * so whoever changes it has to set it back.
 */
import { expect, test } from 'vitest';
import { fixed, setLanguage } from '../../packages/app-core/i18n/translator';
import { numberText, typedNumber } from './numbers';

test.each([
  [1920, 0, '', '1920'], [12.5, 2, '', '12.5'], [3, 2, '%', '3%'], [-6, 1, ' dB', '−6 dB'], [-0.001, 2, '', '0'],
  [Number.NaN, 1, '%', '—'],
])('%s with %s decimals and the unit "%s" is written %s', (value, decimals, unit, text) => {
  expect(numberText(value, decimals, unit)).toBe(text);
});

test('numbers are written as in the person’s country, and read again', () => {
  setLanguage('de', new Map(), 'de');
  expect([numberText(-12.5, 2, ' dB'), numberText(1080, 0), fixed(1234.5, 2)]).toEqual(['−12,5 dB', '1080', '1234,50']);
  for (const country of ['ar-EG', 'fa', 'he', 'hi', 'sv', 'de-CH', 'fr']) {
    // The words stay English while the country changes, so only digits, marks and signs vary.
    // Reading back must give exactly -1234.5 for each.
    setLanguage('en', new Map(), country);
    expect([country, typedNumber(numberText(-1234.5, 1, ' dB'), 1, ' dB')]).toEqual([country, -1234.5]);
  }
  setLanguage('en', new Map());
});

test('a third of a percent field is no 33,333: thousands are parted only as far as the field goes', () => {
  // As thousands, 33333 would exceed the limit of 10,000, so the mark begins decimals; 9999 fits,
  // so there it parts thousands.
  expect(['33.333 %', '33,333', '9,999'].map((text) => typedNumber(text, 0, ' %', 10_000))).toEqual([33.333, 33.333, 9999]);
});

// "1:75" is null because seconds end at 59, and "1:30" counts only where the unit is seconds: 60 +
// 30 = 90.
test.each([
  ['−3 dB', 1, ' dB', -3], ['-3', 1, ' dB', -3], ['120 frames', 0, ' frames', 120], ['1,5', 1, '', 1.5], ['1,080', 0, '', 1080],
  ['1 200.5', 1, '', 1200.5], ['1.080', 0, '', 1080], ['1,200.5', 1, '', 1200.5], ['1.200,5', 1, '', 1200.5], ['.5', 1, '', 0.5], ['+4', 0, '%', 4], ['', 0, '', null], ['wide', 0, '', null], ['1e9', 0, '', null],
  ['1:30', 0, ' s', 90], ['0:07,5 s', 1, ' s', 7.5], ['1:75', 0, ' s', null], ['1:30', 0, ' dB', null],
])('"%s" typed into a field with %s decimals and the unit "%s" is %s', (text, decimals, unit, value) => {
  expect(typedNumber(text, decimals, unit)).toBe(value);
});
