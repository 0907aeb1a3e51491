import { execFileSync, spawnSync } from 'node:child_process';
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'vitest';
import type { Program } from './program';

/** For tests with disks of their own, which only root can make. */
export const asRoot = test.skipIf(process.getuid?.() !== 0);

/** Gives a folder a disk of its own while the program runs. */
export async function withDisk(program: Program, folder: string, size: string, work: () => Promise<void>): Promise<void> {
  mkdirSync(folder, { recursive: true });
  execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${size}`, 'tmpfs', folder]);
  try {
    await work();
  } finally {
    await program.quit();
    // The disk may be gone already.
    spawnSync('umount', ['-l', folder]);
  }
}

/** Runs a test with a disk that can fall silent, as one in a network does: whoever writes to it then waits until it answers again. */
export async function withSilentDisk(program: Program, folder: string, work: (fallSilent: () => void, answer: () => void) => Promise<void>): Promise<void> {
  const image = `${folder}.image`;
  mkdirSync(folder, { recursive: true });
  writeFileSync(image, '');
  truncateSync(image, 1 << 26);
  execFileSync('mkfs.ext4', ['-q', image]);
  execFileSync('mount', ['-o', 'loop', image, folder]);
  const answer = () => void spawnSync('fsfreeze', ['--unfreeze', folder]);
  try {
    await work(() => void execFileSync('fsfreeze', ['--freeze', folder]), answer);
  } finally {
    answer();
    await program.quit();
    spawnSync('umount', ['-l', folder]);
  }
}

/** Leaves no room for another page of data. */
export function fill(disk: string): void {
  for (const size of [1 << 16, 1 << 12]) {
    try {
      for (let n = 0; ; n++) writeFileSync(path.join(disk, `filler ${size} ${n}`), Buffer.alloc(size), { flag: 'a' });
    } catch {
      // Nothing more fits.
    }
  }
}
