/*
 * Checks what the settings store makes of damaged files, which parts of a patch get through, how
 * the updater and the store agree on automatic updates, and where user data lie on each platform.
 * The store's tests go through storeWith, which puts raw text on disk and reads it with a fresh
 * store. They share one temporary folder, removed after the last test.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { userDataDir } from '../../packages/app-core/paths';
import { SettingsStore } from '../../packages/app-core/settings/settingsStore';
import { create as createUpdater } from '../../packages/app-core/updater/updater';
import type { AppSettings } from './settings';
import { DEFAULTS, SETTINGS_SCHEMA } from './settings';
import { cleanPatch, settingsRequests } from './settingsRequests';

const folder = mkdtempSync(path.join(tmpdir(), 'settings-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

let files = 0;
/**
 * The first store is there to create the numbered folder by writing once; writeFileSync alone
 * would fail without it. The raw content then replaces that file, and a second store reads it as
 * at a program's start.
 */
function storeWith(content: string): SettingsStore<AppSettings> {
  const file = path.join(folder, `${++files}/settings.json`);
  const store = new SettingsStore(file, SETTINGS_SCHEMA);
  store.set({});
  writeFileSync(file, content);
  return new SettingsStore(file, SETTINGS_SCHEMA);
}

// A bad value costs only itself, not the whole file, and values may also lie at the top level
// without "values". In the last row the entries 7 and {"name":"lost"} go because they have no
// path, the name 5 becomes "a" from the file's name, and 1e99 becomes 0 as no date reaches that
// far.
test.each<[string, Partial<AppSettings>]>([
  ['', {}],
  ['[1]', {}],
  ['{"$version":1,"values":{"theme":"light"}}', { theme: 'light' }],
  ['{"theme":7,"versions":3}', { versions: 3 }],
  ['{"values":{"theme":"pink","recent":{"a":1},"projectDir":5,"autosaveSeconds":-1,"language":null}}', {}],
  ['{"values":{"recent":[{"path":"/a.movrivid","name":5,"edited":1e99},7,{"name":"lost"}],"projectDir":"/films"}}', {
    recent: [{ path: '/a.movrivid', name: 'a', shape: '', seconds: 0, thumb: null, edited: 0 }], projectDir: '/films',
  }],
])('the file %s gives the defaults but for %j', (content, expected) => {
  expect(storeWith(content).get()).toEqual({ ...DEFAULTS, ...expected });
});

test('a change is written whole, with the values of other versions first', () => {
  const store = storeWith('{"$version":1,"values":{"theme":"light","zoom":2}}');
  store.set({ versions: 5 });
  const written = JSON.parse(readFileSync(store.file, 'utf8')) as { $version: number; values: object };
  expect(written).toEqual({ $version: 1, values: { zoom: 2, ...DEFAULTS, theme: 'light', versions: 5 } });
  // toEqual ignores the order of keys, so the order needs a check of its own.
  expect(Object.keys(written.values).slice(0, 2)).toEqual(['zoom', 'theme']);
});

test('a change that can’t be written doesn’t hold', () => {
  const store = storeWith('{"values":{"theme":"light"}}');
  rmSync(path.dirname(store.file), { recursive: true });
  // A plain file in the folder's place makes writing fail whatever rights the user has, which a
  // read-only folder would not do for root.
  writeFileSync(path.dirname(store.file), '');
  expect(() => store.set({ theme: 'dark' })).toThrow();
  expect(store.get().theme).toBe('light');
});

// Out of range numbers move to the nearest bound: 5 seconds become 10, 250 versions 100, and '900'
// is read as a number and cut to 600. Zero takes the default instead, 30 seconds or 20 versions.
// Unknown choices, a language not offered and keys outside the list vanish.
test.each<[unknown, Partial<AppSettings>]>([
  [{ autosaveSeconds: 5, versions: 0 }, { autosaveSeconds: 10, versions: 20 }],
  [{ autosaveSeconds: 0, versions: 250 }, { autosaveSeconds: 30, versions: 100 }],
  [{ autosaveSeconds: '900' }, { autosaveSeconds: 600 }],
  [{ mode: 'expert', language: 'de-DE', theme: 'blue', advancedMode: true, secret: 1 }, {}],
  [{ mode: 'advanced', language: 'de', projectDir: null, hardwareOff: true }, { mode: 'advanced', language: 'de', projectDir: null, hardwareOff: true }],
  [undefined, {}],
])('of the patch %j, %j is stored', (patch, stored) => expect(cleanPatch(patch, (code) => code === 'de')).toEqual(stored));

test('the updater has the last word on automatic updates', async () => {
  // The file says true and the updater starts with false, so the next reading shows whose value
  // wins.
  const settings = storeWith('{"checkUpdates":true}');
  const updater = createUpdater({
    version: '1.0.0', userData: folder, config: { product: 'editor' }, isDevelopment: true, downloadPage: null, initialAutomatic: false,
    send: () => undefined, reasonOf: String,
  });
  const requests = settingsRequests({
    settings, updater, offersLanguage: () => false, themeChanged: () => undefined, crashReportsChanged: () => undefined,
  });
  expect(await requests['settings:get']?.(undefined)).toMatchObject({ checkUpdates: false });
  await requests['settings:set']?.({ checkUpdates: true });
  expect(updater.state().preferences.automatic).toBe(true);
  expect(await requests['settings:get']?.(undefined)).toMatchObject({ checkUpdates: true });
});

// Platform and environment are passed in, so every row runs on any system. XDG_CONFIG_HOME goes
// before HOME, and an empty environment still gives a full path.
test.each([
  ['linux', { HOME: '/home/ada' }, '/home/ada/.config/Movri/Movri Video Editor'],
  ['linux', { XDG_CONFIG_HOME: '/cfg', HOME: '/home/ada' }, '/cfg/Movri/Movri Video Editor'],
  ['linux', {}, '/tmp/.config/Movri/Movri Video Editor'],
  ['win32', { USERPROFILE: 'C:\\Users\\Ada' }, 'C:\\Users\\Ada\\AppData\\Roaming\\Movri\\Movri Video Editor'],
  ['win32', {}, 'C:\\Users\\Default\\AppData\\Roaming\\Movri\\Movri Video Editor'],
])('on %s with %j the user data lie in %s', (platform, environment, expected) => {
  expect(userDataDir('editor', environment, platform)).toBe(expected);
});
