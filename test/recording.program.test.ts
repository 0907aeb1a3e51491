/*
 * Drives the recording service from start to finished film on a virtual X display, then measures
 * the film itself with ffmpeg and probeMedia. Each test gets a new Xvfb, context, helper and
 * recording; requests go through ask to the recording's handlers, and what the service tells its
 * surroundings is read back from context.heard. Where a test needs other monitors, sound devices
 * or failures, it writes a script named xrandr or ffmpeg into the context's bin folder and puts
 * that folder first in PATH before it starts recording. The last test starts the whole program
 * instead of calling the handlers. Recordings run in real time, so lengths are compared with a
 * margin.
 */
import type { ChildProcess } from 'node:child_process';
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { probeMedia } from '../packages/app-core/media/probe';
import { run } from '../packages/app-core/media/run';
import { Helper } from '../src/main/services/helper';
import { Recording } from '../src/main/services/recording';
import { TestContext } from '../src/main/services/testContext';
import { closePrograms, startProgram, until } from './program';
import { openScreen } from './screen';

/** The screen of a display of its own is recorded through the built helper program. */

const SCREEN = { left: 0, top: 0, width: 640, height: 361 };
/**
 * Side of the square white window. It is moved along at 100 pixels from the top, so it covers rows
 * 100 to 199, and windowAt has to read inside these.
 */
const WINDOW = 100;

let context: TestContext;
let helper: Helper;
let recording: Recording;
let ask: (name: string, payload?: unknown) => Promise<unknown>;
/**
 * Holds the processes that afterEach must kill, in the order they were started. A process spawned
 * without start has to be added by hand, or it outlives its test.
 */
const children: ChildProcess[] = [];
const start = (command: string, args: readonly string[], stdio: 'ignore' | ['ignore', 'ignore', 'ignore', 'pipe'] = 'ignore') => {
  const child = spawn(command, args, { stdio });
  children.push(child);
  return child;
};

beforeEach(async () => {
  // With -displayfd, Xvfb picks a free display number and writes it to descriptor 3, which is the
  // fourth entry of stdio and therefore a pipe.
  const server = start('Xvfb', ['-displayfd', '3', '-screen', '0', `${SCREEN.width}x${SCREEN.height}x24`, '-nolisten', 'tcp'], ['ignore', 'ignore', 'ignore', 'pipe']);
  // The number arrives once the server takes connections, so this also waits until the display can
  // be used.
  const [display] = await once(server.stdio[3]!, 'data') as [Buffer];
  process.env.DISPLAY = `:${display.toString().trim()}`;
  // A Wayland session makes the service refuse to record, whether the variable comes from the
  // developer's desktop or from an earlier test that set it.
  delete process.env.WAYLAND_DISPLAY;
  // Points into dist, so the helper has to be built before these tests run.
  process.env.MOVRI_HELPER_EXE = path.resolve(import.meta.dirname, '../dist/helper/movri-helper.js');
  context = new TestContext();
  helper = new Helper(context);
  // The arrow function reads the variable helper at each call, so the recording reaches the helper
  // of the running test.
  recording = new Recording(context, (method, params) => helper.call(method, params));
  // Being async, this turns a handler that throws at once, or a name without a handler, into a
  // rejected promise, which the tests can check with rejects.
  ask = async (name, payload) => recording.handlers[name]!(payload);
});

afterEach(async () => {
  await closePrograms();
  await helper.stop();
  // Taking everything out with splice leaves an empty list for the next test. In reverse order,
  // the programs that draw on the display end before the Xvfb that was started first.
  for (const child of children.splice(0).reverse()) child.kill('SIGKILL');
  context.dispose();
});

