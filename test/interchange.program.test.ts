/*
 * Takes a small advanced project through the program's export and import menus and checks the
 * files that come out and the messages shown. The media and the project file are made once, and
 * each test opens that project in a newly started program. The system's file dialog is replaced by
 * a script that prints the file named answer, so choose writes the path there before it clicks.
 * Results are read back with FFmpeg and ffprobe or compared as text. The folder is shared by the
 * tests, so files of one are still there in the next.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { chmodSync, copyFileSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { createCaptionTrack } from '../renderer/advanced/interchange/captions/captionTrack';
import { writeOtio } from '../renderer/advanced/interchange/timelines/writeOtio';
import { toText } from '../renderer/model/saving/projectText';
import { addTestItem, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import { createGraphic, createLayer } from '../renderer/model/titles/graphic';
import { createMarker } from '../src/core/model/clip';
import { rational } from '../src/core/time/rational';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-interchange-'));
const at = (name: string) => path.join(folder, name);
afterEach(closePrograms);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** A film of numbered pictures with music and a voice, captions and a title. The playhead stands at frame 30. */
beforeAll(() => {
  const media = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=4', '-f', 'lavfi', '-i', 'sine=440:d=4:r=48000', '-vf', 'scale=out_color_matrix=bt709,format=yuv420p'];
  const colors = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];
  // Crf 10 loses little, which lets an exported frame match the film by more than 0.99 later on.
  execFileSync('ffmpeg', ['-v', 'error', ...media, ...colors, '-c:v', 'libx264', '-crf', '10', '-c:a', 'pcm_s16le', at('take.mov')]);
  // An octave above the take's 440 Hz, so the stems can be told apart by tone.
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=880:d=4:r=48000', at('voice.wav')]);
  // Takes 75 frames from frame 10 of the source's 100, so timeline frame 30 shows source frame 40.
  const clip = (itemId: string, kind: 'video' | 'audio') => testClip(0, 75, { itemId, kind, inPoint: 10, sourceDuration: 100 });
  const context = testTimeline({ V1: [clip('take', 'video')], A1: [clip('take', 'audio')], A2: [clip('voice', 'audio')], A3: [] });
  const { project, sequence } = context;
  const audio = [{ index: 1, codec: 'pcm_s16le', channels: 1, sampleRate: 48_000, layout: 'mono', durationSeconds: 4 }];
  const video = { index: 0, codec: 'h264', width: 320, height: 180, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive' as const, bitDepth: 8, hasAlpha: false, durationSeconds: 4 };
  const file = { sizeBytes: 1, durationSeconds: 4, audio };
  // The start timecode makes source frame 10 read 01:00:00:10 in the EDL and 90010/25s in the XML:
  // 3600 seconds of 25 frames, plus 10.
  addTestItem(context, { id: 'take', parentId: null, media: { ...file, path: at('take.mov'), fileName: 'take.mov', container: 'mov', video, startTimecode: '01:00:00:00' } });
  addTestItem(context, { id: 'voice', parentId: null, media: { ...file, path: at('voice.wav'), fileName: 'voice.wav', container: 'wav' } });
  const graphic = createGraphic('Lower third');
  graphic.layers.push(createLayer('text'));
  project.graphics[graphic.id] = graphic;
  addTestItem(context, { id: 'title', kind: 'graphic', graphicId: graphic.id });
  // Follows the take directly and has no media file, which is why an export tells of one clip left
  // out.
  sequence.videoTracks[0]!.clips.push(testClip(75, 100, { id: 'title clip', itemId: 'title' }));
  // The same size as the take, so a frame leaves unscaled and can be compared with the source.
  Object.assign(sequence.settings, { frameWidth: 320, frameHeight: 180 });
  sequence.audioTracks.forEach((track, i) => { track.name = ['音楽', '台詞', 'Empty'][i]!; });
  // At 25 frames a second, a start of 50 and a length of 25 become 00:00:02,000 to 00:00:03,000 in
  // the SRT file.
  sequence.captionTracks.push(createCaptionTrack({ name: 'Captions', cues: [{ id: 'c', start: 50, duration: 25, text: 'We left early.' }] }));
  // Within the title's 75 to 100, so that going to the marker puts the playhead on the title.
  sequence.markers.push(createMarker({ start: 80 }));
  sequence.playhead = 30;
  writeFileSync(at('Film.corvel'), toText({ ...project, movri: { mode: 'advanced' } }, '1.0.0'));
  // Takes the place of the system's file dialog. It reads the answer when it runs, so one script
  // serves different answers.
  writeFileSync(at('zenity'), `#!/bin/sh\ncat '${at('answer')}'\n`);
  chmodSync(at('zenity'), 0o755);
});

