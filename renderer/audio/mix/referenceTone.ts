import type { SoundRequest } from '../types';

/** Under this path a mix reads the tone of "Bars and Tone", which has no file. */
export const REFERENCE_TONE = 'reference tone';

/** 1 kHz at -20 dBFS, by which broadcasters line up their levels. */
export const referenceTone = ({ channels, sampleRate, startSample, length }: SoundRequest): Float32Array[] => channels.map(() =>
  Float32Array.from({ length }, (_, i) => 0.1 * Math.sin(2 * Math.PI * 1000 * (startSample + i) / sampleRate)));
