import { execFile } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { promisify } from 'node:util';
import { flushedBy } from '../../../../packages/app-core/files/testing';
import { probeMedia } from '../../../../packages/app-core/media/probe';
import { exportListServices } from '../../services/exportList';
import type { TestContext as Running } from 'vitest';
import { expect, test } from 'vitest';
import { wavHeader, wavSamples } from '../../../../renderer/audio/wav';
import { applyFormat, EXPORT_FORMATS, formatById } from '../../../core/export/exportFormats';
import { PREVIEW } from '../../../core/export/exportJob';
import type { ExportJob, ExportJobRequest, FilePicture, ToneStretch } from '../../../core/export/exportJob';
import type { ExportSettings } from '../../../core/export/exportSettings';
import { applyPreset, EXPORT_PRESETS } from '../../../core/export/exportPresets';
import { defaultExportSettings } from '../../../core/export/exportSettings';
import { estimateFileSize } from '../../../core/export/fileSize';
import { sentPixels, sentSize } from '../../../core/export/pictures';
import { bytesOfPictures } from '../../../core/export/planes';
import type { FileStretch, HostRequest } from '../../../core/host/renderRequest';
import type { Rational } from '../../../core/time/rational';
import { framesToSeconds, rational } from '../../../core/time/rational';
import { unescapeXml } from '../../../core/text/xml';
import { TestContext } from '../../services/testContext';
import { createHost } from '../index';
import { reasonOf } from '../../router';
import { failureOf } from './ffmpegOutput';
import { LOUDNESS_METER, measuredLoudness } from './loudness';

const execute = promisify(execFile);

const SIZE = [256, 144] as const;
const RED = { rgba: [255, 0, 0, 255], yuv420p: [63, 102, 240] } as const;

/** Red, with the frame's number in a strip along the upper edge: 16 blocks, the lowest bit on the left, white for 1. */
function draw(frame: number, width: number, height: number, pixels: 'rgba' | 'yuv420p'): Uint8Array {
  const isLit = (x: number) => (frame >> Math.floor(x / width * 16)) % 2 === 1;
  const area = width * height;
  const strip = Math.ceil(height / 24) * 2;
  const red = RED[pixels];
  const bytes = new Uint8Array(area * (pixels === 'rgba' ? 4 : 1.5));
  for (let at = 0; at < area; at++) {
    const isStrip = at < strip * width;
    const light = isLit(at % width) ? 255 : 0;
    if (pixels === 'rgba') bytes.set(isStrip ? [light, light, light, 255] : red, at * 4);
    else bytes[at] = isStrip ? light : red[0];
  }
  if (pixels === 'rgba') return bytes;
  const grey = strip * width / 4;
  return bytes.fill(red[1], area, area * 1.25).fill(red[2], area * 1.25).fill(128, area, area + grey).fill(128, area * 1.25, area * 1.25 + grey);
}

/** A steady tone as a WAV file, second by second. */
function* soundOf(seconds: number, peak: (second: number) => number = () => 0.25): Generator<Uint8Array, undefined> {
  const length = Math.round(seconds * 48_000);
  yield wavHeader(length, 48_000);
  for (let done = 0; done < length; done += 48_000) {
    const samples = Float32Array.from({ length: Math.min(48_000, length - done) }, (_, at) => Math.sin((done + at) / 10) * peak((done + at) / 48_000));
    yield wavSamples([samples, samples]);
  }
  return undefined;
}

interface Film {
  /** How its id begins. */
  kind?: string;
  /** Frames of the sequence. */
  start?: number;
  length?: number;
  timebase?: Rational;
  /** Of the sequence. */
  size?: readonly [width: number, height: number];
  reads?: string[];
  begins?: FilePicture;
  tones?: ToneStretch[];
  /** Answers in place of the window's usual ones. */
  answer?(request: HostRequest): unknown;
}

/** The advanced editor's exports, with a window that draws red films. */
class Studio {
  readonly context = new TestContext();
  jobs: ExportJob[] = [];
  private answer: (request: HostRequest) => unknown = () => null;
  private readonly listeners = new Set<() => void>();
  private readonly host: ReturnType<typeof createHost>;

  constructor({ onTestFinished }: Running) {
    const { editor } = this.context;
    editor.send = (event, payload) => {
      if (event === 'progress:sx-request') void this.respond(payload as HostRequest);
      if (event === 'progress:sx-exports') this.jobs = payload as ExportJob[];
      for (const listener of this.listeners) listener();
    };
    this.host = createHost(this.context);
    onTestFinished(async () => {
      await this.close();
      this.context.dispose();
    });
  }

  /** Resolves when nothing is under way any more. */
  close = () => this.host.dispose();

  at = (name: string) => this.context.at(`Videos/${name}`);
  get files(): string[] {
    return readdirSync(this.at('')).sort();
  }

  call(name: string, ...args: unknown[]): Promise<unknown> {
    return Promise.resolve(this.host.handlers[`sx:${name}`]!(args));
  }

  until(isTrue: () => boolean): Promise<void> {
    return new Promise((resolve) => {
      const look = () => {
        if (isTrue() && this.listeners.delete(look)) resolve();
      };
      this.listeners.add(look);
      look();
    });
  }

  /** Asks for an export and answers its id. */
  async start(given: Partial<ExportSettings>, { kind = 'exp_', length = 10, start = 0, timebase = rational(25), size = SIZE, reads = [], begins, tones, answer }: Film = {}): Promise<string> {
    const settings = defaultExportSettings({ width: size[0], height: size[1], ...given });
    settings.outputPath ||= this.at(`film${formatById(settings.format).extension}`);
    const { width, height } = sentSize({ frameWidth: size[0], frameHeight: size[1] }, settings);
    const sound = soundOf(framesToSeconds(length, timebase));
    this.answer = (request) => {
      const own = answer?.(request);
      if (own !== undefined) return own;
      if (request.kind === 'frame') return draw(request.frame, width, height, sentPixels(settings));
      return request.kind === 'audio' ? sound.next().value ?? null : null;
    };
    const id = `${kind}${this.jobs.length}`;
    await this.call('exports.start', {
      id, sequenceId: 'film', settings, startFrame: start, endFrame: start + length, renderWidth: width, renderHeight: height, timebase, reads, begins, tones, pixels: sentPixels(settings),
    } satisfies ExportJobRequest);
    return id;
  }

  /** Has a film exported, and answers how that ended. */
  async exported(given: Partial<ExportSettings>, film?: Film): Promise<ExportJob> {
    const id = await this.start(given, film);
    const job = () => this.jobs.find((other) => other.id === id);
    await this.until(() => job()?.finishedAt !== undefined);
    return job()!;
  }

