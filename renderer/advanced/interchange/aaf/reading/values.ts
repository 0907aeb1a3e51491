import type { Rational } from '../../../../../src/core/time/rational';
import { rational } from '../../../../../src/core/time/rational';
import type { AafContent } from '../objects/aafObject';
import { AafObject } from '../objects/aafObject';

/** Properties of objects from a file that may be damaged: whatever isn't what it should be counts as missing. */

function valueOf(object: AafObject, name: string): AafContent | undefined {
  try {
    return object.props.has(name) ? object.get(name) : undefined;
  } catch {
    return undefined;
  }
}

const isFraction = (value: unknown): value is { Numerator: number; Denominator: number } =>
  typeof value === 'object' && value !== null && 'Numerator' in value && 'Denominator' in value;

/** Fractions as numbers. */
export function numberOf(object: AafObject, name: string): number | undefined {
  const value = valueOf(object, name);
  if (isFraction(value)) return value.Numerator / value.Denominator;
  return typeof value === 'number' ? value : undefined;
}

export const flagOf = (object: AafObject, name: string): boolean => valueOf(object, name) === true;

export function textOf(object: AafObject | undefined, name: string): string {
  const value = object && valueOf(object, name);
  return typeof value === 'string' ? value : '';
}

/** An id or the key of a weak reference. */
export function bytesOf(object: AafObject, name: string): Uint8Array | undefined {
  const value = valueOf(object, name);
  return value instanceof Uint8Array ? value : undefined;
}

export function objectOf(object: AafObject | undefined, name: string): AafObject | undefined {
  const value = object && valueOf(object, name);
  return value instanceof AafObject ? value : undefined;
}

/** A rate above 0. */
export function rateOf(object: AafObject): Rational | undefined {
  const value = valueOf(object, 'EditRate');
  return isFraction(value) && value.Numerator / value.Denominator > 0 && value.Denominator !== 0
    ? rational(value.Numerator, value.Denominator)
    : undefined;
}

/** What a value that says its own type holds, fractions as numbers. */
export function indirectOf(object: AafObject): number | string | undefined {
  const indirect = valueOf(object, 'Value');
  const value = typeof indirect === 'object' && 'value' in indirect ? indirect.value as unknown : undefined;
  if (isFraction(value)) return value.Denominator === 0 ? undefined : value.Numerator / value.Denominator;
  return typeof value === 'number' || typeof value === 'string' ? value : undefined;
}
