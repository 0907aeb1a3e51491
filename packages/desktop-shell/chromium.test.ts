import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { findChromium } from './chromium';

test('the browser is the one that was named, and another once that was removed', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'browsers-'));
  const [own, usual] = ['own', 'chromium'].map((name) => path.join(folder, name)) as [string, string];
  for (const file of [own, usual]) {
    writeFileSync(file, '');
    chmodSync(file, 0o755);
  }
  const found = (CHROMIUM?: string) => findChromium({ PATH: `/nowhere:${folder}`, ...CHROMIUM && { CHROMIUM } });
  expect([found(), found(own), found('own'), found('/removed/own'), found('removed')]).toEqual([usual, own, own, usual, usual]);
  expect(() => findChromium({ PATH: '/nowhere' })).toThrow(/chromium/i);
});
