import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import type { Bench } from '../renderer/bench/bench';
import type { VideoExportOptions } from '../renderer/media/export/exportVideo';
import type { Program } from './program';
import { startProgram, until } from './program';

type Figure = { name: string; target?: number; limit?: number }
  & ({ seconds: number } | { framesPerSecond: number } | { megabytes: number });

const CLIPS = 4;
export const FPS = 30;
const BITRATE = 7_464_960;
const LONG_MINUTES = 20;
const PATIENCE = 600_000;

export async function ffmpeg(...args: string[]): Promise<number> {
  const begun = performance.now();
  const [code] = await once(spawn('ffmpeg', ['-v', 'error', '-y', ...args], { stdio: 'inherit' }), 'exit') as [number];
  if (code !== 0) throw new Error(`FFmpeg ended with code ${code}`);
  return (performance.now() - begun) / 1000;
}

export interface Media {
  clips: string[];
  music: string;
}

/** Soft moving colours with some grain, with as many bits as phones give them, and a tune. */
export async function makeMedia(folder: string): Promise<Media> {
  const clips = Array.from({ length: CLIPS }, (_, i) => path.join(folder, `clip ${i + 1}.mp4`));
  await Promise.all(clips.map((clip, i) => ffmpeg(
    // The noise filter knows no other pixels: of the colours' own it would make a hash.
    '-f', 'lavfi', '-i', `gradients=s=1920x1080:r=${FPS}:d=16:n=6:speed=0.02:seed=${i + 1},format=yuv420p,noise=alls=5:allf=t`,
    '-f', 'lavfi', '-i', `sine=f=${200 * (i + 1)}:r=48000:d=16`,
    '-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv',
    '-c:v', 'libx264', '-preset', 'veryfast', '-g', '60', '-b:v', '17M', '-maxrate', '20M', '-bufsize', '20M', '-c:a', 'aac', clip,
  )));
  const music = path.join(folder, 'music.mp3');
  await ffmpeg('-f', 'lavfi', '-i', 'sine=f=330:r=44100:d=60', music);
  return { clips, music };
}

/** As the simple editor's exports are encoded. */
const SIMPLE = ['-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-preset', 'veryfast', '-b:v', String(BITRATE), '-c:a', 'aac', '-b:a', '192k', '-ar', '48000'];

/** The film that the program exports, made by FFmpeg alone. */
export function ffmpegMinute({ clips, music }: Media, target: string, encoding: readonly string[] = SIMPLE): Promise<number> {
  const seconds = 60 / CLIPS;
  const joins = clips.slice(1).map((_, i) =>
    `[${i === 0 ? '0:v' : `v${i}`}][${i + 1}:v]xfade=fade:duration=1:offset=${(i + 1) * seconds - 0.5}[v${i + 1}]`);
  const sounds = clips.map((_, i) => `[${i}:a]atrim=0:${seconds}[a${i}]`);
  const graph = [
    ...joins,
    `[v${CLIPS - 1}]drawtext=text='Summer 2026':fontsize=100:fontcolor=white:x=(w-tw)/2:y=(h-th)/2:enable='lt(t,5)'[titled]`,
    '[titled]tpad=stop=-1:stop_mode=clone[picture]',
    ...sounds,
    `${clips.map((_, i) => `[a${i}]`).join('')}concat=n=${CLIPS}:v=0:a=1[spoken]`,
    `[spoken][${CLIPS}:a]amix=inputs=2,loudnorm=I=-14[sound]`,
  ];
  return ffmpeg(
    ...[...clips, music].flatMap((file) => ['-i', file]), '-filter_complex', graph.join(';'), '-map', '[picture]', '-map', '[sound]',
    '-t', '60', ...encoding, target,
  );
}

type Operation<Name extends keyof Bench> = Extract<Bench[Name], (...given: never[]) => unknown>;

/** Calls an operation of the benchmark page. */
export const call = <Name extends keyof Bench>(page: Page, name: Name, ...args: Parameters<Operation<Name>>) =>
  page.evaluate(([operation, given]) => {
    const { movriBench } = globalThis as unknown as { movriBench: Record<string, (...values: unknown[]) => unknown> };
    return movriBench[operation as string]!(...given as unknown[]);
  }, [name, args] as const) as Promise<Awaited<ReturnType<Operation<Name>>>>;

type Call = { [Name in keyof Bench]: Operation<Name> extends never ? never : readonly [Name, ...Parameters<Operation<Name>>] }[keyof Bench];

/** Milliseconds until the window is left alone. */
const BEGINS = 1000;

/**
 * Calls operations one after the other while nobody watches the window: the browser would copy every picture that comes,
 * and whatever the page reads. They have to end within some milliseconds.
 */
