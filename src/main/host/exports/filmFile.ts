import { mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { flushFile, flushFolder } from '../../../../packages/app-core/files/flush';
import { moveToFreeName } from '../../../../packages/app-core/files/freeName';
import { writePartial } from '../../../../packages/app-core/files/partialFile';
import { formatById } from '../../../core/export/exportFormats';

/** Digits of the number of a picture, at least. The first is 1. */
const DIGITS = 5;

const isSequence = (format: string): boolean => formatById(format).kind === 'image-sequence';

/** Whether a file has the name of a picture of an exported sequence, in whatever folder. */
export function isPictureOf(outputPath: string, format: string, file: string): boolean {
  const { name, ext } = path.parse(outputPath);
  const other = path.parse(file);
  return isSequence(format) && other.ext === ext && other.name.startsWith(`${name}_`) && /^\d{5,}$/.test(other.name.slice(name.length + 1));
}

const beginFile = async (partial: string) => (await open(partial, 'w')).close();

/** Fails with the system's own error where one may not write. */
export const tryPlace = (target: string): Promise<void> => writePartial(target, beginFile);

/** Lets `make` write a file beside its place and moves it there once it is whole, over an older one. When it fails, nothing is left. */
export function replaceFile(target: string, make: (partial: string) => Promise<void>, move: (partial: string, target: string) => Promise<void> = rename): Promise<void> {
  return writePartial(target, async (partial) => {
    // The disk may have changed while the film waited. FFmpeg would say less clearly why.
    await beginFile(partial);
    await make(partial);
    await flushFile(partial);
    await move(partial, target);
    await flushFolder(path.dirname(target));
  });
}

/** Tells a file from another that is in its place later; nothing where none is. */
const stateOf = async (file: string) => stat(file).then(({ ino, mtimeMs }) => `${ino} ${mtimeMs}`, () => undefined);

/**
 * Like {@link replaceFile}, but the film gets a number where the older one can't be replaced, and where another came there while this
 * one was made, such as one that the simple editor exported: nobody agreed to lose that. Answers where it is.
 */
async function replaceOlder(target: string, make: (partial: string) => Promise<void>, signal: AbortSignal): Promise<string> {
  const older = await stateOf(target);
  let place = target;
  await replaceFile(target, make, async (partial) => {
    signal.throwIfAborted();
    const present = await stateOf(target);
    // A disk in the network may hold on to a film that is open on another computer or a television.
    const isReplaced = (present === undefined || present === older) && await rename(partial, target).then(() => true, () => false);
    if (!isReplaced) place = await moveToFreeName(partial, target);
  });
  return place;
}

/**
 * FFmpeg writes into DPX pictures that their light is linear, and whoever goes by that shows them too bright. This tells what they
 * have: the transfer and the primaries of Rec. 709, each a byte of the header.
 */
async function tellColors(picture: string): Promise<void> {
  const file = await open(picture, 'r+');
  await file.write(Uint8Array.of(6, 6), 0, 2, 801).finally(() => file.close());
}

/** Pictures that are put onto their disk together: one by one, they take ten times as long. */
const FLUSHED = 64;

/** Like {@link replaceFile} for the numbered pictures of a sequence. An older one that had more of them loses those too. */
function replacePictures(target: string, format: string, make: (pattern: string) => Promise<void>, signal: AbortSignal): Promise<void> {
  const { dir, name, ext } = path.parse(target);
  return writePartial(target, async (partial) => {
    await rm(partial, { recursive: true, force: true });
    await mkdir(partial);
    await make(`${path.join(partial, name).replaceAll('%', '%%')}_%0${DIGITS}d${ext}`);
    const pictures = await readdir(partial);
    if (format === 'dpx-sequence') for (const picture of pictures) await tellColors(path.join(partial, picture));
    for (let at = 0; at < pictures.length; at += FLUSHED) {
      await Promise.all(pictures.slice(at, at + FLUSHED).map((picture) => flushFile(path.join(partial, picture))));
    }
    signal.throwIfAborted();
    for (const picture of pictures) await rename(path.join(partial, picture), path.join(dir, picture));
    // Those that go on counting: others may be a person's own, such as "Scan_20260107.jpg".
    const there = new Set(await readdir(dir));
    const numbered = (number: number) => `${name}_${String(number).padStart(DIGITS, '0')}${ext}`;
    for (let number = pictures.length + 1; there.has(numbered(number)); number++) await rm(path.join(dir, numbered(number)));
    await flushFolder(dir);
  });
}

/**
 * Has a film made, or the pictures of a sequence, and answers where it is. `make` gets what FFmpeg is told. Once the signal is aborted
 * none gets there: a disk that was silent may answer when the person has long made another.
 */
export async function makeFilm(target: string, format: string, make: (output: string) => Promise<void>, signal: AbortSignal): Promise<string> {
  if (!isSequence(format)) return replaceOlder(target, make, signal);
  await replacePictures(target, format, make, signal);
  return target;
}
