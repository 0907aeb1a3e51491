/*
 * Compares the font services with fontconfig's own tools, so it needs fc-list, fc-match and DejaVu
 * Sans below /usr/share/fonts. The first two tests hold the offered families, and those parsed out
 * of the files, against fontconfig's answers. The third puts a copied font into a temporary home
 * and expects it back together with the installed fonts of its family. The last checks folder
 * paths alone, without tools or files.
 */
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FontFile } from '../../core/model/fonts';
import { FONTS } from '../../core/model/fonts';
import { familiesIn, fontIn } from './fontFiles';
import { fontFolders, fontServices } from './fonts';

test('offers the families of the program, then each one of the system by a name that finds it', async () => {
  const families = await fontServices()['sx:media.fonts']!([]) as string[];
  expect(families.slice(0, FONTS.length)).toEqual(FONTS);
  expect(new Set(families).size).toBe(families.length);
  const installed = families.slice(FONTS.length);
  expect(installed.length).toBeGreaterThan(0);
  for (const family of installed) {
    // Hyphen, colon and comma have a meaning in a fontconfig pattern, so a backslash keeps them
    // part of the name: `A-B` is asked for as `A\-B`.
    const pattern = family.replace(/[-:,\\]/g, '\\$&');
    const found = execFileSync('fc-match', ['--format', '%{family}', pattern], { encoding: 'utf8' });
    // fc-match answers with the nearest font when none fits, so success alone proves nothing; the
    // family must be among the names it prints, which commas separate.
    expect(found.split(',')).toContain(family);
  }
});

test('font files themselves name the same families', async () => {
  const listed = execFileSync('fc-list', ['--format', '%{file}\\t%{family[0]}\\n'], { encoding: 'utf8' }).split('\n').map((line) => line.split('\t'));
  const families = listed.filter(([file]) => /^\/usr\/share\/fonts\/.*\.[ot]t[fc]$/.test(file!)).map(([, family]) => family);
  expect(families.length).toBeGreaterThan(0);
  expect([...new Set(await familiesIn('/usr/share/fonts'))].sort()).toEqual([...new Set(families)].sort());
});

test('a font that was installed meanwhile comes with its family, each by its weight, width and slant', async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'movri-fonts-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  // os.homedir() follows HOME here, and the folders are worked out anew at each call.
  vi.stubEnv('HOME', home);
  onTestFinished(() => { vi.unstubAllEnvs(); });
  const added = fontServices()['fonts:added']!;
  // Holds only if no font file has changed since performance.timeOrigin, which fontsSince compares
  // with each ctime.
  expect(await added(undefined)).toEqual([]);
  const listed = execFileSync('fc-list', ['DejaVu Sans:width=100', 'file', 'slant', 'weight'], { encoding: 'utf8' }).trim().split('\n');
  const installed = listed.map((line) => line.split(':')[0]!).filter((file) => /^\/usr\/share\/fonts\/.*tf$/.test(file));
  const bold = installed.find((file) => file.endsWith('DejaVuSans-Bold.ttf'))!;
  const own = path.join(home, '.local/share/fonts/Brand/Bold.ttf');
  mkdirSync(path.dirname(own), { recursive: true });
  // The copy gets a ctime of its own, however old the original is, so it counts as added and
  // brings the older files of its family along.
  copyFileSync(bold, own);
  const fonts = await added(undefined) as FontFile[];
  expect(fonts.map((font) => font.path)).toEqual(expect.arrayContaining([own, ...installed]));
  expect(new Set(fonts.map(({ family }) => family))).toEqual(new Set(['DejaVu Sans']));
  expect(fonts.find((font) => font.path === own)).toEqual({ path: own, family: 'DejaVu Sans', weight: '700', stretch: '100%', style: 'normal' });
  // Width class 4 picks the fourth entry of WIDTHS, 87.5.
  expect(fonts.find((font) => font.path.endsWith('DejaVuSansCondensed.ttf'))).toMatchObject({ weight: '400', stretch: '87.5%' });
  expect(await fontIn('/usr/share/fonts/none.ttf')).toBeUndefined();
});

test('fonts are looked for where Windows has them', () => {
  // WINDIR is left out, so its default gives the first folder.
  expect(fontFolders('win32', { LOCALAPPDATA: 'D:\\Ann' }, '')).toEqual(['C:\\Windows\\Fonts', 'D:\\Ann\\Microsoft\\Windows\\Fonts']);
});
