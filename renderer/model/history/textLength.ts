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
  if (typeof value !== 'object' || value === null) return lengthOfPlain(value);
  const before = known.get(value);
  if (before !== undefined) return before;
  const length = depth === RECORD_DEPTH ? JSON.stringify(value).length : lengthOfMembers(value, depth + 1);
  known.set(value, length);
  return length;
}

/** 0 for what JSON leaves out. */
function lengthOfPlain(value: unknown): number {
  switch (typeof value) {
    case 'string': return ESCAPED.test(value) ? JSON.stringify(value).length : value.length + 2;
    case 'number': return Number.isFinite(value) ? String(value).length : 'null'.length;
    case 'boolean': return String(value).length;
    default: return value === null ? 'null'.length : 0;
  }
}

function lengthOfMembers(value: object, depth: number): number {
  const brackets = 2;
  let length = brackets;
  let members = 0;
  if (Array.isArray(value)) {
    for (const member of value) length += textLength(member, depth) || 'null'.length;
    members = value.length;
  } else {
    for (const key of Object.keys(value)) {
      const text = textLength((value as Record<string, unknown>)[key], depth);
      if (text === 0) continue;
      length += lengthOfPlain(key) + ':'.length + text;
      members++;
    }
  }
  return length + Math.max(0, members - 1);
}
