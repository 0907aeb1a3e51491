/*
 * Measures how fast the program handles films that need FFmpeg, and returns the results as figures
 * with a target or a limit. One program, started in bench mode, jumps about in and plays a ProRes
 * film made for it; after it has closed, a second one imports a hundred files into the advanced
 * editor. Running them in turn keeps either from slowing the other.
 */
import { execFileSync } from 'node:child_process';
import { copyFileSync } from 'node:fs';
import path from 'node:path';
import type { PlayedFrames } from '../renderer/media/frames/framePlayer';
import type { Spread } from '../renderer/bench/bench';
import { call, callAlone } from './filmFigures';
import { makeShot, SHOTS } from './footage';
import type { Program } from './program';
import { startProgram } from './program';

/**
 * A figure has its value in one of three units. Here the frame rate comes with a target to reach
 * and the times with a limit to stay under.
 */
type Figure = { name: string; target?: number; limit?: number } & ({ seconds: number } | { ms: number } | { framesPerSecond: number });

const FPS = 30;
const JUMPS = 20;
const FILES = 100;
/** Milliseconds that jumping about and playing take. */
const LASTS = 21_000;

/** A picture with the grain of a good camera, at its bit rate. */
function filmMaster(folder: string): string {
  const file = path.join(folder, 'master.mov');
  execFileSync('ffmpeg', [
    '-v', 'error', '-f', 'lavfi', '-i', `testsrc2=s=1920x1080:r=${FPS}:d=12,noise=alls=12:allf=t`, '-f', 'lavfi', '-i', 'sine=d=12:r=48000',
    '-c:v', 'prores_ks', '-profile:v', '2', '-pix_fmt', 'yuv422p10le', '-c:a', 'pcm_s24le', file,
  ]);
  return file;
}

async function playMaster(program: Program): Promise<Figure[]> {
  const { page, folder } = program;
  // The bench's functions are called by name in the page, so nothing can be asked of it before
  // this global exists.
  await page.waitForFunction(() => 'movriBench' in globalThis);
  await call(page, 'buildLong', filmMaster(folder), 1);
  // Workers that start while nobody watches any more would wait for the one who did.
  await call(page, 'playback', 1);
  const [jumps, played] = await callAlone(program, LASTS, ['seeks', JUMPS], ['playback', 10, 0, 0.5]);
  const [{ median, max }, { shown, dropped }] = [jumps as Spread, played as PlayedFrames];
  // The rate is the share of frames shown: 270 shown and 30 dropped give 30 * 270 / 300 = 27. The
  // 1 keeps a run without frames at 0 instead of NaN.
  return [
    { name: 'play ProRes in 1080p at half size', framesPerSecond: FPS * shown / Math.max(1, shown + dropped), target: FPS },
    { name: 'a jump in it until it is drawn', ms: median, limit: 500 },
    { name: `the longest of ${JUMPS}`, ms: max, limit: 500 },
  ];
}

/** Seconds until many files of different kinds are in the advanced editor's project. */
async function importMany(program: Program): Promise<number> {
  const { page, folder } = program;
  const shots = [SHOTS.cinema, SHOTS.web, SHOTS.oldCamera, SHOTS.camcorder, SHOTS.master, SHOTS.broadcast];
  const made = await Promise.all(shots.map((shot) => makeShot(folder, { ...shot, seconds: 2 })));
  // Six films are made and then copied in turn, so takes 0, 6 and 12 hold the same film. The
  // copies keep the ending of their original.
  const files = Array.from({ length: FILES }, (_, i) => {
    const original = made[i % made.length]!;
    const file = path.join(folder, `take ${i}${path.extname(original)}`);
    copyFileSync(original, file);
    return file;
  });
  await page.getByRole('button', { name: 'Create project' }).click();
  await page.getByRole('radio', { name: 'Advanced', exact: true }).click();
  await page.getByRole('menuitem', { name: 'File', exact: true }).waitFor();
  // The clock starts once the files exist and the advanced editor is open, so neither counts. It
  // stops at the message that names all 100 files; if some fail, the wait runs out instead of
  // giving a figure.
  const begun = performance.now();
  await program.dropFiles(300, 300, files);
  await page.getByText(`Imported ${FILES} item(s)`, { exact: true }).waitFor();
  return (performance.now() - begun) / 1000;
}

/** What the window leaves to FFmpeg. */
export async function foreignFigures(): Promise<Figure[]> {
  const bench = await startProgram({ args: ['--movri-bench'] });
  // Closes the program also when measuring fails, and before the next one starts.
  const played = await playMaster(bench).finally(() => bench.close());
  const program = await startProgram({ settings: { onboardingDone: true } });
  const seconds = await importMany(program).finally(() => program.close());
  return [...played, { name: `import ${FILES} files of every kind`, seconds, limit: 10 }];
}
