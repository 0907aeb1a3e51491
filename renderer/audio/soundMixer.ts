import { t } from '../../packages/app-core/i18n/translator';
import type { Project } from '../../src/core/model/project';
import type { Sequence, Track } from '../../src/core/model/sequence';
import { reportFault } from '../bridge/faults';
import { baseName } from '../bridge/files';
import { hostErrorMessage } from '../bridge/host';
import { soundRevision } from '../model/frameGraph/revisions';
import { heardTracks } from '../model/timeline/lookup';
import { soundOfCamera } from '../model/timeline/multicamSound';
import type { Reach } from './effects/reach';
import { busReach, mixReach, trackReach } from './mix/busReach';
import { ByteCache, bytesOfChannels } from './mix/byteCache';
import { sampleAt, samplesPerFrame } from './mix/frameSamples';
import { buildMixGraph } from './mix/mixGraph';
import type { MixFault, MixJob } from './mix/mixRenderer';
import type { Port } from './mix/portCalls';
import { PortCalls } from './mix/portCalls';
import { REFERENCE_TONE, referenceTone } from './mix/referenceTone';
import { cutFromStretches } from './mix/stretches';
import type { MixedLevels } from './mix/trackLevels';
import { TrackLevels } from './mix/trackLevels';
import type { ChannelBuffer, MixGraph, ReadSound, SoundRequest } from './types';

/** A sequence as one version of its project has it. Versions are told apart by identity: never change one in place. */
export interface Film {
  project: Project;
  sequence: Sequence;
}

export interface MixOptions {
  /** Fails, naming the file, when a source can't be read. Otherwise that source is silent. */
  strict?: boolean;
  /** Clips begin and end as they were cut, for whoever joins their sounds elsewhere. Otherwise no edge clicks. */
  hardEdges?: boolean;
}

/** A film at the rate of the mix that it is heard in. */
interface Listening extends Film, Required<MixOptions> {
  sampleRate: number;
  /** Rises when files have come back or were written anew: what was mixed before that may sound otherwise. */
  looks: number;
  /** The sequences that play this one. */
  around: readonly Sequence[];
}

/** How much is mixed at once where tracks, submixes or the master remember what they heard: 4 s at 48 kHz. */
const WINDOW = { length: 3 * 2 ** 16, seam: 2048 };
const WINDOW_BYTES = 32 * 2 ** 20;
/** Of what clips sound like, in each worker. */
const CLIP_BYTES = 96 * 2 ** 20;
/** Versions of nested sequences that mixes under way may still ask for. */
const NESTED_KEPT = 500;

const MOST_WORKERS = 4;

function startWorkers(): Port[] {
  const count = Math.min(MOST_WORKERS, Math.max(1, Math.floor(navigator.hardwareConcurrency / 2)));
  return Array.from({ length: count }, () =>
    new Worker(new URL('./mix/mix.worker.ts', import.meta.url), { type: 'module' }));
}

interface Mixed {
  channels: Float32Array[];
  levels: MixedLevels;
}

const newWindows = () => new ByteCache<Mixed>(WINDOW_BYTES, ({ channels }) => bytesOfChannels(channels));

/** Workers that mix together, and the roads to them. */
interface Team {
  ports: readonly Port[];
  calls: readonly PortCalls<MixJob, SoundRequest | MixFault>[];
}

function tellFault({ fault }: MixFault): Float32Array[] {
  reportFault('A sound effect', fault);
  return [];
}

/**
 * Mixes films in workers of its own. A moment sounds the same whatever range it is asked for with: in a short block of
 * a preview as in an export.
 */
export class SoundMixer {
  /** For what clips sound like, in each of the workers. */
  clipBytes = CLIP_BYTES;
  private team?: Team;
  private windows = newWindows();
  private readonly levels = new TrackLevels();
  private looks = 0;
  private readonly nested = new Map<string, Listening>();
  /** Editing copies by the files that they stand in for. */
  private readonly copies = new Map<string, string>();

  constructor(private readonly read: ReadSound, private readonly start: () => Port[] = startWorkers) {}

