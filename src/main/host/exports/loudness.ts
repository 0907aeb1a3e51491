/** What FFmpeg measures of a whole sound, by ITU-R BS.1770. */
export interface Loudness {
  lufs: number;
  /** dBTP. */
  truePeak: number;
  /** Only single peaks are in the way of the target, such as a door or a clapperboard. */
  holdsPeaks?: boolean;
  /** LU from what levelling makes of the sound to its target. */
  missing?: number;
}

/** What BS.1770 gives silence. */
const SILENCE = -70;

/** The measure, whose result stands in FFmpeg's error output. */
export const LOUDNESS_METER = 'ebur128=peak=true:framelog=verbose';

/** From the lines that {@link LOUDNESS_METER} ends with. Nothing for silence, and when it failed. */
export function measuredLoudness(said: readonly string[]): Loudness | undefined {
  const find = (value: RegExp) => Number(said.flatMap((line) => value.exec(line)?.[1] ?? []).at(-1));
  const [lufs, truePeak] = [find(/ I: +(\S+) LUFS/), find(/ Peak: +(\S+) dBFS/)];
  return lufs > SILENCE && Number.isFinite(truePeak) ? { lufs, truePeak } : undefined;
}
