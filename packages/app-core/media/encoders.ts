/** Encoders that only Windows has, and those that do the same elsewhere. */
const ELSEWHERE: Readonly<Record<string, string>> = { h264_mf: 'libx264', hevc_mf: 'libx265' };

/** Arguments with encoders that run here. The last step before FFmpeg starts. */
export const withLocalEncoders = (args: readonly string[], platform = process.platform): string[] =>
  (platform === 'win32' ? [...args] : args.map((arg) => ELSEWHERE[arg] ?? arg));
