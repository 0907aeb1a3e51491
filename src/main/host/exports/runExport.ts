import { copyFile, mkdir, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { pictureBytes } from '../../../../packages/app-core/media/decodeArgs';
import { withLocalEncoders } from '../../../../packages/app-core/media/encoders';
import { decodePictures } from '../../../../packages/app-core/media/frameDecoder';
import { knownMedia } from '../../../../packages/app-core/media/knownMedia';
import { t } from '../../../../packages/app-core/i18n/translator';
import { hasSound } from '../../../core/export/exportFormats';
import type { ExportJob } from '../../../core/export/exportJob';
import type { ExportSettings } from '../../../core/export/exportSettings';
import type { PixelSize, SentPixels } from '../../../core/export/pictures';
import type { FileStretch } from '../../../core/host/renderRequest';
import type { Rational } from '../../../core/time/rational';
import { convertFrames, framesToSeconds } from '../../../core/time/rational';
import { reasonOf } from '../../router';
import type { ExportInputs } from './exportArgs';
import { buildFfmpegArgs, meterFilters } from './exportArgs';
import { failureOf, parseFfmpegProgress, parseSoundProgress } from './ffmpegOutput';
import { makeFilm, replaceFile } from './filmFile';
import type { Loudness } from './loudness';
import { measuredLoudness } from './loudness';
import type { ProgramInput, spawnFfmpeg } from './spawnFfmpeg';
import { SOUND_PIPE } from './spawnFfmpeg';
import { workable } from './workable';

/** What an export is given. Each piece that the window makes fails with the window's reason. */
export interface ExportHooks {
  /** A folder of the job's own for files on the way. */
  tempDir: string;
  // Bytes are read to their end, or destroyed:
  /** The next picture, in the layout that the settings ask for, or where it and more are found. */
  renderFrame(frame: number): Promise<Readable | FileStretch | null>;
  /** The next bytes of a WAV file with the sound of the range; nothing behind the last. */
  renderAudio(): Promise<Readable | undefined>;
  // Each writes a file and answers its path, or nothing when there is nothing to write:
  writeCaptions(file: string): Promise<string | undefined>;
  writeLut(file: string): Promise<string | undefined>;
  /** Called after every change of the job. */
  onProgress(job: ExportJob): void;
}

/** The pictures that the window draws. */
export interface DrawnFilm extends PixelSize {
  pixels: SentPixels;
  timebase: Rational;
}

/** Pictures on their way to FFmpeg, one right behind the other. */
interface ComingPictures {
  count: number;
  bytes: Readable | null;
  /** For those that are read from a file: fails with what kept them from coming. */
  check?(areWhole: boolean): Promise<void>;
}

/** Answers that are asked for before the last one has come. */
const ON_THEIR_WAY = 3;
/** Frames between two reports. */
const REPORTED = 5;
const LINES_KEPT = 200;

/** A promise whose failure is met when it is its turn. */
function metLater<Result>(promise: Promise<Result>): Promise<Result> {
  promise.catch(() => undefined);
  return promise;
}

/** Runs one export to its end. Never fails: how it went stands in the job. The signal cancels it. */
export const runExport = (
  job: ExportJob, hooks: ExportHooks, spawn: typeof spawnFfmpeg, film: DrawnFilm, signal: AbortSignal,
): Promise<void> => new ExportRun(job, hooks, spawn, film, signal).run();

class ExportRun {
  private readonly settings: ExportSettings;
  /** Pictures of the film. */
  private readonly pictures: number;
  /** The last lines of FFmpeg that count no frames. */
  private readonly said: string[] = [];

  constructor(
    private readonly job: ExportJob, private readonly hooks: ExportHooks, private readonly spawn: typeof spawnFfmpeg,
    private readonly film: DrawnFilm, private readonly signal: AbortSignal,
  ) {
    this.settings = workable(job.settings);
    this.pictures = convertFrames(job.endFrame - job.startFrame, film.timebase, this.settings.frameRate);
  }

  async run(): Promise<void> {
    this.report({ status: 'rendering', startedAt: Date.now() });
    const outcome: Partial<ExportJob> = await this.make().then(
      () => ({ status: 'done', progress: 1 }), (error: unknown) => ({ status: 'failed', error: reasonOf(error) }),
    );
    await rm(this.hooks.tempDir, { recursive: true, force: true }).catch(() => undefined);
    this.report({ ...outcome, finishedAt: Date.now() });
  }

  /** A job that was cancelled meanwhile stays that, however its work ends. */
  private report({ status, error, ...change }: Partial<ExportJob>): void {
    const { job, signal, hooks } = this;
    hooks.onProgress(Object.assign(job, change, !signal.aborted && { ...status && { status }, ...error && { error } }));
  }

  private async make(): Promise<void> {
    await mkdir(this.hooks.tempDir, { recursive: true });
    const { sidecar, ...inputs } = await this.gather();
    const { outputPath, format } = this.settings;
    await makeFilm(outputPath, format, (output) => this.encode(output, inputs));
    if (sidecar === undefined) return;
    const { dir, name } = path.parse(outputPath);
    await replaceFile(path.join(dir, name + path.extname(sidecar)), (partial) => copyFile(sidecar, partial));
  }

  /** Has the window make what the settings ask for besides the pictures. `sidecar`: captions that will lie beside the film. */
  private async gather(): Promise<ExportInputs & { sidecar?: string }> {
    const { hooks, job: { id }, settings, film } = this;
    const { captions, effects } = settings;
    const at = (name: string) => path.join(hooks.tempDir, `${id}-${name}`);
    const isLevelled = hasSound(settings) && effects.loudnessNormalization?.enabled === true;
    // How loud a sound is, is known once all of it is mixed. Otherwise it is mixed while the pictures are drawn.
    const audioPath = isLevelled ? at('audio.wav') : hasSound(settings) ? SOUND_PIPE : undefined;
    if (isLevelled) await writeFile(at('audio.wav'), this.mixedSound());
    // Those that are burnt in stand in the pictures.
    const captionFile = captions.mode === 'sidecar' || captions.mode === 'embed' ? await hooks.writeCaptions(at('captions')) : undefined;
    return {
      rawWidth: film.width, rawHeight: film.height, frameRate: film.timebase, pixels: film.pixels, pictures: this.pictures, audioPath,
      loudness: isLevelled ? await this.measure(at('audio.wav')) : undefined,
      lutPath: effects.ruzudodLook?.enabled ? await hooks.writeLut(at('look.cube')) : undefined,
      overlayImagePath: effects.imageOverlay?.enabled ? effects.imageOverlay.path || undefined : undefined,
      [captions.mode === 'embed' ? 'captionPath' : 'sidecar']: captionFile,
    };
  }

  private async measure(sound: string): Promise<Loudness | undefined> {
    const said: string[] = [];
    this.signal.throwIfAborted();
    const meter = this.spawn(['-hide_banner', '-nostats', '-i', sound, '-af', meterFilters(this.settings), '-f', 'null', '-']);
    this.signal.addEventListener('abort', meter.kill);
    meter.onStderr((line) => said.push(line));
    meter.pictures.end();
    await meter.done;
    return measuredLoudness(said);
  }

  private async encode(outputPath: string, inputs: ExportInputs): Promise<void> {
    const { args, usesStdin } = buildFfmpegArgs({ ...this.settings, outputPath }, inputs);
    this.signal.throwIfAborted();
    // Without its account of what it reads and writes, the reason is left when it fails.
    const encoder = this.spawn(['-loglevel', 'warning', '-stats', ...withLocalEncoders(args)]);
    this.signal.addEventListener('abort', encoder.kill);
    encoder.onStderr((line) => this.hear(line));
    try {
      await Promise.all([
        usesStdin ? this.feedPictures(encoder.pictures) : encoder.pictures.end(),
        inputs.audioPath === SOUND_PIPE ? this.feedSound(encoder.sound) : encoder.sound.end(),
      ]);
    } catch (error) {
      encoder.kill();
      await encoder.done;
      throw error;
    }
    const failure = failureOf(await encoder.done, this.said);
    if (failure) throw failure;
    this.signal.throwIfAborted();
  }

  private hear(line: string): void {
    const { job: { progress: before }, pictures, settings } = this;
    const progress = parseFfmpegProgress(line, pictures) ?? parseSoundProgress(line, framesToSeconds(pictures, settings.frameRate));
    if (progress !== undefined) this.report({ status: 'encoding', progress: Math.max(progress, before) });
    else if (line.trim()) this.said.splice(0, this.said.push(line.trim()) - LINES_KEPT);
  }

  private async* mixedSound(): AsyncGenerator<Uint8Array> {
    for (let piece; (piece = await this.hooks.renderAudio());) yield* piece;
  }

  private async feedSound(input: ProgramInput): Promise<void> {
    for await (const piece of this.mixedSound()) if (!await input.write(piece)) return;
    input.end();
  }

  /** Hands FFmpeg the pictures of the range in their order. */
  private async feedPictures(input: ProgramInput): Promise<void> {
    const { hooks, job } = this;
    const total = job.endFrame - job.startFrame;
    const begun = performance.now();
    let done = 0;
    const count = () => {
      done++;
      Object.assign(job, { progress: Math.max(done / total, job.progress), fps: done / Math.max(0.001, (performance.now() - begun) / 1000) });
      if (done % REPORTED === 0) this.report({});
    };
    let asked = job.startFrame;
    const answers: Promise<Readable | FileStretch | null>[] = [];
    /** Files are opened while the pictures before are fed. Earlier, there might be many at once. */
    const openNext = () => {
      while (asked < job.endFrame && answers.length < ON_THEIR_WAY) answers.push(metLater(hooks.renderFrame(asked++)));
      return metLater(Promise.resolve(answers.shift() ?? null).then((answer) => this.open(answer)));
    };
    let next = openNext();
    try {
      while (done < total) {
        const pictures = await next;
        next = openNext();
        if (!await this.feedSome(input, pictures, count)) return;
      }
    } finally {
      next.then(({ bytes }) => bytes?.destroy(), () => undefined);
      for (const answer of answers) answer.then((unwanted) => (unwanted instanceof Readable ? unwanted.destroy() : undefined), () => undefined);
    }
    // At once: FFmpeg waits for the end of the pictures before it takes the last of the sound.
    input.end();
  }

  /** Those of a file are decoded from now on, so that they are there in time. */
  private async open(answer: Readable | FileStretch | null): Promise<ComingPictures> {
    if (!answer || answer instanceof Readable) return { count: 1, bytes: answer };
    const { path: file, start, frames: count } = answer;
    const { timebase: frameRate, ...picture } = this.film;
    const decoder = await decodePictures({ ...picture, frameRate, holdsLast: true, source: await knownMedia.picture(file) }, start, count);
    // One whose disk no longer answers would never end by itself.
    const kill = () => { decoder.kill('SIGKILL'); };
    this.signal.addEventListener('abort', kill);
    const ended = metLater(new Promise<NodeJS.Signals | null>((end, fail) => {
      decoder.once('error', fail).once('exit', (_code, signal) => end(signal));
    }).finally(() => this.signal.removeEventListener('abort', kill)));
    return {
      count,
      bytes: decoder.stdout,
      async check(areWhole) {
        // Where a disk was pulled out, FFmpeg repeats the last picture that it could read.
        await knownMedia.info(file);
        // Systems that run out of memory end programs, which tells nothing about the file.
        if (await ended) throw new Error(t('{program} ended unexpectedly', { program: 'FFmpeg' }));
        if (!areWhole) throw new Error(t('{file} gives no picture. Replace it, or take it out of the film.', { file: path.basename(file) }));
      },
    };
  }

  /** Piece by piece, as they come, and counts each that is whole. False: FFmpeg takes no more. */
  private async feedSome(input: ProgramInput, { count, bytes, check }: ComingPictures, isWhole: () => void): Promise<boolean> {
    const size = pictureBytes(this.film);
    let fed = 0;
    for await (const piece of bytes ?? []) {
      const before = Math.floor(fed / size);
      fed += (piece as Uint8Array).length;
      if (!await input.write(piece as Uint8Array)) return false;
      for (let whole = before; whole < Math.floor(fed / size); whole++) isWhole();
    }
    const areWhole = fed === count * size;
    await check?.(areWhole);
    if (!areWhole) throw new Error(`a picture of ${fed} bytes in place of ${size}`);
    return true;
  }
}
