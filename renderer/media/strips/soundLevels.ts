import type { Clip } from '../../../src/core/model/clip';
import type { ProjectItem } from '../../../src/core/model/project';
import { soundSource } from '../../audio/mix/mixGraph';
import { mediaReaderFor } from '../reading/mediaReaders';
import { readPeaks, readPeaksApart } from '../reading/soundService';
import { drawStripsAnew } from './drawnAnew';
import type { Queued } from './workQueue';
import { WorkQueue } from './workQueue';

export const LEVELS_PER_SECOND = 200;

/** Levels of which the next, coarser floor keeps only the loudest. */
const STEP = 4;

/** How loud a file is: the loudest sample, 0 to 1, in each 200th of a second. */
export class SoundLevels {
  /** The levels, then the loudest of four at a time, and so on: any stretch is found by a few looks. */
  private readonly floors: Float32Array[];

  constructor(levels: Float32Array) {
    this.floors = [levels];
    for (let below = levels; below.length > STEP;) {
      const floor = new Float32Array(Math.ceil(below.length / STEP));
      for (let i = 0; i < below.length; i++) floor[Math.floor(i / STEP)] = Math.max(floor[Math.floor(i / STEP)]!, below[i]!);
      this.floors.push(below = floor);
    }
  }

  get byteLength(): number {
    return this.floors.reduce((sum, { byteLength }) => sum + byteLength, 0);
  }

  /** Of the whole file. */
  get loudest(): number {
    return this.between(0, this.floors[0]!.length);
  }

  /** The loudest sample from one whole place to another, the latter excluded. Silence beyond the file's ends. */
  between(start: number, end: number): number {
    let [from, to] = [Math.max(0, start), Math.min(this.floors[0]!.length, end)];
    let loudest = 0;
    for (const floor of this.floors) {
      while (from < to && from % STEP !== 0) loudest = Math.max(loudest, floor[from++]!);
      while (from < to && (to % STEP !== 0 || floor.length <= STEP)) loudest = Math.max(loudest, floor[--to]!);
      if (from >= to) break;
      [from, to] = [from / STEP, to / STEP];
    }
    return loudest;
  }
}

/** All sounds in sight have to find room, or they would push each other out for ever: 32 tracks of two hours have 246 MB. */
const ROOM = 256 << 20;
const queue = new WorkQueue<SoundLevels>(2, { bytes: ROOM, sizeOf: ({ byteLength }) => byteLength });

/** Source channels that a clip plays, as its `channelMap`. */
type Channels = readonly number[] | undefined;

/** What a clip shows the levels of: what is heard. All clips share one reading that play the only track of their file whole. */
export function drawnSound(item: ProjectItem, clip: Clip): { path: string; channels: Channels } | undefined {
  const { audio: [sound, ...others] = [] } = item.media ?? {};
  const isPart = others.length > 0 || new Set(clip.channelMap).size < (sound?.channels ?? 0);
  const path = item.media && soundSource(clip, item).path;
  return path === undefined ? undefined : { path, channels: isPart ? clip.channelMap : undefined };
}

/** Keeps the levels of files from one start to the next: reading an hour of sound takes a while. */
export interface LevelStore {
  find(path: string, channels: Channels): Promise<Float32Array | undefined>;
  keep(path: string, channels: Channels, levels: Float32Array): Promise<unknown>;
}

let store: LevelStore | undefined;

export const keepSoundLevelsIn = (given: LevelStore): void => { store = given; };

const PEAK_SECONDS = 1 / LEVELS_PER_SECOND;

/** Files of which each channel is being read. */
const readings = new Map<string, Promise<Float32Array[]>>();

/** The levels of each channel of a file's only track. One reading finds them all: whoever sees one track of a mixing desk sees the others soon. */
function channelsOf(path: string, url: string, count: number): Promise<Float32Array[]> {
  const read = async () => {
    const found = await readPeaksApart({ url, channels: Array.from({ length: count }, (_, channel) => channel), peakSeconds: PEAK_SECONDS });
    await Promise.all(found.map((levels, channel) => store?.keep(path, [channel], levels).catch(() => undefined)));
    return found;
  };
  const reading = readings.get(path) ?? read().finally(() => readings.delete(path));
  readings.set(path, reading);
  return reading;
}

async function readLevels(path: string, channels: Channels): Promise<Float32Array> {
  const { facts: { sounds: [track, ...others] }, url } = await mediaReaderFor(path);
  if (!track) return new Float32Array(0);
  if (!channels || others.length > 0) return readPeaks({ url, channels, peakSeconds: PEAK_SECONDS });
  const all = await channelsOf(path, url, track.channels);
  const [first = new Float32Array(0), ...more] = channels.map((channel) => all[channel] ?? all[0]!);
  return more.length ? first.map((level, i) => Math.max(level, ...more.map((levels) => levels[i]!))) : first;
}

async function levelsOf(path: string, channels: Channels): Promise<SoundLevels | null> {
  const kept = await store?.find(path, channels).catch(() => undefined);
  if (kept?.length) return new SoundLevels(kept);
  const levels = await readLevels(path, channels);
  if (levels.length === 0) return null;
  // Without room for them they are read again the next time.
  void store?.keep(path, channels, levels).catch(() => undefined);
  return new SoundLevels(levels);
}

/** By which the levels of a file, or of some of its channels, are told from others. */
export const levelsKey = (path: string, channels: Channels): string => `${channels ?? ''} ${path}`;

/** Null for a file without sound that can be decoded. */
export const requestSoundLevels = (path: string, channels?: Channels): Queued<SoundLevels | null> =>
  queue.ask(levelsKey(path, channels), () => levelsOf(path, channels));

export function forgetSoundLevels(): void {
  queue.clear();
  drawStripsAnew();
}

/** Those that are there already; undefined when they have to be asked for. */
export const knownSoundLevels = (path: string, channels?: Channels): SoundLevels | null | undefined => queue.known(levelsKey(path, channels));
