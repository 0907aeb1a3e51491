import { isRecord } from '../../../src/core/project/shape';

type Fields = Readonly<Record<string, unknown>>;

/** By which an entry of a list is found again. Texts are their own. */
function idOf(entry: unknown): string | undefined {
  if (typeof entry === 'string') return entry;
  return isRecord(entry) && typeof entry.id === 'string' ? entry.id : undefined;
}

/** The file that a project's item shows. */
const pathOf = ({ media }: Fields): unknown => (isRecord(media) ? media.path : undefined);

const haveIds = (...lists: unknown[][]) => lists.every((list) => list.every((entry) => idOf(entry) !== undefined));

/**
 * Carries on what was changed outside the steps. `left` is what a step made of a value, `now` what has become of it since,
 * and `restored` what undoing the step gives back: the answer is `restored` with every field that has changed since, of
 * records found by id. Which records there are is the step's to say.
 */
export function withLaterChanges<Value>(left: Value, now: Value, restored: Value): Value;
export function withLaterChanges(left: unknown, now: unknown, restored: unknown): unknown {
  if (now === left) return restored;
  if (restored === left) return now;
  if (isRecord(left) && isRecord(now)) return isRecord(restored) ? mergedRecord(left, now, restored) : restored;
  const lists = [left, now, restored];
  return lists.every(Array.isArray) && haveIds(...lists) ? mergedList(...lists as [unknown[], unknown[], unknown[]]) : now;
}

function mergedRecord(left: Fields, now: Fields, restored: Fields): Fields {
  // What was found out about an item since, and the copies that were made, are another file's.
  if (pathOf(left) !== pathOf(restored)) return restored;
  const changed = Object.keys({ ...left, ...now })
    .map((key) => [key, withLaterChanges(left[key], now[key], restored[key])] as const)
    .filter(([key, value]) => value !== restored[key]);
  if (changed.length === 0) return restored;
  const merged = { ...restored };
  for (const [key, value] of changed) {
    if (value === undefined) delete merged[key];
    else merged[key] = value;
  }
  return merged;
}

function mergedList(left: unknown[], now: unknown[], restored: unknown[]): unknown[] {
  const [had, has] = [left, now].map((list) => new Map(list.map((entry) => [idOf(entry), entry]))) as [Map<unknown, unknown>, Map<unknown, unknown>];
  const merged = restored
    .filter((entry) => has.has(idOf(entry)) || !had.has(idOf(entry)))
    .map((entry) => withLaterChanges(had.get(idOf(entry)), has.get(idOf(entry)), entry));
  const known = new Set([...had.keys(), ...merged.map(idOf)]);
  for (const [at, entry] of now.entries()) {
    if (known.has(idOf(entry))) continue;
    // Behind those that it follows now.
    const before = new Set(now.slice(0, at).map(idOf));
    merged.splice(merged.findLastIndex((one) => before.has(idOf(one))) + 1, 0, entry);
  }
  return merged.length === restored.length && merged.every((entry, at) => entry === restored[at]) ? restored : merged;
}
