import { reportFault } from '../bridge/faults';
import { makeChannelBuffer } from './kernels/levels';
import { soundRevision } from './mix/soundRevision';
import type { Film, SoundMixer } from './soundMixer';
import type { ChannelBuffer } from './types';

/** Seconds of film mixed at once. */
const BLOCK = 0.5;
/** Seconds that the mix keeps ahead of what is heard. */
const AHEAD = 1.5;
/** Seconds from the decision to play to the first sound. */
const START_DELAY = 0.05;
/** Milliseconds. If the first block takes longer the film starts without it. */
const LONGEST_WAIT = 1000;
/** Seconds in which an edit takes over from what was playing. */
const EDIT_FADE = 0.01;
/** Seconds heard when a person steps through a film, and of their rise and fall. */
const SNIPPET = 0.08;
const SNIPPET_RAMP = 0.01;

const wait = (milliseconds: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * Plays the sound of a film in blocks, and is the clock that its picture follows. The film is asked for before each
 * block, so that an edit is heard from the next one on.
 */
export class SoundPlayback {
  private readonly gain: GainNode;
  private readonly framesPerSecond: number;
  private nextFrame: number;
  private startedAt = Infinity;
  private reached: number;
  private stopped = false;
  /** What the block before was mixed from. */
  private last?: Film & { revision: string };

  /**
   * Plays from frame `start` up to `end`. The context should have the sequence's sample rate and stays the caller's.
   * `output` may be any of its nodes; absent: the speakers.
   */
  constructor(
    private readonly mixer: SoundMixer,
    private readonly film: () => Film,
    private readonly start: number,
    private readonly end: number,
    private readonly context: AudioContext,
    output: AudioNode = context.destination,
  ) {
    const { num, den } = film().sequence.settings.timebase;
    this.framesPerSecond = num / den;
    this.nextFrame = this.reached = start;
    this.gain = new GainNode(context);
    this.gain.connect(output);
  }

  /** The frame that is heard now, with its fraction. Stands at the first until the sound has begun. */
  get frame(): number {
    const heard = this.context.currentTime - (this.context.outputLatency || 0) - this.startedAt;
    // The latency is an estimate that changes; the picture must not jump back with it.
    this.reached = Math.max(this.reached, this.start + heard * this.framesPerSecond);
    return this.reached;
  }

  /** 0 to 2. */
  set volume(volume: number) {
    this.gain.gain.value = Math.min(2, Math.max(0, volume));
  }

  /** Resolves when the film begins to be heard. */
  async play(): Promise<void> {
    // Refused until the person has touched the page. The clock then stands, and the film with it.
    void this.context.resume().catch(() => undefined);
    const first = this.mixBlock();
    await Promise.race([first, wait(LONGEST_WAIT)]);
    // On a whole sample, so that blocks meet without a gap.
    const { currentTime, sampleRate } = this.context;
    this.startedAt = Math.ceil((currentTime + START_DELAY) * sampleRate) / sampleRate;
    void this.keepAhead(first);
  }

  stop(): void {
    this.stopped = true;
    this.gain.disconnect();
  }

  private async keepAhead(first: Promise<Block>): Promise<void> {
    for (let block = first; ; block = this.mixBlock()) {
      this.schedule(await block);
      while (!this.stopped && this.timeOf(this.nextFrame) > this.context.currentTime + AHEAD) await wait(50);
      if (this.stopped || this.nextFrame >= this.end) return;
    }
  }

  private timeOf(frame: number): number {
    return this.startedAt + (frame - this.start) / this.framesPerSecond;
  }

  /** A block that can't be mixed is silent. */
  private async mixBlock(): Promise<Block> {
    const film = this.film();
    const frame = this.nextFrame;
    const count = Math.min(Math.max(1, Math.round(BLOCK * this.framesPerSecond)), this.end - frame);
    this.nextFrame += count;
    const revision = soundRevision(film.project, film.sequence);
    const before = this.last?.revision === revision ? undefined : this.last;
    this.last = { ...film, revision };
    try {
      const sound = await this.mixer.render(film, frame, count);
      const ending = before && await this.mixer.render(before, frame, 1);
      return { frame, sound: ending ? fadeFrom(ending, sound) : sound };
    } catch (error) {
      reportFault('The sound of the film', error);
      return { frame, sound: null };
    }
  }

  private schedule({ frame, sound }: Block): void {
    if (!sound || this.stopped) return;
    const { sampleRate } = sound;
    const sampleOf = (of: number) => Math.round(of * sampleRate / this.framesPerSecond);
    const time = this.startedAt + (sampleOf(frame) - sampleOf(this.start)) / sampleRate;
    const late = Math.max(0, this.context.currentTime - time);
    const source = new AudioBufferSourceNode(this.context, { buffer: audioBufferOf(sound) });
    source.connect(this.gain);
    source.start(time + late, late);
  }
}

interface Block {
  frame: number;
  sound: ChannelBuffer | null;
}

function audioBufferOf({ channels, sampleRate }: ChannelBuffer): AudioBuffer {
  const buffer = new AudioBuffer({ length: channels[0]!.length, numberOfChannels: channels.length, sampleRate });
  channels.forEach((samples, channel) => buffer.copyToChannel(samples as Float32Array<ArrayBuffer>, channel));
  return buffer;
}

/** Lets a sound take over from another that would have gone on. */
function fadeFrom(ending: ChannelBuffer, sound: ChannelBuffer | null): ChannelBuffer {
  const result = sound ?? makeChannelBuffer(ending.channels.length, ending.channels[0]!.length, ending.sampleRate);
  const length = Math.min(ending.channels[0]!.length, Math.round(EDIT_FADE * result.sampleRate));
  result.channels.forEach((samples, channel) => {
    for (let i = 0; i < length; i++) {
      const before = ending.channels[channel]![i]!;
      samples[i] = before + (samples[i]! - before) * i / length;
    }
  });
  return result;
}

/** Lets a moment of a film be heard, as when a person steps from frame to frame. Nothing sounds where it is silent. */
export async function playSnippet(
  mixer: SoundMixer,
  film: Film,
  frame: number,
  context: AudioContext,
  output: AudioNode = context.destination,
): Promise<void> {
  const { num, den } = film.sequence.settings.timebase;
  const sound = await mixer.render(film, frame, Math.max(1, Math.round(SNIPPET * num / den)));
  if (!sound) return;
  for (const samples of sound.channels) {
    const ramp = Math.min(samples.length >> 2, Math.round(SNIPPET_RAMP * sound.sampleRate));
    for (let i = 0; i < ramp; i++) {
      samples[i]! *= i / ramp;
      samples[samples.length - 1 - i]! *= i / ramp;
    }
  }
  await context.resume();
  const source = new AudioBufferSourceNode(context, { buffer: audioBufferOf(sound) });
  source.connect(output);
  source.start();
}
