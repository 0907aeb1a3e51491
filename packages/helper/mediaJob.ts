import path from 'node:path';
import { MessageError } from '../app-core/i18n/messageError';
import { markMessage } from '../app-core/i18n/translator';
import type { MediaInfo } from '../../src/core/model/media';
import { makeFile } from '../app-core/files/partialFile';
import type { Params } from '../app-core/helper/messages';
import { isRecord } from '../app-core/helper/messages';
import { sdrTableFolder } from '../app-core/media/colorTables';
import { allFrames, decoderArgs } from '../app-core/media/decodeArgs';
import { isHeif, unpackHeif } from '../app-core/media/heifPhotos';
import { inputArgs } from '../app-core/media/inputArgs';
import { colorFilters, FILM_COLOR_ARGS, lineFilters } from '../app-core/media/pictureFilters';
import type { PictureSource } from '../app-core/media/pictureSource';
import { pictureSource } from '../app-core/media/pictureSource';
import { probeMedia } from '../app-core/media/probe';
import { runFfmpeg } from '../app-core/media/programs';
import { numberIn, pathIn } from './checks';
import type { JobControl } from './jobs';
import { isPhoto } from './photos';
import { withTemporaryFolder } from './temporaryFolder';

/** What a file is turned into. Every field was checked. */
export interface MediaJobSpec {
  input: string;
  output: string;
  video: { encoder: 'none' } | { encoder: 'gif'; fps: number } | { encoder: 'libvpx-vp9'; quality: number; maxHeight: number };
  audio: { encoder: 'none' } | { encoder: 'libopus' | 'libmp3lame'; bitrateKbps: number };
}

export interface MadeFile {
  output: string;
  bytes: number;
}

/** Photos stay large enough to be zoomed into. */
const PHOTO_LINES = 2160;

function videoOf(video: unknown): MediaJobSpec['video'] {
  if (!isRecord(video) || video.mode === 'none') return { encoder: 'none' };
  const { encoder } = video;
  if (encoder === 'gif') return { encoder, fps: numberIn(video.fps, 1, 50, 15) };
  if (encoder === 'libvpx-vp9') {
    return { encoder, quality: numberIn(video.quality, 0, 63, 34), maxHeight: numberIn(video.maxHeight, 16, 8640, 720) };
  }
  throw new Error(`no such video encoder: ${String(encoder)}`);
}

function audioOf(audio: unknown): MediaJobSpec['audio'] {
  if (!isRecord(audio) || audio.mode === 'none') return { encoder: 'none' };
  const { encoder } = audio;
  if (encoder !== 'libopus' && encoder !== 'libmp3lame') throw new Error(`no such audio encoder: ${String(encoder)}`);
  return { encoder, bitrateKbps: numberIn(audio.bitrateKbps, 8, 320, encoder === 'libopus' ? 128 : 192) };
}

export function readMediaJobSpec({ spec }: Params): MediaJobSpec {
  if (!isRecord(spec)) throw new Error('no media job');
  return { input: pathIn(spec.input, 'input'), output: pathIn(spec.output, 'output'), video: videoOf(spec.video), audio: audioOf(spec.audio) };
}

/** VP9 that is quick to make and quick to seek in: the preview jumps about in it. */
function vp9Args(source: PictureSource, quality: number, maxHeight: number): string[] {
  const { video } = source;
  const filters = [...lineFilters(video), allFrames(source), ...colorFilters(source, `-2:'min(${maxHeight},trunc(ih/2)*2)'`, 'film')];
  const alpha = video.hasAlpha ? ['-pix_fmt', 'yuva420p', '-auto-alt-ref', '0'] : ['-pix_fmt', 'yuv420p'];
  return [
    '-map', `0:${video.index}`, '-vf', filters.join(), ...alpha, ...FILM_COLOR_ARGS,
    '-c:v', 'libvpx-vp9', '-crf', String(quality), '-b:v', '0', '-deadline', 'realtime', '-cpu-used', '6',
    '-row-mt', '1', '-tile-columns', '2', '-g', '30',
  ];
}

/** How Opus arranges one to eight channels. */
const LAYOUTS = ['mono', 'stereo', '3.0', 'quad', '5.0', '5.1', '6.1', '7.1'] as const;

