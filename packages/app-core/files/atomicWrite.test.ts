/*
 * Checks saving against a real disk: files are written into a temporary folder, and then their
 * content, their mode and whatever else lies there are read back. A second folder holds a small
 * writer program that is built before the tests, since only a process of its own can be killed in
 * the middle of a save. The tests share the first folder, and the first of them lists all of it,
 * so it has to run before others add files.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { build } from 'vite';
import { atomicWrite } from './atomicWrite';
import { writeNewFile } from './freeName';
import { noteUnfinishedIn, removeUnfinished, unfinishedPath } from './unfinished';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-write-'));
const program = mkdtempSync(path.join(tmpdir(), 'movri-writer-'));
afterAll(() => { for (const made of [folder, program]) rmSync(made, { recursive: true, force: true }); });

test('a linked file keeps its place, its mode and its link', async () => {
  const file = path.join(folder, 'real.txt');
  const link = path.join(folder, 'link.txt');
  writeFileSync(file, 'old');
  chmodSync(file, 0o640);
  symlinkSync(file, link);
  await atomicWrite(link, 'new');
  // The mask leaves out the bits of the mode that tell the type of file.
  expect([readFileSync(file, 'utf8'), statSync(file).mode & 0o777, readdirSync(folder).sort()])
    .toEqual(['new', 0o640, ['link.txt', 'real.txt']]);
});

test('writes to one file land in the order they were asked for', async () => {
  const file = path.join(folder, 'order.txt');
  // The first text is by far the longest. Without turns it could well land last and leave its 5 MB
  // in the file.
  await Promise.all(['a'.repeat(5e6), 'b', 'c'].map((text) => atomicWrite(file, text)));
  expect(readFileSync(file, 'utf8')).toBe('c');
});

// Mounting takes root. Where `getuid` doesn't exist, as on Windows, the comparison skips the test
// too.
test.skipIf(process.getuid?.() !== 0)('a full disk leaves the old file and nothing beside it', async () => {
  const disk = path.join(folder, 'disk');
  mkdirSync(disk);
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=256k', 'tmpfs', disk]);
  try {
    const file = path.join(disk, 'film.movrivid');
    await atomicWrite(file, 'the old film');
    // The disk holds 262,144 bytes, so 400,000 can't fit beside the old film.
    await expect(atomicWrite(file, 'x'.repeat(400_000))).rejects.toThrow('ENOSPC');
    expect([readFileSync(file, 'utf8'), readdirSync(disk)]).toEqual(['the old film', ['film.movrivid']]);
  } finally {
    // A folder that is still mounted couldn't be removed after the tests.
    execFileSync('umount', [disk]);
  }
});

/**
 * The number stands at both ends of 3 MB: a file that was cut off doesn't parse, and a mixture of
 * two versions would show different numbers. One call replaces the same file each time, the other
 * adds `film.txt.new`, `film.txt (2).new` and so on. The word on stdout comes after the first
 * round, so a kill never comes before one whole version is there.
 */
const WRITER = `
import { atomicWrite } from '${path.join(import.meta.dirname, 'atomicWrite.ts')}';
import { numberedPath, writeNewFile } from '${path.join(import.meta.dirname, 'freeName.ts')}';
import { noteUnfinishedIn } from '${path.join(import.meta.dirname, 'unfinished.ts')}';
const [,, file, notes] = process.argv;
noteUnfinishedIn(notes);
for (let n = 1; ; n++) {
  const data = JSON.stringify({ n, film: 'x'.repeat(3e6), end: n });
  await Promise.all([atomicWrite(file, data), writeNewFile((number) => numberedPath(file + '.new', number), data)]);
  if (n === 1) process.stdout.write('going');
}`;

beforeAll(async () => {
  writeFileSync(path.join(program, 'writer.ts'), WRITER);
  const output = { entryFileNames: 'writer.mjs' };
  await build({
    configFile: false, logLevel: 'error', root: program,
    build: { ssr: 'writer.ts', outDir: 'built', target: 'node20', rolldownOptions: { output } },
  });
});

test('killed at any moment of a save, files hold one whole version, and the next start finds what was left', async () => {
  const disk = path.join(folder, 'killed');
  const notes = path.join(folder, 'notes');
  const file = path.join(disk, 'film.txt');
  mkdirSync(disk);
  for (let round = 0; round < 12; round++) {
    const writer = spawn(process.execPath, [path.join(program, 'built/writer.mjs'), file, notes], { stdio: ['ignore', 'pipe', 'inherit'] });
    // Waits until the writer has finished its first round; the random delay then hits any step of
    // a later one.
    await once(writer.stdout, 'data');
    await new Promise((passed) => setTimeout(passed, Math.random() * 40));
    // This signal can't be caught, so no `finally` in the writer gets to clean up.
    writer.kill('SIGKILL');
    await once(writer, 'exit');
  }
  noteUnfinishedIn(notes);
  await removeUnfinished();
  expect(readdirSync(notes)).toEqual([]);
  for (const name of readdirSync(disk)) {
    // A leftover would have `.movri-saving` in its name, which this pattern doesn't take.
    expect(name).toMatch(/^film\.txt( \(\d+\))?(\.new)?$/);
    const { n, end } = JSON.parse(readFileSync(path.join(disk, name), 'utf8')) as { n: number; end: number };
    expect(n).toBe(end);
  }
});

test('a name as long as the system takes can be written', async () => {
  // Each `ä` takes two bytes, so this name has 254 of the 255 allowed, and the one below, with its
  // digit, has all 255.
  const file = path.join(folder, `${'ä'.repeat(125)}.txt`);
  await atomicWrite(file, 'long');
  expect(readFileSync(file, 'utf8')).toBe('long');
  expect(await writeNewFile((number) => path.join(folder, `${number}${'ä'.repeat(125)}.txt`), 'new')).toContain('/1ä');
  // The ending `.movri-making.mp4` leaves 238 bytes for a name of 249. After 9 for the hyphen and
  // the hash, 229 remain, which is 114 letters and a half that goes. The differing last letter is
  // lost in both, and only the hash of the whole name keeps them apart.
  const [one, other] = ['b', 'c'].map((end) => unfinishedPath(`/v/${'ä'.repeat(124)}${end}.mp4`, 'making', { keepsEnding: true }));
  expect(one).not.toBe(other);
  expect(one).toMatch(/ä-[0-9a-f]{8}\.movri-making\.mp4$/);
});
