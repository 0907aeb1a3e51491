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
const between = (least: number, most: number) => (value: unknown) => typeof value === 'number' && value >= least && value <= most;

const isRecentProject = (value: unknown) =>
  typeof value === 'object' && value !== null && typeof (value as RecentProject).path === 'string';

export const SETTINGS_SCHEMA: SettingsSchema<AppSettings> = {
  version: 1,
  defaults: DEFAULTS,
  accepts: {
    theme: oneOf('system', 'dark', 'light'),
    mode: oneOf('simple', 'advanced'),
    projectDir: (value) => value === null || typeof value === 'string',
    recent: (value) => Array.isArray(value) && value.every(isRecentProject),
    autosaveSeconds: between(10, 600),
    versions: between(1, 100),
  },
};
