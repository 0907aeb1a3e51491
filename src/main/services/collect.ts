/*
 * Copies the given files one after another into a "Media" subfolder and maps each source path to
 * the place of its copy. A copy is written under a partial name, flushed, and only then moved to a
 * free name, so one that breaks off has no final name. Both functions share the set of names taken
 * in this run. A copy that fails ends the whole run with an error.
 */
import { mkdir, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { copyContent } from '../../../packages/app-core/files/copyContent';
import { flushFile, flushFolder } from '../../../packages/app-core/files/flush';
import { moveToFirstFree, numberedPath } from '../../../packages/app-core/files/freeName';
import { begin, unfinishedPath } from '../../../packages/app-core/files/unfinished';
import { t } from '../../../packages/app-core/i18n/translator';
import { reasonOf } from '../router';
import { isAbsolutePath } from './checks';

/** Copies a file into a folder under the first free name, counted as taken also when it differs only in letter case. */
async function copyUnderFreeName(file: string, folder: string, taken: Set<string>): Promise<string> {
  const wanted = path.join(folder, path.basename(file));
  const partial = unfinishedPath(wanted, 'partial');
  const finished = await begin(partial);
  try {
    await copyContent(file, partial).then(() => flushFile(partial)).catch((error: unknown) => {
      throw new Error(t('{file} could not be copied: {reason}', { file: path.basename(file), reason: reasonOf(error) }), { cause: error });
    });
    let number = 0;
    const copy = await moveToFirstFree(partial, () => {
      // The counter outlives a single call, so being asked again gives a later number, not the
      // same one. With "a.mp4" copied already, "A.MP4" from another folder is lower-cased to the
      // same entry and moves on to the next number.
      do number++; while (taken.has(numberedPath(wanted, number).toLowerCase()));
      return numberedPath(wanted, number);
    });
    taken.add(copy.toLowerCase());
    return copy;
  } finally {
    await rm(partial, { force: true });
    await finished();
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
    // Relative paths, repeated ones, folders and files that have gone are passed over without an
    // error and get no entry in the answer.
    if (!isAbsolutePath(file) || copies.has(file) || !(await stat(file).catch(() => null))?.isFile()) continue;
    copies.set(file, await copyUnderFreeName(file, media, taken));
    report({ done: copies.size, total: files.length });
  }
  await flushFolder(media);
  return Object.fromEntries(copies);
}
