import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { MessageError } from '../../app-core/i18n/messageError';
import { markMessage } from '../../app-core/i18n/translator';
import { failure, startProgram, withoutSpeaker } from '../../app-core/media/programs';
import { appendErrorText } from '../../app-core/media/run';
import { DEFAULT_TOOLS } from '../../app-core/media/tools';

const PATIENCE_MS = 10_000;

/** One uninterrupted stretch of a recording, written by its own FFmpeg. */
export class Capture {
  private said = '';
  /** When the first picture was taken: sooner than FFmpeg reports it, for the sound devices open after the screen. */
  started = Infinity;
  private stopped = 0;
  private lastNews?: () => number;
  private readonly ended: Promise<unknown>;

  private constructor(private readonly child: ChildProcess, readonly file: string, fps: number) {
    this.ended = new Promise((resolve) => {
      child.once('close', resolve).once('error', (error) => {
        this.said = error.message;
        resolve(null);
      });
    });
    void this.ended.then(() => { this.stopped ||= Date.now(); });
    child.stdout!.setEncoding('utf8').on('data', (report: string) => {
      const pictures = /^frame=(\d+)/m.exec(report);
      if (pictures) this.started = Math.min(this.started, Date.now() - 1000 * Number(pictures[1]) / fps);
    });
    child.stderr!.setEncoding('utf8').on('data', (text: string) => { this.said = appendErrorText(this.said, text); });
  }

  /** Answers once pictures arrive; fails with FFmpeg's reason when none do. */
  static async start(args: readonly string[], file: string, fps: number): Promise<Capture> {
    const child = startProgram(DEFAULT_TOOLS.ffmpeg, args, ['pipe', 'pipe', 'pipe']);
    child.stdin!.on('error', () => {});
    const capture = new Capture(child, file, fps);
    await Promise.race([once(child.stdout!, 'data'), capture.ended]);
    if (capture.stopped) throw capture.reason ? new Error(capture.reason) : new MessageError(markMessage('The screen could not be recorded'));
    return capture;
  }

  /** Why FFmpeg ended: here the first thing that it said names the cause. */
  get reason(): string {
    return failure(withoutSpeaker(this.said.trim().split('\n')[0]!), this.said).message;
  }

  get running(): boolean {
    return !this.stopped;
  }

  /** Seconds after which the file shows nothing new, if it does that. */
  get end(): number | undefined {
    return this.lastNews && Math.max(0, this.lastNews() - this.started) / 1000;
  }

  get seconds(): number {
    return this.end ?? Math.max(0, (this.stopped || Date.now()) - this.started) / 1000;
  }

  /** As {@link stop}, for a stretch that shows nothing new from a moment on, such as the next one's start: that becomes known by and by. */
  async endAt(moment: () => number): Promise<void> {
    this.lastNews = moment;
    await this.stop();
  }

  /** Lets FFmpeg finish the file. */
  async stop(): Promise<void> {
    this.stopped ||= Date.now();
    this.child.stdin!.write('q');
    const impatient = setTimeout(() => this.child.kill('SIGKILL'), PATIENCE_MS);
    await this.ended;
    clearTimeout(impatient);
  }
}
