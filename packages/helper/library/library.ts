import { mkdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { markMessage } from '../../app-core/i18n/translator';
import { runProgram } from '../../app-core/media/programs';
import { isAlive } from '../../app-core/media/temporaryFolder';
import { onTimeToEnd } from '../parentProcess';
import { makeSampleFile } from './film/film';
import { SAMPLE_FILES } from './film/scenes';
import { SOUND_EFFECTS } from './sound/effects';
import { secondsOfWav, writeLevelled } from './sound/level';
import { playSong } from './sound/play';
import { SONGS } from './sound/songs';

/**
 * The built-in music, sounds and sample film are made here, on the machine where they are first wanted. Change the
 * version whenever they sound or look different.
 */
const VERSION = '1';
const VERSION_FILE = 'version.txt';
/** Names the process that makes a part. */
const MAKER_FILE = 'maker.txt';
const WAIT_MS = 500;
/** A folder without a maker is only just being begun, or was left behind. */
const ABANDONED_MS = 10_000;

/** The sample film's music lasts as long as its pictures. */
const SAMPLE_SONG = { ...SONGS.find(({ file }) => file === 'sunny-guitar.wav')!, bars: 20 };

/** Every file of each part, and how it is made. */
const PARTS: Readonly<Record<string, ReadonlyMap<string, (output: string) => Promise<void>>>> = {
  music: new Map(SONGS.map((song) => [song.file, (output) => writeLevelled(playSong(song), output)])),
  sounds: new Map(SOUND_EFFECTS.map((effect) => [effect.file, (output) => writeLevelled(effect.make(), output)])),
  sample: new Map([
    [markMessage('Holiday music.wav'), (output: string) => writeLevelled(playSong(SAMPLE_SONG), output)],
    ...SAMPLE_FILES.map((sample) => [sample.file, (output: string) => makeSampleFile(sample, output)] as const),
  ]),
};

const NAMES: ReadonlyMap<string, string> = new Map([...SONGS, ...SOUND_EFFECTS].map(({ file, name }) => [file, name]));

/** The names and lengths that the window shows. */
async function writeIndex(folder: string, files: readonly string[]): Promise<void> {
  const entries = files.filter((file) => NAMES.has(file)).map(async (file) => {
    const { size } = await stat(path.join(folder, file));
    return [file, { name: NAMES.get(file), seconds: secondsOfWav(size) }] as const;
  });
  await writeFile(path.join(folder, 'index.json'), JSON.stringify(Object.fromEntries(await Promise.all(entries)), null, 2));
}

const isMade = (folder: string) => readFile(path.join(folder, VERSION_FILE), 'utf8').then((version) => version === VERSION, () => false);

/** Creates the folder that a part grows in, unless another program is at work there. What a crash left is removed. */
async function begins(making: string): Promise<boolean> {
  const maker = path.join(making, MAKER_FILE);
  try {
    await mkdir(making);
    await writeFile(maker, String(process.pid));
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
  const { mtimeMs } = await stat(making).catch(() => ({ mtimeMs: Date.now() }));
  const pid = Number(await readFile(maker, 'utf8').catch(() => ''));
  if (pid ? !isAlive(pid) : Date.now() - mtimeMs > ABANDONED_MS) await rm(making, { recursive: true, force: true });
  return false;
}

/** Makes a part of the library (`music`, `sounds` or `sample`) unless it is there. It appears as a whole or not at all. */
async function makePart(library: string, part: string, signal: AbortSignal): Promise<void> {
  const place = path.join(library, part);
  if (await isMade(place)) return;
  const making = `${place}.making`;
  await mkdir(library, { recursive: true });
  while (!await begins(making)) {
    await sleep(WAIT_MS, undefined, { signal });
    if (await isMade(place)) return;
  }
  try {
    const files = [...PARTS[part]!.keys()];
    const waiting = [...files];
    const work = async () => {
      for (let file = waiting.shift(); file; file = waiting.shift()) {
        await runProgram(process.execPath, [process.argv[1]!, 'library', making, part, file], { signal });
      }
    };
    await Promise.all(Array.from({ length: availableParallelism() }, work));
    if (part !== 'sample') await writeIndex(making, files);
    await writeFile(path.join(making, VERSION_FILE), VERSION);
    await rm(path.join(making, MAKER_FILE));
    await rm(place, { recursive: true, force: true });
    await rename(making, place);
  } finally {
    await rm(making, { recursive: true, force: true });
  }
}

/**
 * `library FOLDER PART` makes what is missing of a part, as long as the program that wants it runs; with a file's name,
 * that one file in the folder.
 */
export async function runLibraryCommand([folder, part, file]: readonly string[]): Promise<void> {
  const files = PARTS[part ?? ''];
  if (!folder || !part || !files) throw new Error('Usage: movri-helper library FOLDER music|sounds|sample');
  if (file) return files.get(file)!(path.join(folder, file));
  const ending = new AbortController();
  onTimeToEnd(() => ending.abort());
  return makePart(folder, part, ending.signal);
}
