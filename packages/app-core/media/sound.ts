import { MessageError } from '../i18n/messageError';
import { markMessage, t } from '../i18n/translator';
import { inputArgs } from './inputArgs';
import { knownMedia } from './knownMedia';
import { runProgram } from './programs';
import type { SoundStream } from './soundDecoder';
import type { SteadySound } from './steadySound';
import { steadySound } from './steadySound';
import { DEFAULT_TOOLS } from './tools';

/** How loud a file is, moment by moment. */
export interface WaveformPeaks {
  /** Two for each span: the lowest sample, then the highest. */
  peaks: Float32Array;
  bucketsPerSecond: number;
  durationSeconds: number;
}

/**
 * The filters that begin a sound at the wanted time, with silence up to its own beginning. `seconds`: the wanted time in the
 * file, from which FFmpeg's clock counts where it isn't the beginning; `late`: see {@link SoundStream}.
 */
export const soundFrom = (seconds: number, late: number, sampleRate: number): string =>
  `asetpts=PTS+${seconds > 0 ? 0 : late}/TB,aresample=${sampleRate}:async=1:first_pts=0`;

/** What a clip plays that says nothing else: a stream in stereo, or two microphones that have one each. */
const USUAL_CHANNELS: readonly number[] = [0, 1];

interface HeardStream extends SoundStream {
  /** Those of its channels that are heard, counted in itself. */
  heard: readonly number[];
}

/**
 * The streams that hold some channels, which are counted through all. Without a word about channels, the usual ones' streams
 * are heard whole: speech may be in the centre of surround sound.
 */
async function streamsWith(file: string, channels?: readonly number[]): Promise<HeardStream[]> {
  const { audio } = await knownMedia.sound(file);
  const places = audio.flatMap((stream) => Array.from({ length: stream.channels }, (_, own) => ({ stream, own })));
  const wanted = new Set((channels ?? USUAL_CHANNELS).flatMap((channel) => places[channel] ?? places[0] ?? []));
  return [...new Set([...wanted].map(({ stream }) => stream))].map((stream) => ({
    ...stream, heard: places.filter((place) => place.stream === stream && (!channels || wanted.has(place))).map(({ own }) => own),
  }));
}

/** The filter that leaves of a stream what is heard of it, with a comma behind it; nothing where that is all. */
const onlyHeard = ({ channels, heard }: HeardStream): string => (
  heard.length === channels ? '' : `pan=${heard.length}c${heard.map((channel, i) => `|c${i}=c${channel}`).join('')},`);

/** What is heard of a file from a time on: FFmpeg's arguments for its input, and those for the filters, which come right behind them. */
export interface HeardSound extends Pick<SteadySound, 'input' | 'start'> {
  filters: readonly string[];
}

/** `channels`: see {@link streamsWith}. */
export async function heardSound(
  file: string, seconds: number, sampleRate: number, channels?: readonly number[], ...filters: string[]
): Promise<HeardSound> {
  const streams = await streamsWith(file, channels);
  const { input, names, start } = steadySound([...seconds > 0 ? ['-ss', seconds.toFixed(4)] : [], ...inputArgs(file)], streams);
  const from = (late = 0) => soundFrom(seconds, late, sampleRate);
  if (streams.length < 2) {
    // Left to itself, FFmpeg takes the stream with most channels, which it may be unable to decode.
    const mapped = names.flatMap((name) => ['-map', name]);
    return { input, start, filters: [...mapped, '-af', [streams.map(onlyHeard).join('') + from(streams[0]?.late), ...filters].join()] };
  }
  // Read together, all go by the clock of the one that begins first.
  const together = from(Math.min(...streams.map(({ late }) => late)));
  const heard = streams.map((stream, i) => `[${names[i]}]${onlyHeard(stream)}${together}[heard${i}]`);
  const labels = streams.map((_, i) => `[heard${i}]`).join('');
  const mixed = `${labels}${[`amix=inputs=${streams.length}:normalize=0`, ...filters].join()}`;
  return { input, start, filters: ['-filter_complex', [...heard, mixed].join(';')] };
}

/** The whole sound of a file in few samples, from the file's beginning on. */
export const buildWaveformArgs = (
  inputPath: string, sampleRate = 2000, channels = 1, { input, filters }: HeardSound = { input: inputArgs(inputPath), filters: [] },
): string[] => [
  '-hide_banner', '-loglevel', 'error', ...input, ...filters,
  '-f', 'f32le', '-acodec', 'pcm_f32le', '-ac', String(channels), '-ar', String(sampleRate), 'pipe:1',
];

/** The whole samples in a program's output, which may lie anywhere in memory. */
const samplesIn = (bytes: Uint8Array): Float32Array => new Float32Array(bytes.slice(0, bytes.length - bytes.length % 4).buffer);

const WAVEFORM_RATE = 8000;