  private async respond(request: HostRequest): Promise<void> {
    const { requestId } = request;
    const respond = this.host.handlers['sx:respond']!;
    try {
      const value = await this.answer(request);
      if (value instanceof Uint8Array) this.context.uploads.deliver(requestId, [value]);
      else respond({ requestId, value });
    } catch (error) {
      respond({ requestId, value: null, error: (error as Error).message });
    }
  }
}

const from = (first: number, many: number) => Array.from({ length: many }, (_, i) => first + i);
const ffmpeg = async (...args: string[]) => (await execute('ffmpeg', ['-v', 'error', ...args, '-'], { encoding: 'buffer' })).stdout;

/** What another program finds in a film. */
async function probed(file: string) {
  const { stdout } = await execute('ffprobe', ['-v', 'error', '-show_streams', '-show_format', '-of', 'json', file]);
  const found = JSON.parse(stdout) as { streams: Record<string, string | number>[]; format: { duration?: string; tags?: Record<string, string> } };
  const stream = (kind: string) => found.streams.find(({ codec_type: type }) => type === kind);
  return { ...found, video: stream('video'), audio: stream('audio'), subtitle: stream('subtitle') };
}

/** What is in a film, which is read once for all of it: its length, and red, green and blue of 16 × 12 areas of each picture, as people see them. */
async function watched(film: string) {
  const { stdout, stderr } = await execute('ffmpeg', [
    '-hide_banner', '-nostats', '-i', film, '-vf', 'scale=16:12:flags=area', '-fps_mode', 'passthrough', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-',
  ], { encoding: 'buffer' });
  const [said = ''] = stderr.toString().split('Stream mapping:');
  const [, hours, minutes, seconds] = /Duration: (\d+):(\d+):([\d.]+)/.exec(said)?.map(Number) ?? [];
  return {
    hasSound: / Audio: /.test(said), seconds: hours! * 3600 + minutes! * 60 + seconds!,
    pictures: from(0, stdout.length / 576).map((i) => stdout.subarray(i * 576, i * 576 + 576)),
  };
}

const smallPictures = async (film: string) => (await watched(film)).pictures;

/** The number in the strip along its upper edge. */
const numberOn = (picture: Buffer) => from(0, 16).reduce((sum, bit) => sum + (picture[bit * 3]! > 125 ? 2 ** bit : 0), 0);

/** The colour of a place in the first picture, in shares of its size, as people see it. */
const colorAt = async (file: string, x: number, y: number) =>
  [...await ffmpeg('-i', file, '-frames:v', '1', '-vf', `crop=2:2:iw*${x}:ih*${y}`, '-f', 'rawvideo', '-pix_fmt', 'rgb24')].slice(0, 3);

test.concurrent.for(EXPORT_FORMATS.map(({ id }) => id))('%s: a film in its order and its colours, with its sound, whatever is chosen', async (id, running) => {
  const studio = new Studio(running);
  const { kind, extension, pixelFormats, profiles = [], levels = [], bitrateModes = [], muxers = [], supportsAudio } = formatById(id);
  const first = applyFormat(defaultExportSettings(), id);
  const pick = <Value>(values: readonly Value[], i: number): Value | undefined => values[i % values.length];
  for (let i = 0; i < Math.max(1, profiles.length, levels.length, pixelFormats.length, bitrateModes.length); i++) {
    const chosen: Partial<ExportSettings> = {
      profile: pick(profiles, i)?.value, pixelFormat: pick(pixelFormats, i)?.value ?? '', level: pick(levels, i), bitrateMode: pick(bitrateModes, i) ?? 'CBR',
      muxer: pick(muxers, i)?.value, audioCodec: pick(['aac', 'flac', 'pcm_f32le', 'libopus', 'libmp3lame', 'pcm_s16le', 'pcm_s24le'], i),
      audioSampleRate: pick([48_000, 96_000, 44_100, 32_000], i)!, audioChannels: pick([2, 1, 6], i)!,
    };
    const what = JSON.stringify(chosen);
    const job = await studio.exported({ ...first, ...chosen, width: SIZE[0], height: SIZE[1] }, { start: 3 });
    expect(job.error, what).toBe(undefined);
    const isSequence = kind === 'image-sequence';
    const film = studio.at(isSequence ? `film_%05d${extension}` : `film${extension}`);
    // Transport streams begin with what their sound's encoder needs.
    const lasts = (seconds: number) => expect(Math.abs(seconds - 0.4), what).toBeLessThan(0.08);
    if (kind === 'audio') {
      const { video, audio, format } = await probed(film);
      expect([video !== undefined, audio !== undefined], what).toEqual([false, supportsAudio]);
      lasts(Number(format.duration));
      continue;
    }
    const { pictures, hasSound, seconds } = await watched(film);
    expect(hasSound, what).toBe(supportsAudio);
    if (!isSequence) lasts(seconds);
    expect(pictures.map(numberOn), what).toEqual(from(3, 10));
    expect([...pictures[0]!.subarray(-3)], what).toEqual([expect.closeTo(255, -1.3), expect.closeTo(0, -1.3), expect.closeTo(0, -1.3)]);
  }
});

test.concurrent.for([2, 1])('a sound of %i channels gets just the loudness that is asked for, unless its peaks are in the way', async (audioChannels, running) => {
  const studio = new Studio(running);
  const loudnessAt = async (targetLufs: number) => {
    const loudnessNormalization = { enabled: true, targetLufs, truePeakDb: -6 };
    const job = await studio.exported({ ...applyFormat(defaultExportSettings(), 'wav'), audioChannels, effects: { loudnessNormalization } }, { length: 100 });
    expect(job.error).toBe(undefined);
    const { stderr } = await execute('ffmpeg', ['-hide_banner', '-nostats', '-i', studio.at('film.wav'), '-af', LOUDNESS_METER, '-f', 'null', '-']);
    return measuredLoudness(stderr.split('\n'))!;
  };
  expect(Math.abs((await loudnessAt(-23)).lufs + 23)).toBeLessThan(0.15);
  expect((await loudnessAt(-3)).truePeak).toBeLessThan(-5.5);
});

test.concurrent.for([[2, -7], [1, -10]] as const)('a sound of %i channels whose peaks are held down meets its loudness, too', async ([audioChannels, targetLufs], running) => {
  const studio = new Studio(running);
  const sound = soundOf(24, (second) => (second % 6 >= 5 ? 0.9 : 0.2));
  const loudnessNormalization = { enabled: true, targetLufs, truePeakDb: -1 };
  // Trying it takes as long as the encoding, and shows so.
  const tried = studio.until(() => studio.jobs.some(({ status, progress }) => status === 'rendering' && progress > 0.94));
  const job = await studio.exported({ ...applyFormat(defaultExportSettings(), 'wav'), audioChannels, effects: { loudnessNormalization } }, {
    length: 600, answer: ({ kind }) => (kind === 'audio' ? sound.next().value ?? null : undefined),
  });
  expect(job.error).toBe(undefined);
  await tried;
  const { stderr } = await execute('ffmpeg', ['-hide_banner', '-nostats', '-i', studio.at('film.wav'), '-af', LOUDNESS_METER, '-f', 'null', '-']);
  const { lufs, truePeak } = measuredLoudness(stderr.split('\n'))!;
  // Left to itself, levelling stays 0.6 below.
  expect(Math.abs(lufs - targetLufs)).toBeLessThan(0.45);
  expect(truePeak).toBeLessThan(-0.8);
});

