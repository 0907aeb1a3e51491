import { stat } from 'node:fs/promises';
import { MessageError } from '../i18n/messageError';
import { markMessage, t, translateValue } from '../i18n/translator';
import { framesToSeconds } from '../../../src/core/time/rational';
import { sdrTableFolder } from './colorTables';
import { buildDecodeArgs, decoderArgs, evenFrames, openPictureAt, pictureBytes } from './decodeArgs';
import { colorFilters, lineFilters } from './pictureFilters';
import type { PictureSource } from './pictureSource';
import { StreamEnd } from './pieceStream';
import { runProgram } from './programs';
import { DEFAULT_TOOLS } from './tools';

/** The share of a frame that is lost in floating point. */
const SLACK = 1e-6;

/** The frame on screen at a time; before the first one, the first. */
const frameAt = ({ video: { frameRate: { num, den } } }: PictureSource, seconds: number): number =>
  Math.max(0, Math.floor(seconds * num / den + SLACK));

const nothingThere = () => new Error(t('there is no picture at that time'));

/** `failure`: a marked message, with a place for the reason. */
async function runFor(failure: string, work: () => Promise<void>): Promise<void> {
  await work().catch((error: unknown) => {
    throw new Error(translateValue(failure, { reason: error instanceof Error ? error.message : String(error) }));
  });
}

/** The picture at a time in seconds, as RGBA bytes of that size. */
export async function decodeStill(source: PictureSource, seconds: number, width: number, height: number, tools = DEFAULT_TOOLS): Promise<Buffer> {
  const request = { source, width, height, frameRate: source.video.frameRate };
  const pieces: Buffer[] = [];
  await runFor(markMessage('frame decode failed: {reason}'), async () => {
    const take = (piece: Buffer) => void pieces.push(piece);
    await runProgram(tools.ffmpeg, buildDecodeArgs(request, frameAt(source, seconds), 1), { take, folder: await sdrTableFolder() });
    if (pieces.reduce((sum, { length }) => sum + length, 0) !== pictureBytes(request)) throw nothingThere();
  });
  return Buffer.concat(pieces);
}

/** The arguments for one frame that is to be an image, `width` pixels wide; without one, as large as it is. `last`: further filters. */
function imageArgs(source: PictureSource, frame: number, width?: number, ...last: string[]): string[] {
  const { frameRate, index } = source.video;
  const { input, start } = openPictureAt(source, framesToSeconds(frame, frameRate));
  // Images know no oblong pixels.
  const size = width ? `${width}:${width}/dar` : 'iw*sar:ih';
  const filters = [...lineFilters(source.video), evenFrames(frameRate, start), ...colorFilters(source, size, 'rgb'), 'format=rgb24|rgba|rgb48be', ...last];
  return ['-hide_banner', '-y', ...decoderArgs(source.video), ...input, '-map', `0:${index}`, '-frames:v', '1', '-vf', filters.join()];
}

/** Writes one frame as an image whose format its ending tells. A name with a per cent sign names one file, not one of many. */
export const buildExportFrameArgs = (source: PictureSource, frame: number, outputPath: string, width?: number): string[] =>
  [...imageArgs(source, frame, width), '-update', '1', outputPath];

/** A photo as a PNG, which also holds the profile by which its colours go. */
export async function photoAsPng(source: PictureSource, width: number, tools = DEFAULT_TOOLS): Promise<Buffer> {
  const pieces: Buffer[] = [];
  // Scans of films say "linear" whatever they hold. The window would take a PNG at its word.
  const args = [...imageArgs(source, 0, width, 'setparams=color_trc=unknown:color_primaries=unknown'), '-c:v', 'png', '-compression_level', '0', '-f', 'image2pipe', 'pipe:1'];
  await runProgram(tools.ffmpeg, ['-loglevel', 'error', ...args], { take: (piece) => void pieces.push(piece), folder: await sdrTableFolder() })
    // What FFmpeg says is about the photo, unless it was killed, or somebody can do something about it.
    .catch((error: Error) => { throw error instanceof MessageError ? Object.assign(error, { code: 'EAGAIN' }) : 'code' in error ? error : new StreamEnd(); });
  if (pieces.length === 0) throw new StreamEnd();
  return Buffer.concat(pieces);
}

async function writeFrame(source: PictureSource, seconds: number, outputPath: string, width: number | undefined, ffmpeg: string): Promise<void> {
  await runProgram(ffmpeg, buildExportFrameArgs(source, frameAt(source, seconds), outputPath, width), { folder: await sdrTableFolder() });
  if (!(await stat(outputPath).catch(() => null))?.size) throw nothingThere();
}

/** Writes the picture at a time into an image file, which must not exist yet. */
export async function exportStill(source: PictureSource, seconds: number, outputPath: string, width?: number, tools = DEFAULT_TOOLS): Promise<string> {
  await runFor(markMessage('export frame failed: {reason}'), () => writeFrame(source, seconds, outputPath, width, tools.ffmpeg));
  return outputPath;
}

/** Writes a small picture of a film at a time into an image file, which must not exist yet. */
export async function generateThumbnail(source: PictureSource, seconds: number, outputPath: string, width = 320, tools = DEFAULT_TOOLS): Promise<string> {
  await runFor(markMessage('thumbnail failed: {reason}'), () => writeFrame(source, seconds, outputPath, width, tools.ffmpeg));
  return outputPath;
}
