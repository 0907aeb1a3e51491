import type { ChildProcess } from 'node:child_process';
import path from 'node:path';
import { sdrTableFolder } from './colorTables';
import type { PictureRequest } from './decodeArgs';
import { buildDecodeArgs, pictureBytes } from './decodeArgs';
import { isHdr } from './hdr';
import { startProgram } from './programs';
import { DEFAULT_TOOLS } from './tools';

export interface DecodeRequest extends PictureRequest {
  /** Counted at the request's rate from the file's beginning. */
  frame: number;
}

interface Waiting {
  frame: number;
  resolve: (picture: Buffer<ArrayBuffer>) => void;
  reject: (error: Error) => void;
}

/** Frames ahead up to which a running stream is read forward: beyond, starting anew is quicker. */
const SEEK_AHEAD_LIMIT = 48;
/** Pictures that are ready before anyone asks for them, and the bytes that they take at most. */
const AHEAD = 6;
const AHEAD_BYTES = 24 << 20;
/** More than any film has. */
const ALL_FRAMES = 1_000_000;
/** Milliseconds between looks for streams that nobody uses. */
const SWEEP_MS = 10_000;

/** One FFmpeg that gives pictures in their order. It stands still while nobody takes them. */
class Session {
  lastUsed = Date.now();
  isClosed = false;
  /** It ended by a fault of its own: another one may do better. */
  hasCrashed = false;
  private proc: ChildProcess | undefined;
  private waiting: Waiting[] = [];
  /** Pictures from `nextFrame` on. */
  private readonly ready: Buffer<ArrayBuffer>[] = [];
  private readonly mostReady: number;
  /** The picture that is coming, and how many of its bytes have. */
  private coming: Buffer<ArrayBuffer>;
  private filled = 0;

  /** `nextFrame`: the number of the first picture that can be had. */
  constructor(private readonly bytes: number, public nextFrame: number, private readonly ended: () => void) {
    this.coming = Buffer.allocUnsafeSlow(bytes);
    this.mostReady = Math.max(1, Math.min(AHEAD, Math.floor(AHEAD_BYTES / bytes)));
  }

  async start(request: PictureRequest, ffmpeg: string): Promise<void> {
    const args = buildDecodeArgs(request, this.nextFrame, ALL_FRAMES);
    try {
      const folder = isHdr(request.source.video.colorTransfer) ? await sdrTableFolder() : undefined;
      if (this.isClosed) return;
      this.proc = startProgram(ffmpeg, args, ['ignore', 'pipe', 'ignore'], folder);
    } catch (error) {
      this.end(error as Error);
      return;
    }
    this.proc.once('error', (error) => this.end(error));
    this.proc.once('close', (code) => {
      this.hasCrashed = !this.isClosed && code !== 0;
      this.end();
    });
    this.proc.stdout!.on('data', (chunk: Buffer) => this.take(chunk));
  }

  ask(frame: number, timeoutMs: number, late: string): Promise<Buffer<ArrayBuffer>> {
    this.lastUsed = Date.now();
    let timer: ReturnType<typeof setTimeout>;
    const asked = new Promise<Buffer<ArrayBuffer>>((resolve, reject) => {
      const waiting = { frame, resolve, reject };
      this.waiting.push(waiting);
      timer = setTimeout(() => {
        this.waiting = this.waiting.filter((other) => other !== waiting);
        reject(new Error(late));
      }, timeoutMs);
    }).finally(() => clearTimeout(timer));
    this.serve();
    return asked;
  }

  /** Whoever still waits is told why it is over. */
  end(reason = new Error('decoder ended before the requested frame')): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.proc?.kill('SIGKILL');
    this.proc?.stdout?.destroy();
    for (const { reject } of this.waiting.splice(0)) reject(reason);
    this.ended();
  }

  private take(chunk: Buffer): void {
    for (let at = 0; at < chunk.length;) {
      const taken = chunk.copy(this.coming, this.filled, at);
      at += taken;
      this.filled += taken;
      if (this.filled < this.bytes) break;
      this.ready.push(this.coming);
      this.coming = Buffer.allocUnsafeSlow(this.bytes);
      this.filled = 0;
    }
    this.serve();
  }

  /** Hands out pictures for as long as somebody waits. Those before the wanted one are gone. */
  private serve(): void {
    while (this.waiting.length > 0 && this.ready.length > 0) {
      const frame = this.nextFrame++;
      const picture = this.ready.shift()!;
      const takers = this.waiting.filter((waiting) => waiting.frame === frame);
      if (takers.length > 0) this.waiting = this.waiting.filter((waiting) => waiting.frame !== frame);
      takers.forEach(({ resolve }, i) => resolve(i === 0 ? picture : Buffer.from(picture)));
    }
    if (this.ready.length < this.mostReady) this.proc?.stdout?.resume();
    else this.proc?.stdout?.pause();
  }
}

/**
 * Decoded pictures of files, by FFmpeg. Neighbouring frames come out of one stream, one for each file, size and rate.
 * Whoever plays two places of a file has a decoder for each.
 */
export class FrameDecoder {
  private readonly sessions = new Map<string, Session>();
  private sweeping: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly tools = DEFAULT_TOOLS) {}

  key({ source, width, height, frameRate, pixels = 'rgba' }: PictureRequest): string {
    return `${source.path}@${width}x${height}@${frameRate.num}/${frameRate.den}${pixels === 'rgba' ? '' : pixels}`;
  }

  /** The bytes of a frame's picture. Fails when the film has no such frame. */
  async decode(request: DecodeRequest, timeoutMs = 15_000): Promise<Buffer<ArrayBuffer>> {
    const { source, frame } = request;
    const late = `decode timed out for frame ${frame} of ${path.basename(source.path)}`;
    const running = this.sessions.get(this.key(request));
    if (running && frame >= running.nextFrame && frame <= running.nextFrame + SEEK_AHEAD_LIMIT) {
      try {
        return await running.ask(frame, timeoutMs, late);
      } catch (error) {
        if (!running.hasCrashed) throw error;
      }
    }
    return this.startSession(request, frame).ask(frame, timeoutMs, late);
  }

  close(key: string): void {
    this.sessions.get(key)?.end();
  }

  closeAll(): void {
    for (const key of this.sessions.keys()) this.close(key);
  }

  /** Ends the streams that nobody has used for so long. */
  sweep(maxIdleMs = 30_000): void {
    for (const [key, { lastUsed }] of this.sessions) if (Date.now() - lastUsed > maxIdleMs) this.close(key);
  }

  private startSession(request: PictureRequest, startFrame: number): Session {
    const key = this.key(request);
    this.close(key);
    const session = new Session(pictureBytes(request), startFrame, () => {
      if (this.sessions.get(key) === session) this.sessions.delete(key);
      if (this.sessions.size > 0) return;
      clearInterval(this.sweeping);
      this.sweeping = undefined;
    });
    this.sessions.set(key, session);
    this.sweeping ??= setInterval(() => this.sweep(), SWEEP_MS).unref();
    void session.start(request, this.tools.ffmpeg);
    return session;
  }
}
