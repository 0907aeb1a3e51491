import { current, isDraft } from 'immer';

/**
 * A deep copy of plain data that shares nothing with the original and may be changed. Takes drafts and records that
 * hold drafts, which `structuredClone` refuses.
 */
export function deepCopy<T>(value: T): T {
  return copyPlain(isDraft(value) ? current(value) : value);
}

function copyPlain<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  if (isDraft(value)) return copyPlain(current(value));
  if (Array.isArray(value)) return value.map(copyPlain) as T;
  const copy: Record<string, unknown> = {};
  for (const key of Object.keys(value)) copy[key] = copyPlain((value as Record<string, unknown>)[key]);
  return copy as T;
}
