import { MessageError } from '../../app-core/i18n/messageError';
import { markMessage } from '../../app-core/i18n/translator';
import { programPath } from '../../app-core/media/programs';
import { run } from '../../app-core/media/run';
import { DEFAULT_TOOLS } from '../../app-core/media/tools';

export interface Monitor {
  index: number;
  /** The system's handle; here the monitor's number. */
  hmonitor: number;
  left: number;
  top: number;
  width: number;
  height: number;
  name: string;
  primary: boolean;
}

export interface SoundSource {
  id: string;
  name: string;
}

/** Reads lines such as ` 0: +*DP-1 1920/527x1080/296+0+0  DP-1`; the star marks the primary monitor. */
function monitorsIn(listing: string): Monitor[] {
  const lines = listing.matchAll(/^\s*(\d+): \+?(\*?)(\S+) (\d+)\/\d+x(\d+)\/\d+\+(\d+)\+(\d+)/gm);
  const monitors = Array.from(lines, ([, index, star, name, width, height, left, top]): Monitor => ({
    index: Number(index), hmonitor: Number(index), left: Number(left), top: Number(top), width: Number(width), height: Number(height),
    name: name!, primary: star === '*',
  }));
  if (monitors[0] && !monitors.some(({ primary }) => primary)) monitors[0].primary = true;
  return monitors;
}

interface SoundDevice extends SoundSource {
  /** Used where none is chosen. */
  usual: boolean;
}

/** Reads lines such as `* alsa_input.usb [Headset] (none)`; the star marks the usual one. */
function soundDevicesIn(listing: string): SoundDevice[] {
  return Array.from(listing.matchAll(/^([* ]) (\S+) \[(.*)\]/gm), ([, star, id, name]) => ({ id: id!, name: name!, usual: star === '*' }));
}

/** The whole desktop as one monitor, where no program lists them. */
async function desktopAsMonitor(display: string): Promise<Monitor[]> {
  const { stderr } = await run(DEFAULT_TOOLS.ffmpeg, ['-hide_banner', '-f', 'x11grab', '-i', display, '-frames:v', '1', '-f', 'null', '-']);
  const [, width, height] = /Video: rawvideo.*? (\d+)x(\d+)/.exec(stderr) ?? [];
  return width ? [{ index: 0, hmonitor: 0, left: 0, top: 0, width: Number(width), height: Number(height), name: '', primary: true }] : [];
}

async function monitors(): Promise<Monitor[]> {
  // Its X display is there for old programs alone, and as a picture it is black.
  if (process.env.WAYLAND_DISPLAY) {
    throw new MessageError(markMessage('The screen can’t be recorded on a Wayland desktop. Log out, choose a session with “Xorg” in its name, and log in again.'));
  }
  const display = process.env.DISPLAY;
  if (!display) return [];
  const lister = programPath('xrandr');
  const found = lister ? monitorsIn((await run(lister, ['--listmonitors'])).stdout.toString()) : [];
  return found.length > 0 ? found : desktopAsMonitor(display);
}

/** The sound server's devices, none without one. */
async function soundDevices(kind: 'sources' | 'sinks'): Promise<SoundDevice[]> {
  const { stdout } = await run(DEFAULT_TOOLS.ffmpeg, ['-hide_banner', '-v', 'error', `-${kind}`, 'pulse']);
  return soundDevicesIn(stdout.toString());
}

const MONITOR = '.monitor';

const usualOf = (devices: readonly SoundDevice[]): SoundDevice | undefined => devices.find(({ usual }) => usual) ?? devices[0];

/** The source with what the speakers play, null without a sound server. Not every sound server knows "@DEFAULT_MONITOR@": some record the microphone for it. */
export async function speakerSound(): Promise<string | null> {
  const speaker = usualOf(await soundDevices('sinks'));
  return speaker ? speaker.id + MONITOR : null;
}

const microphones = async (): Promise<SoundDevice[]> => (await soundDevices('sources')).filter(({ id }) => !id.endsWith(MONITOR));

/** A microphone, or another once that has gone, null without any: the sound server itself would go on with what the speakers play. */
export async function presentMicrophone(chosen: string): Promise<string | null> {
  const present = await microphones();
  return (present.find(({ id }) => id === chosen) ?? usualOf(present))?.id ?? null;
}

export async function recordingSources(): Promise<{ monitors: Monitor[]; microphones: SoundSource[] }> {
  const [screens, present] = await Promise.all([monitors(), microphones()]);
  return { monitors: screens, microphones: present.map(({ id, name }) => ({ id, name })) };
}