/** A white window on the black screen; answers how to move it. */
async function openWindow(): Promise<(left: number) => void> {
  // ffplay uses its input as the window title when none is given, which is why the search below
  // looks for the name color=white.
  start('ffplay', ['-v', 'error', '-noborder', '-left', '0', '-top', '0', '-f', 'lavfi', '-i', `color=white:s=${WINDOW}x${WINDOW}:r=5`]);
  const find = () => {
    try {
      // xdotool exits with an error as long as no window matches, and execFileSync then throws.
      // The catch turns this into null, so that until can ask again.
      return execFileSync('xdotool', ['search', '--onlyvisible', '--name', 'color=white'], { stdio: ['ignore', 'pipe', 'ignore'] }).toString().trim();
    } catch {
      return null;
    }
  };
  const id = await until(find, 'the window to record');
  return (left) => { execFileSync('xdotool', ['windowmove', id, String(left), '100']); };
}

/** Left edge of the white window in pixels at a time of the film. */
async function windowAt(film: string, seconds: number): Promise<number> {
  // Cuts out rows 140 to 159, which lie within the window, as one grey byte a pixel. The first 640
  // bytes are then a single row: with the window at 50, bytes 0 to 49 are dark and the first light
  // one has index 50. Without a window in the picture the answer is -1.
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-ss', String(seconds), '-i', film, '-frames:v', '1', '-vf', 'crop=iw:20:0:140', '-f', 'rawvideo', '-pix_fmt', 'gray', '-']);
  return stdout.subarray(0, SCREEN.width).findIndex((light) => light > 128);
}

test('a moving window is recorded with a pause, and the editor steps aside meanwhile', async () => {
  const move = await openWindow();
  const { monitors } = await ask('rec:sources') as { monitors: (typeof SCREEN & { primary: boolean })[] };
  expect(monitors).toMatchObject([{ ...SCREEN, primary: true }]);
  move(50);
  const { output } = await ask('rec:start', { source: { kind: 'monitor', ...monitors[0] }, fps: 10, systemAudio: true, microphone: null }) as { output: string };
  expect(output).toBe(path.join(context.projectFolder(), 'Screen recordings/Screen recording 1.mp4'));
  // The refusal must leave the running recording as it is; the rest of the test goes on with it.
  await expect(ask('rec:start', { source: monitors[0] })).rejects.toThrow('A recording is already running.');
  await sleep(1500);
  expect(await ask('rec:pause')).toMatchObject({ active: true, status: { paused: true } });
  // Moved during the pause, so the film has to jump from 50 to 300 with no picture of anything
  // between.
  move(300);
  await sleep(500);
  expect(await ask('rec:pause')).toMatchObject({ active: true, status: { paused: false } });
  await sleep(1000);
  move(500);
  await sleep(1000);
  const result = await ask('rec:stop') as { output: string; seconds: number };
  const told = context.heard.map((entry) => (entry as unknown[])[0]);
  // Repeated events in a row, such as the status that is told again and again, count once; only
  // the order of the different ones is compared.
  expect(told.filter((event, index) => event !== told[index - 1]))
    .toEqual(['minimize', 'control opens', 'notify:rec', 'control closes', 'show', 'notify:recorded']);
  expect([result.output, recording.isActive]).toEqual([output, false]);

  const info = await probeMedia(output);
  // The screen is 361 rows high, but H.264 with the usual halved colour planes needs even sides,
  // so one row is dropped.
  expect(info.video).toMatchObject({ codec: 'h264', width: 640, height: 360 });
  expect(info.durationSeconds).toBeGreaterThan(3);
  expect(Math.abs(info.durationSeconds - result.seconds)).toBeLessThan(0.5);
  const places: number[] = [];
  // Stops a tenth of a second before the end, since a seek beyond the last picture gives no bytes
  // and would add a -1 to the places.
  for (let seconds = 0; seconds < info.durationSeconds - 0.1; seconds += 0.2) places.push(await windowAt(output, seconds));
  expect(places.filter((place, i) => place !== places[i - 1])).toEqual([50, 300, 500]);
  // The parts before and after the pause have been joined, and none of their files may stay beside
  // the film.
  expect(readdirSync(path.dirname(output))).toEqual([path.basename(output)]);
});

