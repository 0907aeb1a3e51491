import path from 'node:path';
import { servePages } from '../../packages/app-core/pages/pageFiles';
import { PRODUCT_NAMES, userDataDir } from '../../packages/app-core/paths';
import { SettingsStore } from '../../packages/app-core/settings/settingsStore';
import { DesktopShell } from '../../packages/desktop-shell/shell';
import { SETTINGS_SCHEMA } from './settings';
import type { RequestHandlers } from './requests';

const NAME = PRODUCT_NAMES.editor;
const userData = process.env.MOVRI_USER_DATA || userDataDir('editor');
const settings = new SettingsStore(path.join(userData, 'settings.json'), SETTINGS_SCHEMA);

const handlers: RequestHandlers = {
  'app:info': () => ({ name: NAME, version: '1.0.0', copyright: '', theme: settings.get().theme, platform: process.platform }),
  'settings:get': () => settings.get(),
  'i18n:load': () => ({ language: 'en', messages: {}, formats: 'en' }),
};

const shell = new DesktopShell({
  origin: 'http://movri-app.localhost',
  profile: path.join(userData, 'window'),
  className: 'movri-video-editor',
  routes: [servePages(path.join(import.meta.dirname, '../pages'))],
  permissions: ['audioCapture', 'clipboardSanitizedWrite'],
  openExternal: () => undefined,
  devtools: process.env.MOVRI_DEVTOOLS === '1',
});
shell.onAllClosed = () => void shell.quit().then(() => process.exit(0));
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => void shell.quit().then(() => process.exit(0)));
await shell.openWindow({
  title: NAME, page: '/', background: '#10142b', size: [1440, 900], requests: Object.keys(handlers),
  answer: (name, payload) => handlers[name]!(payload),
});
