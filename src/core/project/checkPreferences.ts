import type { NumberRange } from './preferenceLimits';
import { PREFERENCE_LIMITS } from './preferenceLimits';
import type { Preferences } from './preferences';
import { defaultPreferences, mergePreferences } from './preferences';
import { isRecord } from './shape';

const hasTexts = (value: unknown, ...fields: string[]) => isRecord(value) && fields.every((field) => typeof value[field] === 'string');

/** What stands in the lists, by their names. */
const ENTRIES: Readonly<Record<string, (value: unknown) => boolean>> = {
  labels: (value) => hasTexts(value, 'id', 'name') && /^#[0-9a-f]{6}$/i.test(String((value as { color?: unknown }).color)),
  devices: (value) => hasTexts(value, 'id', 'name', 'protocol', 'input', 'output'),
  recent: (value) => typeof value === 'string',
};

function isWithin(value: unknown, limits: unknown): boolean {
  if (limits === undefined) return true;
  if (limits instanceof RegExp) return limits.test(String(value));
  if (Array.isArray(limits)) return limits.includes(value);
  const { min, max } = limits as NumberRange;
  return Number(value) >= min && Number(value) <= max;
}

/** What the defaults don't know stays: another version may have written it. */
function check(name: string, standard: unknown, stored: unknown, limits: unknown): unknown {
  if (standard === undefined) return stored;
  if (Array.isArray(standard)) return Array.isArray(stored) && stored.every(ENTRIES[name] ?? (() => true)) ? stored : standard;
  if (!isRecord(standard)) return typeof stored === typeof standard && isWithin(stored, limits) ? stored : standard;
  if (!isRecord(stored)) return standard;
  const within = (field: string) => (isRecord(limits) ? limits[field] : undefined);
  return Object.fromEntries(Object.entries(stored).map(([field, value]) => [field, check(field, standard[field], value, within(field))]));
}

/** A label that isn't in the person's list would have no colour. */
function withKnownLabels({ labels, defaults }: Preferences['labels'], standard: Preferences['labels']['defaults']): Preferences['labels'] {
  const isKnown = (wanted: string) => labels.some(({ id }) => id === wanted);
  const known = Object.entries(defaults).filter(([, id]) => isKnown(id));
  return { labels, defaults: { ...standard, ...Object.fromEntries(known) } };
}

/** Stored preferences completed, with the default in place of whatever is of the wrong kind, out of range or not offered. */
export function checkedPreferences(stored: unknown, scratchRoot = '.'): Preferences {
  const standard = defaultPreferences(scratchRoot);
  const checked = check('', standard, mergePreferences(stored, scratchRoot), PREFERENCE_LIMITS) as Preferences;
  return { ...checked, labels: withKnownLabels(checked.labels, standard.labels.defaults) };
}
