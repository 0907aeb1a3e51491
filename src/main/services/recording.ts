import { mkdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { HelperError } from '../../../packages/app-core/helper/client';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { probeMedia } from '../../../packages/app-core/media/probe';
import { t, translateValue } from '../../../packages/app-core/i18n/translator';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { exists, fieldsOf, listOf, textOf } from './checks';
import type { Helper } from './helper';
import { entriesOf } from './mediaWalk';
import { readyProjectFolder } from './projectFolder';

/** The editor window is out of the picture by then. */
const STEP_ASIDE_MS = 400;
const STATUS_MS = 500;

type Call = Helper['call'];
/** The upper right one of a screen. */
type Corner = readonly [right: number, top: number];

/** Whether the helper could not be reached, or went away. */
const isLost = (error: unknown) => error instanceof HelperError && error.code < 0;

/** The first H.264 encoder that works here, or null. */
async function h264Encoder(call: Call): Promise<string | null> {
  const capabilities = await call('media.capabilities').catch(() => null);
  const encoders = listOf(fieldsOf(capabilities).encoders).map(fieldsOf);
  const usable = encoders.find(({ codec, ok, works }) => codec === 'h264' && (ok ?? works) !== false);
  return usable ? textOf(usable.name) : null;
}

/** `last`: the file with the last number. Films of which the recording was put away would show another that has the same name. */
async function nextOutput(folder: string, ending: string, last: string): Promise<string> {
  await mkdir(folder, { recursive: true });
  for (let number = 1 + (Number(await readFile(last, 'utf8').catch(() => '')) || 0); ; number++) {
    const output = path.join(folder, `Screen recording ${number}${ending}`);
    if (await exists(output)) continue;
    // Without it, as on a full disk, the recording is made all the same.
    await atomicWrite(last, String(number)).catch(() => undefined);
    return output;
  }
}

/** What followed a pause or a change of sound devices, in files beside the first one: only the helper that recorded them would have joined them. */
async function laterStretches(output: string): Promise<string[]> {
  const { dir, name } = path.parse(output);
  const files = (await entriesOf(dir)).map((entry) => entry.path).filter((file) => file.startsWith(path.join(dir, `${name}.movri-part-`)));
  // One that had only just begun shows nothing yet.
  const plays = await Promise.all(files.map((file) => probeMedia(file).then(() => true, () => false)));
  return files.filter((_, i) => plays[i]);
}

/**
 * Where the control window stays out of the picture: on another screen than the recorded one, when there is one. The
 * desktop has no way to leave a window out of a recording.
 */
async function cornerBeside(call: Call, source: unknown): Promise<Corner | undefined> {
  const monitors = listOf(fieldsOf(await call('rec.sources').catch(() => null)).monitors).map(fieldsOf);
  const recorded = fieldsOf(source);
  const other = monitors.find(({ left, top }) => left !== recorded.left || top !== recorded.top);
  return other && [Number(other.left) + Number(other.width), Number(other.top)];
}

/** Records the screen through the helper: the editor steps aside, and a small window shows the time and can stop. */
export class Recording {
  /** The file being recorded, from the request to start until the recording is over. */
  private output: string | null = null;
  private ending: Promise<unknown> | null = null;

  constructor(private readonly context: MainContext, private readonly call: Call) {}

  get isActive(): boolean {
    return this.output !== null;
  }

  private async start(payload: unknown): Promise<{ output: string }> {
    if (this.isActive) throw new Error(t('A recording is already running.'));
    this.output = '';
    const { editor, recordingControl } = this.context;
    try {
      const { source, fps, systemAudio, microphone } = fieldsOf(payload);
      const encoder = await h264Encoder(this.call);
      const folder = path.join(await readyProjectFolder(this.context), 'Screen recordings');
      const output = await nextOutput(folder, encoder ? '.mp4' : '.mkv', path.join(this.context.folders.userData, 'last-recording.txt'));
      await editor.minimize();
      await sleep(STEP_ASIDE_MS);
      await this.call('rec.start', {
        spec: {
          source, fps: Math.min(60, Math.max(15, Number(fps) || 30)), cursor: true, systemAudio: Boolean(systemAudio),
          microphone: textOf(microphone) || null, output, encoder: encoder ?? 'libvpx-vp9', quality: 23, gameMode: false,
        },
      });
      this.output = output;
      const corner = await cornerBeside(this.call, source);
      try {
        await recordingControl.open(corner);
      } catch (error) {
        // Nobody could stop it.
        await this.call('rec.stop').catch(() => {});
        throw error;
      }
      void this.follow(output, corner);
      return { output };
    } catch (error) {
      this.output = null;
      await editor.show();
      throw error;
    }
  }

  /** Keeps the control window informed, and ends the recording when it has ended by itself. */
  private async follow(output: string, corner?: Corner): Promise<void> {
    let reason = t('its program ended');
    for (;;) {
      await sleep(STATUS_MS);
      if (this.ending || this.output !== output) return;
      try {
        const status = await this.call('rec.status');
        if (this.ending || this.output !== output) return;
        const { active, message } = fieldsOf(status);
        if (active === false) {
          reason = translateValue(textOf(message)) || reason;
          break;
        }
        // Closed by the desktop, it comes back: nothing else can stop the recording.
        await this.context.recordingControl.open(corner);
        this.context.recordingControl.send('notify:rec', status);
      } catch (error) {
        if (isLost(error)) break;
      }
    }
    if (this.output !== output) return;
    await this.stop().then(() => this.complain(t('The recording ended early: {reason}', { reason })), () => {});
  }

  private complain(message: string): void {
    void this.context.desktop.dialogs.message({ type: 'error', message }).catch(() => {});
  }

  private stop(): Promise<unknown> {
    if (!this.output) throw new Error(t('No recording is running.'));
    return this.ending ??= this.end(this.output).finally(() => {
      this.ending = null;
      this.output = null;
    });
  }

  /** Brings the editor back with whatever was recorded. */
  private async end(output: string): Promise<unknown> {
    const { editor, recordingControl } = this.context;
    const result = this.result(output);
    await result.catch(() => {});
    await recordingControl.close();
    await editor.show();
    // The editor hears of it also when nothing came of it.
    editor.send('notify:recorded', await result.catch((error: Error) => {
      this.complain(t('The recording could not be saved: {reason}', { reason: error.message }));
      return {};
    }));
    return result;
  }

  private async result(output: string): Promise<unknown> {
    try {
      const result = await this.call('rec.stop');
      if (result !== null) return result;
    } catch (error) {
      if (!isLost(error)) throw error;
    }
    // The helper that recorded has gone. All but the last seconds are in its files.
    await probeMedia(output);
    return { output, later: await laterStretches(output) };
  }

  readonly handlers: RequestHandlers = {
    'rec:sources': () => this.call('rec.sources'),
    'rec:start': (payload) => this.start(payload),
    'rec:pause': async () => {
      const { paused } = fieldsOf(fieldsOf(await this.call('rec.status')).status);
      await this.call(paused === true ? 'rec.resume' : 'rec.pause');
      return this.call('rec.status');
    },
    'rec:stop': async () => this.stop(),
  };
}
