import { run } from './run';
import { DEFAULT_TOOLS } from './tools';

const HARDWARE_ENCODERS = /nvenc|qsv|vaapi|videotoolbox|amf/;
const HARDWARE_DECODERS = /cuvid|qsv|vaapi|videotoolbox|d3d11va/;

/** Names in a table as FFmpeg prints it: flags, then a name, then words. */
async function listed(option: string, ffmpeg: string): Promise<string[]> {
  const { code, stdout } = await run(ffmpeg, ['-hide_banner', option]);
  if (code !== 0) return [];
  return stdout.toString().split('\n')
    .map((line) => line.trim().split(/\s+/)[1] ?? '')
    .filter((name) => /^[a-z0-9_]+$/.test(name));
}

/** Every encoder of the build, also those that this machine has no device for. */
export const availableEncoders = (tools = DEFAULT_TOOLS): Promise<string[]> => listed('-encoders', tools.ffmpeg);

export async function ffmpegVersion(tools = DEFAULT_TOOLS): Promise<string> {
  const { code, stdout } = await run(tools.ffmpeg, ['-hide_banner', '-version']);
  return code === 0 ? stdout.toString().split('\n')[0] ?? '' : 'not found';
}

/** "GPL" or "LGPL", as the build says of itself; empty for one that may not be passed on. */
export async function ffmpegLicense(tools = DEFAULT_TOOLS): Promise<string> {
  const { stdout } = await run(tools.ffmpeg, ['-hide_banner', '-L']);
  const [, lesser] = /GNU (Lesser )?General Public License/.exec(stdout.toString()) ?? [];
  return lesser ? 'LGPL' : stdout.includes('GNU General') ? 'GPL' : '';
}

export async function hardwareSupport(tools = DEFAULT_TOOLS): Promise<{ decoders: string[]; encoders: string[] }> {
  const [decoders, encoders] = await Promise.all([listed('-decoders', tools.ffmpeg), availableEncoders(tools)]);
  return {
    decoders: decoders.filter((name) => HARDWARE_DECODERS.test(name)),
    encoders: encoders.filter((name) => HARDWARE_ENCODERS.test(name)),
  };
}
