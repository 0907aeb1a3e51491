import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { FONTS } from '../../core/model/fonts';
import { familiesIn } from './fontFiles';
import { fontFolders, fontServices } from './fonts';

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

test('font files themselves name the same families', async () => {
  const listed = execFileSync('fc-list', ['--format', '%{file}\\t%{family[0]}\\n'], { encoding: 'utf8' }).split('\n').map((line) => line.split('\t'));
  const families = listed.filter(([file]) => /^\/usr\/share\/fonts\/.*\.[ot]t[fc]$/.test(file!)).map(([, family]) => family);
  expect(families.length).toBeGreaterThan(0);
  expect([...new Set(await familiesIn('/usr/share/fonts'))].sort()).toEqual([...new Set(families)].sort());
});

test('fonts are looked for where Windows has them', () => {
  expect(fontFolders('win32', { LOCALAPPDATA: 'D:\\Ann' }, '')).toEqual(['C:\\Windows\\Fonts', 'D:\\Ann\\Microsoft\\Windows\\Fonts']);
});
