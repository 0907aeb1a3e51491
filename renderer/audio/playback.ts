import { reportFault, wasEnded } from '../bridge/faults';
import { soundRevision } from '../model/frameGraph/revisions';
import type { Course } from '../model/time/course';
import { courseLength, frameAfter, isBackwards, straightFrames } from '../model/time/course';
import type { Film, SoundMixer } from './soundMixer';
import type { ChannelBuffer } from './types';

/** Seconds heard of what is mixed at once. */
const BLOCK = 0.5;
/** Seconds that the mix keeps ahead of what is heard. */
const AHEAD = 1.5;
/** Seconds from the decision to play to the first sound. */
const START_DELAY = 0.05;
/** Milliseconds. If the first block takes longer the film starts without it. */
const LONGEST_WAIT = 1000;
/** Seconds after an edit from which on it is mixed; more where mixing keeps taking longer. */
const LEAD = 0.1;
/** Milliseconds between looks for an edit. */
const LOOK_MS = 20;
/** Seconds in which a film comes and goes, and in which an edit takes over from what was playing: without them it would click. */
const FADE = 0.01;
/** Seconds heard when a person steps through a film, and of their rise and fall. */
const SNIPPET = 0.08;
const SNIPPET_RAMP = 0.01;

const wait = (milliseconds: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** What was mixed from one version of the film. */
interface Strand {
  revision: string;
  gain: GainNode;
}

/**
 * Plays the sound of a film in blocks, and is the clock that its picture follows. The film is asked for all the time: what
 * waits to be heard is mixed anew after an edit. Off its normal speed the pitch changes too, as on a tape.
 */
export class SoundPlayback {
  /** Called when a part can't be mixed, which stays silent. */
  onFailed: ((reason: unknown) => void) | undefined;
  private readonly output: GainNode;
  /** Of the film, in a second that is heard. */
  private readonly framesPerSecond: number;
  private readonly speed: number;
  /** The first frame that isn't mixed yet, counted from the course's start, and the context's time at which it is due. */
  private next = 0;
  private nextTime = 0;
  private startedAt = Infinity;
  private reached = 0;
  /** Seconds that the last three blocks took to mix. */
  private taken = [0, 0, 0];
  private stopped = false;
  private strand: Strand;

  /** The context should have the sequence's sample rate and stays the caller's. `output`: any of its nodes; absent: the speakers. */
  constructor(
    private readonly mixer: SoundMixer,
    private readonly film: () => Film,
    private readonly course: Course,
    private readonly context: AudioContext,
    output: AudioNode = context.destination,
  ) {
    const { num, den } = film().sequence.settings.timebase;
    this.speed = Math.abs(course.rate ?? 1);
    this.framesPerSecond = num / den * this.speed;
    this.output = new GainNode(context);
    this.output.connect(output);
    this.strand = this.newStrand(revisionOf(film()));
  }

  /** How many frames of the course were heard, with a fraction. Stands at 0 until the sound has begun. */
  get passed(): number {
    const { contextTime = 0, performanceTime = 0 } = this.context.getOutputTimestamp();
    // The context's own time leaps on by all that goes to the device at once, often by more than a frame. It stands when that fails.
    const heard = Math.min(this.context.currentTime, contextTime + (performance.now() - performanceTime) / 1000);
    // That is an estimate which changes; the picture must not jump back with it.
    this.reached = Math.max(this.reached, (heard - this.startedAt) * this.framesPerSecond);
    return this.reached;
  }

  /** 0 to 2. */
  set volume(volume: number) {
    this.output.gain.value = Math.min(2, Math.max(0, volume));
  }

  /** Resolves when the film begins to be heard. */
  async play(): Promise<void> {
    const first = this.mixNext(this.film());
    await Promise.race([first, wait(LONGEST_WAIT)]);
    this.startedAt = this.context.currentTime + START_DELAY;
    this.startedAt = this.nextTime = this.timeOf(0);
    void this.keepAhead(first);
  }

  stop(): void {
    this.stopped = true;
    const { context: { currentTime }, output: { gain } } = this;
    gain.setValueAtTime(gain.value, currentTime).linearRampToValueAtTime(0, currentTime + FADE);
    // The speakers may be behind by more than the fade.
    setTimeout(() => this.output.disconnect(), 10 * FADE * 1000);
  }

  /** After one or two slow blocks the next are often ready: tracks with effects are mixed some seconds at a time. */
  private get lead(): number {
    return Math.max(LEAD, Math.min(...this.taken) * 1.5);
  }

  private async keepAhead(first: Promise<ChannelBuffer | null>): Promise<void> {
    const beginning = await first;
    if (beginning) fadeIn(beginning);
    this.schedule(beginning);
    while (!this.stopped) {
      const film = this.film();
      const { currentTime } = this.context;
      if (revisionOf(film) !== this.strand.revision) await this.takeOver(film);
      else if (this.next >= courseLength(this.course) || this.nextTime > currentTime + AHEAD) await wait(LOOK_MS);
      else {
        // Whoever mixes more slowly than the film runs leaves out what is over by then.
        if (this.nextTime < currentTime) this.goTo(currentTime + this.lead);
        this.schedule(await this.mixNext(film));
      }
    }
  }

  /**
   * Mixes what is heard soon from another version of the film, and lets it follow the one before. That one plays on if the
   * block is over by then.
   */
  private async takeOver(film: Film): Promise<void> {
    const { strand: before, next, nextTime } = this;
    this.goTo(this.context.currentTime + this.lead);
    const sound = await this.mixNext(film);
    if (this.stopped) return;
    if (this.next < courseLength(this.course) && this.timeOf(this.next) < this.context.currentTime) {
      Object.assign(this, { next, nextTime });
      return;
    }
    this.strand = this.newStrand(revisionOf(film));
    const at = Math.max(this.nextTime, this.context.currentTime);
    this.schedule(sound);
    this.strand.gain.gain.setValueAtTime(0, at).linearRampToValueAtTime(1, at + FADE);
    before.gain.gain.setValueAtTime(1, at).linearRampToValueAtTime(0, at + FADE);
    setTimeout(() => before.gain.disconnect(), (at + FADE - this.context.currentTime) * 1000 + LOOK_MS);
  }

  private newStrand(revision: string): Strand {
    const gain = new GainNode(this.context);
    gain.connect(this.output);
    return { revision, gain };
  }

  /** Goes on with the first whole frame at or after a time. */
  private goTo(time: number): void {
    this.next = Math.min(courseLength(this.course), Math.max(0, Math.ceil((time - this.startedAt) * this.framesPerSecond)));
    this.nextTime = this.timeOf(this.next);
  }

  /** On a whole sample, so that blocks meet without a gap. */
  private timeOf(position: number): number {
    const { sampleRate } = this.context;
    return Math.round((this.startedAt + position / this.framesPerSecond) * sampleRate) / sampleRate;
  }

  /** Null where nothing sounds. A block that can't be mixed is silent. */
  private async mixNext(film: Film): Promise<ChannelBuffer | null> {
    const { course, next } = this;
    const count = Math.min(Math.max(1, Math.round(BLOCK * this.framesPerSecond)), straightFrames(course, next));
    this.next += count;
    if (count <= 0) return null;
    const frame = frameAfter(course, next);
    const begun = performance.now();
    try {
      const sound = await this.mixer.render(film, isBackwards(course) ? frame - count + 1 : frame, count);
      if (isBackwards(course)) for (const samples of sound?.channels ?? []) samples.reverse();
      return sound;
    } catch (error) {
      // Another project was opened: nobody waits for this one's sound.
      if (wasEnded(error)) return null;
      reportFault('The sound of the film', error);
      this.onFailed?.(error);
      return null;
    } finally {
      this.taken = [...this.taken.slice(1), (performance.now() - begun) / 1000];
    }
  }

  /** Plays a block at its time, and what is left of one that is late. */
  private schedule(sound: ChannelBuffer | null): void {
    const time = this.nextTime;
    // Frames don't always hold whole samples: the next block begins where this one really ends.
    this.nextTime = sound ? time + sound.channels[0]!.length / sound.sampleRate / this.speed : this.timeOf(this.next);
    if (!sound || this.stopped) return;
    const late = Math.max(0, this.context.currentTime - time);
    const source = new AudioBufferSourceNode(this.context, { buffer: audioBufferOf(sound), playbackRate: this.speed });
    source.connect(this.strand.gain);
    source.start(time + late, late * this.speed);
  }
}

const revisionOf = ({ project, sequence }: Film): string => soundRevision(project, sequence);

export function audioBufferOf({ channels, sampleRate }: ChannelBuffer): AudioBuffer {
  const buffer = new AudioBuffer({ length: channels[0]!.length, numberOfChannels: channels.length, sampleRate });
  channels.forEach((samples, channel) => buffer.copyToChannel(samples as Float32Array<ArrayBuffer>, channel));
  return buffer;
}

function fadeIn({ channels, sampleRate }: ChannelBuffer): void {
  const length = Math.round(FADE * sampleRate);
  for (const samples of channels) {
    // Without a corner at either end.
    for (let i = 0; i < Math.min(length, samples.length); i++) samples[i]! *= Math.sin(i / length * Math.PI / 2) ** 2;
  }
}

/** Lets a moment of a film be heard, as when a person steps from frame to frame. Nothing sounds where it is silent. */
export async function playSnippet(
  mixer: SoundMixer,
  film: Film,
  frame: number,
  context: AudioContext,
  output: AudioNode,
): Promise<void> {
  const { num, den } = film.sequence.settings.timebase;
  const sound = await mixer.render(film, frame, Math.max(1, Math.round(SNIPPET * num / den)));
  // Whoever has left the film meanwhile hears no more of it.
  if (!sound || context.state === 'closed') return;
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
