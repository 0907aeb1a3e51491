import type { Rational } from '../../../src/core/time/rational';

/** Samples in a frame, with their fraction: 1601.6 at 48 kHz and 29.97 frames per second. */
export const samplesPerFrame = (sampleRate: number, timebase: Rational): number => sampleRate * timebase.den / timebase.num;

/** The sample at which a frame begins. Always counted from the sequence's start, so that no error adds up. */
export const sampleAt = (frame: number, sampleRate: number, timebase: Rational): number =>
  Math.round(frame * samplesPerFrame(sampleRate, timebase));
