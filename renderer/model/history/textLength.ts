/** A clip lies this deep in a project: project, sequences, sequence, tracks, track, clips, clip. */
const RECORD_DEPTH = 6;

const known = new WeakMap<object, number>();

/**
 * The length of a project's JSON text, without building it. Each clip, and everything above it, is measured once for
 * as long as it lives, so that after an edit only what changed is measured. Takes immutable data only.
 */
export function textLength(value: unknown, depth = 0): number {
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)?.length ?? 0;
  const before = known.get(value);
  if (before !== undefined) return before;
  const length = depth === RECORD_DEPTH ? JSON.stringify(value).length : measureMembers(value, depth + 1);
  known.set(value, length);
  return length;
}

function measureMembers(value: object, depth: number): number {
  const isList = Array.isArray(value);
  const nullText = 4;
  let members = 0;
  let length = 0;
  for (const [key, member] of Object.entries(value)) {
    const text = textLength(member, depth) || (isList ? nullText : 0);
    if (text === 0) continue;
    length += text + (isList ? 0 : JSON.stringify(key).length + 1);
    members++;
  }
  return 2 + length + Math.max(0, members - 1);
}
