import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { build } from 'vite';
import { atomicWrite } from './atomicWrite';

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
  expect([readFileSync(file, 'utf8'), statSync(file).mode & 0o777, readdirSync(folder).sort()])
    .toEqual(['new', 0o640, ['link.txt', 'real.txt']]);
});

test('writes to one file land in the order they were asked for', async () => {
  const file = path.join(folder, 'order.txt');
  await Promise.all(['a'.repeat(5e6), 'b', 'c'].map((text) => atomicWrite(file, text)));
  expect(readFileSync(file, 'utf8')).toBe('c');
});

test.skipIf(process.getuid?.() !== 0)('a full disk leaves the old file and nothing beside it', async () => {
  const disk = path.join(folder, 'disk');
  mkdirSync(disk);
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=256k', 'tmpfs', disk]);
  try {
    const file = path.join(disk, 'film.movrivid');
    await atomicWrite(file, 'the old film');
    await expect(atomicWrite(file, 'x'.repeat(400_000))).rejects.toThrow('ENOSPC');
    expect([readFileSync(file, 'utf8'), readdirSync(disk)]).toEqual(['the old film', ['film.movrivid']]);
  } finally {
    execFileSync('umount', [disk]);
  }
});

const WRITER = `
import { atomicWrite } from '${path.join(import.meta.dirname, 'atomicWrite.ts')}';
for (let n = 1; ; n++) {
  await atomicWrite(process.argv[2], JSON.stringify({ n, film: 'x'.repeat(3e6), end: n }));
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

test('killed at any moment of a save, the file holds one whole version', async () => {
  const file = path.join(folder, 'killed.txt');
  for (let round = 0; round < 12; round++) {
    const writer = spawn(process.execPath, [path.join(program, 'built/writer.mjs'), file], { stdio: ['ignore', 'pipe', 'inherit'] });
    await once(writer.stdout, 'data');
    await new Promise((passed) => setTimeout(passed, Math.random() * 40));
    writer.kill('SIGKILL');
    await once(writer, 'exit');
    const { n, end } = JSON.parse(readFileSync(file, 'utf8')) as { n: number; end: number };
    expect(n).toBe(end);
  }
});