async function open(): Promise<Program> {
  // This folder comes first in PATH, so the script is found before an installed zenity.
  const program = await startProgram({ settings: { onboardingDone: true }, args: [at('Film.corvel')], env: { PATH: `${folder}:${process.env.PATH}` } });
  await program.page.locator('.advanced-project', { hasText: 'Film' }).waitFor();
  return program;
}

/** Chooses from the menu bar; the system's dialogs answer with the path. */
async function choose({ page }: Program, answer: string, menu: string, ...items: string[]): Promise<void> {
  // Written before the clicks, as the dialog may open and read it at once.
  writeFileSync(at('answer'), answer);
  await page.getByRole('menubar').getByText(menu, { exact: true }).click();
  for (const item of items) await page.getByRole('menu').getByText(item, { exact: true }).last().click();
}

/** What FFmpeg tells of files. */
const ffmpeg = (...args: string[]): string => spawnSync('ffmpeg', ['-hide_banner', ...args, '-f', 'null', '-']).stderr.toString();

const press = ({ page }: Program, name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).click();
const told = ({ page }: Program, text: string) => page.getByText(text).first().waitFor();

test('lists, captions and templates leave by their dialogs', async () => {
  const program = await open();
  for (const [item, ending, message, text] of [
    ['EDL…', 'edl', 'EDL exported.', '001  TAKEMOV  V     C        01:00:00:10 01:00:03:10 00:00:00:00 00:00:03:00'],
    ['Final Cut Pro XML…', 'fcpxml', 'Final Cut Pro XML exported.', '<asset-clip ref="r2" name="take" offset="0/25s" start="90010/25s"'],
    ['Caption…', 'srt', 'Exported 1 captions.', '00:00:02,000 --> 00:00:03,000\nWe left early.'],
  ] as const) {
    await choose(program, at(`Cut.${ending}`), 'File', 'Export', item);
    await press(program, 'OK');
    await told(program, message);
    // Carriage returns are dropped, so the expected text holds for either kind of line end.
    expect(readFileSync(at(`Cut.${ending}`), 'utf8').replaceAll('\r', '')).toContain(text);
  }
  await told(program, 'Left out: 1 clip without a file');

  // The title after the take.
  await program.page.keyboard.press('Shift+m');
  await program.page.keyboard.press('d');
  await choose(program, at('Names.corvelgraphic'), 'Graphics and Titles', 'Export As Motion Graphics Template…');
  await press(program, 'OK');
  await told(program, 'Template written to ');
  await choose(program, at('Names.corvelgraphic'), 'Graphics and Titles', 'Install Motion Graphics Template…');
  await press(program, 'Browse…');
  await press(program, 'OK');
  await told(program, 'Template installed into the project.');

  // A file that can't be written says so.
  mkdirSync(at('Taken.edl'));
  // A folder already has this name, so no file can be written there.
  await choose(program, at('Taken.edl'), 'File', 'Export', 'EDL…');
  await press(program, 'OK');
  await program.page.locator('.mv-toast', { hasText: 'Taken.edl' }).waitFor();
});

