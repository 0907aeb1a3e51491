/*
 * Exports films through the dialog of the running program and checks the files with ffprobe and
 * FFmpeg. `beforeAll` makes two source films in a temporary folder, which the program gets as its
 * HOME, so its exports land in the `Videos` there. `exportTo` only starts an export; `finished`
 * then follows the program's own list of exports until enough have ended, and only after that are
 * files measured. The last test stops an export midway and looks for what remains.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** Films leave the program as files that other programs play: FFmpeg measures each. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-export-'));
const videos = path.join(home, 'Videos');
const at = (name: string) => path.join(home, name);
const SECONDS = 2;
/**
 * 2 seconds at 30 frames each make 60, the count that ffprobe has to find again in the exported
 * films.
 */
const FRAMES = SECONDS * 30;

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]);
/**
 * Joins a generated picture with a tone, far quieter than the -14 LUFS that exports are held to
 * below, so a film that merely kept its level would fail. The ending of the name decides the
 * container.
 */
const make = (name: string, picture: string, ...codec: string[]) => ffmpeg(
  '-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', `sine=f=997:r=48000:d=${SECONDS},volume=-12dB`, '-ac', '2',
  ...codec, at(name),
);

beforeAll(() => {
  mkdirSync(videos);
  make('clip.mp4', `testsrc2=s=1920x1080:r=30:d=${SECONDS}`, '-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-c:a', 'aac');
  // A still in 4K: `loop` repeats the first picture 60 times more, and `trim` ends the film after
  // 60, so only copies of that one remain.
  make('camera.avi', `testsrc2=s=3840x2160:r=30:d=1,loop=${FRAMES}:1:0,trim=end_frame=${FRAMES}`, '-c:v', 'mpeg4', '-q:v', '2', '-c:a', 'pcm_s16le');
});
// Runs after failed tests too, so no program still uses the folder when `afterAll` removes it.
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const open = (...files: string[]) =>
  startProgram({ args: files.map(at), env: { HOME: home }, settings: { onboardingDone: true } });

/**
 * `name` comes without an ending. Without a `format`, the dialog keeps the one it has for the
 * destination.
 */
interface Choices {
  destination: string;
  name: string;
  format?: string;
}

/**
 * Returns as soon as the button is pressed, not when the film is done. That lets a test start
 * several exports in a row.
 */
async function exportTo({ page }: Program, { destination, name, format }: Choices): Promise<void> {
  // The film may still be on its way in.
  await page.getByText(`0:0${SECONDS} long, 1 clip`).waitFor();
  await page.keyboard.press('Control+e');
  const dialog = page.getByRole('dialog', { name: 'Export video' });
  await dialog.getByRole('radio', { name: destination }).click();
  await dialog.getByLabel('File name').fill(name);
  if (format) await dialog.getByLabel('Format').selectOption(format);
  await dialog.getByRole('button', { name: 'Export', exact: true }).click();
}

/** What the list of exports holds once this many have ended well. */
async function finished(program: Program, count: number): Promise<{ path: string }[]> {
  // Outlives the single attempts: one that finds no file, or half-written text, keeps what was
  // read before.
  let list: { path: string }[] = [];
  await until(() => {
    try {
      list = JSON.parse(readFileSync(path.join(program.userData, 'exports.json'), 'utf8')) as typeof list;
    } catch {
      // None has ended yet.
    }
    // Counts all exports since the program started, not those since the last call, so a second
    // call has to ask for the sum, such as 8 and then 9.
    return list.length === count;
  }, `${count} exports`, 170_000);
  return list;
}

/** Temporary files, of which not all exports need any. */
function temporaryFiles({ userData }: Program): string[] {
  // The folder may not exist, which counts as empty.
  const folder = path.join(userData, 'proxies');
  return existsSync(folder) ? readdirSync(folder) : [];
}

const leavesNothing = (program: Program) => until(() => temporaryFiles(program).length === 0, 'temporary files to go');

/** Each stream as "codec size frames", or "codec rate" for sound. */
function streamsOf(file: string): string[] {
  // `nb_read_frames` comes from `-count_frames`, which reads the stream through to its end. A
  // count from the header could be right even for a film that breaks off.
  const entries = 'stream=codec_name,codec_type,width,height,sample_rate,nb_read_frames';
  const text = execFileSync('ffprobe', ['-v', 'error', '-count_frames', '-show_entries', entries, '-of', 'json', file], { encoding: 'utf8' });
  const { streams } = JSON.parse(text) as { streams: Record<string, string>[] };
  return streams.map((stream) => (stream.codec_type === 'video'
    ? `${stream.codec_name} ${stream.width}x${stream.height} ${stream.nb_read_frames}`
    : `${stream.codec_name} ${stream.sample_rate}`));
}

/**
 * `csv=p=0` leaves the bare number, without the section's name before it.
 */
