import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { configureCrashReports, setCrashUpload } from '../../packages/app-core/crashReports';
import { allTurnsTaken } from '../../packages/app-core/files/turns';
import { MediaFiles } from '../../packages/app-core/pages/media';
import { serveApp } from '../../packages/app-core/pages/pageFiles';
import { Uploads } from '../../packages/app-core/pages/uploads';
import { userDataDir } from '../../packages/app-core/paths';
import { SettingsStore } from '../../packages/app-core/settings/settingsStore';
import { UpdateActivity } from '../../packages/app-core/updater/activity';
import { updateExit } from '../../packages/app-core/updater/closeFlow';
import { readUpdateConfig } from '../../packages/app-core/updater/config';
import { create as createUpdater } from '../../packages/app-core/updater/updater';
import { CrashReporter } from '../../packages/desktop-shell/crashReporter';
import { DesktopShell } from '../../packages/desktop-shell/shell';
import { becomeOnlyInstance } from '../../packages/desktop-shell/singleInstance';
import { userFolders } from '../../packages/desktop-shell/userFolders';
import { UPLOAD_PATH } from '../core/host/renderRequest';
import { absoluteArgs, argOf, filesFromArgv, missingFromArgv } from './arguments';
import { readUnfinishedWork } from './closeQuestion';
import type { MainContext } from './context';
import { createDesktop, openLink } from './desktop';
import { DecodedMedia } from './host/media/decodedMedia';
import { storedPreferences } from './host/preferences';
import { Languages } from './language';
import { COMPANY, COPYRIGHT, DOWNLOAD_PAGE, IS_DEVELOPMENT, MAKER_SITE, NAME, ORIGIN, PAGES, PRODUCT, RESOURCES, VERSION } from './product';
import type { RequestHandlers } from './requests';
import { joinHandlers, readable, reasonOf } from './router';
import { createServices } from './services';
import { SETTINGS_SCHEMA } from './settings';
import { settingsRequests } from './settingsRequests';
import { failToStart } from './startFailure';
import { updateRequests } from './updateRequests';
import { updateObstacle, UpdateSafety } from './updateSafety';
import { Windows } from './windows';
import { rememberDesktopScale, windowScale } from './windowScale';

const args = absoluteArgs(process.argv.slice(2), process.cwd());
// The uninstaller starts the program to learn whether it runs.
if (argOf(args, 'movri-installer') === 'uninstall') process.exit(0);

const userData = path.resolve(
  (IS_DEVELOPMENT && argOf(args, 'movri-user-data')) || process.env.MOVRI_USER_DATA || userDataDir(PRODUCT),
);
let isOpen = false;
// Once the window is open, it may hold unsaved work: the program goes on after any error.
process.on('uncaughtException', (error) => { if (!isOpen) void failToStart(error, userData); });

const OWN_FOLDER = path.dirname(PAGES);
const filesOf = (commandLine: readonly string[]) => filesFromArgv(commandLine, OWN_FOLDER);
/** Named files that aren't there, until there is a window that can say so. */
const missing = missingFromArgv(args, OWN_FOLDER);
const tellMissing = () => {
  if (isOpen && missing.length > 0) windows.editor.send('notify:missing', missing.splice(0));
};
/** Files to open, start by start, until the window asks for them. From then on it is told of others. */
const pending = [filesOf(args)];
let hasAsked = false;
let quitting: Promise<void> | undefined;
const only = await becomeOnlyInstance(userData, args, (theirs) => {
  // Whoever closes the window and opens a film right after gets a new one. An update starts the program by itself.
  if (quitting && !activity.closing) return false;
  const commandLine = Array.isArray(theirs) ? theirs.map(String) : [];
  const files = filesOf(commandLine);
  missing.push(...missingFromArgv(commandLine, OWN_FOLDER));
  tellMissing();
  if (hasAsked) {
    void windows.editor.show().catch(() => undefined);
    if (files.length > 0) windows.editor.send('notify:files', files);
  } else {
    pending.push(files);
  }
  return true;
});
if (!only) process.exit(0);

const settings = new SettingsStore(path.join(userData, 'settings.json'), SETTINGS_SCHEMA);
const crashReporter = new CrashReporter(path.join(userData, 'crashes'));
configureCrashReports(crashReporter, {
  product: PRODUCT, version: VERSION, company: COMPANY, upload: settings.get().crashReports, submitURL: MAKER_SITE && `${MAKER_SITE}/crash`,
});
const languages = new Languages(() => settings.get().language, IS_DEVELOPMENT);
await languages.applyLanguage();
const logs = path.join(userData, 'logs');
mkdirSync(logs, { recursive: true });

