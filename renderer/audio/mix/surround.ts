import type { AudioStreamInfo } from '../../../src/core/model/media';
import { addScaled } from '../kernels/levels';

/** Left and right gain of what comes from in front, from the bass speaker, and from the left, the right and the middle behind. */
const GAINS: Record<string, readonly [left: number, right: number]> = {
  L: [1, 0], R: [0, 1], C: [Math.SQRT1_2, Math.SQRT1_2], B: [0, 0], l: [Math.SQRT1_2, 0], r: [0, Math.SQRT1_2], c: [0.5, 0.5],
};

/** The speakers of FFmpeg's layouts, in the order of their channels. */
const LAYOUTS: Record<string, string> = {
  '3.0': 'LRC', '3.1': 'LRCB', '4.0': 'LRCc', '4.1': 'LRCBc', quad: 'LRlr', '5.0': 'LRClr', '5.1': 'LRCBlr', '6.0': 'LRCclr', '6.1': 'LRCBclr',
  '7.0': 'LRClrlr', '7.1': 'LRCBlrlr',
};

/** A letter for each channel of a surround sound, nothing for others. */
export function speakersOf({ channels, layout }: Pick<AudioStreamInfo, 'channels' | 'layout'>): string | undefined {
  const speakers = LAYOUTS[layout.replace(/\(.*/, '')] ?? LAYOUTS['5.1']!;
  return speakers.length === channels ? speakers : undefined;
}

/** Surround sound on two speakers. Speech comes from the centre. */
export function foldSurround(sounds: readonly Float32Array[], speakers: string): Float32Array[] {
  return [0, 1].map((side) => {
    const folded = new Float32Array(sounds[0]?.length ?? 0);
    sounds.forEach((samples, channel) => addScaled(folded, samples, GAINS[speakers[channel]!]![side]));
    return folded;
  });
}
