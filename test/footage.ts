import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import type { Clip } from '../src/core/model/clip';

/**
 * Films, photos and sounds as a family's devices make them: mixed rates, sizes, orientations, codecs and containers. To
 * try the program with them by hand: `node scripts/footage.mjs FOLDER`.
 *
 * Every frame of a {@link Shot} carries its number in a strip along its upper edge: blocks from left to right, the lowest
 * bit first, white for 1. A beep begins in the middle of every second. So an exported film tells which frames it shows
 * ({@link numbersOn}), and whether the sound is in step ({@link beepsIn}).
 */

export interface Shot {
  file: string;
  /** Frames a second, as FFmpeg writes it. */
  rate: string;
  /** As a person sees the picture. */
  size: readonly [width: number, height: number];
  seconds: number;
  /** By how many degrees clockwise a player has to turn the stored picture. */
  turn?: 90 | 180 | 270;
  /** A phone films frames when it can: some are missing, and every other one from the given second on, where it is dark. */
  darkFrom?: number;
  /** Seconds of picture before the sound begins. */
  silence?: number;
  /** What several cameras film, from that second on: they hear the same, and number and beep by the scene's time instead of their own. */
  scene?: { name: string; from: number };
  /** Of the first frame, such as "10:00:00:00". */
  timecode?: string;
  codec: readonly string[];
}

/** A shot of which there is only the sound. */
export type Recording = Pick<Shot, 'file' | 'seconds' | 'scene' | 'codec'>;

const H264 = ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20', '-pix_fmt', 'yuv420p'];
const VP9 = ['-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-cpu-used', '8', '-b:v', '3M'];
const AAC = ['-c:a', 'aac', '-b:a', '128k'];

export const SHOTS = {
  cinema: { file: 'Cinema camera.mp4', rate: '24000/1001', size: [1920, 1080], seconds: 8, codec: [...H264, ...AAC] },
  photoCamera: { file: 'Photo camera.mov', rate: '24', size: [1920, 1080], seconds: 6, codec: [...H264, '-c:a', 'pcm_s16le'] },
  lecture: { file: 'Recorded lecture.mkv', rate: '25', size: [1280, 720], seconds: 6, codec: [...H264, '-c:a', 'libopus'] },
  upright: { file: 'Phone upright.mp4', rate: '30000/1001', size: [1080, 1920], seconds: 6, turn: 90, codec: [...H264, ...AAC] },
  web: { file: 'From the web.webm', rate: '30', size: [1280, 720], seconds: 6, codec: [...VP9, '-c:a', 'libopus'] },
  oldCamera: { file: 'Old camera.avi', rate: '25', size: [640, 480], seconds: 6, codec: ['-c:v', 'mpeg4', '-q:v', '3', '-c:a', 'pcm_s16le'] },
  camcorder: { file: 'Camcorder.MTS', rate: '50', size: [1920, 1080], seconds: 6, codec: [...H264, '-c:a', 'ac3', '-f', 'mpegts'] },
  action: { file: 'Action camera.mp4', rate: '60000/1001', size: [2704, 1520], seconds: 6, turn: 180, codec: [...H264, ...AAC] },
  slowMotion: { file: 'Slow motion.mp4', rate: '120', size: [1280, 720], seconds: 4, codec: [...H264, ...AAC] },
  master: { file: 'Master.mov', rate: '30000/1001', size: [1920, 1080], seconds: 4, codec: ['-c:v', 'prores_ks', '-profile:v', '2', '-pix_fmt', 'yuv422p10le', '-c:a', 'pcm_s24le'] },
  broadcast: { file: 'Broadcast.mxf', rate: '50', size: [1280, 720], seconds: 4, codec: ['-c:v', 'dnxhd', '-profile:v', 'dnxhr_sq', '-pix_fmt', 'yuv422p', '-c:a', 'pcm_s24le'] },
  phone: { file: 'Long phone film.mp4', rate: '30', size: [1280, 720], seconds: 240, darkFrom: 120, codec: [...H264, ...AAC] },
} as const satisfies Record<string, Shot>;

