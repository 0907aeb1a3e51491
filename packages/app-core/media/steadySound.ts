import type { ChildProcess } from 'node:child_process';
import type { AudioStreamInfo } from '../../../src/core/model/media';
import { startProgram } from './programs';
import { DEFAULT_TOOLS } from './tools';

/** Codecs of television, where stereo and surround sound follow each other in one stream. */
const CHANGING: readonly string[] = ['ac3', 'eac3', 'aac', 'aac_latm'];

/** What an FFmpeg reads some of a file's streams of sound from. */
export interface SteadySound {
  input: readonly string[];
  /** The streams by the names that FFmpeg's filters and `-map` have for them. */
  names: readonly string[];
  /** What is left to do before further filters. */
  filters: readonly string[];
  /** Starts whoever writes to the reader's standard input, where that is what it reads. */
  start?: () => ChildProcess;
}

/**
 * Where a stream changes its channels, FFmpeg begins its filters anew: those that put sound at its time would fill up all the time before
 * once more. So another FFmpeg first makes such sound even, and hands it on with its times. `input`: the arguments that open the file.
 * `begin`: the filters that cut off what lies before the wanted sound.
 */
export function steadySound(input: readonly string[], streams: readonly AudioStreamInfo[], begin?: string): SteadySound {
  const filters = begin ? [begin] : [];
  const names = streams.map(({ index }) => `0:${index}`);
  if (!streams.some(({ codec }) => CHANGING.includes(codec))) return { input, names, filters };
  const even = streams.flatMap(({ layout }, i) => ['-map', names[i]!, `-filter:a:${i}`, [...filters, `aformat=flt:channel_layouts=${layout}`].join()]);
  return {
    input: ['-copyts', '-f', 'nut', '-i', 'pipe:0'],
    names: streams.map((_, i) => `0:${i}`),
    filters: [],
    start: () => startProgram(
      DEFAULT_TOOLS.ffmpeg, ['-hide_banner', '-loglevel', 'error', ...input, ...even, '-c:a', 'pcm_f32le', '-f', 'nut', 'pipe:1'], ['ignore', 'pipe', 'ignore'],
    ),
  };
}