/** Opus for every stream, each channel at its own place: films play and mix copies as they would the original. */
const opusArgs = ({ audio }: MediaInfo, bitrateKbps: number): string[] => audio.flatMap(({ index, channels }, n) => {
  const kept = Math.min(LAYOUTS.length, Math.max(1, channels));
  const order = Array.from({ length: kept }, (_, channel) => channel).join('|');
  return ['-map', `0:${index}`, `-filter:a:${n}`, `channelmap=${order}:${LAYOUTS[kept - 1]}`, `-b:a:${n}`, `${bitrateKbps * Math.ceil(kept / 2)}k`];
});

function audioArgs(info: MediaInfo, audio: MediaJobSpec['audio']): string[] {
  if (audio.encoder === 'none') return [];
  return audio.encoder === 'libopus'
    ? [...opusArgs(info, audio.bitrateKbps), '-c:a', audio.encoder]
    : ['-map', `0:${info.audio[0]!.index}`, '-c:a', audio.encoder, '-b:a', `${audio.bitrateKbps}k`, '-ac', '2'];
}

/** Two passes: in one, the whole film would wait in memory for its palette. */
async function makeGif(input: string, info: MediaInfo, fps: number, partial: string, control: JobControl): Promise<void> {
  const report = (done: number) => (seconds: number) => control.report(done + Math.min(1, seconds / info.durationSeconds) / 2);
  const { index, frameRate, pixelAspect } = info.video!;
  // Whoever shows a GIF takes its pixels for square.
  const square = pixelAspect.num === pixelAspect.den ? '' : ',scale=iw*sar:ih,setsar=1';
  // Files round the times of their frames. Counted evenly first, every second one of 30 is every second one.
  const picture = `[0:${index}]fps=${frameRate.num}/${frameRate.den},fps=${fps}${square}`;
  await withTemporaryFolder(async (folder) => {
    const palette = path.join(folder, 'palette.png');
    await runFfmpeg([...inputArgs(input), '-filter_complex', `${picture},palettegen=stats_mode=diff`, '-frames:v', '1', palette], control.signal, report(0));
    await runFfmpeg([
      ...inputArgs(input), '-i', palette, '-filter_complex', `${picture}[p];[p][1]paletteuse=dither=sierra2_4a:diff_mode=rectangle`, partial,
    ], control.signal, report(0.5));
  });
}

/** A photo in a format that the window can't read becomes a JPEG. */
async function makePhoto(input: string, partial: string, { signal }: JobControl): Promise<void> {
  await withTemporaryFolder(async (folder) => {
    const picture = await isHeif(input) ? await unpackHeif(input, folder, signal) : input;
    const size = `scale=-1:'min(${PHOTO_LINES},ih)':flags=area`;
    await runFfmpeg([...inputArgs(picture), '-frames:v', '1', '-vf', size, '-q:v', '2', '-f', 'mjpeg', partial], signal, () => {});
  });
}

/** Makes a file and answers where it is: beside the wanted output when that exists, with another ending for a photo. */
export async function makeMedia({ input, output, video, audio }: MediaJobSpec, control: JobControl): Promise<MadeFile> {
  if (video.encoder === 'libvpx-vp9' && isPhoto(input)) {
    const jpeg = path.format({ ...path.parse(output), base: undefined, ext: '.jpg' });
    return makeFile(jpeg, (partial) => makePhoto(input, partial, control));
  }
  const info = await probeMedia(input);
  const picture = video.encoder !== 'none' && info.video;
  const sound = audio.encoder !== 'none' && info.audio.length > 0;
  if (!picture && !sound) throw new MessageError(markMessage('{name} has nothing to convert'), { name: info.fileName });
  return makeFile(output, async (partial) => {
    if (video.encoder === 'gif' && picture) return makeGif(input, info, video.fps, partial, control);
    await runFfmpeg([
      ...picture ? decoderArgs(picture) : [], ...inputArgs(input),
      ...picture && video.encoder === 'libvpx-vp9' ? vp9Args(await pictureSource(info), video.quality, video.maxHeight) : [],
      ...sound ? audioArgs(info, audio) : [],
      partial,
    ], control.signal, (seconds) => control.report(Math.min(1, seconds / info.durationSeconds)), await sdrTableFolder());
  });
}