test('a computer that slept goes on recording, without a picture that stands still for all that time', async () => {
  const move = await openWindow();
  move(50);
  const { output } = await ask('rec:start', { source: SCREEN, fps: 10 }) as { output: string };
  await sleep(1500);
  const childrenOf = (id: number, ...like: string[]) => execFileSync('pgrep', ['-P', String(id), ...like]).toString().trim().split('\n').map(Number);
  const [server] = childrenOf(process.pid, '-f', 'movri-helper.js serve');
  // The helper and the programs it started are listed before any is stopped. pgrep exits with an
  // error when it finds nothing, so a missing one fails the test here.
  const programs = [server!, ...childrenOf(server!)];
  // SIGSTOP freezes them without their noticing, as sleep does to a computer, while this process
  // stays awake to move the window.
  for (const id of programs) process.kill(id, 'SIGSTOP');
  await sleep(11_000);
  move(300);
  for (const id of programs) process.kill(id, 'SIGCONT');
  await sleep(3000);
  const { seconds } = await ask('rec:stop') as { seconds: number };
  const { durationSeconds } = await probeMedia(output);
  // Awake time is 1.5 + 3 = 4.5 seconds. Had the 11 seconds of sleep been counted, the length
  // would be about 15.5 and miss the upper limit.
  expect([seconds, durationSeconds].every((length) => length > 3 && length < 8)).toBe(true);
  expect([await windowAt(output, 1), await windowAt(output, durationSeconds - 0.5)]).toEqual([50, 300]);
  expect(readdirSync(path.dirname(output))).toEqual([path.basename(output)]);
});

test('what was recorded while the program itself hung is kept', async () => {
  await ask('rec:start', { source: SCREEN, fps: 10 });
  await sleep(1500);
  // Blocks this whole thread: the value is 0 as expected and nobody wakes it, so it waits the full
  // 11 seconds. No timer or message is handled here meanwhile, while the helper runs on in its own
  // process. The film should last about 1.5 + 11 + 2 = 14.5 seconds.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 11_000);
  await sleep(2000);
  const { output } = await ask('rec:stop') as { output: string };
  expect((await probeMedia(output)).durationSeconds).toBeGreaterThan(13);
});

/** Pretends two monitors of this width, side by side. */
function listMonitors(width: number): void {
  // The doubled backslashes leave \n for the shell's printf to turn into line breaks. As the text
  // serves as printf's format, it must hold no percent sign. A width of 320 puts the second
  // monitor at +320+0, and the asterisk marks the first as primary.
  const listing = `Monitors: 2\\n 0: +*DP-1 ${width}/80x361/90+0+0  DP-1\\n 1: +HDMI-1 ${width}/80x361/90+${width}+0  HDMI-1\\n`;
  const programs = context.at('bin');
  // Throws if the folder exists, so a test can set up only one such bin folder.
  mkdirSync(programs);
  writeFileSync(path.join(programs, 'xrandr'), `#!/bin/sh\nprintf '${listing}'\n`, { mode: 0o755 });
  process.env.PATH = `${programs}:${process.env.PATH}`;
}

