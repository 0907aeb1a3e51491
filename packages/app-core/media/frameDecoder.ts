import type { ChildProcess } from 'node:child_process';
import path from 'node:path';
import { sdrTableFolder } from './colorTables';
import type { PictureRequest } from './decodeArgs';
import { buildDecodeArgs, pictureBytes } from './decodeArgs';
import { isHdr } from './hdr';
import { passedPictures } from './passedPictures';
import { PieceStream } from './pieceStream';
import { startProgram } from './programs';
import { DEFAULT_TOOLS } from './tools';

export interface DecodeRequest extends PictureRequest {
  /** Counted at the request's rate from the file's beginning. */
  frame: number;
}

/** Starts an FFmpeg that writes so many pictures from `startFrame` on, one right behind the other. */
export async function decodePictures(request: PictureRequest, startFrame: number, frames: number, tools = DEFAULT_TOOLS): Promise<ChildProcess> {
  const folder = isHdr(request.source.video.colorTransfer) ? await sdrTableFolder() : undefined;
  return startProgram(tools.ffmpeg, buildDecodeArgs(request, startFrame, frames), ['ignore', 'pipe', 'ignore'], folder);
}

/** Frames ahead up to which a running stream is read forward: beyond, starting anew is quicker. */
const SEEK_AHEAD_LIMIT = 48;
/** More than any film has. */
const ALL_FRAMES = 1_000_000;
/** Milliseconds between looks for streams that nobody uses. */
const SWEEP_MS = 10_000;

/**
 * Decoded pictures of files, by FFmpeg. Neighbouring frames come out of one stream, one for each file, size and rate.
 * Whoever plays two places of a file has a decoder for each.
 */
export class FrameDecoder {
  private readonly sessions = new Map<string, PieceStream>();
  private sweeping: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly tools = DEFAULT_TOOLS) {}

  key({ source, width, height, frameRate, pixels = 'rgba' }: PictureRequest): string {
    return `${source.path}@${width}x${height}@${frameRate.num}/${frameRate.den}${pixels === 'rgba' ? '' : pixels}`;
  }

  /** The bytes of a frame's picture. Fails when the film has no such frame. */
  async decode(request: DecodeRequest, timeoutMs = 15_000): Promise<Buffer<ArrayBuffer>> {
    const { source, frame } = request;
    const late = `decode timed out for frame ${frame} of ${path.basename(source.path)}`;
    const key = this.key(request);
    const { picture, stretch = { from: frame, to: frame + 1 } } = passedPictures.ask(source, key, frame, pictureBytes(request));
    const passed = await picture?.catch(() => undefined);
    if (passed) return passed;
    const running = this.sessions.get(key);
    if (running && frame >= running.next && frame <= running.next + SEEK_AHEAD_LIMIT) {
      try {
        return await running.ask(frame, timeoutMs, late);
      } catch (error) {
        if (!running.hasCrashed) throw error;
      }
    }
    const { from, to } = stretch;
    const session = this.startSession(request, from);
    const pictures = new Map(Array.from({ length: to - from }, (_, i) => [from + i, session.ask(from + i, timeoutMs, late)]));
    const wanted = pictures.get(frame)!;
    pictures.delete(frame);
    if (pictures.size > 0) passedPictures.keep(source, key, frame, from, pictures);
    return wanted;
  }

  close(key: string): void {
    this.sessions.get(key)?.end();
  }

  closeAll(): void {
    for (const key of this.sessions.keys()) this.close(key);
  }

  /** Ends the streams that nobody has used for so long. */
  sweep(maxIdleMs = 30_000): void {
    for (const [key, session] of this.sessions) if (session.isIdle(maxIdleMs)) this.close(key);
  }

  private startSession(request: PictureRequest, startFrame: number): PieceStream {
    const key = this.key(request);
    this.close(key);
    const start = () => decodePictures(request, startFrame, ALL_FRAMES, this.tools);
    const session = new PieceStream(start, pictureBytes(request), startFrame, () => {
      if (this.sessions.get(key) === session) this.sessions.delete(key);
      if (this.sessions.size > 0) return;
      clearInterval(this.sweeping);
      this.sweeping = undefined;
    });
    this.sessions.set(key, session);
    this.sweeping ??= setInterval(() => this.sweep(), SWEEP_MS).unref();
    return session;
  }
}