  /** Two channels of the frames from `startFrame` on, or null where nothing sounds. */
  async render(
    film: Film,
    startFrame: number,
    frameCount: number,
    { strict = false, hardEdges = false }: MixOptions = {},
  ): Promise<ChannelBuffer | null> {
    const { timebase, audioSampleRate: sampleRate } = film.sequence.settings;
    const from = sampleAt(startFrame, sampleRate, timebase);
    const to = sampleAt(startFrame + frameCount, sampleRate, timebase);
    if (to <= from) return null;
    const channels = await this.range({ ...film, sampleRate, strict, hardEdges, looks: this.looks, around: [] }, from, to);
    return channels.length ? { channels, sampleRate } : null;
  }

  /** How loud each track is in a frame that was mixed, behind its fader: the peaks of the left and the right. Silent ones may be absent. */
  levelsAt(sequence: Sequence, frame: number): ReadonlyMap<string, readonly [left: number, right: number]> {
    const known = this.levels.at(sequence.id, frame);
    // What was mixed before a track was muted tells of it still.
    return new Map(heardTracks(sequence).flatMap(({ id }) => (known.has(id) ? [[id, known.get(id)!] as const] : [])));
  }

  /** Reads all files anew from now on: some have come back or were written anew. What is being mixed comes to its end. */
  lookAgain(): void {
    this.looks += 1;
  }

  /** Ends the workers and forgets what was mixed. Whatever is asked for later starts new ones. */
  dispose(): void {
    this.windows = newWindows();
    this.end(this.team, new DOMException('The sound mixer was closed.', 'AbortError'));
  }

  /** The workers, started when they are first needed and anew after one has failed. */
  private workers(): Team['calls'] {
    if (this.team) return this.team.calls;
    const ports = this.start();
    const team: Team = {
      ports, calls: ports.map((port) => new PortCalls(port, async (asked) => ('fault' in asked ? tellFault(asked) : this.readSource(asked)))),
    };
    for (const port of ports) {
      port.onerror = ({ message }) => {
        reportFault('The sound mixer', message);
        this.end(team, new Error(t('The sound mixer stopped. Try again.')));
      };
    }
    this.team = team;
    return team.calls;
  }

  private end(team: Team | undefined, reason: Error): void {
    for (const port of team?.ports ?? []) port.terminate?.();
    for (const worker of team?.calls ?? []) worker.fail(reason);
    if (this.team === team) this.team = undefined;
  }

  private async range(heard: Listening, from: number, to: number): Promise<Float32Array[]> {
    const reach = mixReach(heard.sequence);
    const noted = ({ channels, levels }: Mixed) => {
      this.levels.note(levels);
      return channels;
    };
    if (!reach.before && !reach.after) return noted(await this.mix(heard, from, to, reach));
    const name = nameOf(heard);
    const channels = await cutFromStretches(from, to, WINDOW, async (index) => noted(await this.windows.get(`${name} ${index}`, () => {
      const start = index * WINDOW.length;
      return this.mix(heard, start, start + WINDOW.length + WINDOW.seam, reach);
    })));
    return channels.map((samples) => samples.slice());
  }

