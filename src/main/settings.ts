/*
 * Holds the default settings and the rules by which stored values are judged. SETTINGS_SCHEMA
 * brings them together for the store: `accepts` judges a value as a whole, while `tidy` repairs
 * the recent projects one by one through recentProjectIn. Settings without a rule under `accepts`,
 * such as language, have no check of their own here.
 */
import path from 'node:path';
import type { SettingsSchema } from '../../packages/app-core/settings/settingsStore';
import type { AppSettings, RecentProject } from '../core/model/settings';

export type { AppSettings, RecentProject };

/** Defaults that the maker's desktop programs share. */
const CORE_DEFAULTS = {
  theme: 'system', language: 'en-US', crashReports: false, checkUpdates: true, onboardingDone: false, advancedMode: false,
} as const;

export const DEFAULTS: AppSettings = {
  ...CORE_DEFAULTS, theme: 'dark', projectDir: null, recent: [], mode: 'simple', autosaveSeconds: 30, versions: 20, hardwareOff: false,
};

const oneOf = (...choices: readonly unknown[]) => (value: unknown) => choices.includes(value);
/**
 * Both bounds are allowed. NaN fails the comparisons, and a numeric string is refused, not
 * converted.
 */
const between = (least: number, most: number) => (value: unknown) => typeof value === 'number' && value >= least && value <= most;

const textOr = (value: unknown, otherwise: string) => (typeof value === 'string' ? value : otherwise);
/**
 * The furthest a JavaScript Date reaches from the epoch, in either direction; beyond it a Date is
 * invalid.
 */
const LATEST_DATE = 8.64e15;
/** A stored moment in milliseconds since the epoch, 0 where a calendar has none. */
export const momentIn = (value: unknown): number => (typeof value === 'number' && Math.abs(value) <= LATEST_DATE ? value : 0);

/** The recent project in a stored record, with defaults for whatever is missing or damaged; null when it names no file. */
export function recentProjectIn(value: unknown): RecentProject | null {
  if (typeof value !== 'object' || value === null) return null;
  const { path: file, name, shape, seconds, thumb, edited } = value as Partial<Record<keyof RecentProject, unknown>>;
  if (typeof file !== 'string') return null;
  // A missing name comes from the file: /films/a.movrivid gives "a". Number.isFinite converts
  // nothing, so seconds of '12' become 0.
  return {
    path: file, name: textOr(name, path.parse(file).name), shape: textOr(shape, ''), seconds: Number.isFinite(seconds) ? seconds as number : 0,
    thumb: typeof thumb === 'string' ? thumb : null, edited: momentIn(edited),
  };
}

export const SETTINGS_SCHEMA: SettingsSchema<AppSettings> = {
  version: 1,
  defaults: DEFAULTS,
  accepts: {
    theme: oneOf('system', 'dark', 'light'),
    mode: oneOf('simple', 'advanced'),
    recent: Array.isArray,
    // Null has to pass, since it is the default.
    projectDir: (value) => value === null || typeof value === 'string',
    autosaveSeconds: between(10, 600),
    versions: between(1, 100),
  },
  tidy: { recent: (recent) => recent.flatMap((entry) => recentProjectIn(entry) ?? []) },
};
