/** Encoders that only Windows has, and those that do the same elsewhere. */
const ELSEWHERE: Readonly<Record<string, string>> = { h264_mf: 'libx264', hevc_mf: 'libx265' };

/** Arguments with encoders that run here. The last step before FFmpeg starts. */
export function withLocalEncoders(args: readonly string[], platform = process.platform): string[] {
  if (platform === 'win32') return [...args];
  const local = args.map((arg) => ELSEWHERE[arg] ?? arg);
  // This one hears of levels by a name of its own only.
  const level = local.includes('libx265') ? local.indexOf('-level:v') : -1;
  return level < 0 ? local : local.toSpliced(level, 2, '-x265-params', `level-idc=${local[level + 1]}`);
}