  private async mix(heard: Listening, from: number, to: number, reach: Reach): Promise<Mixed> {
    const { project, sequence, sampleRate, hardEdges, looks } = heard;
    const { timebase } = sequence.settings;
    const frame = samplesPerFrame(sampleRate, timebase);
    const frameBefore = (seconds: number) => Math.max(0, Math.floor((from - seconds * sampleRate) / frame));
    const start = frameBefore(reach.before);
    const end = Math.ceil((to + reach.after * sampleRate) / frame);
    const buses = busReach(sequence);
    // A long echo on one track needs no past of the others.
    const firstOf = (track: Track) => frameBefore(trackReach(track).before + buses.before);
    const graph = buildMixGraph(project, sequence, start, end - start, sampleRate, firstOf);
    const joined = frameBefore(buses.before);
    const levels = { sequenceId: sequence.id, startFrame: joined, endFrame: end, tracks: new Map<string, Float32Array>() };
    if (graph.sources.length === 0) return { channels: [], levels };
    for (const source of graph.sources) {
      if (hardEdges) {
        source.edges = source.edges.filter(({ isInside }) => isInside);
        source.clip.hasHardEdges = true;
      }
      if (source.path && source.copy) this.copies.set(source.path, source.copy);
      if (source.nestedSequenceId) source.path = this.pathOfNested(heard, source.nestedSequenceId, source.camera);
    }
    const leadIn = sampleAt(joined, sampleRate, timebase) - graph.startSample;
    const workers = this.workers();
    const fed = await this.mixTracks(workers, graph, leadIn, heard, (track, peaks) => levels.tracks.set(track, peaks.subarray(2 * (joined - start))));
    if (fed.flat().every((samples) => samples.length === 0)) return { channels: [], levels };
    const startSample = graph.startSample + leadIn;
    const rest = { ...graph, startFrame: joined, startSample, lengthSamples: graph.lengthSamples - leadIn, strips: [], sources: [] };
    const channels = await workers[0]!.ask({ graph: rest, fed, from: from - startSample, length: to - from, looks }, fed.flat());
    return { channels, levels };
  }

  /** What the tracks feed into the buses from a sample on. They are shared out by their place, so that each worker knows the clips of its own. */
  private mixTracks(
    workers: Team['calls'], graph: MixGraph, from: number, { strict, looks }: Listening, onLevels: (trackId: string, peaks: Float32Array) => void,
  ): Promise<Float32Array[][]> {
    return Promise.all(workers.map(async (worker, i) => {
      const strips = graph.strips.filter((_, track) => track % workers.length === i);
      const ids = new Set(strips.map((strip) => strip.trackId));
      const sources = graph.sources.filter((source) => ids.has(source.trackId));
      if (sources.length === 0) return [];
      const found = await worker.ask({ graph: { ...graph, strips, sources }, from, strict, clipBytes: this.clipBytes, looks });
      for (const [at, peaks] of found.splice(-strips.length).entries()) onLevels(strips[at]!.trackId, peaks);
      return found;
    }));
  }

  /** The worker asks for a nested sequence as if it were a file. One that plays itself is silent. */
  private pathOfNested({ sequence, around, ...heard }: Listening, id: string, camera?: number): string | undefined {
    const outer = [...around, sequence];
    const nested = heard.project.sequences[id];
    if (!nested || outer.some((other) => other.id === id)) return undefined;
    const listening = { ...heard, sequence: soundOfCamera(nested, camera), around: outer };
    const path = nameOf(listening);
    this.nested.delete(path);
    this.nested.set(path, listening);
    if (this.nested.size > NESTED_KEPT) this.nested.delete(this.nested.keys().next().value ?? '');
    return path;
  }

  /** Of a file that isn't there, the left and the right of its editing copy are heard: nobody knows where that has others. */
  private async readCopy(copy: string, { channels, ...request }: SoundRequest): Promise<Float32Array[]> {
    const sides = await this.read({ ...request, path: copy, channels: [0, 1] });
    return channels.map((channel) => sides[channel] ?? new Float32Array(request.length));
  }

  private async readSource(request: SoundRequest): Promise<Float32Array[]> {
    const { path, startSample, length, channels } = request;
    const nested = this.nested.get(path);
    if (nested) {
      const sound = await this.range(nested, startSample, startSample + length);
      return sound.length ? channels.map((channel) => sound[channel] ?? sound[0]!) : [];
    }
    if (path === REFERENCE_TONE) return referenceTone(request);
    const copy = this.copies.get(path);
    try {
      if (copy === path) return await this.readCopy(copy, request);
      return await this.read(request).catch((error: unknown) => (copy ? this.readCopy(copy, request) : Promise.reject(error)));
    } catch (error) {
      throw new Error(t("The sound of {file} can't be read: {reason}", { file: baseName(path), reason: hostErrorMessage(error) }));
    }
  }
}

/** Equal for everything that sounds the same. */
function nameOf({ project, sequence, sampleRate, strict, hardEdges, looks }: Listening): string {
  return `sequence ${soundRevision(project, sequence)} ${sampleRate} ${strict} ${hardEdges} ${looks}`;
}