export async function callAlone(program: Program, milliseconds: number, ...calls: readonly Call[]): Promise<unknown[]> {
  await program.page.evaluate(([operations, begins]) => {
    const page = globalThis as unknown as { movriBench: Record<string, (...values: unknown[]) => unknown>; measured: Promise<unknown[]> };
    const measure = async () => {
      const results: unknown[] = [];
      for (const [name, ...given] of operations) results.push(await page.movriBench[name]!(...given));
      return results;
    };
    page.measured = new Promise((resolve) => { setTimeout(resolve, begins); }).then(measure);
  }, [calls as readonly (readonly [string, ...unknown[]])[], BEGINS] as const);
  await program.detach();
  await new Promise((resolve) => { setTimeout(resolve, BEGINS + milliseconds); });
  await program.reattach();
  return program.page.evaluate(() => (globalThis as unknown as { measured: Promise<unknown[]> }).measured);
}

/** The processes of the window and its graphics. */
export async function processesOf(page: Page): Promise<number[]> {
  const session = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  await session.detach();
  return processInfo.map(({ id }) => id);
}

/** Megabytes of memory that processes hold. */
export const memoryOf = (processes: readonly number[]): number => processes.reduce((sum, id) => {
  const [, kilobytes = '0'] = /VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'utf8')) ?? [];
  return sum + Number(kilobytes) / 1024;
}, 0);

/**
 * Exports the film while nobody watches the window: the browser would copy whatever the page writes. Answers the seconds
 * that it takes, and how much memory the program holds at each of them.
 */
async function exportAlone(program: Program, target: string, options: VideoExportOptions): Promise<{ seconds: number; megabytes: number[] }> {
  await program.page.evaluate(([file, given]) => {
    const page = globalThis as unknown as { movriBench: Bench; exporting: ReturnType<Bench['exportTo']> };
    page.exporting = page.movriBench.exportTo(file, given);
  }, [target, options] as const);
  const processes = await processesOf(program.page);
  await program.detach();
  const megabytes: number[] = [];
  const measuring = setInterval(() => { megabytes.push(memoryOf(processes)); }, 1000);
  await until(() => existsSync(target), 'the exported film', PATIENCE).finally(() => clearInterval(measuring));
  await program.reattach();
  const { seconds } = await program.page.evaluate(() => (globalThis as unknown as { exporting: ReturnType<Bench['exportTo']> }).exporting);
  return { seconds, megabytes };
}

/** How much more memory a long export needs near its end than near its beginning. */
async function growth(program: Program, clip: string): Promise<number> {
  await call(program.page, 'buildLong', clip, LONG_MINUTES);
  const { megabytes } = await exportAlone(program, path.join(program.folder, 'long.mp4'), { audioCodec: 'aac' });
  // What is thrown away stays for a while: the least of several moments is what is needed.
  const leastOf = (from: number, to: number) => Math.min(...megabytes.slice(Math.floor(megabytes.length * from), Math.ceil(megabytes.length * to)));
  return leastOf(0.8, 1) - leastOf(0.15, 0.4);
}

/** Playing, dragging through and exporting a minute of film, and what a long export does to the memory. */
export async function filmFigures(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--movri-bench'] });
  try {
    const { page } = program;
    page.setDefaultTimeout(PATIENCE);
    await page.waitForFunction(() => 'movriBench' in globalThis);
    const media = await makeMedia(program.folder);
    await call(page, 'buildMinute', media.clips, media.music);
    // As in a film that somebody has looked at before: its decoders and the page's code have run.
    await call(page, 'playback', 8);
    const { shown, dropped } = await call(page, 'playback', 10);
    const [, scrubbed] = await callAlone(program, 10_500, ['scrubbing', 5], ['scrubbing', 5]) as number[];
    const options = { audioCodec: 'aac', videoBitrate: BITRATE, loudness: -14 } as const;
    const { seconds } = await exportAlone(program, path.join(program.folder, 'minute.mp4'), options);
    const others = await ffmpegMinute(media, path.join(program.folder, 'ffmpeg.mp4'));
    const small = path.join(program.folder, 'small.mp4');
    await ffmpeg('-i', media.clips[0]!, '-vf', 'scale=640:360', '-c:v', 'libx264', '-preset', 'veryfast', small);
    const gained = await growth(program, small);
    return [
      { name: 'play a film in 1080p', framesPerSecond: FPS * shown / Math.max(1, shown + dropped), target: FPS },
      { name: 'drag through it: pictures that come', framesPerSecond: scrubbed!, target: 10 },
      { name: 'export a minute of it', seconds, limit: others },
      { name: 'FFmpeg, making the same film with libx264 veryfast', seconds: others },
      { name: `memory that an export of ${LONG_MINUTES} minutes gains on its way`, megabytes: Math.max(0, gained), limit: 100 },
    ];
  } finally {
    await program.close();
  }
}
