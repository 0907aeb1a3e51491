import type { InputVideoTrack, VideoSample } from 'mediabunny';
import { EncodedPacketSink } from 'mediabunny';
import type { MediaFile } from './mediaFile';
import { beginningOf, pictureIn } from './mediaFile';
import { videoSamples } from './videoSamples';

/** Seconds ahead from which on it is worth looking for a key frame to jump to. */
const FAR = 0.4;

/** Seconds of the key frame from which a time is decoded. */
async function keyTime(track: InputVideoTrack, time: number): Promise<number> {
  const key = await new EncodedPacketSink(track).getKeyPacket(time, { metadataOnly: true });
  return key?.timestamp ?? time;
}

/** The picture as it is meant to be seen. Phones store upright pictures lying down. */
function uprightFrame(sample: VideoSample): VideoFrame {
  const frame = sample.toVideoFrame();
  if (sample.rotation === 0 && !sample.flip) return frame;
  // The types don't know these two yet.
  const turned: VideoFrameInit & { rotation: number; flip: boolean } = { rotation: sample.rotation, flip: sample.flip };
  const upright = new VideoFrame(frame, turned);
  frame.close();
  return upright;
}

/** Pixels that a picture should cover. */
export interface Detail {
  width: number;
  height: number;
}

export interface Way {
  /** What the picture is for; absent: all its pixels. Only decoders that can save work by it give smaller ones. */
  detail?: Detail;
  /** Asked between frames. Once false, the decoder stays where it is and answers nothing. */
  isWanted?: () => boolean;
  /** Gets some of the frames that a decoder passes on its way from a key frame, with their times, to keep or to close. */
  onPassed?: (frame: VideoFrame, seconds: number) => void;
}

/** Frames of one film, wherever they are decoded. */
export interface FilmFrames {
  /** Seconds at which the frame begins that was answered last. */
  readonly position: number | undefined;
  /** The frame on screen at a time, in seconds from the file's beginning. The caller closes it. One call at a time. */
  at(seconds: number, way?: Way): Promise<VideoFrame | undefined>;
  /** Frames handed out stay open. */
  close(): void;
}

/** Seconds of film between the passed frames that are handed out. */
const PASSED_EVERY = 0.2;

/**
 * One decoder that runs forwards through a file and always stands at a frame. Times that rise cost one decode each; it
 * starts anew for a step back, and where a key frame lies between.
 */
export class ForwardFrames implements FilmFrames {
  private track: InputVideoTrack | undefined;
  /** Seconds on the file's clock at which the file and its first frame begin. */
  private fileBeginning = 0;
  private firstFrame = 0;
  private samples: AsyncGenerator<VideoSample, void, unknown> | undefined;
  /** The frame where the decoder stands, and the one after it. */
  private current: VideoSample | undefined;
  private next: VideoSample | undefined;
  /** On the way from a key frame to the first frame that is wanted. */
  private isComing = false;
  private lastHandedOut = -Infinity;

  constructor(private readonly file: MediaFile) {}

  /** Seconds at which the frame begins where the decoder stands. */
  get position(): number | undefined {
    return this.current && this.current.timestamp - this.fileBeginning;
  }

  /**
   * The frame on screen at a time, in seconds from the file's beginning; before the first one, the first. The caller
   * closes it. Nothing where the file has no frame at all. One call at a time.
   */
  async at(seconds: number, { isWanted, onPassed }: Way = {}): Promise<VideoFrame | undefined> {
    try {
      const track = this.track ?? await this.open();
      const time = Math.max(seconds + this.fileBeginning, this.firstFrame);
      if (!this.current || time < this.current.timestamp || await this.canJump(track, time)) {
        this.isComing = onPassed !== undefined;
        await this.start(track, this.isComing ? await keyTime(track, time) : time, onPassed);
      }
      while (this.next && this.next.timestamp <= time) {
        if (isWanted?.() === false) return undefined;
        if (this.isComing) this.handOut(this.current, onPassed);
        await this.step();
      }
      this.isComing = false;
      return this.current && uprightFrame(this.current);
    } catch (error) {
      this.close();
      // It may be another file by now: what is known of it would lead astray.
      this.file.close();
      throw error;
    }
  }

  /** Frames handed out stay open. Another call of {@link at} opens the file again. */
  close(): void {
    this.stop();
    if (this.track) this.file.release();
    this.track = undefined;
  }

  private async open(): Promise<InputVideoTrack> {
    const input = this.file.hold();
    try {
      const track = await pictureIn(input);
      if (!track) throw new Error('no picture');
      [this.fileBeginning, this.firstFrame] = await Promise.all([beginningOf(input), track.getFirstTimestamp()]);
      this.track = track;
      return track;
    } catch (error) {
      this.file.release();
      throw error;
    }
  }

  private handOut(sample: VideoSample | undefined, onPassed: Way['onPassed']): void {
    if (!onPassed || !sample || Math.abs(sample.timestamp - this.lastHandedOut) < PASSED_EVERY) return;
    this.lastHandedOut = sample.timestamp;
    onPassed(uprightFrame(sample), sample.timestamp - this.fileBeginning);
  }

  private async canJump(track: InputVideoTrack, time: number): Promise<boolean> {
    if (!this.next || time < this.next.timestamp + FAR) return false;
    const key = await new EncodedPacketSink(track).getKeyPacket(time, { metadataOnly: true });
    return key !== null && key.timestamp > this.next.timestamp;
  }

  private async start(track: InputVideoTrack, time: number, onPassed: Way['onPassed']): Promise<void> {
    this.stop();
    this.samples = videoSamples(track, time);
    await this.step();
    // It stands at this frame only once the next has come, which takes as long again.
    this.handOut(this.next, onPassed);
    if (this.next) await this.step();
  }

  private async step(): Promise<void> {
    const result = await this.samples?.next();
    this.current?.close();
    this.current = this.next;
    this.next = result?.value ?? undefined;
  }

  private stop(): void {
    this.current?.close();
    this.next?.close();
    this.current = this.next = undefined;
    void this.samples?.return();
    this.samples = undefined;
  }
}
