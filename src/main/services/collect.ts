import { constants } from 'node:fs';
import { copyFile, mkdir, stat } from 'node:fs/promises';
import path from 'node:path';
import { numberedPath } from '../../../packages/app-core/files/freeName';
import { isAbsolutePath } from './checks';

/** Copies a file into a folder under the first free name, counted as taken also when it differs only in letter case. */
async function copyUnderFreeName(file: string, folder: string, taken: Set<string>): Promise<string> {
  for (let number = 1; ; number++) {
    const copy = numberedPath(path.join(folder, path.basename(file)), number);
    if (taken.has(copy.toLowerCase())) continue;
    taken.add(copy.toLowerCase());
    try {
      await copyFile(file, copy, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
      return copy;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Copies media files into the folder's subfolder "Media" and answers where each one went. */
export async function collectMedia(
  folder: string, files: readonly unknown[], report: (progress: { done: number; total: number }) => void,
): Promise<Record<string, string>> {
  const media = path.join(folder, 'Media');
  await mkdir(media, { recursive: true });
  const copies = new Map<string, string>();
  const taken = new Set<string>();
  for (const file of files) {
    if (!isAbsolutePath(file) || copies.has(file) || !(await stat(file).catch(() => null))?.isFile()) continue;
    copies.set(file, await copyUnderFreeName(file, media, taken));
    report({ done: copies.size, total: files.length });
  }
  return Object.fromEntries(copies);
}