test.concurrent('talk with pauses meets its loudness although a door slams in it', async (running) => {
  const studio = new Studio(running);
  const sound = soundOf(24, (second) => (second % 12 < 0.04 ? 0.95 : second % 12 < 6 ? 0.08 : 0.02));
  const loudnessNormalization = { enabled: true, targetLufs: -20, truePeakDb: -1 };
  const job = await studio.exported({ ...applyFormat(defaultExportSettings(), 'wav'), effects: { loudnessNormalization } }, {
    length: 600, answer: ({ kind }) => (kind === 'audio' ? sound.next().value ?? null : undefined),
  });
  expect(job.error).toBe(undefined);
  const { stderr } = await execute('ffmpeg', ['-hide_banner', '-nostats', '-i', studio.at('film.wav'), '-af', LOUDNESS_METER, '-f', 'null', '-']);
  const { lufs, truePeak } = measuredLoudness(stderr.split('\n'))!;
  expect([Math.abs(lufs + 20) < 0.15, truePeak < -0.9, / 48000 Hz/.test(stderr)]).toEqual([true, true, true]);
});

test.concurrent.for([0.25, 0])('a line-up tone keeps its level, and the film behind it, whose peaks are %d, gets the loudness that is asked for', async (peak, running) => {
  const studio = new Studio(running);
  const sound = soundOf(8, (second) => (second < 3 ? 0.1 : peak));
  const loudnessNormalization = { enabled: true, targetLufs: -23, truePeakDb: -1 };
  const job = await studio.exported({ ...applyFormat(defaultExportSettings(), 'wav'), effects: { loudnessNormalization } }, {
    length: 200, tones: [{ from: 0, to: 3 }], answer: ({ kind }) => (kind === 'audio' ? sound.next().value ?? null : undefined),
  });
  expect(job.error).toBe(undefined);
  const part = async (...range: string[]) => {
    const { stderr } = await execute('ffmpeg', ['-hide_banner', '-nostats', ...range, '-i', studio.at('film.wav'), '-af', LOUDNESS_METER, '-f', 'null', '-']);
    return measuredLoudness(stderr.split('\n'));
  };
  expect((await part('-t', '3'))!.truePeak).toBeCloseTo(-20, 0);
  const film = await part('-ss', '3.1');
  expect(film && Math.abs(film.lufs + 23) < 0.15).toBe(peak > 0 ? true : undefined);
});

test.concurrent.for(['wav', 'h264'])('%s: a long sound that is mixed before its loudness is known moves the progress on', async (format, running) => {
  const studio = new Studio(running);
  const seen: number[] = [];
  const answer = ({ kind }: HostRequest) => void (kind === 'audio' && seen.push(studio.jobs[0]?.progress ?? 0));
  const loudnessNormalization = { enabled: true, targetLufs: -23, truePeakDb: -1 };
  await studio.exported({ ...applyFormat(defaultExportSettings(), format), width: SIZE[0], height: SIZE[1], effects: { loudnessNormalization } }, { length: 250, answer });
  // The header, ten seconds, and the end.
  expect(seen).toHaveLength(12);
  expect(seen).toEqual(seen.toSorted((one, other) => one - other));
  expect(new Set(seen).size).toBeGreaterThan(9);
  expect(seen.at(-1)).toBeCloseTo(format === 'wav' ? 0.9 : 0.2, 1);
});

/** What another program calls the formats' codecs. */
const CODECS: Readonly<Record<string, string>> = {
  h264: 'h264', hevc: 'hevc', prores: 'prores', dnxhr: 'dnxhd', 'mxf-op1a': 'dnxhd', webm: 'vp9', gif: 'gif', 'png-sequence': 'png', 'tiff-sequence': 'tiff', 'jpeg-sequence': 'mjpeg',
  'dpx-sequence': 'dpx', wav: 'pcm_s24le', aac: 'aac', mp3: 'mp3',
};

test.concurrent.for(EXPORT_PRESETS.map(({ id }) => id))('the preset %s makes what it names', async (id, running) => {
  const studio = new Studio(running);
  const settings = applyPreset(defaultExportSettings(), id);
  const { kind, extension, supportsAudio } = formatById(settings.format);
  // A quarter of its sides, which takes a tenth of the time.
  const [width, height] = [settings.width, settings.height].map((side) => 2 * Math.round(side / 8)) as [number, number];
  const job = await studio.exported({ ...settings, width, height }, { size: [width, height], length: 3 });
  expect([job.status, job.error]).toEqual(['done', undefined]);
  const { video, audio } = await probed(studio.at(kind === 'image-sequence' ? `film_%05d${extension}` : `film${extension}`));
  expect((kind === 'audio' ? audio : video)?.codec_name).toBe(CODECS[settings.format]);
  expect(audio !== undefined).toBe(supportsAudio);
  if (kind === 'audio') return;
  expect([video?.width, video?.height, video?.r_frame_rate]).toEqual([width, height, '25/1']);
  if (settings.format === 'dpx-sequence') expect([video?.color_primaries, video?.color_transfer]).toEqual(['bt709', 'bt709']);
  if (/^(h264|hevc|prores|dnxhr|webm)$/.test(settings.format)) expect([video?.color_space, video?.color_primaries, video?.color_transfer]).toEqual(['bt709', 'bt709', 'bt709']);
});

const RATES = [rational(24_000, 1001), rational(25), rational(30), rational(60_000, 1001)];

test.concurrent.for(RATES)('a film of %o frames lasts as long at every other rate', async (timebase, running) => {
  const studio = new Studio(running);
  for (const frameRate of RATES) {
    const length = Math.round(timebase.num / timebase.den);
    const job = await studio.exported({ frameRate, audioCodec: 'pcm_s16le', muxer: 'mov' }, { timebase, length });
    const { video, audio } = await probed(studio.at('film.mp4'));
    const lasts = framesToSeconds(length, timebase);
    expect([job.status, video?.r_frame_rate]).toEqual(['done', `${frameRate.num}/${frameRate.den}`]);
    for (const stream of [video, audio]) expect(Math.abs(Number(stream?.duration) - lasts)).toBeLessThan(0.6 * frameRate.den / frameRate.num);
  }
});

