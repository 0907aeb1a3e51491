import type { ChildProcess } from 'node:child_process';
import { workOf } from './programs';

type Piece = Buffer<ArrayBuffer>;

interface Waiting {
  number: number;
  resolve: (piece: Piece) => void;
  reject: (error: Error) => void;
}

const ENDED = 'decoder ended before the requested frame';

/** There is no such piece: the program came to its end without it. */
export class StreamEnd extends Error {
  override readonly message = ENDED;
}

/** An error that tells of the computer and not of the file, as the system's own do by their code. */
const withCode = (message: string, code: string): Error => Object.assign(new Error(message), { code });

/** Milliseconds after which nobody waits any more for a program, however busy it is. While the computer sleeps, nobody waits. */
const LONGEST_WAIT = 300_000;

/** Pieces that are ready before anyone asks for them, and the bytes that they take at most. */
const AHEAD = 6;
const AHEAD_BYTES = 24 << 20;

/**
 * What an FFmpeg writes, in pieces of equal size with rising numbers: pictures, or stretches of sound. It stands still while
 * nobody takes them.
 */
export class PieceStream {
  private lastUsed = Date.now();
  isClosed = false;
  /** It ended by a fault of its own: another one may do better. */
  hasCrashed = false;
  private program: ChildProcess | undefined;
  private waiting: Waiting[] = [];
  /** Pieces from `next` on. */
  private readonly ready: Piece[] = [];
  private readonly mostReady: number;
  /** The piece that is coming, and how many of its bytes have. */
  private coming: Piece;
  private filled = 0;
  /** Bytes that have come. */
  private taken = 0;

  /** `next`: the number of the first piece that can be had. `start` starts the program, with a pipe as its standard output. */
  constructor(
    start: () => ChildProcess | Promise<ChildProcess>, private readonly bytes: number, public next: number, private readonly ended: () => void = () => {},
  ) {
    this.coming = Buffer.allocUnsafeSlow(bytes);
    this.mostReady = Math.max(1, Math.min(AHEAD, Math.floor(AHEAD_BYTES / bytes)));
    void this.follow(start);
  }

  /**
   * A piece that has not come yet, or is ready. Those before it are gone. Fails with `late` once the program has done nothing
   * for so long: on a busy computer, a piece may take minutes.
   */
  ask(number: number, idleMs: number, late: string): Promise<Piece> {
    let timer: ReturnType<typeof setTimeout>;
    const asked = new Promise<Piece>((resolve, reject) => {
      const waiting = { number, resolve, reject };
      this.waiting.push(waiting);
      let waited = 0;
      let before: string | undefined;
      const look = () => {
        const work = `${this.taken} ${workOf(this.program)}`;
        if (work !== before && (waited += idleMs / 2) < LONGEST_WAIT) {
          before = work;
          timer = setTimeout(look, idleMs / 2);
          return;
        }
        this.waiting = this.waiting.filter((other) => other !== waiting);
        reject(withCode(late, 'ETIMEDOUT'));
      };
      timer = setTimeout(look, idleMs / 2);
    }).finally(() => {
      clearTimeout(timer);
      this.lastUsed = Date.now();
    });
    this.serve();
    return asked;
  }

  /** Whether nobody has waited for a piece for so many milliseconds. */
  isIdle(milliseconds: number): boolean {
    return this.waiting.length === 0 && Date.now() - this.lastUsed > milliseconds;
  }

  /** Ends the program. Whoever still waits is told why. */
  end(reason = new Error(ENDED)): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.program?.kill('SIGKILL');
    this.program?.stdout?.destroy();
    for (const { reject } of this.waiting.splice(0)) reject(reason);
    this.ended();
  }

  private async follow(start: () => ChildProcess | Promise<ChildProcess>): Promise<void> {
    try {
      const program = await start();
      this.program = program;
      program.once('error', (error) => this.end(error));
      program.once('close', (code, signal) => {
        this.hasCrashed = !this.isClosed && code !== 0;
        // Systems that run out of memory end programs.
        this.end(signal ? withCode(ENDED, signal) : new StreamEnd());
      });
      program.stdout!.on('data', (chunk: Buffer) => this.take(chunk));
      if (this.isClosed) program.kill('SIGKILL');
    } catch (error) {
      this.end(error as Error);
    }
  }

  private take(chunk: Buffer): void {
    this.taken += chunk.length;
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

  private serve(): void {
    while (this.waiting.length > 0 && this.ready.length > 0) {
      const number = this.next++;
      const piece = this.ready.shift()!;
      const takers = this.waiting.filter((waiting) => waiting.number === number);
      if (takers.length > 0) this.waiting = this.waiting.filter((waiting) => waiting.number !== number);
      takers.forEach(({ resolve }, i) => resolve(i === 0 ? piece : Buffer.from(piece)));
    }
    if (this.ready.length < this.mostReady) this.program?.stdout?.resume();
    else this.program?.stdout?.pause();
  }
}
