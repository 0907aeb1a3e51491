import type { SettingsSchema } from '../../packages/app-core/settings/settingsStore';

/** One of the simple editor's recent projects. The fields between `path` and `edited` come from the window. */
export interface RecentProject {
  /** Absolute path of the project file. */
  path: string;
  name: string;
  /** The picture shape's label and the frame size. */
  shape: string;
  /** Length of the film. */
  seconds: number;
  /** A small picture as a JPEG data URL. */
  thumb: string | null;
  /** When the project was last saved, in milliseconds since the epoch. */
  edited: number;
}

export interface AppSettings {
  theme: 'system' | 'dark' | 'light';
  /** A language code. One that is not offered means English. */
  language: string;
  crashReports: boolean;
  checkUpdates: boolean;
  onboardingDone: boolean;
  /** Kept in the file; nothing in this program changes it. */
  advancedMode: boolean;
  /** The project folder that the user chose, or null for the default one. */
  projectDir: string | null;
  /** Newest first, at most 30. */
  recent: RecentProject[];
  /** The editor that new projects start in. */
  mode: 'simple' | 'advanced';
  /** Seconds between a change and its automatic save, 10 to 600. */
  autosaveSeconds: number;
  /** Backup versions kept of each simple project, 1 to 100. */
  versions: number;
  /** Preview and export use the processor instead of the graphics card. */
  hardwareOff: boolean;
}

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