const secondsOf = (file: string) =>
  Number(execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', file], { encoding: 'utf8' }));

/**
 * Answers with the last match, since FFmpeg sums up at the end. Without any match the result is
 * NaN, which fails each comparison made here.
 */
function measure(file: string, filter: string, pattern: RegExp, ...others: string[]): number {
  // FFmpeg writes its measurements to stderr, which `execFileSync` doesn't return, hence the shell
  // and `2>&1`. File names come in as `$1` and `$2` and need no escaping; the filter is pasted in
  // and must hold nothing that means something between double quotes.
  const command = `ffmpeg -hide_banner -nostats -i "$1" ${others.length ? '-i "$2"' : ''} -filter_complex "${filter}" -f null - 2>&1`;
  const text = execFileSync('sh', ['-c', command, 'sh', file, ...others], { encoding: 'utf8' });
  return Number([...text.matchAll(pattern)].at(-1)?.[1]);
}

const loudnessOf = (file: string) => measure(file, 'ebur128=framelog=verbose', /I:\s+(-?[\d.]+) LUFS/g);
/** How alike two films are, frame by frame, in decibels: above 38 they look the same. */
const likeness = (file: string, original: string) => measure(
  file, '[0:v]setpts=N/30/TB[a];[1:v]setpts=N/30/TB[b];[a][b]psnr', /average:([\d.]+)/g, original,
);

test('every destination gets a whole file that others play, also when all are made at once', async () => {
  const program = await open('clip.mp4');
  const expected: Record<string, string[]> = {
    'youtube.mp4': [`h264 1920x1080 ${FRAMES}`, 'aac 48000'],
    'shorts.mp4': [`h264 1920x1080 ${FRAMES}`, 'aac 48000'],
    'post.mp4': [`h264 1920x1080 ${FRAMES}`, 'aac 48000'],
    'archive.mp4': [`h264 1920x1080 ${FRAMES}`, 'aac 48000'],
    'small.mp4': [`h264 1280x720 ${FRAMES}`, 'aac 48000'],
    'web.webm': [`vp9 1920x1080 ${FRAMES}`, 'opus 48000'],
    'sound.mp3': ['mp3 48000'],
    'moving.gif': [`gif 854x480 ${FRAMES / 2}`],
  };
  // In the order of the keys above, as both are paired by index: the fifth makes `small.mp4`, and
  // the eighth is the same destination again with another format, for `moving.gif`.
  const destinations = ['YouTube', 'Shorts', 'Instagram', 'TV and archive', 'Small file', 'Web page', 'Sound only', 'Small file'];
  // None is waited for, so later ones are asked for while earlier ones may still be running.
  for (const [i, file] of Object.keys(expected).entries()) {
    await exportTo(program, { destination: destinations[i]!, name: path.parse(file).name, format: file.endsWith('gif') ? 'gif' : undefined });
  }
  const list = await finished(program, destinations.length);
  expect(list.map((one) => path.basename(one.path)).sort()).toEqual(Object.keys(expected).sort());
  // Beyond the eight films nothing with a dot in its name may be there, so a leftover of an
  // unfinished file would show.
  expect(readdirSync(videos).filter((name) => name.includes('.')).sort()).toEqual(Object.keys(expected).sort());
  await leavesNothing(program);

  for (const [name, streams] of Object.entries(expected)) {
    const file = path.join(videos, name);
    // The name is compared along with the streams so that a failure tells which file it is.
    expect([name, streamsOf(file)]).toEqual([name, streams]);
    // No digits after the point means less than half a second off: 2.4 passes, 2.6 doesn't.
    expect(secondsOf(file)).toBeCloseTo(SECONDS, 0);
    // Within 0.6 of -14 LUFS: -13.5 is 0.5 away and passes, -14.7 fails. A GIF has no sound to
    // measure.
    if (!name.endsWith('gif')) expect(Math.abs(loudnessOf(file) + 14)).toBeLessThan(0.6);
  }
  // Both films are renumbered to 30 frames a second first, so frames are compared by their place
  // and not by their stored times.
  expect(likeness(path.join(videos, 'youtube.mp4'), at('clip.mp4'))).toBeGreaterThan(38);

  // A name that is taken must not replace the earlier film; the new one gets a number.
  await exportTo(program, { destination: 'Small file', name: 'small' });
  await finished(program, destinations.length + 1);
  expect(readdirSync(videos)).toContain('small (2).mp4');
});

test('an original that the window can\'t decode is exported as sharp as it is', async () => {
  const program = await open('camera.avi');
  await exportTo(program, { destination: 'TV and archive', name: 'camera' });
  // The default only satisfies the type, as `finished` doesn't return before there is one.
  const [{ path: file } = { path: '' }] = await finished(program, 1);
  expect(streamsOf(file)).toEqual([`h264 3840x2160 ${FRAMES}`, 'aac 48000']);
  expect(likeness(file, at('camera.avi'))).toBeGreaterThan(38);
  await leavesNothing(program);
});

test('closing the window during an export asks first, and leaves nothing unfinished', async () => {
  const program = await open('camera.avi');
  await exportTo(program, { destination: 'TV and archive', name: 'unfinished' });
  // Looks for the beginning of the name only, so a file that bears another ending while it is
  // written counts too.
  const begun = () => readdirSync(videos).filter((name) => name.startsWith('unfinished'));
  await until(() => begun().length > 0, 'the export to begin');
  // With `runBeforeUnload` the page may object to being closed, and the call doesn't wait for the
  // closing.
  await program.page.close({ runBeforeUnload: true });
  const question = await until(() => program.findWindow('zenity'), 'the question');
  // The question is a window of another process, out of the page's reach. Its text is read from
  // the arguments that process was started with.
  const asked = readFileSync(`/proc/${program.xdotool('getwindowpid', question)}/cmdline`, 'utf8');
  expect(asked).toContain('An export is still running.');
  // Tab moves on from the button that has the focus at first, and Return presses the other one.
  program.xdotool('windowfocus', '--sync', question, 'key', 'Tab', 'Return');
  expect(await program.ended()).toBe(0);
  expect([...temporaryFiles(program), ...begun()]).toEqual([]);
});
