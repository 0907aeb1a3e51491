import { createHash } from 'node:crypto';
import { appendFile, mkdir, readFile, rm, stat, truncate } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../../packages/app-core/files/atomicWrite';
import { copyContent } from '../../../../packages/app-core/files/copyContent';
import { pathWith } from '../../../../packages/app-core/files/freeName';
import { makeFile, replaceFile } from '../../../../packages/app-core/files/partialFile';
import { inTurn } from '../../../../packages/app-core/files/turns';
import { askMediaDisk, factsOf } from '../../../../packages/app-core/media/mediaDisks';
import { t } from '../../../../packages/app-core/i18n/translator';
import { reasonOf } from '../../router';
import { fieldsOf, isAbsolutePath, isSameFile } from '../../services/checks';
import type { HostService } from '../hostRequests';
import { absolutePath } from '../hostRequests';

/**
 * Lets `make` write a file that appears at `output` once it is whole: in the place of the one there or, with `beside`, next
 * to it under a number. Answers where it is. What goes beside others has a name that no person chose: it is shortened where disks need that.
 */
export async function placeFile(output: string, options: unknown, make: (partial: string) => Promise<unknown>): Promise<string> {
  if (fieldsOf(options).beside === true) return (await makeFile(pathWith(output), async (partial) => { await make(partial); })).output;
  await replaceFile(output, make);
  return output;
}

function bytesOf(data: unknown): string | Uint8Array {
  if (typeof data !== 'string' && !(data instanceof Uint8Array)) throw new Error('neither text nor bytes');
  return data;
}

/** Writes a file whole or not at all, with its folder. A failure names the file. */
export async function writeTo(target: string, data: string | Uint8Array): Promise<void> {
  try {
    await mkdir(path.dirname(target), { recursive: true });
    await atomicWrite(target, data);
  } catch (error) {
    throw new Error(t('{file} could not be written: {reason}', { file: path.basename(target), reason: reasonOf(error) }), { cause: error });
  }
}

/** Adds to the end of a file, in the order of the requests. A failure, as on a full disk, leaves it as it was. */
function append(file: string, bytes: string | Uint8Array): Promise<void> {
  return inTurn(`write ${path.resolve(file)}`, async () => {
    const before = await stat(file).catch(() => null);
    await appendFile(file, bytes).catch(async (error: unknown) => {
      if (before) await truncate(file, before.size).catch(() => undefined);
      throw error;
    });
  });
}

/** A file whole, but for one that is larger than whoever asks can use: the window would run out of memory. */
async function readWhole(file: string, largest: unknown): Promise<Uint8Array> {
  if (typeof largest === 'number' && (await stat(file)).size > largest) throw new Error(t('The file is too large for one of this kind.'));
  return readFile(file);
}

/** The person's files, as far as the advanced editor reads and writes them. */
export const mediaFileServices = (): Record<string, HostService> => ({
  'media.readFile': (file, largest) => readWhole(absolutePath(file), largest),
  'media.writeFile': (file, data) => writeTo(absolutePath(file), bytesOf(data)),
  'media.appendFile': (file, bytes) => append(absolutePath(file), bytesOf(bytes)),
  'media.copyFile': async (source, output, options) => {
    const [from, to] = [absolutePath(source), absolutePath(output)];
    if (fieldsOf(options).beside !== true && await isSameFile(from, to)) return to;
    return placeFile(to, options, (partial) => copyContent(from, partial));
  },
  'media.deleteFile': async (file) => isAbsolutePath(file) && rm(file, { force: true }).then(() => true, () => false),
  'media.makeDirectory': async (folder) => { await mkdir(absolutePath(folder), { recursive: true }); },
  'media.stamp': async (file) => {
    const place = absolutePath(file);
    const { size, mtimeMs } = await askMediaDisk(place, () => stat(place));
    return createHash('sha256').update(`${String(file)} ${size} ${mtimeMs}`).digest('hex').slice(0, 32);
  },
  'media.exists': async (file) => typeof file === 'string' && Boolean(await factsOf(file)),
});
