/** An effect on a clip lies this deep in a project. Whatever lies deeper is measured together with it. */
const RECORD_DEPTH = 8;

/** What JSON writes with a backslash, or may. */
const ESCAPED = /["\\\p{Cc}\p{Cs}]/u;

const known = new WeakMap<object, number>();

/**
 * The length of a project's JSON text, without building it. Every record down to the effects is measured once for as
 * long as it lives, so that after an edit only what changed is measured. Takes immutable data only.
 */
export function textLength(value: unknown, depth = 0): number {
  if (typeof value === 'string') return ESCAPED.test(value) ? JSON.stringify(value).length : value.length + 2;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)?.length ?? 0;
  const before = known.get(value);
  if (before !== undefined) return before;
  const length = depth === RECORD_DEPTH ? JSON.stringify(value).length : lengthOfMembers(value, depth + 1);
  known.set(value, length);
  return length;
}

function lengthOfMembers(value: object, depth: number): number {
  const brackets = 2;
  if (Array.isArray(value)) {
    let length = brackets + Math.max(0, value.length - 1);
    for (const member of value) length += textLength(member, depth) || 'null'.length;
    return length;
  }
  let length = brackets;
  for (const key in value) {
    const text = textLength((value as Record<string, unknown>)[key], depth);
    if (text > 0) length += textLength(key) + ':,'.length + text;
  }
  return length > brackets ? length - 1 : length;
}