/** A film of each kind that people bring: by file name, how it is encoded. */
const FILMS: Record<string, readonly string[]> = {
  'Old film.mpg': ['-c:v', 'mpeg1video', '-q:v', '3', '-c:a', 'mp2', '-f', 'mpeg'],
  'Camera.mp4': [...H264, ...AAC],
  'Phone.mov': ['-c:v', 'libx265', '-preset', 'ultrafast', '-x265-params', 'log-level=none', '-tag:v', 'hvc1', '-pix_fmt', 'yuv420p', ...AAC],
  'Download.m4v': [...H264, ...AAC],
  'Television.mkv': [...H264, '-c:a', 'ac3'],
  'Web.webm': [...VP9, '-c:a', 'libopus'],
  'Photo camera.avi': ['-c:v', 'mjpeg', '-q:v', '3', '-pix_fmt', 'yuvj420p', '-c:a', 'pcm_s16le'],
  'Camcorder.MTS': [...H264, '-c:a', 'ac3', '-f', 'mpegts'],
  'Good camcorder.m2ts': [...H264, '-c:a', 'pcm_bluray', '-f', 'mpegts', '-mpegts_m2ts_mode', '1'],
  'Old web.wmv': ['-c:v', 'wmv2', '-q:v', '3', '-c:a', 'wmav2'],
  'Old camcorder.MOD': ['-c:v', 'mpeg2video', '-q:v', '3', '-c:a', 'ac3', '-f', 'vob'],
  'Recording.ts': ['-c:v', 'mpeg2video', '-q:v', '3', '-c:a', 'mp2', '-f', 'mpegts'],
  'Older film.mpeg': ['-c:v', 'mpeg1video', '-q:v', '3', '-c:a', 'mp2', '-f', 'mpeg'],
  'Home DVD.vob': ['-c:v', 'mpeg2video', '-q:v', '3', '-c:a', 'ac3', '-f', 'vob'],
  'Old phone.3gp': [...H264, ...AAC],
  'Broadcast.mxf': ['-c:v', 'mpeg2video', '-q:v', '3', '-pix_fmt', 'yuv422p', '-c:a', 'pcm_s16le'],
  'Free web.ogv': ['-c:v', 'libtheora', '-q:v', '8', '-c:a', 'libvorbis'],
};

const BEGIN_SILENT: ReadonlySet<string> = new Set(['Old camcorder.MOD', 'Good camcorder.m2ts']);

/** Two seconds of each. */
export const FORMATS: readonly Shot[] = Object.entries(FILMS).map(([file, codec]) => (
  { file, rate: '25', size: [320, 180], seconds: 2, silence: BEGIN_SILENT.has(file) ? 0.7 : 0, codec }));

const BITS = 16;
/** Height of the strip, as a share of the picture's. */
const STRIP = 1 / 15;
const BEEP = { from: 0.5, seconds: 0.1, hertz: 1000 };

export const rateOf = ({ rate }: Pick<Shot, 'rate'>): number => rate.split('/').map(Number).reduce((a, b) => a / b);

const execute = promisify(execFile);
const ffmpeg = async (...args: string[]): Promise<Buffer> =>
  (await execute('ffmpeg', ['-v', 'error', '-y', ...args], { encoding: 'buffer', maxBuffer: 2 ** 29 })).stdout;

const TURNS = { 90: [0, 1, -1, 0], 180: [-1, 0, 0, -1], 270: [0, -1, 1, 0] } as const;

/** Writes into an MP4 file how its picture is turned, as phones do: FFmpeg's own way depends on its version. */
function turnFilm(file: string, { turn, size: [width, height] }: Shot): void {
  if (!turn) return;
  const bytes = readFileSync(file);
  const matrix = bytes.indexOf('tkhd') + 44;
  const [a, b, c, d] = TURNS[turn];
  const moved = [turn === 270 ? 0 : width, turn === 90 ? 0 : height] as const;
  [a, b, 0, c, d, 0, ...moved, 2 ** 14].forEach((value, i) => bytes.writeInt32BE(value * 2 ** 16, matrix + 4 * i));
  writeFileSync(file, bytes);
}

/** Makes the last sound of an MP4 file a spatial one, as new phones add it to the usual one: FFmpeg can't decode that. */
export function makeSpatial(file: string): void {
  const bytes = readFileSync(file);
  const sound = bytes.lastIndexOf('mp4a');
  bytes.write('apac', sound);
  bytes.writeUInt16BE(4, sound + 20);
  bytes.write('dapa', bytes.lastIndexOf('esds'));
  writeFileSync(file, bytes);
}

