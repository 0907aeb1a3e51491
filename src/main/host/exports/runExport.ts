import { mkdir, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { copyContent } from '../../../../packages/app-core/files/copyContent';
import { pictureBytes } from '../../../../packages/app-core/media/decodeArgs';
import { withLocalEncoders } from '../../../../packages/app-core/media/encoders';
import { hasPicture, hasSound } from '../../../core/export/exportFormats';
import type { ExportJob } from '../../../core/export/exportJob';
import { isUnfinished } from '../../../core/export/exportJob';
import type { ExportSettings } from '../../../core/export/exportSettings';
import { workable } from '../../../core/export/workable';
import { convertFrames, framesToSeconds } from '../../../core/time/rational';
import { reasonOf } from '../../router';
import type { DrawnFilm, ExportHooks } from './exportHooks';
import type { ExportInputs } from './exportArgs';
import { buildAudioFilters, buildFfmpegArgs, isEven, meterFilters } from './exportArgs';
import { failureOf, parseFfmpegProgress, parseSoundProgress } from './ffmpegOutput';
import { makeFilm, replaceFile } from './filmFile';
import type { ComingPictures } from './filmPictures';
import { FilmPictures } from './filmPictures';
import type { Loudness } from './loudness';
import { measuredLoudness } from './loudness';
import type { ProgramInput, spawnFfmpeg } from './spawnFfmpeg';
import { SOUND_PIPE } from './spawnFfmpeg';

/** Frames between two reports. */
const REPORTED = 5;
const LINES_KEPT = 200;
/** What mixing takes of an export whose sound is mixed before anything is encoded. */
const MIXING = { withPictures: 0.2, alone: 0.9 };
/** What trying its levelling takes after that. */
const TRYING = 0.05;
/** LU that a sound may lose with its peaks: as much is made up for. Where it is more, they aren't single ones. */
const MOST_LOST = 0.7;

/** Milliseconds in which an export that was cancelled or has failed cleans up. A disk or a program that keeps silent would hold up all others. */
const CLEANING_MS = 1000;

/**
 * Runs one export to its end. Never fails: how it went stands in the job. Whoever aborts `ending` cancels it, and it does so itself
 * once it wants no more of the window and its programs.
 */
export const runExport = (
  job: ExportJob, hooks: ExportHooks, spawn: typeof spawnFfmpeg, film: DrawnFilm, ending: AbortController,
): Promise<void> => new ExportRun(job, hooks, spawn, film, ending).run();

class ExportRun {
  private readonly settings: ExportSettings;
  private readonly signal: AbortSignal;
  /** Pictures of the film. */
  private readonly pictures: number;
  /** The last lines of FFmpeg that count no frames. */
  private readonly said: string[] = [];
  /** The share of the work that is done before the encoder begins. */
  private ahead = 0;

  constructor(
    private readonly job: ExportJob, private readonly hooks: ExportHooks, private readonly spawn: typeof spawnFfmpeg,
    private readonly film: DrawnFilm, private readonly ending: AbortController,
  ) {
    this.signal = ending.signal;
    this.settings = workable(job.settings);
    this.pictures = convertFrames(job.endFrame - job.startFrame, film.timebase, this.settings.frameRate);
  }

  async run(): Promise<void> {
    const { signal } = this;
    this.report({ status: 'rendering', startedAt: Date.now() });
    const silence = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => setTimeout(() => reject(signal.reason as Error), CLEANING_MS));
    });
    const outcome: Partial<ExportJob> = await Promise.race([this.make(), silence]).then(
      () => ({ status: 'done', progress: 1 }), (error: unknown) => ({ status: 'failed', error: reasonOf(error) }),
    );
    this.ending.abort();
    await rm(this.hooks.tempDir, { recursive: true, force: true }).catch(() => undefined);
    this.report({ ...outcome, finishedAt: Date.now() });
  }

  /** A job that was cancelled meanwhile stays that, however its work ends. */
  private report({ status, error, ...change }: Partial<ExportJob>): void {
    const { job, hooks } = this;
    hooks.onProgress(Object.assign(job, change, isUnfinished(job) && { ...status && { status }, ...error && { error } }));
  }

  private async make(): Promise<void> {
    await mkdir(this.hooks.tempDir, { recursive: true });
    const { sidecar, ...inputs } = await this.gather();
    const { outputPath, format } = this.settings;
    const film = await makeFilm(outputPath, format, (output) => this.encode(output, inputs), this.signal);
    if (film !== outputPath) this.report({ label: path.basename(film), settings: { ...this.job.settings, outputPath: film } });
    if (sidecar === undefined) return;
    const { dir, name } = path.parse(film);
    await replaceFile(path.join(dir, name + path.extname(sidecar)), (partial) => copyContent(sidecar, partial));
  }

  /** Has the window make what the settings ask for besides the pictures. `sidecar`: captions that will lie beside the film. */
  private async gather(): Promise<ExportInputs & { sidecar?: string }> {
    const { hooks, job: { id }, settings, film } = this;
    const { captions, effects } = settings;
    const at = (name: string) => path.join(hooks.tempDir, `${id}-${name}`);
    const isLevelled = hasSound(settings) && effects.loudnessNormalization?.enabled === true;
    // How loud a sound is, is known once all of it is mixed. Otherwise it is mixed while the pictures are drawn.
    const audioPath = isLevelled ? at('audio.wav') : hasSound(settings) ? SOUND_PIPE : undefined;
    if (isLevelled) await writeFile(at('audio.wav'), this.mixedAhead());
    // Those that are burnt in stand in the pictures.
    const captionFile = captions.mode === 'sidecar' || captions.mode === 'embed' ? await hooks.writeCaptions(at('captions')) : undefined;
    return {
      rawWidth: film.width, rawHeight: film.height, frameRate: film.timebase, pixels: film.pixels, pictures: this.pictures, audioPath, tones: film.tones,
      loudness: isLevelled ? await this.loudnessOf(at('audio.wav')) : undefined,
      lutPath: effects.ruzudodLook?.enabled ? await hooks.writeLut(at('look.cube')) : undefined,
      overlayImagePath: effects.imageOverlay?.enabled ? effects.imageOverlay.path || undefined : undefined,
      [captions.mode === 'embed' ? 'captionPath' : 'sidecar']: captionFile,
    };
  }

  /** Holding peaks down and levelling may miss the target: they are tried first. */
  private async loudnessOf(sound: string): Promise<Loudness | undefined> {
    const { settings, film: { tones } } = this;
    const measured = await this.measure(sound, meterFilters(settings, tones));
    if (!measured || isEven(settings, measured)) return measured;
    const tried = async (loudness: Loudness, onShare?: (share: number) => void): Promise<Loudness> => {
      const reached = await this.measure(sound, meterFilters(settings, tones, buildAudioFilters(settings, loudness)), onShare);
      return { ...loudness, missing: reached && settings.effects.loudnessNormalization!.targetLufs - reached.lufs };
    };
    const held = await tried({ ...measured, holdsPeaks: true });
    if (Math.abs(held.missing ?? Infinity) < MOST_LOST) return held;
    const { ahead } = this;
    return tried(measured, (share) => {
      this.ahead = ahead + TRYING * share;
      this.report({ progress: this.ahead });
    });
  }

  private async measure(sound: string, filters: string, onShare?: (share: number) => void): Promise<Loudness | undefined> {
    const said: string[] = [];
    this.signal.throwIfAborted();
    const meter = this.spawn(['-hide_banner', '-i', sound, '-af', filters, '-f', 'null', '-']);
    this.signal.addEventListener('abort', meter.kill);
    meter.onStderr((line) => {
      const share = parseSoundProgress(line, framesToSeconds(this.pictures, this.settings.frameRate));
      if (share === undefined) said.push(line);
      else onShare?.(share);
    });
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
    const fed = Promise.all([
      usesStdin ? this.feedPictures(encoder.pictures) : encoder.pictures.end(),
      inputs.audioPath === SOUND_PIPE ? this.feedSound(encoder.sound) : encoder.sound.end(),
    ]);
    try {
      // One that ends early waits for nobody, such as a window that still draws.
      const failure = failureOf(await Promise.race([fed.then(() => encoder.done), encoder.done]), this.said);
      if (failure) throw failure;
      this.signal.throwIfAborted();
    } catch (error) {
      this.ending.abort(error);
      await encoder.done;
      throw error;
    }
  }

  private hear(line: string): void {
    const { pictures, settings } = this;
    const progress = parseFfmpegProgress(line, pictures) ?? parseSoundProgress(line, framesToSeconds(pictures, settings.frameRate));
    if (progress !== undefined) this.report({ status: 'encoding', progress: this.progressAt(progress) });
    else if (line.trim()) this.said.splice(0, this.said.push(line.trim()) - LINES_KEPT);
  }

  /** How far the job is once a share of the film is encoded. It never goes back. */
  private progressAt(encoded: number): number {
    return Math.max(this.job.progress, this.ahead + (1 - this.ahead) * encoded);
  }

  private async* mixedSound(onPiece?: () => void): AsyncGenerator<Uint8Array> {
    for (let piece; (piece = await this.hooks.renderAudio()); onPiece?.()) yield* piece;
  }

  /** Mixes all sound before anything is encoded, which takes minutes for a long film. */
  private mixedAhead(): AsyncGenerator<Uint8Array> {
    const { job: { startFrame, endFrame }, film, settings } = this;
    const pieces = 1 + Math.ceil(framesToSeconds(endFrame - startFrame, film.timebase));
    const mixing = hasPicture(settings) ? MIXING.withPictures : MIXING.alone;
    return this.mixedSound(() => {
      this.ahead = Math.min(mixing, this.ahead + mixing / pieces);
      this.report({ progress: this.ahead });
    });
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
      Object.assign(job, { progress: this.progressAt(done / total), fps: done / Math.max(0.001, (performance.now() - begun) / 1000) });
      if (done % REPORTED === 0) this.report({});
    };
    const coming = new FilmPictures(hooks, this.film, job.startFrame, job.endFrame, this.signal);
    for await (const pictures of coming.inOrder()) if (!await this.feedSome(input, pictures, count)) return;
    // At once: FFmpeg waits for the end of the pictures before it takes the last of the sound.
    input.end();
  }

  /** Piece by piece, as they come, and counts each that is whole. False: FFmpeg takes no more. */
  private async feedSome(input: ProgramInput, { count, bytes, check }: ComingPictures, isWhole: () => void): Promise<boolean> {
    const size = pictureBytes(this.film);
    let fed = 0;
    for await (const piece of bytes) {
      const before = Math.floor(fed / size);
      fed += piece.length;
      if (!await input.write(piece)) return false;
      for (let whole = before; whole < Math.floor(fed / size); whole++) isWhole();
    }
    await check?.();
    if (fed !== count * size) throw new Error(`a picture of ${fed} bytes in place of ${size}`);
    return true;
  }
}
