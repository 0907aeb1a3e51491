import { availableParallelism } from 'node:os';

/** Encoders that only Windows has, and those that do the same elsewhere. */
const ELSEWHERE: Readonly<Record<string, string>> = { h264_mf: 'libx264', hevc_mf: 'libx265' };

/** Windows' encoders count quality from 100 down to 0, where others count its loss from 0 to 51, and refuse a rate of 0. */
function withWindowsQuality(args: readonly string[]): string[] {
  const at = args.some((arg) => arg in ELSEWHERE) ? args.indexOf('-crf') : -1;
  if (at < 0) return [...args];
  const quality = String(Math.round(100 - Number(args[at + 1]) / 51 * 100));
  // In place of the rate that comes behind it, too.
  return args.toSpliced(at, 4, '-rate_control', 'quality', '-quality', quality);
}

/** By itself, libx264 looks ahead with a sixth of its threads, for which all others wait. */
const LOOKING_AHEAD = Math.max(1, availableParallelism() >> 1);

/** What some encoders hear of by parameters of their own alone, in part in place of an option. */
const OWN_PARAMETERS: Readonly<Record<string, { name: string; option: string; parameters(value?: string): string[] }>> = {
  libx264: {
    name: '-x264-params', option: '-field_order',
    parameters: (order) => [`lookahead-threads=${LOOKING_AHEAD}`, ...order ? [`bff=${order === 'bb' ? 1 : 0}`] : []],
  },
  libx265: { name: '-x265-params', option: '-level:v', parameters: (level) => (level ? [`level-idc=${level}`] : []) },
};

/** Arguments with encoders that run here. The last step before FFmpeg starts. */
export function withLocalEncoders(args: readonly string[], platform = process.platform): string[] {
  if (platform === 'win32') return withWindowsQuality(args);
  const local = args.map((arg) => ELSEWHERE[arg] ?? arg);
  const encoder = local.find((arg) => arg in OWN_PARAMETERS);
  if (encoder === undefined) return local;
  const { name, option, parameters } = OWN_PARAMETERS[encoder]!;
  const at = local.indexOf(option);
  const [, value] = at < 0 ? [] : local.splice(at, 2);
  const own = parameters(value);
  return own.length > 0 ? local.toSpliced(local.indexOf(encoder) + 1, 0, name, own.join(':')) : local;
}