/** Makes a file that appears as a whole or not at all. */
async function make(folder: string, name: string, how: (file: string) => Promise<unknown>): Promise<string> {
  const [file, unfinished] = [path.join(folder, name), path.join(folder, `unfinished ${name}`)];
  await how(unfinished);
  renameSync(unfinished, file);
  return file;
}

/** Syllables a second of what is said in a scene. */
const PACE = 6;

/** What a shot hears, as a source of FFmpeg's: beeps over hiss, and in a scene over what is said there. */
function soundOf({ file, seconds, scene }: Recording): string {
  const from = scene?.from ?? 0;
  const beep = `if(between(mod(t,1),${BEEP.from},${BEEP.from + BEEP.seconds}),0.4*sin(2*PI*${BEEP.hertz}*t),0)`;
  const seedOf = (text: string) => Array.from(text).reduce((seed, letter) => (seed * 31 + letter.codePointAt(0)!) % 2 ** 31, 7);
  const hiss = `anoisesrc=a=0.004:c=pink:r=48000:seed=${seedOf(file)}`;
  if (!scene) return `${hiss},aeval='val(0)+${beep}':c=same`;
  const seed = seedOf(scene.name);
  const said = `val(0)*pow(mod(abs(sin((floor(t*${PACE})+${seed % 997})*12.9898))*43758.5453,1),3)`;
  return `anoisesrc=a=0.9:c=brown:r=48000:seed=${seed},aeval='${said}+${beep}':c=same,atrim=${from}:${from + seconds},asetpts=PTS-STARTPTS[said];`
    + `${hiss}[hiss];[said][hiss]amix=normalize=0:duration=shortest`;
}

/** Records one sound. */
export const makeRecording = (folder: string, recording: Recording): Promise<string> => make(folder, recording.file, (file) => ffmpeg(
  '-f', 'lavfi', '-i', soundOf(recording), '-ac', '2', '-t', String(recording.seconds), ...recording.codec, file));

/** Films one shot. `scene` is a film whose pictures it shows; without one, colours that flow. */
export function makeShot(folder: string, shot: Shot, scene?: string): Promise<string> {
  const { rate, size: [width, height], seconds, turn = 0, darkFrom, silence, scene: filmed, timecode } = shot;
  const first = Math.round((filmed?.from ?? 0) * rateOf(shot));
  const picture = scene
    ? ['-stream_loop', '-1', '-i', scene]
    : ['-f', 'lavfi', '-i', `gradients=s=${width / 4}x${height / 4}:r=${rate}:n=5:speed=0.02:seed=${shot.file.length}`];
  const stored = { 0: '', 90: ',transpose=cclock', 180: ',hflip,vflip', 270: ',transpose=clock' }[turn];
  const uneven = darkFrom === undefined ? '' : `,select='eq(n,0)+mod(n,23)*(lt(t,${darkFrom})+mod(n,2))',setpts='PTS+gt(N,0)*0.4*random(0)/(${rate}*TB)'`;
  return make(folder, shot.file, async (file) => {
    await ffmpeg(
      ...picture,
      '-f', 'lavfi', '-i', `color=black:s=${BITS}x1:r=${rate}:d=${seconds},format=gray,geq=lum='if(mod(floor((N+${first})/pow(2,X)),2),235,16)'`,
      '-f', 'lavfi', '-i', soundOf(shot),
      '-filter_complex', `[0:v]fps=${rate},scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height},setsar=1,format=yuv420p[picture];`
        + `[1:v]scale=${width}:${2 * Math.round(height * STRIP / 2)}:flags=neighbor,format=yuv420p[strip];`
        + `[picture][strip]overlay=format=yuv420:shortest=1,settb=1/90000${stored}${uneven}[film]`,
      '-map', '[film]', '-map', '2:a', '-ac', '2', '-t', String(seconds),
      ...uneven ? ['-fps_mode', 'vfr', '-enc_time_base', '1:90000', '-video_track_timescale', '90000'] : ['-r', rate],
      ...silence ? ['-af', `atrim=start=${silence}`] : [], ...timecode ? ['-timecode', timecode] : [], ...shot.codec, file,
    );
    turnFilm(file, shot);
  });
}

