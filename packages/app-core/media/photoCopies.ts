import { mkdtemp, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { deflateSync, gzipSync } from 'node:zlib';
import { isHeif, unpackHeif } from './heifPhotos';
import { inputArgs, isPicture, readAsItself, readFrom } from './inputArgs';
import { runFfmpeg, startProgram } from './programs';
import { ownTemporaryFolder } from './temporaryFolder';
import { DEFAULT_TOOLS } from './tools';

/** What FFmpeg overlooks in a photo. */
interface Overlooked {
  /** The filters that put it together and set it upright. */
  filters?: string;
  /** The profile by which its colours go. */
  profile?: Buffer;
  /** The picture itself. */
  parts?: Parts;
}

/** Strips of a picture, or tiles. All are of one size, but the last strip may be lower. */
interface Parts {
  /** A JPEG for each, one after the other. */
  jpegs: Buffer;
  width: number;
  height: number;
  /** As they are stored, and what they are read as. Inks take the places of colours. */
  pixels: readonly [stored: string, read: string];
}

/** Numbers of a TIFF's tags, and what two of them may say. */
const [WIDTH, HEIGHT, COMPRESSION, COLORS, ORIENTATION, TABLES, PROFILE] = [256, 257, 259, 262, 274, 347, 34675] as const;
const [STRIPS, STRIP_HEIGHT, STRIP_BYTES, TILE_WIDTH, TILE_HEIGHT, TILES, TILE_BYTES] = [273, 278, 279, 322, 323, 324, 325] as const;
const JPEG = 7;
const RGB = 2;
const INKS = 5;
/** In a JPEG's lists of its four parts. By these names, FFmpeg would take them for the light that is left. */
const NAMES_OF_INKS = /(?<=\cD)C(..?)M(..?)Y(..?)K/gs;
/** Light is what no ink and no black takes away. */
const LIGHT_OF_INKS = 'negate=components=r+g+b+a,premultiply=inplace=1,shuffleplanes=1:2:0:3,format=rgb24';
/** Begins a JPEG, and says that its colours are stored as red, green and blue. */
const [START, AS_RGB] = [Buffer.from('\xff\xd8', 'latin1'), Buffer.from('\xff\xee\0\x0eAdobe\0\x64\0\0\0\0\0', 'latin1')];
/** By what the orientation's tag says. */
const TURNS: readonly (string | undefined)[] =
  [undefined, undefined, 'hflip', 'hflip,vflip', 'vflip', 'transpose=0', 'transpose=1', 'transpose=3', 'transpose=2'];

/** Of scans, whose parts may be JPEGs, and photos that were turned without being stored anew. */
function inTiff(file: Buffer): Overlooked {
  const read = (at: number, bytes: number) => (file[0] === 0x49 ? file.readUIntLE(at, bytes) : file.readUIntBE(at, bytes));
  const first = read(4, 4) + 2;
  const tags = new Map(Array.from({ length: read(first - 2, 2) }, (_, i) => [read(first + 12 * i, 2), first + 12 * i]));
  const numbersOf = (tag: number): number[] => {
    const at = tags.get(tag);
    if (at === undefined) return [];
    const [size, count] = [{ 3: 2, 4: 4 }[read(at + 2, 2)] ?? 1, read(at + 4, 4)];
    const from = size * count > 4 ? read(at + 8, 4) : at + 8;
    return Array.from({ length: count }, (_, i) => read(from + size * i, size));
  };
  const numberOf = (tag: number): number => numbersOf(tag)[0] ?? 0;
  const turn = TURNS[numberOf(ORIENTATION)];
  if (numberOf(COMPRESSION) !== JPEG) return turn ? { filters: turn } : {};
  const [wide, high, colors] = [numberOf(WIDTH), numberOf(HEIGHT), numberOf(COLORS)];
  const [width, height] = [numberOf(TILE_WIDTH) || wide, numberOf(TILE_HEIGHT) || Math.min(numberOf(STRIP_HEIGHT) || high, high)];
  // What the parts have in common stands in a JPEG without a picture.
  const start = Buffer.concat([START, ...colors === RGB ? [AS_RGB] : [], Buffer.from(numbersOf(TABLES)).subarray(2, -2)]);
  const bytes = [...numbersOf(STRIP_BYTES), ...numbersOf(TILE_BYTES)];
  const jpegs = [...numbersOf(STRIPS), ...numbersOf(TILES)].flatMap((from, i) => [start, file.subarray(from + START.length, from + bytes[i]!)]);
  const isInk = colors === INKS;
  const joined = Buffer.concat(jpegs);
  const profile = isInk ? [] : numbersOf(PROFILE);
  return {
    filters: [...isInk ? [LIGHT_OF_INKS] : [], `tile=${Math.ceil(wide / width)}x${Math.ceil(high / height)},crop=${wide}:${high}:0:0`, ...turn ? [turn] : []].join(),
    parts: {
      jpegs: isInk ? Buffer.from(joined.toString('latin1').replace(NAMES_OF_INKS, '\x01$1\x02$2\x03$3\x04'), 'latin1') : joined,
      width, height, pixels: isInk ? ['yuva444p', 'gbrap'] : colors < RGB ? ['gray', 'gray'] : ['rgb24', 'rgb24'],
    },
    ...profile.length > 0 && { profile: Buffer.from(profile) },
  };
}

/** Of layered images, which are seen as on a usual screen unless they have a profile. */
function inPsd(file: Buffer): Overlooked {
  const facts = 34 + file.readUInt32BE(26);
  const at = file.subarray(0, facts + file.readUInt32BE(facts - 4)).indexOf('8BIM\x04\x0f\0\0', facts, 'latin1');
  const profile = at < 0 ? undefined : file.subarray(at + 12, at + 12 + file.readUInt32BE(at + 8));
  return profile && !profile.includes('sRGB') ? { profile } : {};
}

/** Where a PNG's facts about its colours may stand: behind its size. */
const BEHIND_SIZE = 33;

function withProfile(png: Buffer, profile: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from('iCCPprofile\0\0'), deflateSync(profile)]);
  const size = Buffer.alloc(4);
  size.writeUInt32BE(body.length - 4);
  // Files of gzip end with the same check sum, and the length.
  const check = gzipSync(body).subarray(-8, -4).reverse();
  return Buffer.concat([png.subarray(0, BEHIND_SIZE), size, body, check, png.subarray(BEHIND_SIZE)]);
}

