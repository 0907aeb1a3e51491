import { open, readdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { MessageError } from '../i18n/messageError';
import { markMessage } from '../i18n/translator';
import { programPath, runProgram } from './programs';

/** How the photos of phones begin, behind four bytes. */
const HEIF = /^ftyp(he[iv][cmsx]|mif1|msf1)/;

/** Whether a file holds a photo as phones take them, whatever it is called: sent or downloaded ones often end on ".jpg". */
export async function isHeif(file: string): Promise<boolean> {
  const opened = await open(file);
  try {
    const { buffer, bytesRead } = await opened.read(Buffer.alloc(12), 0, 12, 0);
    return HEIF.test(buffer.toString('latin1', 4, bytesRead));
  } finally {
    await opened.close();
  }
}

/** What a HEIF file names the picture by that tells how far its photo can be seen through. */
const SEEN_THROUGH = 'urn:mpeg:hevc:2015:auxid:1';

/** The JPEG without what the phone noted: it is upright by now, and would be turned once more. */
async function forgetTurn(jpeg: string): Promise<void> {
  const photo = await readFile(jpeg);
  const notes = photo.indexOf('Exif\0\0');
  if (notes > 0) await writeFile(jpeg, photo.fill(0, notes, notes + 4));
}

/** Writes the photo of a HEIF file, upright, into an empty folder, for FFmpeg to read. Answers where it is. */
export async function unpackHeif(file: string, folder: string, signal?: AbortSignal): Promise<string> {
  const converter = programPath('heif-convert');
  if (!converter) throw new MessageError(markMessage('HEIC photos need the package libheif-examples'));
  // PNGs take four times as long.
  const kind = (await readFile(file)).includes(SEEN_THROUGH) ? 'png' : 'jpg';
  await runProgram(converter, ['-q', '100', file, path.join(folder, `photo.${kind}`)], { signal });
  // A file with several photos gives a numbered one for each.
  const [first] = (await readdir(folder)).sort();
  if (!first) throw new MessageError(markMessage('The file holds no photo'));
  const photo = path.join(folder, first);
  if (kind === 'jpg') await forgetTurn(photo);
  return photo;
}