test.for(['dnxhr_lb', 'dnxhr_sq', 'dnxhr_hq', 'dnxhr_hqx', 'dnxhr_444'])('a film in %s is as large as the dialog says', async (profile, running) => {
  const studio = new Studio(running);
  const settings = { format: 'dnxhr', muxer: undefined, profile, exportAudio: false, width: 1280, height: 720 };
  await studio.exported(settings, { length: 5, size: [1280, 720] });
  expect(statSync(studio.at('film.mov')).size / estimateFileSize(defaultExportSettings(settings), 0.2)).toBeCloseTo(1, 1);
});

/** Coloured light that moves over a wall, with the grain of a camera. */
function film(frame: number, [width, height]: readonly [number, number]): Uint8Array {
  const wave = (at: number, x: number, y: number) => 127 + 90 * Math.sin((x * at + y * (4 - at) + frame * 5) / 90);
  return Uint8Array.from({ length: width * height * 4 }, (_, at) => {
    const [pixel, channel] = [at >> 2, at & 3];
    return channel === 3 ? 255 : wave(channel + 1, pixel % width, Math.floor(pixel / width)) + Math.random() * 8;
  });
}

test('a filmed scene makes an animated GIF about as large as the dialog says', async (running) => {
  const studio = new Studio(running);
  const size = [640, 360] as const;
  const settings = { ...applyFormat(defaultExportSettings(), 'gif'), width: size[0], height: size[1] };
  const { error } = await studio.exported(settings, { length: 5, size, answer: (request) => (request.kind === 'frame' ? film(request.frame, size) : undefined) });
  const share = statSync(studio.at('film.gif')).size / estimateFileSize(settings, 0.2);
  expect([error, share > 0.6, share < 1.6]).toEqual([undefined, true, true]);
});

test('a fast GIF plays as fast, and the best quality is a film too', async (running) => {
  const studio = new Studio(running);
  const { error } = await studio.exported({ ...applyFormat(defaultExportSettings(), 'gif'), width: 256, height: 144, frameRate: rational(60) }, { timebase: rational(60), length: 60 });
  const { format: { duration } } = await probed(studio.at('film.gif'));
  expect([error, Number(duration)]).toEqual([undefined, expect.closeTo(1, 1)]);
  expect(await studio.exported({ bitrateMode: 'CQ', quality: 0 })).toMatchObject({ status: 'done' });
});

test.for([[44_100, 25], [96_000, 15], [48_000, 12]])('DNxHR lies in MXF at %i Hz and %i frames a second', async ([audioSampleRate, fps], running) => {
  const studio = new Studio(running);
  const outputPath = studio.at('film.mxf');
  const settings = { ...applyFormat(defaultExportSettings(), 'dnxhr'), width: 256, height: 144, outputPath, audioSampleRate, frameRate: rational(fps!) };
  const job = await studio.exported(settings, { timebase: rational(fps!), length: fps });
  expect([job.error, Number((await probed(outputPath)).format.duration)]).toEqual([undefined, expect.closeTo(1, 1)]);
});

test('ProRes 4444 has colours for every pixel, and whatever has alpha is 4444', async (running) => {
  const studio = new Studio(running);
  const found: unknown[] = [];
  for (const [profile, pixelFormat] of [['4', 'yuv422p10le'], ['2', 'yuva444p10le'], ['2', 'yuv422p10le']]) {
    await studio.exported({ ...applyFormat(defaultExportSettings(), 'prores'), width: 256, height: 144, profile, pixelFormat }, { length: 3 });
    const { video } = await probed(studio.at('film.mov'));
    found.push(`${video?.codec_tag_string} ${video?.pix_fmt}`);
  }
  expect(found).toEqual(['ap4h yuv444p12le', 'ap4h yuva444p12le', 'apcn yuv422p10le']);
});

test.for<string[]>([['h264', 'tt', 'bb'], ['hevc', 'tb', 'bt'], ['prores', 'tb', 'bt'], ['quicktime-animation', 'tb', 'bt']])('%s says which field comes first', async ([format, ...orders], running) => {
  const studio = new Studio(running);
  const found: unknown[] = [];
  for (const fieldOrder of ['upper-first', 'lower-first'] as const) {
    await studio.exported({ ...applyFormat(defaultExportSettings(), format!), width: 256, height: 144, fieldOrder }, { length: 3 });
    found.push((await probed(studio.at(`film${formatById(format!).extension}`))).video?.field_order);
  }
  expect(found).toEqual(orders);
});

test('a film with fields that is as high as American tapes can be H.264', async (running) => {
  const studio = new Studio(running);
  const size: [number, number] = [180, 486];
  const { error } = await studio.exported({ width: size[0], height: size[1], fieldOrder: 'lower-first' }, { size, length: 3 });
  expect([error, (await probed(studio.at('film.mp4'))).video?.height]).toEqual([undefined, 486]);
});

test.for(['rec2020', 'linear'] as const)('a film of a sequence that works in %s says in which colours it was drawn', async (colorSpace, running) => {
  const studio = new Studio(running);
  await studio.exported({ colorSpace }, { length: 3 });
  const { video } = await probed(studio.at('film.mp4'));
  expect([video?.color_space, video?.color_primaries, video?.color_transfer]).toEqual(['bt709', 'bt709', 'bt709']);
  expect(await colorAt(studio.at('film.mp4'), 0.5, 0.9)).toEqual([expect.closeTo(255, -1), expect.closeTo(0, -1), expect.closeTo(0, -1)]);
});

test('the level that was chosen is the film’s, where it is large enough', async (running) => {
  const studio = new Studio(running);
  const found: unknown[] = [];
  for (const [format, level] of [['hevc', '5.1'], ['hevc', '4.2'], ['h264', '5.1']]) {
    await studio.exported({ ...applyFormat(defaultExportSettings(), format!), width: 256, height: 144, level }, { length: 3 });
    found.push((await probed(studio.at('film.mp4'))).video?.level);
  }
  // HEVC multiplies it by 30. It has no 4.2, and finds its own.
  expect(found).toEqual([153, 120, 51]);
});

test('names are drawn as they are written, and add nothing else', async (running) => {
  const studio = new Studio(running);
  const draws = async (text: string) => {
    const job = await studio.exported({
      format: 'png-sequence', effects: { nameOverlay: { enabled: true, text, position: 'Top Left', size: 200, opacity: 100 } },
    }, { size: [1024, 144], length: 1 });
    expect([text, job.error]).toEqual([text, undefined]);
    return ffmpeg('-i', studio.at('film_00001.png'), '-vf', 'crop=256:60:0:20,format=gray', '-f', 'rawvideo');
  };
  const apostrophe = await draws('Tom\'s');
  expect(apostrophe.equals(await draws('Toms'))).toBe(false);
  const texts = ['100% real', '%{pts}', String.raw`a\b`, 'Take: 1', 'a, b; [c]', 'x\',drawbox=c=blue:t=fill,drawtext=text=\''];
  for (const text of texts) {
    const picture = await draws(text);
    expect([text, picture.includes(255), (await colorAt(studio.at('film_00001.png'), 0.5, 0.9))]).toEqual([text, true, [expect.closeTo(255, -1), 0, 0]]);
  }
});

