/*
 * Answers the window's requests to read and change settings. A change is first reduced by
 * cleanPatch, then automatic updates go to the updater, then the rest is stored, and only after
 * that are the theme and crash report callbacks told. Reading takes checkUpdates from the
 * updater's state, whatever the store holds.
 */
import type { SettingsStore } from '../../packages/app-core/settings/settingsStore';
import type { Updater } from '../../packages/app-core/updater/updater';
import type { RequestHandlers } from './requests';
import type { AppSettings } from './settings';
import { DEFAULTS, SETTINGS_SCHEMA } from './settings';

/** What the window may change. */
const CHANGEABLE = [
  'theme', 'crashReports', 'checkUpdates', 'onboardingDone', 'language', 'projectDir', 'mode', 'autosaveSeconds', 'versions', 'hardwareOff', 'recent',
] as const satisfies readonly (keyof AppSettings)[];

/**
 * Whatever converts to 0 or NaN takes the fallback before the bounds apply: for 10 to 600 with
 * fallback 30, 5 gives 10 but 0 gives 30.
 */
const clamped = (value: unknown, fallback: number, least: number, most: number) =>
  Math.min(most, Math.max(least, Number(value) || fallback));

/** The part of a patch from the window that may be stored. What has the wrong shape is dropped. */
export function cleanPatch(patch: unknown, offersLanguage: (code: unknown) => boolean): Partial<AppSettings> {
  const given = (typeof patch === 'object' && patch !== null ? patch : {}) as Record<string, unknown>;
  const clean: Record<string, unknown> = {};
  for (const key of CHANGEABLE) {
    // An undefined value is skipped as if the key were absent, so it can't replace a stored one.
    if (!Object.hasOwn(given, key) || given[key] === undefined) continue;
    const value = key === 'autosaveSeconds' ? clamped(given[key], DEFAULTS.autosaveSeconds, 10, 600)
      : key === 'versions' ? clamped(given[key], DEFAULTS.versions, 1, 100)
        : given[key];
    // A key without a rule must have the type of its default: hardwareOff takes true but not
    // 'yes'.
    const accepts = SETTINGS_SCHEMA.accepts?.[key] ?? ((stored: unknown) => typeof stored === typeof DEFAULTS[key]);
    if (accepts(value) && (key !== 'language' || offersLanguage(value))) clean[key] = value;
  }
  return clean as Partial<AppSettings>;
}

export interface SettingsSurroundings {
  settings: SettingsStore<AppSettings>;
  updater: Updater;
  offersLanguage: (code: unknown) => boolean;
  themeChanged: () => void;
  crashReportsChanged: (upload: boolean) => void;
}

export function settingsRequests(around: SettingsSurroundings): RequestHandlers {
  const { settings, updater } = around;
  return {
    'settings:get': async () => {
      await updater.start();
      return { ...settings.get(), checkUpdates: updater.state().preferences.automatic };
    },
    'settings:set': async (payload) => {
      const patch = cleanPatch(payload, around.offersLanguage);
      if (patch.checkUpdates !== undefined) {
        await updater.start();
        // Comes before storing: if the updater rejects, nothing of the patch is stored.
        await updater.setPreferences({ automatic: patch.checkUpdates });
      }
      // Throws when the file can't be written, and then neither callback below runs.
      const stored = settings.set(patch);
      if (patch.crashReports !== undefined) around.crashReportsChanged(stored.crashReports);
      if (patch.theme !== undefined) around.themeChanged();
      return stored;
    },
  };
}