/** `channels`: see {@link heardSound}. `apart`: each of a stream's channels has spans of its own, which take turns. */
export async function generateWaveform(
  path: string, bucketsPerSecond = 200, channels?: readonly number[], apart = false, tools = DEFAULT_TOOLS,
): Promise<WaveformPeaks> {
  const failed = ({ message }: Error): never => { throw new Error(t('waveform failed: {reason}', { reason: message })); };
  // A sound is as high as in its loudest channel: in a mix, what only one microphone heard or the centre says would be low.
  const width = Math.max(1, ...(await streamsWith(path, channels).catch(failed)).map(({ heard }) => heard.length));
  const size = width * Math.max(1, Math.round(WAVEFORM_RATE / bucketsPerSecond));
  // The tracks of a mixing desk's recording have 370 MB of them.
  let peaks = new Float32Array(2 ** 16);
  let used = 0;
  let count = 0;
  let rest: Uint8Array = new Uint8Array(0);
  const take = (chunk: Buffer) => {
    const bytes = new Uint8Array(Buffer.concat([rest, chunk]));
    const samples = samplesIn(bytes);
    for (const sample of samples) {
      const span = Math.floor(count / size);
      const bucket = 2 * (apart ? span * width + count % width : span);
      count += 1;
      if (bucket < used) {
        if (sample < peaks[bucket]!) peaks[bucket] = sample;
        if (sample > peaks[bucket + 1]!) peaks[bucket + 1] = sample;
        continue;
      }
      if (used === peaks.length) {
        const roomier = new Float32Array(2 * used);
        roomier.set(peaks);
        peaks = roomier;
      }
      peaks.fill(sample, used, used += 2);
    }
    rest = bytes.subarray(samples.byteLength);
  };
  const heard = await heardSound(path, 0, WAVEFORM_RATE, channels);
  await runProgram(tools.ffmpeg, buildWaveformArgs(path, WAVEFORM_RATE, width, heard), { take, writer: heard.start }).catch(failed);
  return { peaks: peaks.subarray(0, used), bucketsPerSecond, durationSeconds: count / width / WAVEFORM_RATE };
}

/** The filters that let a sound of a known rate run faster or slower, which `atempo` does by at most a factor of two. */
function speedFilters(sampleRate: number, speed: number, maintainPitch: boolean): string[] {
  if (Math.abs(speed - 1) <= 0.0001) return [];
  if (!maintainPitch) return [`asetrate=${Math.round(sampleRate * speed)}`, `aresample=${sampleRate}`];
  const filters: string[] = [];
  let rest = speed;
  for (; rest > 2; rest /= 2) filters.push('atempo=2.0');
  for (; rest < 0.5; rest *= 2) filters.push('atempo=0.5');
  return [...filters, `atempo=${rest.toFixed(6)}`];
}

/** Seconds of the file to start at, and of the result to give. */
export function buildAudioDecodeArgs(
  inputPath: string, startSeconds: number, durationSeconds: number, sampleRate: number, channels: number, speed = 1, maintainPitch = true,
  { input, filters }: HeardSound = {
    input: ['-ss', Math.max(0, startSeconds).toFixed(4), ...inputArgs(inputPath)],
    filters: ['-af', [soundFrom(startSeconds, 0, sampleRate), ...speedFilters(sampleRate, speed, maintainPitch)].join()],
  },
): string[] {
  return [
    '-hide_banner', '-loglevel', 'error', ...input, ...filters,
    '-t', Math.max(0.001, durationSeconds).toFixed(4),
    '-f', 'f32le', '-acodec', 'pcm_f32le', '-ac', String(channels), '-ar', String(sampleRate), 'pipe:1',
  ];
}

/** A stretch of all that a file's streams hold together, one array for each channel: any of them may have heard what another file did. */
export async function decodeAudioRange(
  path: string, startSeconds: number, durationSeconds: number, sampleRate: number, channels: number, speed = 1, maintainPitch = true,
  tools = DEFAULT_TOOLS,
): Promise<Float32Array[]> {
  const { audio, beginning } = await knownMedia.sound(path);
  // A film begins with its first picture, just after its sound in many phones' files.
  const from = beginning + startSeconds;
  const all = Array.from({ length: audio.reduce((sum, stream) => sum + stream.channels, 0) }, (_, channel) => channel);
  const heard = await heardSound(path, from, sampleRate, all, ...speedFilters(sampleRate, speed, maintainPitch));
  const args = buildAudioDecodeArgs(path, from, durationSeconds, sampleRate, channels, speed, maintainPitch, heard);
  const chunks: Buffer[] = [];
  await runProgram(tools.ffmpeg, args, { take: (chunk) => { chunks.push(chunk); }, writer: heard.start }).catch(({ message }: Error) => {
    throw new MessageError(markMessage('audio decode failed: {reason}'), { reason: message });
  });
  const samples = samplesIn(new Uint8Array(Buffer.concat(chunks)));
  const length = Math.floor(samples.length / channels);
  return Array.from({ length: channels }, (_, channel) => Float32Array.from({ length }, (_sample, i) => samples[i * channels + channel]!));
}