const { appearance: { uiScale } } = await storedPreferences(userData);

const media = new MediaFiles(ORIGIN);
const uploads = new Uploads();
const shell = new DesktopShell({
  origin: ORIGIN,
  profile: path.join(userData, 'window'),
  className: 'movri-video-editor',
  environment: crashReporter.dumpEnvironment,
  routes: [new DecodedMedia(media).serveDecoded, media.serveMedia, serveApp(PAGES, async () => ({ 'i18n:load': await languages.load() }))],
  sockets: { [UPLOAD_PATH]: uploads.receive },
  // The microphone for voice-overs, and texts for the clipboard. Full screen needs no permission.
  permissions: ['audioCapture', 'clipboardSanitizedWrite'],
  openExternal: openLink,
  devtools: process.env.MOVRI_DEVTOOLS === '1',
  graphicsCard: !settings.get().hardwareOff,
  scale: await windowScale(userData, uiScale),
});
const windows = new Windows(shell, () => settings.get().theme, async (name, payload, from) => {
  // Only the editor can say whether its own work may be interrupted.
  if (name === 'update:safety') return windows.isEditor(from) ? updateSafety.answer(payload) : undefined;
  const handler = handlers.get(name);
  if (!handler) throw new Error(`channel not allowed: ${name}`);
  try {
    return await handler(payload);
  } catch (error) {
    throw readable(error);
  }
});

const activity = new UpdateActivity();
const updater = createUpdater({
  version: VERSION,
  userData,
  config: readUpdateConfig(path.join(import.meta.dirname, 'update-config.json'), PRODUCT),
  isDevelopment: IS_DEVELOPMENT,
  downloadPage: DOWNLOAD_PAGE,
  initialAutomatic: settings.get().checkUpdates,
  send: (state) => windows.editor.send('update:state', state),
  reasonOf,
});
const desktop = createDesktop((pid) => windows.attachDialog(pid));
const context: MainContext = {
  name: NAME,
  version: VERSION,
  browserVersion: () => shell.browserVersion(),
  folders: { ...userFolders(), userData, logs, resources: RESOURCES },
  settings,
  projectFolder: () => settings.get().projectDir ?? path.join(context.folders.videos, NAME),
  editor: windows.editor,
  recordingControl: windows.recordingControl,
  desktop,
  mediaUrl: (file) => media.mediaUrl(file),
  uploads,
  activity,
};
const services = createServices(context);
const updateSafety = new UpdateSafety(windows.editor.send, async () => activity.safe && !await services.isBusy());
const closeFlow = updateExit({
  updater,
  activity,
  safe: () => updateSafety.isSafe(),
  unavailable: () => updateObstacle(),
  report: (reason) => windows.editor.send('update:state', { ...updater.state(), error: { code: 'deferred', message: reasonOf(reason) } }),
});

const appRequests: RequestHandlers = {
  'app:pending': () => {
    hasAsked = true;
    return pending.splice(0);
  },
  'app:ready': () => true,
  'app:info': () => ({ name: NAME, version: VERSION, company: COMPANY, copyright: COPYRIGHT, theme: windows.theme, platform: process.platform }),
  'app:closing': (payload) => windows.lastWords.say(readUnfinishedWork(payload)),
  'media:url': (file) => media.mediaUrl(file),
};
const handlers = joinHandlers([
  appRequests,
  languages.handlers,
  settingsRequests({
    settings,
    updater,
    offersLanguage: (code) => languages.offers(code),
    themeChanged: () => windows.applyTheme(),
    crashReportsChanged: (upload) => setCrashUpload(crashReporter, upload),
  }),
  updateRequests({ settings, updater, closeFlow, desktop }),
  services.handlers,
]);

const quit = () => quitting ??= (async () => {
  updater.stop();
  await services.dispose().catch((error: unknown) => console.error(error));
  await allTurnsTaken();
  await shell.quit();
  // Otherwise the window went while an update was still being prepared.
  if (activity.closing) await updater.launchPending();
  process.exit(0);
})();
shell.onAllClosed = () => void quit();
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    closeFlow.end();
    void shell.closeWindows().then(quit);
  });
}

try {
  await windows.openEditor(desktop.dialogs, closeFlow, args.includes('--movri-bench') ? '/?bench' : '/');
  isOpen = true;
  tellMissing();
  void rememberDesktopScale(userData, uiScale, shell.pixelRatio).catch((error: unknown) => console.error(error));
} catch (error) {
  if (!quitting) await failToStart(error, userData);
}
await updater.start();
