/*
 * Checks the order of versions and the limits of what parses as one, including the error for text
 * that doesn't.
 */
import { expect, test } from 'vitest';
import { compareVersions, parseVersion } from './version';

/**
 * Sorted from lowest to highest without equals, so the sign of two indexes' difference is the
 * expected result. A new entry must go in at its rank.
 */
const ORDER = [
  '0.9.12', '1.0.0-0', '1.0.0-1', '1.0.0-10', '1.0.0-12345678901234567890', '1.0.0-12345678901234567891', '1.0.0--', '1.0.0-1a', '1.0.0-alpha',
  '1.0.0-alpha.1', '1.0.0-alpha.beta', '1.0.0-beta', '1.0.0-beta.2', '1.0.0-beta.11', '1.0.0-rc.1', '1.0.0', '1.0.1', '1.10.0', '999999999.0.0',
];

test('versions follow each other as Semantic Versioning says, whatever was built into them', () => {
  for (const [a, one] of ORDER.entries()) {
    for (const [b, other] of ORDER.entries()) expect([one, other, compareVersions(`${one}+build.5`, other)]).toEqual([one, other, Math.sign(a - b)]);
  }
});

// The prefix "1.0.0-" has 6 characters: with 59 more the text has 65, one too many, while 58 below
// make exactly 64.
test.each([
  '', '1', '1.0', 'v1.0.0', '01.0.0', '1.0.0-01', '1.0.0-a..b', '1.0.0-', '1.0.0+', '1.0.0 ', '1.0.0\n', '1000000000.0.0', '1.0.0-ä', `1.0.0-${'a'.repeat(59)}`, 1, null,
])('%j is no version', (text) => expect(parseVersion(text)).toBeNull());

test('the longest version, and leading zeros in build metadata', () => {
  expect(parseVersion(`1.0.0-${'a'.repeat(58)}`)).toMatchObject({ pre: ['a'.repeat(58)] });
  expect(parseVersion('1.2.3-rc.1+001')).toEqual({ major: 1, minor: 2, patch: 3, pre: ['rc', '1'] });
  expect(() => compareVersions('1.0.0', 'new')).toThrow(expect.objectContaining({ code: 'invalid-version', message: 'Not a version: new' }));
});