test('a refused recording brings the editor back, and a lost helper still gives what it recorded', async () => {
  listMonitors(320);
  const source = { ...SCREEN };
  // The editor is minimized before the refusal comes, so it has to be shown again, and no empty
  // film may be left in the folder.
  await expect(ask('rec:start', { source: { ...source, left: 5000 } })).rejects.toThrow('outside the screen');
  expect(context.heard).toEqual([['minimize'], ['show']]);
  expect(readdirSync(path.join(context.projectFolder(), 'Screen recordings'))).toEqual([]);

  // Only the left monitor is recorded. The other one reaches from 320 to 640, so the place 640, 0
  // is its top right corner.
  const { output } = await ask('rec:start', { source: { ...source, width: 320 } }) as { output: string };
  // On the other screen, the control window stays out of the picture.
  expect(context.heard).toContainEqual(['control opens', [640, 0]]);
  await sleep(3000);
  // Pausing and going on at once begins a second part, so that two files exist when the helper is
  // lost.
  await ask('rec:pause');
  await ask('rec:pause');
  await sleep(6000);
  // As after another change of headphones, right before the end.
  writeFileSync(output.replace('.mp4', '.movri-part-3.mp4'), '');
  const ids = execFileSync('pgrep', ['-P', String(process.pid), '-f', 'movri-helper.js serve']).toString().trim().split('\n');
  expect(ids).toHaveLength(1);
  process.kill(Number(ids[0]), 'SIGKILL');
  await until(() => !recording.isActive, 'the recording to end');
  // The empty third part is not named among the later ones: only files that hold a recording are
  // handed on.
  const later = [output.replace('.mp4', '.movri-part-2.mp4')];
  expect(context.heard.slice(-4)).toEqual([
    ['control closes'], ['show'], ['notify:recorded', { output, later }], ['message', 'The recording ended early: its program ended'],
  ]);
  // Both parts must be playable although the helper was killed and could not finish or join them.
  for (const file of [output, ...later]) expect((await probeMedia(file)).durationSeconds).toBeGreaterThan(1.9);
});

test('a recording that a full disk ends comes into the film, and says what to do', async () => {
  const programs = context.at('bin');
  mkdirSync(programs);
  // Runs the ffmpeg found now, while PATH doesn't yet lead to this script, which would otherwise
  // call itself. The first input ends after one second; only a call that grabs the screen then
  // reports the full disk and fails.
  writeFileSync(path.join(programs, 'ffmpeg'), `#!/bin/sh
${execFileSync('which', ['ffmpeg']).toString().trim()} -t 1 "$@"
case "$*" in *x11grab*) echo 'av_interleaved_write_frame(): No space left on device' >&2; exit 1;; esac
`, { mode: 0o755 });
  process.env.PATH = `${programs}:${process.env.PATH}`;
  const { output } = await ask('rec:start', { source: SCREEN, fps: 10 }) as { output: string };
  await until(() => !recording.isActive, 'the recording to end');
  expect(context.heard.slice(-2)).toMatchObject([
    ['notify:recorded', { output }], ['message', 'The recording ended early: The disk is full. Make room on it and try again.'],
  ]);
});

test('a recording that was put away leaves its name to no other: its films would show that', async () => {
  const record = async () => {
    const { output } = await ask('rec:start', { source: SCREEN, fps: 15 }) as { output: string };
    await ask('rec:stop');
    return output;
  };
  const first = await record();
  // Nothing lies at the first path any more, so a free file name alone isn't enough to give the
  // number 1 again.
  renameSync(first, context.at('put away.mp4'));
  expect([first, await record()].map((file) => path.basename(file))).toEqual(['Screen recording 1.mp4', 'Screen recording 2.mp4']);
});

test('where the screen would be black, nobody is let record it', async () => {
  process.env.WAYLAND_DISPLAY = 'wayland-0';
  await expect(ask('rec:sources')).rejects.toThrow('choose a session with “Xorg” in its name');
});

test('hurried presses of the buttons record nothing twice, and nothing goes on after Stop', async () => {
  const { output } = await ask('rec:start', { source: SCREEN, fps: 10 }) as { output: string };
  // Counts the running programs that grab the screen into this test's folder. Splitting empty
  // output gives one empty string, which the filter removes so that none counts as 0.
  const captures = async () => (await run('pgrep', ['-f', `x11grab.*${path.dirname(output)}`])).stdout.toString().trim().split('\n').filter(Boolean).length;
  await ask('rec:pause');
  // The recording is paused here. The first press resumes it, and the second comes 50 ms later
  // without waiting for the first one's answer; exactly one capture must be left running.
  await Promise.all([ask('rec:pause'), sleep(50).then(() => ask('rec:pause'))]);
  expect(await captures()).toBe(1);
  await ask('rec:pause');
  // Deliberately not awaited, so that Stop arrives while going on may still be under way. Its
  // answer must then say that nothing is active.
  const resumed = ask('rec:pause');
  await sleep(50);
  await ask('rec:stop');
  expect(await resumed).toMatchObject({ active: false });
  expect(await captures()).toBe(0);
  expect(readdirSync(path.dirname(output))).toEqual([path.basename(output)]);
});

