/** An exact fraction, always made by {@link rational}: reduced, with a positive denominator. 29.97 is 30000/1001. */
export interface Rational {
  num: number;
  den: number;
}

export function gcd(a: number, b: number): number {
  while (b !== 0) [a, b] = [b, a % b];
  return a;
}

export function rational(num: number, den = 1): Rational {
  if (den === 0) throw new RangeError('rational: zero denominator');
  const divisor = (gcd(Math.abs(num), Math.abs(den)) || 1) * (den < 0 ? -1 : 1);
  // Adding 0 turns a negative zero into 0, so that equal fractions are equal records.
  return { num: num / divisor + 0, den: den / divisor };
}

/** Whether two fractions are equal, also where a file holds one that isn't reduced. */
export const isSameRatio = (a: Rational, b: Rational): boolean => a.num * b.den === b.num * a.den;

/** Whether one rate stands for the other, which was rounded to thousandths: 29.97 for 30000/1001. */
export const isSameRounded = (a: Rational, b: Rational): boolean => Math.abs(a.num / a.den - b.num / b.den) <= 0.0005;

export function framesToSeconds(frames: number, rate: Rational): number {
  return (frames * rate.den) / rate.num;
}

/** Whole frames, to the nearest. */
export function secondsToFrames(seconds: number, rate: Rational): number {
  return Math.round((seconds * rate.num) / rate.den);
}

/** An instant in whole frames of another rate, to the nearest. */
export function convertFrames(frames: number, from: Rational, to: Rational): number {
  return Math.round((frames * from.den * to.num) / (from.num * to.den));
}

/** How many frames of another rate last as long as one. */
export const rateFactor = (from: Rational, to: Rational): number => (from.den * to.num) / (from.num * to.den);

/** Whole frames that a second of timecode counts: 30 for 29.97. */
export function nominalFps(rate: Rational): number {
  return Math.round(rate.num / rate.den);
}

/** By how much NTSC rates, and those measured in a recording, miss a whole number of frames. */
const NEARLY_WHOLE = 0.002;

/**
 * The frames that timecode counts in a second. Surveillance cameras film 6.25 or 12.5: there each second has as many numbers as
 * frames were filmed in it, now 6, now 7, or the clock would run minutes wrong in an hour.
 */
export function timecodeRate(rate: Rational): Rational {
  const nominal = nominalFps(rate);
  return Math.abs(nominal * rate.den / rate.num - 1) < NEARLY_WHOLE ? { num: nominal, den: 1 } : rate;
}

/** Seconds that pass while timecode counts one: more than one at NTSC rates, unless it drops frames. */
export const timecodePace = (rate: Rational): number => rateFactor(rate, timecodeRate(rate));