/** A part of a picture, in shares of its size. */
export interface Part {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The number that each frame of a film shows, also a faint one. `part`: where a numbered picture stands in the film's. */
export async function numbersOn(film: string, { left, top, width, height }: Part = { left: 0, top: 0, width: 1, height: 1 }): Promise<number[]> {
  const strip = `crop=iw*${width}:ih*${height * STRIP}:iw*${left}:ih*${top},scale=${BITS}:1:flags=area,format=gray`;
  const pixels = await ffmpeg('-i', film, '-vf', strip, '-fps_mode', 'passthrough', '-f', 'rawvideo', '-');
  return Array.from({ length: pixels.length / BITS }, (_, frame) => {
    const bits = [...pixels.subarray(frame * BITS, (frame + 1) * BITS)];
    const middle = Math.max(40, (16 + Math.max(...bits)) / 2);
    return bits.reduce((sum, brightness, bit) => sum + (brightness > middle ? 2 ** bit : 0), 0);
  });
}

/** Seconds at which beeps begin, to a thousandth. */
export async function beepsIn(film: string): Promise<number[]> {
  const rate = 48_000;
  const block = rate / 1000;
  const raw = await ffmpeg('-i', film, '-af', `bandpass=f=${BEEP.hertz}:w=200`, '-ac', '1', '-ar', String(rate), '-f', 'f32le', '-');
  const samples = new Float32Array(new Uint8Array(raw).buffer);
  const beeps: number[] = [];
  let heard = -Infinity;
  for (let at = 0; at + block <= samples.length; at += block) {
    if (!samples.subarray(at, at + block).some((sample) => Math.abs(sample) > 0.05)) continue;
    if (at - heard > BEEP.seconds * rate / 2) beeps.push(at / rate);
    heard = at;
  }
  return beeps;
}

/** The little of a clip that tells what a film shows where. */
type Placed = Pick<Clip, 'name' | 'start' | 'duration' | 'inPoint'>;

/** Where a whole picture stands in a frame of 16 to 9. */
function placeOf({ size: [width, height] }: Shot): Part {
  const share = Math.min(1, width / height / (16 / 9));
  return { left: (1 - share) / 2, top: 0, width: share, height: 1 };
}

/**
 * The frames of an exported film that show something else than they should. Clips are named after the files of their shots.
 * `fps`: of the exported film. `isMixed`: frames that show two.
 */
export async function wrongFrames(
  film: string, clips: readonly Placed[], shots: readonly Shot[], fps: number, isMixed: (frame: number) => boolean = () => false,
): Promise<string[]> {
  const shown = new Map<number, Promise<number[]>>();
  const wrong = await Promise.all(clips.map(async ({ name, start, duration, inPoint }) => {
    const shot = shots.find(({ file }) => file === name)!;
    const place = placeOf(shot);
    if (!shown.has(place.width)) shown.set(place.width, numbersOn(film, place));
    const numbers = await shown.get(place.width)!;
    const lastNumber = Math.ceil(shot.seconds * rateOf(shot)) - 1;
    return Array.from({ length: duration }, (_, i) => start + i).filter((frame) => !isMixed(frame)).flatMap((frame) => {
      const due = Math.min(lastNumber, (inPoint + frame - start) * rateOf(shot) / fps);
      const late = due - numbers[frame]!;
      // Where a phone left frames out, the one before stands longer.
      return late > -0.6 && late < (shot.darkFrom === undefined ? 0.6 : 3.6) ? [] : [`${name} ${frame}: ${numbers[frame]} for ${due.toFixed(1)}`];
    });
  }));
  return wrong.flat();
}

/** The seconds at which the clips of a film beep that has `fps` frames a second. */
export const beepsDue = (clips: readonly Placed[], shots: readonly Shot[], fps: number): number[] => clips.flatMap(({ start, inPoint, duration, name }) => {
  const { seconds, silence = 0 } = shots.find(({ file }) => file === name)!;
  return Array.from({ length: seconds }, (_, second) => (second + BEEP.from) * fps)
    .filter((frame) => frame >= Math.max(inPoint, silence * fps) && frame < inPoint + duration).map((frame) => (start + frame - inPoint) / fps);
});

const PERSON = `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="1000"><path d="M60 1000Q80 640 330 580L570 580Q820 640 840 1000Z" fill="#c7463a"/>
  <rect x="380" y="470" width="140" height="150" rx="50" fill="#c68a62"/><ellipse cx="450" cy="330" rx="150" ry="195" fill="#e3b08c"/>
  <path d="M290 340Q270 100 450 95Q630 100 610 340Q590 230 500 210Q400 250 340 220Q300 260 290 340Z" fill="#4b2e1d"/>
  <circle cx="395" cy="330" r="14" fill="#222"/><circle cx="505" cy="330" r="14" fill="#222"/>
  <path d="M390 430Q450 480 510 430" stroke="#a4443c" stroke-width="9" fill="none"/></svg>`;
const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="400"><circle cx="200" cy="200" r="180" fill="#ffb400"/>
  <path d="M120 260Q200 100 280 260Z" fill="#fff"/><text x="410" y="230" font-size="90" font-family="sans-serif" fill="#fff">Lighthouse</text></svg>`;
const SPOKEN = 'Welcome to our summer by the sea. We sailed out in the morning. The balloons were wonderful, and the lake was very cold.';

/** An EXIF header that says: turn this photo clockwise. */
const TURNED_PHOTO = Buffer.from('ffe100224578696600004d4d002a00000008000101120003000000010006000000000000', 'hex');

async function draw(folder: string, name: string, svg: string): Promise<string> {
  const drawing = path.join(folder, `${name}.svg`);
  writeFileSync(drawing, svg);
  try {
    return await make(folder, name, (file) => ffmpeg('-i', drawing, file));
  } finally {
    rmSync(drawing);
  }
}

/** Somebody before a green cloth that isn't lit evenly. */
async function filmGreenScreen(folder: string): Promise<void> {
  const person = await draw(folder, 'person.png', PERSON);
  await make(folder, 'Green screen.mp4', (file) => ffmpeg(
    '-f', 'lavfi', '-i', 'gradients=s=1920x1080:r=30:d=8:c0=0x18b04a:c1=0x22c45a:n=2:speed=0.01', '-loop', '1', '-framerate', '30', '-i', person,
    '-filter_complex', "[0][1]overlay=x='510+40*sin(t*2)':y='90+8*sin(t*5)':shortest=1,noise=alls=4:allf=t", '-t', '8', ...H264, file,
  ));
  rmSync(person);
}

/** Photos stored sideways, with see-through parts and as phones write them. */
async function takePhotos(folder: string, scenery: string): Promise<void> {
  await make(folder, 'Sideways photo.jpg', async (file) => {
    const photo = await ffmpeg('-i', scenery, '-frames:v', '1', '-vf', 'crop=ih*2/3:ih,transpose=cclock', '-q:v', '2', '-f', 'mjpeg', '-');
    writeFileSync(file, Buffer.concat([photo.subarray(0, 2), TURNED_PHOTO, photo.subarray(2)]));
  });
  await draw(folder, 'Logo.png', LOGO);
  const whole = await make(folder, 'scenery.png', (file) => ffmpeg('-i', scenery, '-frames:v', '1', file));
  await execute('heif-enc', [whole, '-o', path.join(folder, 'Phone photo.heic')]).catch(() => console.log('No HEIC photo: heif-enc is missing.'));
  rmSync(whole);
}

/** Fills a folder with all of this. With the sample film's pictures, once the program has made them. */
export async function makeFootage(folder: string, library: string): Promise<void> {
  mkdirSync(folder, { recursive: true });
  const sample = path.join(library, 'sample');
  const scenes = existsSync(sample) ? readdirSync(sample).filter((name) => name.endsWith('.mp4')).map((name) => path.join(sample, name)) : [];
  const shots = await Promise.all(Object.values(SHOTS).map((shot, i) => makeShot(folder, shot, scenes[i % scenes.length])));
  await filmGreenScreen(folder);
  await takePhotos(folder, scenes[0] ?? shots[0]!);
  const song = path.join(library, 'music/sunny-guitar.wav');
  await make(folder, 'Summer song.mp3', (file) => ffmpeg(...existsSync(song) ? ['-i', song] : ['-f', 'lavfi', '-i', 'sine=f=330:d=40'], file));
  await make(folder, 'Narration.m4a', (file) => ffmpeg('-f', 'lavfi', '-i', `flite=text='${SPOKEN}':voice=slt`, '-ar', '44100', file))
    .catch(() => console.log('No narration: this FFmpeg can\'t speak.'));
}
