import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { foreignText, rememberFile } from './knownFiles';

test('what somebody writes into a file between its save and the look at it is foreign', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'movri-known-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = path.join(folder, 'film');
  writeFileSync(file, 'ours');
  await rememberFile(file, 'ours');
  expect(await foreignText(file)).toBeNull();
  writeFileSync(file, 'theirs');
  await rememberFile(file, 'ours');
  expect(await foreignText(file)).toEqual({ text: 'theirs', expected: true });
});
