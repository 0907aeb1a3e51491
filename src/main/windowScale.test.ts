/*
 * Checks with real files, in a new temporary folder for each test, what scale a window gets: what
 * one call stores the next one reads, and values that are damaged or out of range give way to 1
 * for the desktop and 100 percent for the person.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { chosenScale, rememberDesktopScale, windowScale } from './windowScale';

let userData: string;
beforeEach(() => { userData = mkdtempSync(path.join(tmpdir(), 'movri-scale-')); });
afterEach(() => rmSync(userData, { recursive: true }));

test('a window grows from the size that the desktop gives it', async () => {
  expect([await windowScale(userData, 100), await windowScale(userData, 150)]).toEqual([undefined, 1.5]);
  await rememberDesktopScale(userData, 100, 2);
  expect(await windowScale(userData, 110)).toBeCloseTo(2.2);
  // This window was scaled itself.
  await rememberDesktopScale(userData, 110, 2.2);
  // 2 * 150 / 100 is 3. Had the call at 110 percent stored its 2.2, this would be 3.3.
  expect(await windowScale(userData, 150)).toBe(3);
  writeFileSync(path.join(userData, 'display.json'), '{"scale": "wide"}');
  expect(await windowScale(userData, 150)).toBe(1.5);
});

test.each([
  ['{"appearance": {"uiScale": 120}}', 120], ['{"appearance": {"uiScale": 1000}}', 100], ['{"appearance": 5}', 100], ['{', 100],
])('of the preferences %s, %i percent are taken', async (text, percent) => {
  writeFileSync(path.join(userData, 'preferences.json'), text);
  expect(await chosenScale(userData)).toBe(percent);
});
