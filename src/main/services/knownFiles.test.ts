/*
 * Checks how text that the window knows is told from text that somebody else wrote. The tests use
 * real files, since time, size and digest decide, and a fresh folder each, since the known states
 * outlast a test.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { foreignText, readKnownFile, rememberFile } from './knownFiles';

const bytesOf = async (file: string) => Buffer.from((await readKnownFile(file)).bytes).toString();

test('a film of several pieces is read without its indentation, and known from then on', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'movri-known-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = path.join(folder, 'film');
  // Indented, this exceeds the 1 MiB read at once, so letters of several bytes can be split
  // between pieces. The line end inside the name is escaped in JSON, so the spaces after it must
  // survive.
  const film = Array.from({ length: 40_000 }, (_, clip) => ({ clip, name: '  “Straße”\n  😀', list: [[], {}] }));
  const text = JSON.stringify(film, null, 2);
  writeFileSync(file, text);
  const read = await bytesOf(file);
  expect(JSON.parse(read)).toEqual(film);
  expect(read.length).toBeLessThan(0.8 * text.length);
  expect(await foreignText(file)).toBeNull();
  // Touched by a program that syncs the folder, and then by a person.
  writeFileSync(file, text);
  expect(await foreignText(file)).toBeNull();
  // Both emoji take four bytes, so the size stays equal and the digest has to tell.
  writeFileSync(file, text.replace('😀', '🙃'));
  expect(await foreignText(file)).toMatchObject({ expected: true });
  writeFileSync(file, '');
  expect(await bytesOf(file)).toBe('');
});

test('what somebody writes into a file between its save and the look at it is foreign', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'movri-known-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = path.join(folder, 'film');
  writeFileSync(file, 'ours');
  await rememberFile(file, 'ours');
  expect(await foreignText(file)).toBeNull();
  writeFileSync(file, 'theirs');
  // The file has six bytes and `ours` four, so the time is stored as NaN, which equals no time,
  // and foreignText compares digests.
  await rememberFile(file, 'ours');
  expect(await foreignText(file)).toMatchObject({ text: 'theirs', expected: true });
});
