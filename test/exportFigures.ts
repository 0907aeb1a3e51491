import { existsSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { BenchFilm } from '../renderer/bench/benchProject';
import { longCut, minuteFilm } from '../renderer/bench/benchProject';
import { toText } from '../renderer/model/saving/projectText';
import type { MediaFacts } from '../renderer/model/media/media';
import { ffmpeg, ffmpegMinute, FPS, makeMedia, memoryOf, processesOf } from './filmFigures';
import type { Program } from './program';
import { startProgram } from './program';

const LONG_MINUTES = 20;
const PATIENCE = 900_000;
const PAUSE = 250;
/** Milliseconds in which a film that was just opened has its thumbnails and waveforms: nobody exports it sooner. */
const OPENING = 5000;
/** Milliseconds in which whoever drives the page lets go of it. */
const UNWATCHED = 1000;

/** As the dialog's first settings encode. */
const ENCODING = [
  '-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-preset', 'medium', '-b:v', '16000k', '-maxrate', '24000k', '-bufsize', '48000k', '-g', '50',
  '-c:a', 'aac', '-b:a', '320k', '-ar', '48000',
];

const facts = (duration: number, hasVideo: boolean, width = 1920, height = 1080): MediaFacts => ({
  duration, hasVideo, hasAudio: true, width, height, frameRate: FPS, videoCodec: 'avc', audioCodec: 'aac', sampleRate: 48_000, channels: 1,
  sounds: [{ codec: 'aac', channels: 1, sampleRate: 48_000 }], decodable: true,
});

/**
 * Notes in the page how long an edit takes from the press of its key until it is drawn, again and again: each cuts a clip, or
 * joins it. `window.edits` has the milliseconds.
 */
const EDIT = `(() => {
  const times = [];
  Object.assign(window, { edits: times });
  const { port1, port2 } = new MessageChannel();
  let pressed = 0;
  port2.onmessage = () => times.push(performance.now() - pressed);
  const press = (key) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, code: 'Key' + key.toUpperCase(), ctrlKey: true, bubbles: true, cancelable: true }));
  setInterval(() => {
    pressed = performance.now();
    press(times.length % 2 ? 'z' : 'k');
    requestAnimationFrame(() => port1.postMessage(null));
  }, 500);
})()`;

interface Exported {
  seconds: number;
  /** Megabytes that the program held, again and again. */
  memory: number[];
}

/** Opens a film in the advanced editor and exports it by its dialog. */
async function exported(program: Program, film: BenchFilm, name: string, begin?: string): Promise<Exported> {
  const file = path.join(program.folder, `${name}.corvel`);
  const target = path.join(program.folder, `${name}.mp4`);
  writeFileSync(file, toText({ ...film.project, name, movri: { mode: 'advanced' } }, '1.0.0'));
  await program.quit();
  await program.start([file]);
  const { page } = program;
  await page.locator('.advanced-project', { hasText: name }).waitFor();
  await new Promise((opened) => { setTimeout(opened, OPENING); });
  await page.keyboard.press('Control+m');
  await page.getByRole('textbox', { name: 'Output' }).fill(target);
  await page.keyboard.press('Tab');
  const processes = await processesOf(page);
  if (begin) await page.evaluate(begin);
  // By itself, once nobody watches: the browser would copy every picture, and workers would wait for the one who did.
  const begun = performance.now() + UNWATCHED;
  await page.getByRole('button', { name: 'Export', exact: true }).evaluate((button: HTMLElement, wait) => { setTimeout(() => button.click(), wait); }, UNWATCHED);
  await program.detach();
  const memory: number[] = [];
  while (!existsSync(target)) {
    memory.push(memoryOf(processes));
    await new Promise((wait) => { setTimeout(wait, PAUSE); });
    if (performance.now() - begun > PATIENCE) throw new Error('The export takes too long.');
  }
  return { seconds: (performance.now() - begun) / 1000, memory };
}

/** What is thrown away stays for a while: the least of several moments is what is needed. */
const leastIn = (values: readonly number[], from: number, to: number) => Math.min(...values.slice(values.length * from, values.length * to));

/** How long the advanced editor's exports take beside FFmpeg alone, and what they leave of the window. */
export async function exportFigures() {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const media = await makeMedia(program.folder);
    const clips = media.clips.map((file) => ({ path: file, facts: facts(16, true) }));
    const minute = minuteFilm(clips, { path: media.music, facts: facts(60, false) }, { fps: FPS, width: 1920, height: 1080 });
    const byFfmpeg = () => ffmpegMinute(media, path.join(program.folder, 'ffmpeg.mp4'), ENCODING);
    const { seconds: withEdits } = await exported(program, minute, 'edited minute', EDIT);
    await program.reattach();
    const edits = await program.page.evaluate(() => (globalThis as unknown as { edits: number[] }).edits);
    // One encoder takes most of either time: what the machine does besides would decide between them.
    const others = Math.min(await byFfmpeg(), await byFfmpeg());
    const seconds = Math.min(withEdits, (await exported(program, minute, 'minute')).seconds);
    const small = path.join(program.folder, 'small.mp4');
    await ffmpeg('-i', media.clips[0]!, '-vf', 'scale=640:360', '-c:v', 'libx264', '-preset', 'veryfast', small);
    const { memory } = await exported(program, longCut({ path: small, facts: facts(16, true, 640, 360) }, LONG_MINUTES, FPS), 'long');
    return [
      { name: 'export a minute from the advanced editor', seconds, limit: others },
      { name: 'FFmpeg, making the same film with the same settings', seconds: others },
      { name: 'an edit meanwhile, from press to drawn', ms: edits.sort((a, b) => a - b)[edits.length >> 1]!, limit: 50 },
      { name: `memory that an export of ${LONG_MINUTES} minutes gains there`, megabytes: Math.max(0, leastIn(memory, 0.8, 1) - leastIn(memory, 0.2, 0.4)), limit: 100 },
    ];
  } finally {
    await program.close();
  }
}
