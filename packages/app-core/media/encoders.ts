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

/** Options that these encoders hear of by parameters of their own alone. */
const OWN_PARAMETERS: Readonly<Record<string, { option: string; own: string; parameter(value: string): string }>> = {
  libx264: { option: '-field_order', own: '-x264-params', parameter: (order) => `bff=${order === 'bb' ? 1 : 0}` },
  libx265: { option: '-level:v', own: '-x265-params', parameter: (level) => `level-idc=${level}` },
};

/** Arguments with encoders that run here. The last step before FFmpeg starts. */
export function withLocalEncoders(args: readonly string[], platform = process.platform): string[] {
  if (platform === 'win32') return withWindowsQuality(args);
  const local = args.map((arg) => ELSEWHERE[arg] ?? arg);
  const { option = '', own = '', parameter = String } = OWN_PARAMETERS[local.find((arg) => arg in OWN_PARAMETERS) ?? ''] ?? {};
  const at = local.indexOf(option);
  return at < 0 ? local : local.toSpliced(at, 2, own, parameter(local[at + 1]!));
}