test.for(['Our summer by the sea 2026', 'OUR SUMMER BY THE SEA 2026'])('the name %s is whole in an upright film', async (text, running) => {
  const studio = new Studio(running);
  const job = await studio.exported({
    format: 'png-sequence', effects: { nameOverlay: { enabled: true, text, position: 'Bottom Left', size: 50, opacity: 100 } },
  }, { size: [1080, 1920], length: 1 });
  expect(job.error).toBeUndefined();
  const isRed = async (x: number) => (await colorAt(studio.at('film_00001.png'), x, 1 - 30 / 1920)).join() === '254,0,0';
  expect([await isRed(0.7), await isRed(0.995)]).toEqual([false, true]);
});

test('a picture in another shape is fitted, cropped and covered by others in its own colours', async (running) => {
  const studio = new Studio(running);
  const logo = studio.at('100% \'logo\': a.png');
  await execute('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=0xff0000:s=64x64', '-frames:v', '1', '-update', '1', `file:${logo}`]);
  const yuvAt = async (x: number, y: number) =>
    [...await ffmpeg('-i', studio.at('film.mp4'), '-frames:v', '1', '-vf', `crop=2:2:iw*${x}:ih*${y}`, '-f', 'rawvideo', '-pix_fmt', 'yuv444p')].filter((_, i) => i % 4 === 0);
  const red = [63, 102, 240];
  const near = (color: number[], expected: number[]) => expect(color.map((value, i) => Math.abs(value - expected[i]!) < 3), color.join()).toEqual([true, true, true]);
  const image = { enabled: true, path: logo, position: 'Top Right', offsetX: 0, offsetY: 0, size: 50, opacity: 100 };
  for (const pixelFormat of ['yuv420p', 'yuv422p']) {
    await studio.exported({ pixelFormat, crop: { left: 3, top: 30, right: 0, bottom: 5 }, effects: { imageOverlay: image } }, { size: [144, 144], length: 2 });
    // Beside an upright picture lies black.
    near(await yuvAt(0.5, 0.5), red);
    near(await yuvAt(0.95, 0.02), red);
    near(await yuvAt(0.02, 0.9), [16, 128, 128]);
    for (const effects of [{}, { sdrConform: { enabled: true, brightness: 0, contrast: 0, softness: 0 } }]) {
      await studio.exported({ pixelFormat, scaleMode: 'scale-to-fill', effects }, { size: [144, 144], length: 2 });
      near(await yuvAt(0.02, 0.9), red);
    }
  }
});

test('a film as high as what is left without its bars is filled by that', async (running) => {
  const studio = new Studio(running);
  const job = await studio.exported({ height: 72, crop: { left: 0, top: 36, right: 0, bottom: 36 } }, { length: 2 });
  expect(job.error).toBe(undefined);
  const red = [expect.closeTo(255, -1), expect.closeTo(0, -1), expect.closeTo(0, -1)];
  for (const [x, y] of [[0.01, 0.5], [0.98, 0.5], [0.5, 0.02], [0.5, 0.95]] as const) expect(await colorAt(studio.at('film.mp4'), x, y)).toEqual(red);
});

test('beside a film with alpha nothing lies, unless black is wanted there', async (running) => {
  const studio = new Studio(running);
  const found: (number | undefined)[] = [];
  for (const scaleMode of ['scale-to-fit', 'scale-to-fit-with-black'] as const) {
    await studio.exported({ format: 'png-sequence', pixelFormat: 'rgba', width: 288, height: 144, scaleMode }, { size: [144, 144], length: 1 });
    found.push((await ffmpeg('-i', studio.at('film_00001.png'), '-f', 'rawvideo', '-pix_fmt', 'rgba'))[3]);
  }
  expect(found).toEqual([0, 255]);
});

test('a preview in WebM keeps what is transparent, and says so', async (running) => {
  const studio = new Studio(running);
  const clear = new Uint8Array(256 * 144 * 4);
  await studio.exported({ ...applyFormat(defaultExportSettings(), 'webm'), width: SIZE[0], height: SIZE[1], pixelFormat: 'yuva420p' }, { length: 2, answer: ({ kind }) => (kind === 'frame' ? clear : undefined) });
  const film = studio.at('film.webm');
  const { video } = await probeMedia(film);
  const pixels = await ffmpeg('-c:v', 'libvpx-vp9', '-i', film, '-f', 'rawvideo', '-pix_fmt', 'rgba');
  expect([video?.hasAlpha, pixels[3]]).toEqual([true, 0]);
});

test('oblong pixels stay as they are, and become square in a film of another shape, which they fill', async (running) => {
  const studio = new Studio(running);
  const pixelAspect = rational(4, 3);
  const found = async (width: number, height: number) => {
    await studio.exported({ width, height, pixelAspect }, { size: [192, 144], length: 2 });
    const { video } = await probed(studio.at('film.mp4'));
    return [video!.width, video!.height, video!.sample_aspect_ratio ?? '1:1', await colorAt(studio.at('film.mp4'), 0.01, 0.5)];
  };
  const red = [expect.closeTo(255, -1), expect.closeTo(0, -1), expect.closeTo(0, -1)];
  expect(await found(192, 144)).toEqual([192, 144, '4:3', red]);
  expect(await found(256, 144)).toEqual([256, 144, '1:1', red]);
});

test('an MXF film of oblong pixels is shown as wide as it is, under its title', async (running) => {
  const studio = new Studio(running);
  const settings = { ...applyFormat(defaultExportSettings(), 'mxf-op1a'), width: 270, height: 144, pixelAspect: rational(4, 3), metadata: { title: 'Take 1' } };
  expect((await studio.exported(settings, { size: [270, 144], length: 2 })).error).toBe(undefined);
  const { stdout } = await execute('ffprobe', ['-v', 'error', '-show_entries', 'stream=display_aspect_ratio:format_tags=material_package_name', '-of', 'csv=p=0', studio.at('film.mxf')]);
  expect(stdout.split('\n')).toEqual(expect.arrayContaining(['5:2', 'Take 1']));
});