/** Where flashes or beeps begin, in hundredths of a second: from one level to the next it becomes strong. */
const beginnings = (levels: readonly number[]) => levels.flatMap((level, place) => level > 100 && !(levels[place - 1]! > 100) ? [place] : []);

test('each sound keeps its place beside the picture up to the end, also after a pause in which the headset went away', async () => {
  const programs = context.at('bin');
  mkdirSync(programs);
  // The screen flashes and the speakers beep at the same moments. The sound begins late, and its clock isn't quite the computer's.
  const screen = "color=black:s=64x64:r=30,drawbox=color=white:t=fill:enable='lt(mod(t+0.201,0.5),0.1)',realtime";
  // Beeps sound from 0.3 to 0.4, from 0.8 to 0.9 and so on, as the flashes do; their extra
  // millisecond keeps the picture at exactly 0.3 from depending on rounding. The first 0.2 seconds
  // of sound are cut off, and its times run one percent slow: after 10 seconds, a beep is stamped
  // 0.1 late.
  const speakers = "aevalsrc='sin(2000*PI*t)*lt(mod(t+0.2,0.5),0.1)':s=48000,arealtime,atrim=0.2,asetpts=PTS+0.01*(T-0.2)/TB";
  // Lists devices itself and otherwise passes the arguments on with the inputs exchanged. Options
  // that lavfi doesn't know are dropped with their values, by one shift here and one at the end of
  // the loop. The headset fails as soon as an argument names a movri-part file, so it is lost
  // after the first pause. A default input would give a steady tone and cover the beeps. With
  // exec, signals reach ffmpeg itself.
  writeFileSync(path.join(programs, 'ffmpeg'), `#!/bin/bash
all="$*"
case "$all" in
  *'-sinks pulse') printf '  other [Other] (none)\\n* speakers [Speakers] (none)\\n'; exit;;
  *'-sources pulse') printf '* speakers.monitor [Monitor of Speakers] (none)\\n  microphone [Microphone] (none)\\n'; exit;;
esac
while [ $# -gt 0 ]; do
  case "$1" in
    x11grab|pulse) words+=(lavfi);;
    -framerate|-video_size|-draw_mouse) shift;;
    :*+0,0) words+=("${screen}");;
    speakers.monitor) words+=("${speakers}");;
    headset) [[ "$all" = *movri-part* ]] && exit 1; words+=(anullsrc,arealtime);;
    microphone) words+=(anullsrc,arealtime);;
    default) words+=('aevalsrc=sin(2000*t),arealtime');;
    *) words+=("$1");;
  esac
  shift
done
exec ${execFileSync('which', ['ffmpeg']).toString().trim()} "\${words[@]}"
`, { mode: 0o755 });
  process.env.PATH = `${programs}:${process.env.PATH}`;
  const { output } = await ask('rec:start', { source: SCREEN, systemAudio: true, microphone: 'headset' }) as { output: string };
  // Three pauses make four stretches of 2.2 seconds, each with flashes at 0.3, 0.8, 1.3 and 1.8:
  // about 16, hence the demand for more than 15.
  for (let pause = 0; pause < 3; pause++) {
    await sleep(2200);
    await ask('rec:pause');
    await ask('rec:pause');
  }
  await sleep(2200);
  await ask('rec:stop');
  const read = async (...args: string[]) => (await run('ffmpeg', ['-v', 'error', '-i', output, ...args, '-'])).stdout;
  // A hundred pictures a second, each shrunk to one pixel, make one byte a hundredth of a second,
  // the same unit as the beeps.
  const light = await read('-vf', 'fps=100:start_time=0,scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'gray');
  const beeps = async (filter: string) => {
    const sound = await read('-af', `aresample=8000${filter}`, '-ac', '1', '-f', 's8', '-c:a', 'pcm_s8');
    // At 8000 samples a second, 80 are a hundredth. Int8Array converts the buffer's bytes to
    // signed values, so negative samples don't pass for loud ones.
    return beginnings(Array.from({ length: sound.length / 80 }, (_, place) => Math.max(...new Int8Array(sound.subarray(place * 80, place * 80 + 80)))));
  };
  // With async, gaps in the sound's timestamps are filled with silence, so beeps stand where a
  // player that heeds them puts them. The empty filter used further down takes the samples one
  // after another, as if there were no gaps.
  const [seen, heard] = [beginnings([...light]), await beeps(':async=1:min_hard_comp=0.01:first_pts=0')];
  expect(seen.length).toBeGreaterThan(15);
  expect(heard.length).toBeLessThanOrEqual(seen.length);
  // Of the very last pictures before a pause, the sound may still be on its way.
  expect(seen.filter((flash) => !heard.some((beep) => Math.abs(beep - flash) <= 3)).length).toBeLessThan(3);
  // Nor is there a hole at the start, which some players leave out.
  expect(Math.abs((await beeps(''))[0]! - seen[0]!)).toBeLessThanOrEqual(3);
});

/** A sound server of which only one device gives a sound. What is answered changes what it lists. */
function pretendSoundServer(loud: string): (kind: 'sources' | 'sinks', listing: string) => void {
  const programs = context.at('bin');
  mkdirSync(programs);
  // The lists are read from files at each query, so a change shows the next time they are asked
  // for. Arguments are compared together with the one before: -f pulse becomes -f lavfi, and -i
  // with the loud device becomes a 1000 Hz tone. RTCSTART shifts the timestamps to the time of
  // day, as those of a live device are.
  writeFileSync(path.join(programs, 'ffmpeg'), `#!/bin/bash
case "$*" in *'-sources pulse') cat '${programs}/sources'; exit;; *'-sinks pulse') cat '${programs}/sinks'; exit;; esac
sound=arealtime,asetpts=PTS+RTCSTART/1000000/TB
for word; do
  case "$last $word" in
    '-f pulse') word=lavfi;;
    '-i ${loud}') word="sine=1000,$sound";;
    '-i speakers.monitor') word="anullsrc,$sound";;
  esac
  words+=("$word")
  last=$word
done
exec ${execFileSync('which', ['ffmpeg']).toString().trim()} "\${words[@]}"
`, { mode: 0o755 });
  process.env.PATH = `${programs}:${process.env.PATH}`;
  return (kind, listing) => { writeFileSync(path.join(programs, kind), listing); };
}

/** Whether there is any sound at a second of a film. */
async function isHeard(film: string, second: number): Promise<boolean> {
  // Silence fills the gaps according to the timestamps, so a position in the output is a time in
  // the film.
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-i', film, '-af', 'aresample=8000:async=1:first_pts=0', '-ac', '1', '-f', 's8', '-c:a', 'pcm_s8', '-']);
  const from = Math.round(second * 8000);
  // Looks at a tenth of a second: second 6 means bytes 48000 to 48799. Levels up to 5 of 127 still
  // pass as silence, and beyond the end of the film the answer is false.
  return new Int8Array(stdout.subarray(from, from + 800)).some((level) => Math.abs(level) > 5);
}

test('a headset that goes away leaves the sound server nothing to put in its place, and is heard again once it is back', async () => {
  // Whoever records goes on hearing a tone, such as what the speakers play.
  const list = pretendSoundServer('headset');
  const move = await openWindow();
  move(50);
  list('sources', '* headset [Headset] (none)\n');
  const { output } = await ask('rec:start', { source: SCREEN, microphone: 'headset' }) as { output: string };
  await sleep(1000);
  list('sources', '');
  await sleep(6000);
  expect(context.heard.at(-1)).toMatchObject(['notify:rec', { status: { mute: true } }]);
  // The window moves at the moment the headset returns, about 7 seconds in. Pictures at 6 and 8
  // seconds thus show whether the film's time held across the gap.
  move(300);
  list('sources', '* headset [Headset] (none)\n');
  await sleep(6000);
  const { seconds } = await ask('rec:stop') as { seconds: number };
  expect(Math.abs((await probeMedia(output)).durationSeconds - seconds)).toBeLessThan(0.5);
  expect([await windowAt(output, 6), await windowAt(output, 8)]).toEqual([50, 300]);
  expect([await isHeard(output, 0.5), await isHeard(output, 6), await isHeard(output, seconds - 1)]).toEqual([true, false, true]);
});

test('who puts on headphones while the screen is recorded hears the computer in the film all the same', async () => {
  const list = pretendSoundServer('headphones.monitor');
  list('sinks', '* speakers [Speakers] (none)\n');
  const { output } = await ask('rec:start', { source: SCREEN, systemAudio: true }) as { output: string };
  await sleep(1000);
  list('sinks', '  speakers [Speakers] (none)\n* headphones [Headphones] (none)\n');
  await sleep(6000);
  const { seconds } = await ask('rec:stop') as { seconds: number };
  // The speakers' monitor gives silence and the headphones' a tone, so sound at the end proves
  // that the recording followed the new default output.
  expect([await isHeard(output, 0.5), await isHeard(output, seconds - 1)]).toEqual([false, true]);
});

test('a computer too slow for every picture records up to the end all the same', async () => {
  const programs = context.at('bin');
  mkdirSync(programs);
  // It takes 15 pictures a second.
  const slowly = 'split[slow][film];[slow]setpts=N/15/TB,realtime,nullsink;[film]null';
  // Puts the filter before each -pix_fmt. Its second branch lets only 15 pictures a second through
  // and so holds back the film's branch too. In 5 seconds that makes about 75 pictures instead of
  // 300; played at 60 a second they would last 1.25 seconds, far below the 70 percent demanded.
  const slowed = `for word; do [ "$word" = -pix_fmt ] && words+=(-vf '${slowly}'); words+=("$word"); done`;
  writeFileSync(path.join(programs, 'ffmpeg'), `#!/bin/bash\n${slowed}\nexec ${execFileSync('which', ['ffmpeg']).toString().trim()} "\${words[@]}"\n`, { mode: 0o755 });
  process.env.PATH = `${programs}:${process.env.PATH}`;
  const { output } = await ask('rec:start', { source: SCREEN, fps: 60 }) as { output: string };
  await sleep(5000);
  const { seconds } = await ask('rec:stop') as { seconds: number };
  expect((await probeMedia(output)).durationSeconds).toBeGreaterThan(0.7 * seconds);
});

test('the small window with Stop lies on the other screen, also where a page’s pixel takes four of the desktop', async () => {
  listMonitors(800);
  const screen = await openScreen(1600, 900);
  // This display wasn't opened through start, so it is added here for afterEach to end.
  children.push(screen.process);
  const program = await startProgram({ size: [600, 400], browserArgs: ['--force-device-scale-factor=2'], env: { DISPLAY: screen.display } });
  await program.page.evaluate("movri.invoke('rec:start', { source: { left: 0, top: 0, width: 800, height: 360 } })");
  const control = await program.pageAt(({ hash }) => hash === '#hud');
  // The second monitor ends at 1600 desktop pixels, which are 800 of the page's at a factor of 2.
  // Less the margin of 24 and the width of 280, the window begins at 496.
  expect(await control.evaluate(() => [screenX, outerWidth, screenY])).toEqual([800 - 24 - 280, 280, 24]);
});
