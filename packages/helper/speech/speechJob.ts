import type { FileHandle } from 'node:fs/promises';
import { open, stat } from 'node:fs/promises';
import path from 'node:path';
import { MessageError } from '../../app-core/i18n/messageError';
import { markMessage } from '../../app-core/i18n/translator';
import type { Params } from '../../app-core/helper/messages';
import { runProgram } from '../../app-core/media/programs';
import { heardSound } from '../../app-core/media/sound';
import { DEFAULT_TOOLS } from '../../app-core/media/tools';
import { numberIn, pathIn, rangeIn } from '../checks';
import type { JobControl } from '../jobs';
import { withTemporaryFolder } from '../temporaryFolder';
import type { CaptionSegment, Word } from './captions';
import { captionsOf } from './captions';
import { pausesIn, piecesBetween } from './pieces';
import { hasRecogniser, recognise, SPEECH_RATE } from './recogniser';

export interface SpeechJobSpec {
  path: string;
  /** Those that are listened to, counted through all streams. */
  channels?: number[];
  /** Seconds of the source. */
  start: number;
  seconds: number;
  /** What is wanted of that, where something between was cut out. */
  parts?: { start: number; seconds: number }[];
  language: string;
  maxChars: number;
}

export function readSpeechJobSpec(params: Params): SpeechJobSpec {
  return {
    path: pathIn(params.path, 'path'),
    channels: Array.isArray(params.channels) ? params.channels.map((channel) => numberIn(channel, 0, 1000, 0)) : undefined,
    ...rangeIn(params),
    parts: Array.isArray(params.parts) ? params.parts.map(rangeIn) : undefined,
    language: typeof params.language === 'string' ? params.language : 'auto',
    maxChars: numberIn(params.maxChars, 10, 200, 42),
  };
}

/** dB by which quiet recordings, as of a far microphone, are made louder for the recogniser: speech would pass for silence. */
const missingIn = (meanVolume: number): number => Math.min(20, Math.max(0, -25 - meanVolume));

/** Something said, and how loud it is in its file, in dB: several microphones may hear the same person. */
type HeardSegment = CaptionSegment & { level: number };

const FULL_SCALE = 2 ** 15;
const RAW = ['-ac', '1', '-ar', String(SPEECH_RATE), '-f', 's16le'];

/** The words of a part of the source, by their middles. `from`: where their times count from. */
const wordsOf = (words: readonly Word[], { start, seconds }: { start: number; seconds: number }, from: number): Word[] => words.filter((word) => {
  const passed = from + (word.start + word.end) / 2 - start;
  return passed >= 0 && passed < seconds;
});

/** How loud a stretch of raw sound is. */
async function levelOf(sound: FileHandle, { start, end }: CaptionSegment): Promise<number> {
  const samples = new Int16Array(Math.max(1, Math.round((end - start) * SPEECH_RATE)));
  await sound.read({ buffer: samples, position: 2 * Math.round(start * SPEECH_RATE) });
  const power = samples.reduce((sum, sample) => sum + (sample / FULL_SCALE) ** 2, 0) / samples.length;
  return 10 * Math.log10(Math.max(1e-12, power));
}

/** Writes down what is said in a stretch of a film. Times are in seconds of the film, progress in percent. */
export async function captionSpeech(spec: SpeechJobSpec, { signal, report }: JobControl): Promise<{ segments: HeardSegment[] }> {
  if (!hasRecogniser()) throw new MessageError(markMessage('Captions need the packages pocketsphinx and pocketsphinx-en-us'));
  if (!/^(auto|en\b)/.test(spec.language)) throw new MessageError(markMessage('Only English speech can become captions'));
  return withTemporaryFolder(async (folder) => {
    const sound = path.join(folder, 'sound.raw');
    let said = '';
    const { input, filters, start } = await heardSound(
      spec.path, spec.start, SPEECH_RATE, spec.channels, `atrim=end=${spec.seconds}`, 'volumedetect',
    );
    await runProgram(DEFAULT_TOOLS.ffmpeg, [
      '-hide_banner', '-nostats', '-nostdin', ...input, ...filters,
      '-vn', ...RAW, sound,
    ], { signal, hear: (text) => { said += text; }, writer: start });
    const missing = missingIn(Number(/mean_volume: (-?[\d.]+)/.exec(said)?.[1] ?? 0));
    await runProgram(DEFAULT_TOOLS.ffmpeg, [
      '-hide_banner', '-nostats', '-nostdin', ...RAW, '-i', sound,
      '-af', `volume=${missing}dB,silencedetect=n=-35dB:d=0.25`, ...RAW, path.join(folder, 'louder.raw'),
    ], { signal, hear: (text) => { said += text; } });
    const length = (await stat(sound)).size / 2 / SPEECH_RATE;
    const pieces = piecesBetween(pausesIn(said, length), length);
    let heard = 0;
    const words = await recognise(folder, 'louder', pieces, signal, () => report(100 * ++heard / pieces.length));
    const segments: HeardSegment[] = [];
    const file = await open(sound);
    try {
      for (const segment of (spec.parts ?? [spec]).flatMap((part) => captionsOf(wordsOf(words, part, spec.start), spec.maxChars))) {
        segments.push({ ...segment, start: segment.start + spec.start, end: segment.end + spec.start, level: await levelOf(file, segment) });
      }
    } finally {
      await file.close();
    }
    return { segments };
  });
}