test('what could never become a film is refused with the reason', async (running) => {
  const studio = new Studio(running);
  writeFileSync(studio.at('take.mp4'), 'precious');
  writeFileSync(studio.at('shot_00007.png'), 'precious');
  symlinkSync(studio.at('take.mp4'), studio.at('link.mp4'));
  const reads = [studio.at('take.mp4'), studio.at('shot_00007.png')];
  const refusals: [Partial<ExportSettings>, Film, RegExp][] = [
    [{}, { length: 0 }, /holds no frames/],
    [{}, { length: -5 }, /holds no frames/],
    [{ format: 'wav', exportAudio: false }, {}, /neither picture nor sound/],
    [{ format: 'mxf-op1a', exportVideo: false }, {}, /needs a picture/],
    [{ format: 'dnxhr', width: 254 }, {}, /at least 256 × 120/],
    [{ setStartTimecode: 'ten o’clock' }, {}, /start timecode/],
    [{ setStartTimecode: '01:00:00:25' }, {}, /start timecode/],
    [{ setStartTimecode: '01:00:00;10' }, {}, /start timecode/],
    [{ crop: { left: 200, top: 0, right: 56, bottom: 0 } }, {}, /nothing of the picture/],
    [{ format: 'avi', muxer: undefined, captions: { mode: 'embed' } }, {}, /can’t hold captions/],
    [{ outputPath: studio.at('link.mp4') }, {}, /take.mp4 is part of this project/],
    [{ format: 'png-sequence', outputPath: studio.at('shot.png') }, {}, /shot_00007.png is part of this project/],
    [{ outputPath: 'film.mp4' }, {}, /absolute/],
    [{ outputPath: studio.at('take.mp4/film.mp4') }, {}, /not a directory|exist/i],
  ];
  for (const [settings, film, reason] of refusals) await expect(studio.start(settings, { reads, ...film })).rejects.toThrow(reason);
  expect([studio.jobs, studio.files]).toEqual([[], ['link.mp4', 'shot_00007.png', 'take.mp4']]);
});

test.each([['No space left on device', /^The disk is full/], ['File too large', /4 GB/], ['Input/output error', /^The disk does not answer/]])('an export whose disk says “%s” tells what to do', (said, told) => {
  const lines = [`av_interleaved_write_frame(): ${said}`, `Error closing file film.mov: ${said}`];
  expect([0, 1].map((code) => reasonOf(failureOf(code, lines)))).toEqual([expect.stringMatching(told), expect.stringMatching(told)]);
});

test('what fails tells why, leaves nothing, and the next film is made', async (running) => {
  const studio = new Studio(running);
  writeFileSync(studio.at('film.mp4'), 'older');
  const failures: [Partial<ExportSettings>, Film, RegExp][] = [
    [{}, { answer: ({ kind }) => { if (kind === 'frame') throw new Error('take.mp4 gives no picture.'); } }, /^take.mp4 gives no picture.$/],
    [{}, { answer: ({ kind }) => { if (kind === 'audio') throw new Error('song.mp3 is gone.'); } }, /^song.mp3 is gone.$/],
    [{}, { answer: ({ kind }) => (kind === 'frame' ? new Uint8Array(5) : undefined) }, /a picture of 5 bytes/],
    [{ effects: { imageOverlay: { enabled: true, path: '/gone.png', position: '', offsetX: 0, offsetY: 0, size: 1, opacity: 1 } } }, {}, /^ffmpeg exited with code 1: .*gone.png: No such file/],
  ];
  for (const [settings, film, reason] of failures) expect(await studio.exported(settings, film)).toMatchObject({ status: 'failed', error: expect.stringMatching(reason) as string });
  expect([studio.files, readFileSync(studio.at('film.mp4'), 'utf8'), readdirSync(studio.context.at('data/Scratch/Exports'))]).toEqual([['film.mp4'], 'older', []]);
  expect([await studio.exported({}), studio.files]).toMatchObject([{ status: 'done' }, ['film.mp4']]);
});

test.concurrent.for(['h264', 'avi', 'png-sequence'])('%s: whoever pulls out the drive of a film that is being made is told what to do', async (format, running) => {
  const studio = new Studio(running);
  const pullOut = (request: HostRequest) => { if (request.kind === 'frame' && request.frame === 60) renameSync(studio.at(''), studio.context.at('gone')); };
  const { error } = await studio.exported({ ...applyFormat(defaultExportSettings(), format), width: SIZE[0], height: SIZE[1] }, { length: 100, answer: pullOut });
  expect(error).toMatch(/^The (disk does not answer|file or its folder is not there any more)\. Is (it|its disk) still connected\?$/);
});

test('pictures that a file has already are taken from there, each in its place', async (running) => {
  const studio = new Studio(running);
  const take = studio.at('take.mp4');
  await studio.exported({ outputPath: take }, { length: 60 });
  const stretch = (path: string, start: number, frames: number, after = 0) => ({ path, start, frames, after });
  /** What the window answers, one after the other: its own pictures by their numbers. */
  const madeOf = (...answers: (number | ReturnType<typeof stretch>)[]): Film => ({
    length: 45,
    answer: ({ kind }) => {
      const next = kind === 'frame' ? answers.shift() ?? null : undefined;
      return typeof next === 'number' ? draw(next, ...SIZE, 'yuv420p') : next;
    },
  });
  const film = madeOf(100, stretch(take, 20, 30), stretch(take, 3, 12, 1), 101, 102);
  expect(await studio.exported({ outputPath: studio.at('film.mp4') }, film)).toMatchObject({ status: 'done' });
  const pictures = await smallPictures(studio.at('film.mp4'));
  expect(pictures.map(numberOn)).toEqual([100, ...from(20, 30), 101, ...from(3, 12), 102]);
  writeFileSync(studio.at('song.mp4'), 'no film');
  // What was opened before it was wanted, whether it is wanted then or not.
  for (const begins of [{ path: take, frame: 7 }, { path: take, frame: 8 }, { path: studio.at('song.mp4'), frame: 7 }]) {
    await studio.exported({ outputPath: studio.at('film.mp4') }, { ...madeOf(stretch(take, 7, 40), 100, 101, 102, 103, 104), begins });
    expect((await smallPictures(studio.at('film.mp4'))).map(numberOn)).toEqual([...from(7, 40), 100, 101, 102, 103, 104]);
  }
  expect(await studio.exported({}, madeOf(100, stretch(studio.at('song.mp4'), 0, 44)))).toMatchObject({ status: 'failed', error: expect.stringMatching(/song.mp4/) as string });
});