/** What FFmpeg overlooks in a photo; nothing also where it knows best to tell why that can't be read. */
async function overlookedIn(photo: string): Promise<Overlooked> {
  if (!/\.(tiff?|psd)$/i.test(photo)) return {};
  try {
    const file = await readFile(photo);
    return file.toString('latin1', 0, 4) === '8BPS' ? inPsd(file) : inTiff(file);
  } catch {
    return {};
  }
}

/** Writes a photo with all that belongs to it into an empty folder. Answers where it is. */
async function drawAnew(photo: string, { filters = 'null', profile, parts }: Overlooked, folder: string): Promise<string> {
  const [jpegs, png] = [path.join(folder, 'parts.jpg'), path.join(folder, 'photo.png')];
  if (parts) await writeFile(jpegs, parts.jpegs);
  // One FFmpeg decodes the parts and fills up a lower strip, another one puts them together.
  const decode = parts && (() => startProgram(DEFAULT_TOOLS.ffmpeg, [
    ...inputArgs(jpegs), '-vf', `format=${parts.pixels[0]},pad=iw:max(ih\\,${parts.height})`, '-f', 'rawvideo', '-',
  ], ['ignore', 'pipe', 'ignore']));
  const input = parts ? ['-f', 'rawvideo', '-video_size', `${parts.width}x${parts.height}`, '-pixel_format', parts.pixels[1], '-i', '-'] : inputArgs(photo);
  await runFfmpeg([...input, '-frames:v', '1', '-vf', filters, '-compression_level', '1', png], undefined, undefined, undefined, decode);
  if (profile) await writeFile(png, withProfile(await readFile(png), profile));
  return png;
}

let copies: Promise<string> | undefined;

/**
 * Has FFmpeg read a photo from a copy that lasts as long as this process, if it would overlook something or can't read it: a phone's
 * photo that is called otherwise, such as "Photo.jpg".
 */
export async function seePhoto(file: string): Promise<void> {
  readAsItself(file);
  if (!isPicture(file)) return;
  const isFromPhone = await isHeif(file).catch(() => false);
  const overlooked = await overlookedIn(file);
  if (!isFromPhone && Object.keys(overlooked).length === 0) return;
  copies ??= ownTemporaryFolder('movri-photos');
  const folder = await mkdtemp(path.join(await copies, 'photo-'));
  readFrom(file, isFromPhone ? await unpackHeif(file, folder) : await drawAnew(file, overlooked, folder));
}
