import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { FONTS } from '../../core/model/fonts';
import { fontServices } from './fonts';

test('offers the families of the program, then each one of the system by a name that finds it', async () => {
  const families = await fontServices()['sx:media.fonts']!([]) as string[];
  expect(families.slice(0, FONTS.length)).toEqual(FONTS);
  expect(new Set(families).size).toBe(families.length);
  const installed = families.slice(FONTS.length);
  expect(installed.length).toBeGreaterThan(0);
  for (const family of installed) {
    const pattern = family.replace(/[-:,\\]/g, '\\$&');
    const found = execFileSync('fc-match', ['--format', '%{family}', pattern], { encoding: 'utf8' });
    expect(found.split(',')).toContain(family);
  }
});