test('pictures of files dissolve into each other under titles, and stand where there are no more', async (running) => {
  const studio = new Studio(running);
  const path = studio.at('take.mp4');
  await studio.exported({ outputPath: path }, { length: 60 });
  /** White, over the highest digit. */
  const [width, height] = [SIZE[0] / 16, 12];
  const area = width * height;
  const title = {
    x: SIZE[0] - width, y: 0, width, height, luma: new Float32Array(area).fill(235), cover: new Uint8Array(area).fill(255),
    blue: new Float32Array(area / 4).fill(128), red: new Float32Array(area / 4).fill(128), colorCover: new Float32Array(area / 4).fill(1),
  };
  const asked: number[] = [];
  const answers: FileStretch[] = [
    { path, start: 10, count: 3, frames: 8, incoming: { path, start: 30, count: 4, wait: 2, shares: [0, 1, 1, 0, 1, 0, 1, 0] } },
    // Goes on where the pictures that came in were left.
    { path, start: 34, frames: 4, titles: { like: 9, opacities: [[1, 0], [1, 1], [1, 0.9], [1, 0]] } },
  ];
  const answer: Film['answer'] = ({ kind, ...request }) => {
    if (kind === 'titles') asked.push((request as { frame: number }).frame);
    return kind === 'frame' ? answers.shift() ?? null : kind === 'titles' ? bytesOfPictures([null, title]) : undefined;
  };
  expect(await studio.exported({ outputPath: studio.at('film.mp4') }, { length: 12, answer })).toMatchObject({ status: 'done' });
  const pictures = await smallPictures(studio.at('film.mp4'));
  const lit = 2 ** 15;
  expect(pictures.map(numberOn)).toEqual([10, 30, 30, 12, 32, 12, 33, 12, 34, 35 + lit, 36 + lit, 37]);
  expect(asked).toEqual([9]);
});

test('a film whose pictures are taken from a file can be cancelled while the disk stands still, and fails when the file goes or its decoder is killed', async (running) => {
  const studio = new Studio(running);
  const take = studio.at('take.mp4');
  await studio.exported({ outputPath: take });
  /** Resolves while the pictures are on their way. */
  const begin = async (frames: number) => {
    const id = await studio.start({ exportAudio: false }, { length: frames, answer: ({ kind }) => (kind === 'frame' ? { path: take, start: 0, frames } : undefined) });
    const job = () => studio.jobs.find((other) => other.id === id)!;
    await studio.until(() => job().progress > 0);
    return { id, ended: () => studio.until(() => job().finishedAt !== undefined).then(job) };
  };
  const signalDecoder = async (signal: NodeJS.Signals) => {
    const { stdout } = await execute('pgrep', ['-f', `ffmpeg.*${take}.*pipe:1`]);
    for (const pid of stdout.trim().split('\n')) process.kill(Number(pid), signal);
  };
  const stopped = await begin(100_000);
  await signalDecoder('SIGSTOP');
  // Until all that it gave has been taken.
  await new Promise((wait) => { setTimeout(wait, 300); });
  await studio.call('exports.cancel', stopped.id);
  expect(await stopped.ended()).toMatchObject({ status: 'cancelled' });

  const killed = await begin(100_000);
  await signalDecoder('SIGKILL');
  expect(await killed.ended()).toMatchObject({ status: 'failed', error: 'FFmpeg ended unexpectedly' });

  const robbed = await begin(500);
  rmSync(take);
  expect([await robbed.ended(), studio.files]).toMatchObject([{ status: 'failed', error: `File not found: ${take}` }, []]);
});

test('sound is mixed while pictures are drawn, and the failure of one ends both', async (running) => {
  const studio = new Studio(running);
  let drawn = 0;
  /** How many pictures had been asked for with each piece of sound. */
  const heard: number[] = [];
  const halfMinute = (failing = Infinity): Film => ({ length: 750, answer: ({ kind }) => {
    if (kind === 'frame') drawn++;
    if (kind === 'audio' && heard.push(drawn) === failing) throw new Error('song.mp3 is gone.');
  } });
  await studio.exported({}, halfMinute());
  const { video, audio } = await probed(studio.at('film.mp4'));
  expect([video, audio].map((stream) => Number(stream?.duration))).toEqual([30, 30]);
  expect(heard[25]).toBeGreaterThan(375);

  heard.length = 0;
  expect(await studio.exported({ outputPath: studio.at('failed.mp4') }, halfMinute(25))).toMatchObject({ status: 'failed', error: 'song.mp3 is gone.' });
  const before = drawn;
  await new Promise((wait) => { setTimeout(wait, 100); });
  expect([drawn, studio.files]).toEqual([before, ['film.mp4']]);
});

test('an encoder that somebody kills fails its film, and leaves nothing', async (running) => {
  const studio = new Studio(running);
  await studio.start({ exportAudio: false }, { length: 100_000 });
  await studio.until(() => studio.jobs[0]!.progress > 0);
  const { stdout } = await execute('pgrep', ['-f', `ffmpeg.*${studio.at('film')}`]);
  for (const pid of stdout.trim().split('\n')) process.kill(Number(pid), 'SIGKILL');
  await studio.until(() => studio.jobs[0]!.finishedAt !== undefined);
  expect([studio.jobs[0], studio.files]).toMatchObject([{ status: 'failed', error: 'FFmpeg ended unexpectedly' }, []]);
});

test('a window that falls silent in the midst of a film holds up no other, whether that is cancelled or fails', async (running) => {
  const studio = new Studio(running);
  const silent: Film = { length: 100, answer: ({ kind, ...request }) => (kind === 'frame' && (request as { frame: number }).frame > 20 ? new Promise(() => {}) : undefined) };
  const ends: [status: string, end: (id: string) => unknown][] = [
    ['cancelled', (id) => studio.call('exports.cancel', id)],
    ['failed', () => execute('pkill', ['-KILL', '-f', `ffmpeg.*${studio.at('silent')}`])],
  ];
  for (const [status, end] of ends) {
    const id = await studio.start({ outputPath: studio.at('silent.mp4') }, silent);
    const job = () => studio.jobs.find((other) => other.id === id)!;
    await studio.until(() => job().progress > 0.2);
    await end(id);
    expect(await studio.exported({ outputPath: studio.at(`${status}.mp4`) })).toMatchObject({ status: 'done' });
    expect(job()).toMatchObject({ status });
  }
  expect(studio.files).toEqual(['cancelled.mp4', 'failed.mp4']);
  await studio.start({ outputPath: studio.at('silent.mp4') }, silent);
  await studio.until(() => studio.jobs.at(-1)!.progress > 0.2);
  await studio.close();
  expect(studio.files).toEqual(['cancelled.mp4', 'failed.mp4']);
});

test('exports wait for each other, and end when the person or the page wants no more', async (running) => {
  const studio = new Studio(running);
  const asked: number[] = [];
  const endless = { length: 10_000, answer: (request: HostRequest) => { if (request.kind === 'frame') asked.push(request.frame); } };
  const ids: string[] = [];
  for (const name of ['a', 'b', 'c']) ids.push(await studio.start({ exportAudio: false, outputPath: studio.at(`${name}.mp4`) }, endless));
  await studio.until(() => (studio.jobs[0]?.progress ?? 0) > 0);
  expect(studio.jobs.map(({ status }) => status)).toEqual([expect.stringMatching(/ing$/), 'queued', 'queued']);
  await studio.call('exports.cancel', ids[1]);
  await studio.call('exports.cancel', ids[0]);
  await studio.until(() => studio.jobs[2]!.progress > 0);
  const { length } = asked;
  studio.context.pageLeft();
  // The next page hears only of what it doesn't know.
  await studio.until(() => studio.jobs[0]?.finishedAt !== undefined);
  expect(studio.jobs).toMatchObject([{ id: ids[2], status: 'failed', error: expect.stringContaining('The window was interrupted') as string }]);
  expect([asked.length - length < 4, studio.files]).toEqual([true, []]);
  await studio.call('exports.clearFinished');
  expect(studio.jobs).toEqual([]);
});

