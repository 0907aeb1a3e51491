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

/** A copy whose records all have other ids, also where they name each other. */
export function copyWithIds<T extends object>(record: T, idFor: (id: string) => string): T {
  const ids = new Map<string, string>();
  const collect = (value: unknown): void => {
    if (typeof value !== 'object' || value === null) return;
    if ('id' in value && typeof value.id === 'string') ids.set(value.id, idFor(value.id));
    Object.values(value).forEach(collect);
  };
  const renamed = (value: unknown): unknown => {
    if (typeof value === 'string') return ids.get(value) ?? value;
    if (Array.isArray(value)) return value.map(renamed);
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, renamed(member)]));
  };
  const copy = deepCopy(record);
  collect(copy);
  return renamed(copy) as T;
}