test('each track leaves as a sound of its own, in place of no other file', async () => {
  const program = await open();
  mkdirSync(at('stems'));
  // Has the name the first track's stem would get, so that stem must find another.
  writeFileSync(at('stems/Film-音楽.wav'), 'older');
  await choose(program, at('stems'), 'File', 'Export', 'Audio Stems (per track)…');
  await press(program, 'Export');
  await told(program, 'Wrote 3 stem file(s).');
  expect(readFileSync(at('stems/Film-音楽.wav'), 'utf8')).toBe('older');
  const files = readdirSync(at('stems')).filter((name) => name !== 'Film-音楽.wav').sort();
  expect(files).toHaveLength(3);
  const heard = files.map((name) => {
    const facts = execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'stream=codec_name,duration', '-of', 'csv=p=0', at(`stems/${name}`)]).toString().trim();
    const levels = [440, 880].map((tone) => {
      // Lets through 40 Hz around one tone and measures what is left. FFmpeg prints the volume
      // among its messages on stderr, which is what the ffmpeg function returns.
      const volume = ffmpeg('-i', at(`stems/${name}`), '-af', `bandpass=f=${tone}:width_type=h:w=40,volumedetect`);
      // A reading without a number gives NaN, and NaN > -40 is false, so it counts as not heard.
      return Number(/mean_volume: (-?[\d.]+)/.exec(volume)?.[1]) > -40;
    });
    return [facts, ...levels];
  });
  // Four seconds is the whole sequence of 100 frames. The sound clips end after three, so a stem
  // goes on in silence to the film's end.
  const facts = 'pcm_s24le,4.000000';
  // Music, voice and the empty track, in whatever order the names sort.
  expect(heard).toEqual(expect.arrayContaining([[facts, true, false], [facts, false, true], [facts, false, false]]));
});

test('the picture under the playhead leaves as it is in the film, and comes into the project', async () => {
  const program = await open();
  for (const [name, read] of [['frame.png', 'png'], ['frame.tif', 'tiff'], ['frame.jpg', 'mjpeg']] as const) {
    await choose(program, at(name), 'File', 'Export', 'Frame…');
    await press(program, 'OK');
    await told(program, `Exported ${name}`);
    await until(() => existsSync(at(name)), name);
    expect(execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'stream=codec_name,width,height', '-of', 'csv=p=0', at(name)]).toString().trim()).toBe(`${read},320,180`);
    // Frame 40 is the playhead's 30 plus the clip's in point of 10. The picture is first brought
    // to the film's colour matrix and pixel format, so that SSIM compares like with like.
    const inFilm = '[0]scale=out_color_matrix=bt709,format=yuv420p[a];[1]select=eq(n\\,40)[b];[a][b]ssim';
    expect(Number(/All:([\d.]+)/.exec(ffmpeg('-i', at(name), '-i', at('take.mov'), '-lavfi', inFilm, '-frames:v', '1'))?.[1])).toBeGreaterThan(0.99);
  }
  await told(program, 'Imported 1 item(s).');
  expect(readdirSync(folder).filter((name) => name.startsWith('frame')).sort()).toEqual(['frame.jpg', 'frame.png', 'frame.tif']);
});

test('a timeline from elsewhere comes in with its files, and those that are missing can be found', async () => {
  copyFileSync(at('take.mov'), at('other.mov'));
  // other.mov was copied above and exists; gone.mov is not made, so it is the one file missing.
  const context = testTimeline({ V1: [testClip(0, 50, { itemId: 'other.mov', kind: 'video' }), testClip(50, 100, { itemId: 'gone.mov', kind: 'video' })] });
  for (const name of ['other.mov', 'gone.mov']) {
    addTestItem(context, { id: name, media: { path: at(name), fileName: name, container: 'mov', sizeBytes: 1, durationSeconds: 4, audio: [] } });
  }
  writeFileSync(at('Cut.otio'), writeOtio(context.project, context.sequence));
  const program = await open();
  await choose(program, at('Cut.otio'), 'File', 'Import OpenTimelineIO…');
  await told(program, 'Timeline imported; 1 file(s) are not on this PC.');
  await told(program, '1 offline');
  // take.mov is the answer kept for Locate…, which accepts it for gone.mov though the name
  // differs.
  await choose(program, at('take.mov'), 'File', 'Link Media…');
  await program.page.getByRole('dialog').getByText(at('gone.mov')).waitFor();
  await press(program, 'Locate…');
  await told(program, 'Media relinked.');
  await told(program, 'Nothing is offline.');
});
