import { LONGEST_IMPULSE } from '../effects/reach';
import type { MixGraph, MixSource, ReadSound, SoundRequest } from '../types';
import { ByteCache, bytesOfChannels } from './byteCache';
import { ClipSounds } from './clipSounds';
import type { Port } from './portCalls';
import { PortCalls } from './portCalls';
import { finishMix, renderStrips } from './renderMix';

/** Mix some strips of a graph, as {@link renderStrips} does. The levels of the strips follow what they feed. */
export interface StripsJob {
  graph: MixGraph;
  /** The first sample that is answered: the others are lead-in. */
  from: number;
  /** A source that can't be read fails the mix. Otherwise it is silent. */
  strict: boolean;
  /** What clips sound like is kept within so many bytes. */
  clipBytes: number;
}

/** Finish a mix from what groups of strips have fed, and answer the wanted samples: the rest is lead-in and run-out. */
export interface FinishJob {
  graph: MixGraph;
  fed: Float32Array[][];
  from: number;
  length: number;
}

/** `looks`: rises whenever files may be others than before. */
export type MixJob = (StripsJob | FinishJob) & { looks: number };

/** A mistake of a sound effect, told to the window. */
export interface MixFault {
  fault: string;
}

/** What a missing or damaged file ends with: no fault of the program's. */
class UnreadableSound extends Error {}

const IMPULSE_BYTES = 16 * 2 ** 20;

/** Does the work of a mixer, and keeps what it learned about clips for the next job. */
class MixRenderer {
  private readonly clipSounds: ClipSounds;
  private readonly impulses = new ByteCache<Float32Array[]>(IMPULSE_BYTES, bytesOfChannels);

  constructor(private readonly read: ReadSound, private readonly report: (fault: MixFault) => void) {
    this.clipSounds = new ClipSounds(read, this.readImpulse);
  }

  async run(job: MixJob): Promise<Float32Array[]> {
    const options = { readImpulse: this.readImpulse };
    if (!('fed' in job)) {
      const { fed, levels } = await renderStrips(job.graph, this.providerFor(job), options);
      return [...fed.map((samples) => samples.subarray(job.from)), ...levels];
    }
    const { channels } = await finishMix(job.graph, job.fed, options);
    return channels.map((samples) => samples.subarray(job.from, job.from + job.length));
  }

  private providerFor({ strict, clipBytes }: StripsJob) {
    this.clipSounds.byteLimit = clipBytes;
    return async (source: MixSource, graph: MixGraph, outputs: number): Promise<Float32Array[]> => {
      try {
        const { sampleRate, samplesPerFrame } = graph;
        return await this.clipSounds.part(source, { sampleRate, samplesPerFrame }, outputs);
      } catch (error) {
        if (strict) throw error;
        if (!(error instanceof UnreadableSound)) this.report({ fault: error instanceof Error ? error.message : String(error) });
        return [];
      }
    };
  }

  /** Without its file a room is worked out. */
  private readonly readImpulse = async (path: string, sampleRate: number): Promise<Float32Array | undefined> => {
    const request = { path, channels: [0], sampleRate, startSample: 0, length: LONGEST_IMPULSE * sampleRate };
    try {
      return (await this.impulses.get(`${sampleRate} ${path}`, () => this.read(request)))[0];
    } catch (error) {
      if (!(error instanceof UnreadableSound)) throw error;
      return undefined;
    }
  };
}

/** +120 dBFS. */
const LOUDEST = 1e6;

/** Files of floating-point samples may hold some that are no numbers. One would silence the film for seconds and fail its export. */
function leaveOutBroken(samples: Float32Array): void {
  for (let i = 0; i < samples.length; i++) if (!(Math.abs(samples[i]!) < LOUDEST)) samples[i] = 0;
}

/** Mixes for the other end of a port, and asks it for the sound of files. */
export function serveMixes(port: Port): void {
  const read: ReadSound = async (request) => {
    const channels = await calls.ask(request).catch((error: Error) => { throw new UnreadableSound(error.message); });
    channels.forEach(leaveOutBroken);
    return channels;
  };
  const newRenderer = () => new MixRenderer(read, (fault) => void calls.ask(fault));
  let renderer = newRenderer();
  let looks = 0;
  const calls = new PortCalls<SoundRequest | MixFault, MixJob>(port, (job) => {
    if (job.looks > looks) {
      ({ looks } = job);
      renderer = newRenderer();
    }
    return renderer.run(job);
  });
}
