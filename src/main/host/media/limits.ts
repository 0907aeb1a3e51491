import type { Rational } from '../../../core/time/rational';
import { rational } from '../../../core/time/rational';
import { fieldsOf } from '../../services/checks';
import { numberIn, wholeIn } from '../hostRequests';

/** Numbers from the window are checked before they reach a command line. The limits lie far above what anything has. */

const LONGEST_SECONDS = 1e7;
const LONGEST_SIDE = 16_384;
const FASTEST = 1000;
const FASTEST_SOUND = 384_000;

export const secondsIn = (value: unknown): number => numberIn(value, 'time', -LONGEST_SECONDS, LONGEST_SECONDS);
export const durationIn = (value: unknown): number => numberIn(value, 'time', 0, LONGEST_SECONDS);
export const sideIn = (value: unknown, otherwise?: number): number => wholeIn(value, 'size', 1, LONGEST_SIDE, otherwise);
export const soundRateIn = (value: unknown): number => wholeIn(value, 'rate', 1, FASTEST_SOUND);

export function rateIn(value: unknown): Rational {
  const { num, den } = fieldsOf(value);
  const rate = rational(wholeIn(num, 'rate', 1, 1e9), wholeIn(den, 'rate', 1, 1e9));
  if (rate.num > FASTEST * rate.den) throw new Error('no such rate');
  return rate;
}

/** An argument that may be absent. */
export const optional = <Value>(value: unknown, read: (given: unknown) => Value): Value | undefined => (value == null ? undefined : read(value));
