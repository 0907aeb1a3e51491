import type { EncodedPacket, VideoEncodingConfig } from 'mediabunny';
import { canEncodeVideo, MkvOutputFormat, NullTarget, Output, VideoSample, VideoSampleSource } from 'mediabunny';
import type { Shot } from '../frames/shot';
import type { SourceFrameCache } from '../frames/sourceFrameCache';
import { FilmCamera } from './filmCamera';
import type { FrameRange } from './filmedFrames';
import { filmedBy } from './filmedFrames';

export interface EncodedPicture {
  packet: EncodedPacket;
  /** Tells decoders of the film what they need to know. */
  meta: EncodedVideoChunkMetadata | undefined;
}

export interface EncodingRun {
  frames: SourceFrameCache;
  /** Called before every frame, and while there is none for long. Ends the work by failing. */
  checkCancelled: () => void;
  /** Called after every frame, whichever it is. The work goes on once it resolves. */
  onFrame: () => Promise<void>;
}

const KEY_FRAME_SECONDS = 2;
/** Seconds of film that one encoder makes: its packets wait in memory for those of the stretches before. */
const LONGEST_STRETCH = 6;
/** An encoder works on one frame at a time, by a few threads that wait for each other. */
const CORES_FOR_ENCODER = 3;
const MOST_ENCODERS = 3;

/**
 * One where the graphics card encodes: it is fast alone, takes few films at once, and what another encoder made in its place
 * wouldn't join with its own.
 */
async function encoderCount({ width, height }: Shot, { codec, bitrate }: VideoEncodingConfig): Promise<number> {
  if (await canEncodeVideo(codec, { width, height, bitrate, hardwareAcceleration: 'prefer-hardware' })) return 1;
  return Math.min(MOST_ENCODERS, Math.max(1, Math.round(navigator.hardwareConcurrency / CORES_FOR_ENCODER)));
}

/** Divides a range into stretches of nearly the same length, as many for each encoder. */
export function stretchesOf({ start, end }: FrameRange, fps: number, encoders: number): FrameRange[] {
  const frames = end - start;
  const rounds = Math.ceil(frames / fps / LONGEST_STRETCH / encoders);
  const count = Math.max(1, Math.min(encoders * rounds, Math.floor(frames / fps / KEY_FRAME_SECONDS)));
  const border = (index: number) => start + Math.round(index * frames / count);
  return Array.from({ length: count }, (_, i) => ({ start: border(i), end: border(i + 1) }));
}

/** Films and encodes some stretches, one after the other. */
class Lane {
  private readonly pictures: AsyncGenerator<VideoFrame>;
  private last: Promise<unknown> = Promise.resolve();
  private isClosed = false;

  constructor(
    private readonly fps: number, shot: Shot, stretches: readonly FrameRange[],
    private readonly encoding: VideoEncodingConfig, private readonly run: EncodingRun,
  ) {
    this.pictures = filmedBy(new FilmCamera(shot, run.frames), shot, stretches, run.frames, run.checkCancelled);
  }

  /** Call with the stretches in their order. `beginning`: the frame at which the film's time is 0. */
  encode(stretch: FrameRange, beginning: number): Promise<EncodedPicture[]> {
    const pictures = this.last.then(() => this.make(stretch, beginning));
    // Its failure is met when it is its turn.
    pictures.catch(() => undefined);
    this.last = pictures;
    return pictures;
  }

  /** Resolves when nothing of it runs any more. */
  async close(): Promise<void> {
    this.isClosed = true;
    await this.last.catch(() => undefined);
    await this.pictures.return(undefined);
  }

  private async make({ start, end }: FrameRange, beginning: number): Promise<EncodedPicture[]> {
    const { fps, run: { checkCancelled, onFrame } } = this;
    const encoded: EncodedPicture[] = [];
    const output = new Output({ format: new MkvOutputFormat(), target: new NullTarget() });
    const source = new VideoSampleSource({
      ...this.encoding,
      // By itself, VP9 takes up to half more than it is given, and looks no better for it.
      bitrateMode: this.encoding.codec === 'vp9' ? 'constant' : 'variable',
      onEncodedPacket: (packet, meta) => { encoded.push({ packet, meta }); },
    });
    // Without the rate, encoders share out the bits as if 30 frames passed in a second.
    output.addVideoTrack(source, { frameRate: fps });
    const keyFrames = Math.round(KEY_FRAME_SECONDS * fps);
    try {
      await output.start();
      for (let frame = start; frame < end; frame++) {
        if (this.isClosed) throw new Error('closed');
        const { value } = await this.pictures.next();
        const sample = new VideoSample(value as VideoFrame, { timestamp: (frame - beginning) / fps, duration: 1 / fps });
        try {
          checkCancelled();
          await source.add(sample, { keyFrame: (frame - start) % keyFrames === 0 });
        } finally {
          sample.close();
        }
        await onFrame();
      }
      await output.finalize();
      return encoded;
    } catch (error) {
      await output.cancel().catch(() => undefined);
      throw error;
    }
  }
}

/**
 * The encoded pictures of a film in their order, stretch by stretch. Several are made at once, each by an encoder of its own
 * from a key frame on, so that they join without a seam.
 */
export async function* encodedFilm(shot: Shot, range: FrameRange, encoding: VideoEncodingConfig, run: EncodingRun): AsyncGenerator<EncodedPicture[]> {
  const { timebase } = shot.sequence.settings;
  const fps = timebase.num / timebase.den;
  const encoders = await encoderCount(shot, encoding);
  const stretches = stretchesOf(range, fps, encoders);
  const count = Math.min(encoders, stretches.length);
  const lanes = Array.from({ length: count }, (_, lane) =>
    new Lane(fps, shot, stretches.filter((__, i) => i % count === lane), encoding, run));
  const coming: Promise<EncodedPicture[]>[] = [];
  try {
    let begun = 0;
    for (let written = 0; written < stretches.length; written++) {
      // A lane may be one stretch ahead of the others.
      for (; begun < Math.min(stretches.length, written + 2 * count); begun++) {
        coming.push(lanes[begun % count]!.encode(stretches[begun]!, range.start));
      }
      yield await coming.shift()!;
    }
  } finally {
    await Promise.all(lanes.map((lane) => lane.close()));
  }
}
