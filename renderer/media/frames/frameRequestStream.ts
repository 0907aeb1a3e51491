import { reportMistake } from '../../bridge/faults';
import { isDamage } from '../reading/damage';
import type { Detail, FilmFrames, Way } from '../reading/forwardFrames';
import type { MediaReader } from '../reading/mediaReader';
import { covers } from './sourceFrameCache';

type Answer = (frame: VideoFrame | undefined) => void;

/** Who waits for a frame, and what the picture is for. */
interface Wish {
  answers: Answer[];
  detail?: Detail;
}

/** A decoder and the time that it stands at or is on its way to. */
interface Run {
  frames: FilmFrames;
  at: number;
  isBusy: boolean;
  /** Milliseconds on the window's clock. */
  lastUsed: number;
}

/** Whether a picture that was made for one purpose does for another. Absent: all its pixels. */
const servesFor = (made: Detail | undefined, wanted: Detail | undefined): boolean => made === undefined || (wanted !== undefined && covers(made, wanted));

/** Decoders for one file: a transition may join two of its parts, and a small picture may show a third. A grid may show more at once. */
const USUAL_RUNS = 3;
const MOST_RUNS = 9;
/** Seconds of film ahead for which a decoder is taken that runs already: while others are free, and when none is. */
const NEAR = 1;
const REACH = 10;
/** Milliseconds after which a decoder that nobody needs is closed: each holds several frames. */
const IDLE_MS = 3000;

/**
 * Serves requests for frames of one file, by time and in any number at once. Decoders keep running forwards, each where
 * it is needed, so that neighbouring frames cost one decode each.
 */
export class FrameRequestStream {
  private readonly wishes = new Map<number, Wish>();
  private readonly served = new Set<number>();
  private runs: Run[] = [];
  private scheduled: ReturnType<typeof setTimeout> | undefined;
  private sweeping: ReturnType<typeof setTimeout> | undefined;
  /** A copy of the frame answered last. It stands in for a damaged one. */
  private last: VideoFrame | undefined;
  private isClosed = false;

  /** `onPassed` gets frames that nobody asked for, from the way to one that somebody did. */
  constructor(readonly reader: Pick<MediaReader, 'forwardFrames'>, private readonly onPassed?: Way['onPassed']) {}

  /**
   * The frame on screen at a time, in seconds, or the one answered before when that is damaged. The caller closes it.
   * Nothing from a closed stream, from a file that can't be read any more, or when it gave no frame yet.
   */
  request(timestamp: number, detail?: Detail): Promise<VideoFrame | undefined> {
    const time = Math.max(0, timestamp);
    if (this.isClosed) return Promise.resolve(undefined);
    return new Promise((answer) => {
      const known = this.wishes.get(time);
      this.wishes.set(time, { answers: [...known?.answers ?? [], answer], detail: known && servesFor(known.detail, detail) ? known.detail : detail });
      // Requests that come together are served in the order of the film, also those of a reversed clip.
      this.scheduled ??= setTimeout(() => {
        this.scheduled = undefined;
        this.serve();
      });
    });
  }

  /** Whether a request for this time waits. */
  has(timestamp: number): boolean {
    return this.wishes.has(Math.max(0, timestamp));
  }

  /** Whether a request for this time waits that no decoder has begun with. */
  isQueued(timestamp: number): boolean {
    return this.has(timestamp) && !this.served.has(Math.max(0, timestamp));
  }

  /** Answers whoever waits for this time with nothing. A decoder on its way there stops for the next request. */
  forget(timestamp: number): void {
    this.answer(Math.max(0, timestamp), undefined);
  }

  /** Answers whoever waits with nothing. */
  close(): void {
    this.isClosed = true;
    clearTimeout(this.scheduled);
    clearTimeout(this.sweeping);
    for (const run of this.runs) if (!run.isBusy) run.frames.close();
    this.runs = [];
    for (const time of this.wishes.keys()) this.answer(time, undefined);
    this.last?.close();
    this.last = undefined;
  }

