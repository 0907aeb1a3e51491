import { current, isDraft } from 'immer';

/**
 * A deep copy of plain data that shares nothing with the original and may be changed. Takes drafts and records that
 * hold drafts, which `structuredClone` refuses.
 */
export function deepCopy<T>(value: T): T {
  return copyPlain(value) as T;
}

function copyPlain(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (isDraft(value)) return copyPlain(current(value));
  if (Array.isArray(value)) return value.map(copyPlain);
  const copy: Record<string, unknown> = {};
  for (const [key, member] of Object.entries(value)) copy[key] = copyPlain(member);
  return copy;
}
