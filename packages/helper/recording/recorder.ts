import { open, rename, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { MessageError } from '../../app-core/i18n/messageError';
import { markMessage } from '../../app-core/i18n/translator';
import { writePartial } from '../../app-core/files/partialFile';
import { inTurn } from '../../app-core/files/turns';
import { begin } from '../../app-core/files/unfinished';
import { runFfmpeg } from '../../app-core/media/programs';
import { Capture } from './capture';
import type { RecordingSpec } from './recordingSpec';
import { captureArgs } from './recordingSpec';
import { presentMicrophone, speakerSound } from './sources';

export interface RecordingStatus {
  active: boolean;
  /** `mute`: the chosen microphone has gone, and there is no other. */
  status: { paused: boolean; seconds: number; mute: boolean };
  /** Why a recording ended by itself. */
  message?: string;
}

export interface Recorded {
  output: string;
  bytes: number;
  seconds: number;
}

/** Joins the stretches into one file that can be sought in. The first stretch lies where the whole belongs. */
async function join(stretches: readonly Capture[], output: string): Promise<void> {
  await writePartial(output, async (partial) => {
    const list = `${partial}.txt`;
    try {
      await writeFile(list, stretches.map(({ file, end }) =>
        `file 'file:${file.replaceAll("'", "'\\''")}'\n${end === undefined ? '' : `outpoint ${end}\n`}`).join(''));
      await runFfmpeg(
        ['-f', 'concat', '-safe', '0', '-i', list, '-map', '0', '-c', 'copy', '-movflags', '+faststart', partial],
        new AbortController().signal, () => {},
      );
      await rename(partial, output);
    } finally {
      await rm(list, { force: true });
    }
  });
  for (const { file } of stretches) if (file !== output) await rm(file, { force: true });
}

// Sound that arrives late would be missing at the end of a recording.
process.env.PULSE_LATENCY_MSEC ||= '50';

/** Milliseconds between looks at the clock, and those without one after which the computer has slept. */
const LOOK_MS = 500;
const SLEEP_MS = 10_000;
/** Milliseconds between looks at the sound devices: each starts programs. */
const LISTEN_MS = 3000;

/** Names of devices; null for what nobody wants recorded, and for what has gone. */
interface Sounds {
  speakers: string | null;
  microphone: string | null;
}

/** Records the screen, one recording at a time. A pause ends a stretch, going on starts another. */
export class Recorder {
  private spec: RecordingSpec | null = null;
  private captures: Capture[] = [];
  private paused = false;
  private lastAwake = 0;
  private looking: ReturnType<typeof setInterval> | undefined;
  /** What is heard now. */
  private sounds: Sounds = { speakers: null, microphone: null };

  private async presentSounds({ systemAudio, microphone }: RecordingSpec): Promise<Sounds> {
    return {
      speakers: systemAudio ? await speakerSound() : null,
      microphone: microphone && this.captures.length > 0 ? await presentMicrophone(microphone) : microphone,
    };
  }

  private async capture(spec: RecordingSpec): Promise<void> {
    const { name, dir, ext } = path.parse(spec.output);
    const number = this.captures.length + 1;
    const file = number === 1 ? spec.output : path.join(dir, `${name}.movri-part-${number}${ext}`);
    if (number > 1) await rm(file, { force: true });
    const sounds = await this.presentSounds(spec);
    const args = captureArgs(spec, process.env.DISPLAY ?? '', [sounds.speakers, sounds.microphone].filter((sound) => sound !== null), file);
    this.captures.push(await Capture.start(args, file, spec.fps));
    this.sounds = sounds;
    this.lastAwake = Date.now();
  }

  async start(spec: RecordingSpec): Promise<null> {
    if (this.spec) throw new MessageError(markMessage('A recording is already running.'));
    this.spec = spec;
    let mine = false;
    const finished = await begin(spec.output);
    try {
      await (await open(spec.output, 'wx')).close();
      mine = true;
      this.captures = [];
      this.paused = false;
      await this.capture(spec);
      this.looking = setInterval(() => this.look(), LOOK_MS);
      void this.listen(spec).catch(() => {});
      return null;
    } catch (error) {
      this.spec = null;
      if (mine) await rm(spec.output, { force: true });
      throw error;
    } finally {
      // From here on the file plays, however this program ends.
      await finished();
    }
  }

  /** Active until it is stopped, unless the capture ended by itself (a full disk, a lost screen). */
  status(): RecordingStatus {
    const seconds = this.captures.reduce((sum, capture) => sum + capture.seconds, 0);
    const capture = this.captures.at(-1);
    const active = this.spec !== null && (this.paused || capture?.running === true);
    const mute = Boolean(this.spec?.microphone) && this.sounds.microphone === null;
    return { active, status: { paused: this.paused, seconds, mute }, ...this.spec && !active && { message: capture?.reason } };
  }

  /** Only a sleep stops this program. The editor may hang while FFmpeg records on. */
  private look(): void {
    const before = this.lastAwake;
    this.lastAwake = Date.now();
    if (this.lastAwake - before > SLEEP_MS) void inTurn('recording', () => this.goOn(before)).catch(() => {});
  }

  /**
   * Follows devices that come and go, and whoever changes from speakers to headphones: the sound server itself would go on with
   * what nobody plays any more, or record the speakers for the microphone, and the other way round.
   */
  private async listen(spec: RecordingSpec): Promise<void> {
    while ((spec.systemAudio || spec.microphone) && this.spec === spec) {
      await sleep(LISTEN_MS, undefined, { ref: false });
      const { speakers, microphone } = await this.presentSounds(spec);
      if (this.paused || this.spec !== spec || (speakers === this.sounds.speakers && microphone === this.sounds.microphone)) continue;
      await inTurn('recording', () => this.goOn()).catch(() => {});
    }
  }

  /**
   * Goes on in another stretch, without a gap or after a sleep: FFmpeg would fill all the time asleep with one picture first, and
   * lose what is said meanwhile.
   */
  private async goOn(sleptSince?: number): Promise<void> {
    const before = this.captures.at(-1);
    if (!this.spec || this.paused || !before?.running) return;
    await this.capture(this.spec);
    const next = this.captures.at(-1)!;
    void before.endAt(() => sleptSince ?? next.started);
  }

  async pause(): Promise<null> {
    if (this.spec && !this.paused) {
      this.paused = true;
      await this.captures.at(-1)!.stop();
    }
    return null;
  }

  async resume(): Promise<null> {
    if (this.spec && this.paused) {
      await this.capture(this.spec);
      this.paused = false;
    }
    return null;
  }

  /** Finishes the file; null when nothing was being recorded. */
  async stop(): Promise<Recorded | null> {
    const { spec } = this;
    if (!spec) return null;
    clearInterval(this.looking);
    await Promise.all(this.captures.map((capture) => capture.stop()));
    const { seconds } = this.status().status;
    this.spec = null;
    try {
      await join(this.captures, spec.output);
    } catch (error) {
      // A single stretch plays as it is.
      if (this.captures.length > 1) {
        throw new MessageError(markMessage('Its parts could not be joined and stay in their folder: {reason}'), { reason: (error as Error).message });
      }
    }
    return { output: spec.output, bytes: (await stat(spec.output)).size, seconds };
  }
}