  private serve(): void {
    const waiting = [...this.wishes.keys()].filter((time) => !this.served.has(time)).sort((a, b) => a - b);
    for (const time of waiting) {
      const run = this.runFor(time);
      if (run && !run.isBusy) void this.decode(run, time);
    }
  }

  /** The run that comes by soon, else a free one. Nothing while all are busy elsewhere. */
  private runFor(time: number): Run | undefined {
    const isFull = this.runs.length >= Math.min(MOST_RUNS, Math.max(USUAL_RUNS, this.placesWanted()));
    // One that is taken far ahead soon has to come back, since the film goes on where it was.
    const reach = isFull ? REACH : NEAR;
    const near = this.runs.filter(({ at }) => at <= time && time - at < reach).sort((a, b) => b.at - a.at)[0];
    if (near) return near;
    if (!isFull) {
      const run = { frames: this.reader.forwardFrames(), at: time, isBusy: false, lastUsed: 0 };
      this.runs.push(run);
      return run;
    }
    return this.runs.filter(({ isBusy }) => !isBusy).sort((a, b) => a.lastUsed - b.lastUsed)[0];
  }

  /** At how many places of the film neighbouring frames are wanted now. Where one is wanted alone, a clip only begins, or is run through fast. */
  private placesWanted(): number {
    const times = [...this.wishes.keys()].sort((a, b) => a - b);
    const followsOn = (i: number) => times[i]! - times[i - 1]! < NEAR;
    return times.filter((_, i) => !followsOn(i) && followsOn(i + 1)).length;
  }

  private async decode(run: Run, time: number): Promise<void> {
    run.isBusy = true;
    run.at = time;
    this.served.add(time);
    const detail = this.wishes.get(time)?.detail;
    const way = { detail, isWanted: () => this.wishes.has(time), onPassed: this.onPassed && this.passOn };
    let isRead = true;
    const frame = await run.frames.at(time, way).catch((error: unknown) => {
      reportMistake('Decoding a frame', error);
      isRead = isDamage(error);
    });
    run.isBusy = false;
    run.at = run.frames.position ?? time;
    run.lastUsed = performance.now();
    this.served.delete(time);
    if (this.isClosed) {
      frame?.close();
      run.frames.close();
      return;
    }
    if (frame) {
      this.last?.close();
      this.last = frame.clone();
    }
    const wish = this.wishes.get(time);
    // Whoever forgot it may have asked for it anew meanwhile, larger, as of a monitor that grows: that is decoded next.
    if (frame && wish && !servesFor(detail, wish.detail)) frame.close();
    else this.answer(time, frame ?? (isRead ? this.last?.clone() : undefined));
    this.serve();
    this.sweeping ??= setTimeout(() => this.closeIdle(), IDLE_MS);
  }

  /** A closed stream's decoder may still be on its way, through a file that has been replaced since. */
  private readonly passOn: NonNullable<Way['onPassed']> = (frame, seconds) => {
    if (this.isClosed) frame.close();
    else this.onPassed?.(frame, seconds);
  };

  private answer(time: number, frame: VideoFrame | undefined): void {
    const [first, ...others] = this.wishes.get(time)?.answers ?? [];
    this.wishes.delete(time);
    for (const answer of others) answer(frame?.clone());
    if (first) first(frame);
    else frame?.close();
  }

  private closeIdle(): void {
    const now = performance.now();
    const isIdle = ({ isBusy, lastUsed }: Run) => !isBusy && now - lastUsed >= IDLE_MS;
    for (const run of this.runs) if (isIdle(run)) run.frames.close();
    this.runs = this.runs.filter((run) => !isIdle(run));
    this.sweeping = this.runs.length > 0 ? setTimeout(() => this.closeIdle(), IDLE_MS) : undefined;
  }
}
