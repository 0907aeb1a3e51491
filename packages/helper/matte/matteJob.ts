import { open, rename } from 'node:fs/promises';
import { setImmediate } from 'node:timers/promises';
import type { VideoStreamInfo } from '../../../src/core/model/media';
import { writePartial } from '../../app-core/files/partialFile';
import type { Params } from '../../app-core/helper/messages';
import { MessageError } from '../../app-core/i18n/messageError';
import { markMessage } from '../../app-core/i18n/translator';
import { openPictureAt } from '../../app-core/media/decodeArgs';
import { inputArgs } from '../../app-core/media/inputArgs';
import { pictureSource } from '../../app-core/media/pictureSource';
import { probeMedia } from '../../app-core/media/probe';
import { runProgram } from '../../app-core/media/programs';
import { DEFAULT_TOOLS } from '../../app-core/media/tools';
import { numberIn, pathIn, rangeIn } from '../checks';
import type { JobControl } from '../jobs';
import { isPhoto } from '../photos';
import type { Size } from './matteSize';
import { matteSize, stretched } from './matteSize';
import { hasPersonFinder, MODEL_SIDE, personFinder } from './personFinder';

export interface MatteJobSpec {
  path: string;
  /** Seconds of the source. */
  start: number;
  seconds: number;
  /** Frames a second. */
  rate: number;
  out: string;
}

/** The header values of the file that was written. */
export interface Matte extends Size {
  file: string;
  rate: number;
  /** Time of the first frame in seconds of the source. */
  start: number;
  count: number;
}

const HEADER_BYTES = 20;
const PICTURE_BYTES = MODEL_SIDE * MODEL_SIDE * 3;
/** Share of a picture that somebody fills at least who is far away. */
const SMALLEST_PERSON = 0.001;
/** Pictures in which somebody is seen at least. In a single one it was something else. */
const FEWEST = 2;

/** Whether anybody was found in a picture. */
function hasPerson(found: Uint8Array): boolean {
  let pixels = 0;
  for (const certainty of found) if (certainty > 127) pixels++;
  return pixels > SMALLEST_PERSON * found.length;
}

export function readMatteJobSpec(params: Params): MatteJobSpec {
  const out = pathIn(params.out, 'out');
  if (!out.endsWith('.mvmt')) throw new Error('out is not a matte file');
  return { path: pathIn(params.path, 'path'), ...rangeIn(params), rate: numberIn(params.rate, 0.1, 60, 6), out };
}

/** "MVMT", then little-endian: width, height, rate, count, start. */
function header({ width, height, rate, count, start }: Matte): Buffer {
  const bytes = Buffer.alloc(HEADER_BYTES);
  bytes.write('MVMT', 'ascii');
  bytes.writeUInt16LE(width, 4);
  bytes.writeUInt16LE(height, 6);
  bytes.writeFloatLE(rate, 8);
  bytes.writeUInt32LE(count, 12);
  bytes.writeFloatLE(start, 16);
  return bytes;
}

/** The picture's shape as it is shown: turned, and with square pixels. */
function shownSize({ width, height, pixelAspect, rotation = 0 }: VideoStreamInfo): Size {
  const wide = width * pixelAspect.num / pixelAspect.den;
  return Math.abs(rotation) % 180 === 90 ? { width: height, height: wide } : { width: wide, height };
}

/** Finds the people in a stretch of a film, picture by picture, and writes where they are. */
export async function makeMatte({ path, start, seconds, rate, out }: MatteJobSpec, { signal, report }: JobControl): Promise<Matte> {
  if (!hasPersonFinder()) throw new MessageError(markMessage('The model that finds people is missing. Install the package @mediapipe/selfie_segmentation.'));
  const source = await pictureSource(await probeMedia(path));
  const { video } = source;
  const photo = isPhoto(path);
  const expected = photo ? 1 : Math.floor(seconds * rate) + 1;
  const matte: Matte = { file: out, rate, start, count: 0, ...matteSize(shownSize(video), expected) };
  const findPeople = await personFinder();
  await writePartial(out, async (partial) => {
    const file = await open(partial, 'w');
    try {
      await file.write(header(matte));
      let waiting = Buffer.alloc(0);
      let peopled = 0;
      const take = async (chunk: Buffer) => {
        waiting = Buffer.concat([waiting, chunk]);
        while (waiting.length >= PICTURE_BYTES) {
          const found = findPeople(waiting.subarray(0, PICTURE_BYTES));
          if (hasPerson(found)) peopled++;
          await file.write(stretched(found, matte));
          waiting = waiting.subarray(PICTURE_BYTES);
          report(Math.min(1, ++matte.count / expected));
          // Between two pictures others get their answers.
          await setImmediate();
        }
      };
      const opened = openPictureAt(source, start);
      // Rounded up, a frame shows what the film shows at its time, never what comes after.
      const even = `fps=fps=${rate}:round=up:start_time=${opened.start}`;
      const squeeze = `scale=${MODEL_SIDE}:${MODEL_SIDE}:flags=area`;
      await runProgram(DEFAULT_TOOLS.ffmpeg, [
        '-v', 'error', '-nostdin', ...photo ? inputArgs(path) : opened.input, '-map', `0:${video.index}`, '-vf', photo ? squeeze : `${even},${squeeze}`,
        '-frames:v', String(photo ? 1 : Math.max(1, Math.ceil(seconds * rate))), '-f', 'rawvideo', '-pix_fmt', 'rgb24', 'pipe:1',
      ], { signal, take });
      if (matte.count === 0) throw new MessageError(markMessage('The film has no pictures there'));
      // Nothing would be left of the picture.
      if (peopled < Math.min(FEWEST, matte.count)) throw new MessageError(markMessage('Nobody was found in these pictures'));
      await file.write(header(matte), 0, HEADER_BYTES, 0);
    } finally {
      await file.close();
    }
    await rename(partial, out);
  });
  return matte;
}