test('a shorter sequence of pictures leaves none of the older one, and those alone that were never of it', async (running) => {
  const studio = new Studio(running);
  const settings = { format: 'png-sequence', outputPath: studio.at('50% a_%d.png') };
  const others = ['50% a_%d.png', '50% a_%d_20260107.png'];
  for (const name of others) writeFileSync(studio.at(name), 'another');
  await studio.exported(settings, { length: 4 });
  await studio.exported(settings, { length: 2 });
  expect(studio.files).toEqual([others[0], '50% a_%d_00001.png', '50% a_%d_00002.png', others[1]]);
});

test('a film stands in the list of exports, where the home screen finds it; pictures in a row and previews don\'t', async (running) => {
  const studio = new Studio(running);
  await studio.exported({ format: 'png-sequence' }, { length: 2 });
  await studio.exported({ format: 'h264', outputPath: studio.at('film-0-2.mp4') }, { kind: PREVIEW, length: 2 });
  await studio.exported({ format: 'h264' });
  await studio.close();
  expect(studio.jobs.map(({ bytes }) => bytes)).toEqual([undefined, undefined, statSync(studio.at('film.mp4')).size]);
  const { 'exports:list': list } = exportListServices(studio.context);
  expect(await list!(undefined)).toMatchObject([{ path: studio.at('film.mp4'), name: 'film.mp4', preset: `H.264, ${SIZE[0]} × ${SIZE[1]}` }]);
});

test('a film takes the place of an older one, but not of one that came there while it was made', async (running) => {
  const studio = new Studio(running);
  const film = studio.at('film.mp4');
  writeFileSync(film, 'older');
  await studio.exported({ format: 'h264' });
  expect(studio.files).toEqual(['film.mp4']);
  const answer = ({ kind }: HostRequest) => {
    if (kind === 'frame') writeFileSync(film, 'of the simple editor');
    return undefined;
  };
  const { label, settings } = await studio.exported({ format: 'h264' }, { answer });
  expect([readFileSync(film, 'utf8'), label, settings.outputPath]).toEqual(['of the simple editor', 'film (2).mp4', studio.at('film (2).mp4')]);
  expect(studio.files).toEqual(['film (2).mp4', 'film.mp4']);
});

test('a film stays beside an older one that can’t be replaced', async (running) => {
  const studio = new Studio(running);
  // Every disk holds on to a folder, as those in a network do to open files.
  mkdirSync(studio.at('film.mp4'));
  const { status, label } = await studio.exported({}, { length: 2 });
  expect([status, label, studio.files]).toEqual(['done', 'film (2).mp4', ['film (2).mp4', 'film.mp4']]);
});

test('a film and its captions are on their disk once they are done: people pull out their stick then', async (running) => {
  const studio = new Studio(running);
  const captions = studio.at('captions.srt');
  writeFileSync(captions, '1\n00:00:00,000 --> 00:00:01,000\nHello\n');
  const film = { length: 2, answer: ({ kind }: HostRequest) => (kind === 'captions' ? captions : undefined) };
  // The list of exports is written besides.
  const flushed = async (settings: Partial<ExportSettings>) => (await flushedBy(() => studio.exported(settings, film))).filter((name) => /^(film|Videos)/.test(name));
  expect(await flushed({ captions: { mode: 'sidecar' } })).toEqual(['film.movri-making.mp4', 'Videos', 'film.movri-making.srt', 'Videos']);
  expect((await flushed({ format: 'png-sequence', pixelFormat: 'rgb24' })).sort()).toEqual(['Videos', 'film_00001.png', 'film_00002.png']);
});

test('captions lie in the film or beside it', async (running) => {
  const studio = new Studio(running);
  const answer = (request: HostRequest) => {
    if (request.kind !== 'captions') return undefined;
    writeFileSync(`${request.path}.srt`, '1\n00:00:00,100 --> 00:00:00,300\nBefore sunrise\n');
    return `${request.path}.srt`;
  };
  const embedded: [string, string | undefined, string, string, string][] = [
    ['h264', 'mp4', 'mov_text', 'deu', 'deu'], ['prores', undefined, 'mov_text', 'deu', 'ger'], ['prores', undefined, 'mov_text', 'hrv', 'hr '],
    ['webm', undefined, 'webvtt', 'deu', 'deu'],
  ];
  for (const [format, muxer, codec, language, named] of embedded) {
    await studio.exported({ ...applyFormat(defaultExportSettings(), format), width: 256, height: 144, muxer, captions: { mode: 'embed', language } }, { answer });
    const film = studio.at(`film${formatById(format).extension}`);
    const { codec_name: name, tags } = (await probed(film)).subtitle!;
    expect([name, (tags as unknown as { language: string }).language, (await ffmpeg('-i', film, '-map', '0:s', '-f', 'srt')).toString()])
      .toEqual([codec, named, expect.stringMatching(/00:00:00,1\d\d --> 00:00:00,3\d\d\r?\nBefore sunrise/)]);
  }
  await studio.exported({ outputPath: studio.at('Take 1.2.mp4'), captions: { mode: 'sidecar' } }, { answer });
  expect(studio.files).toContain('Take 1.2.srt');
  // The podcast of the same film is only heard.
  expect(await studio.exported({ ...applyFormat(defaultExportSettings(), 'mp3'), captions: { mode: 'embed' } }, { answer })).toMatchObject({ status: 'done' });
  expect((await probed(studio.at('film.mp3'))).subtitle).toBe(undefined);
});

test.concurrent.for(['h264', 'prores', 'avi', 'wav', 'webm', 'mp3', 'aac'])('%s: the description comes along with the other texts', async (format, running) => {
  const studio = new Studio(running);
  const texts = { title: 'Summer', comment: 'Second cut', description: 'Ann & “Ben”' };
  expect((await studio.exported({ ...applyFormat(defaultExportSettings(), format), width: SIZE[0], height: SIZE[1], metadata: texts })).error).toBe(undefined);
  const { stdout } = await execute('ffprobe', ['-v', 'error', '-export_xmp', '1', '-show_entries', 'format_tags', '-of', 'json', studio.at(`film${formatById(format).extension}`)]);
  const found = Object.values((JSON.parse(stdout) as { format: { tags: Record<string, string> } }).format.tags).map(unescapeXml);
  for (const text of Object.values(texts)) expect(found).toContainEqual(expect.stringContaining(text));
});
