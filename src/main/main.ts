import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { configureCrashReports } from '../../packages/app-core/crashReports';
import { allTurnsTaken } from '../../packages/app-core/files/turns';
import { MediaFiles } from '../../packages/app-core/pages/media';
import { serveApp, serveJson } from '../../packages/app-core/pages/pageFiles';
import { Uploads } from '../../packages/app-core/pages/uploads';
import { userDataDir } from '../../packages/app-core/paths';
import { SettingsStore } from '../../packages/app-core/settings/settingsStore';
import { UpdateActivity } from '../../packages/app-core/updater/activity';
import { CrashReporter } from '../../packages/desktop-shell/crashReporter';
import { DesktopShell } from '../../packages/desktop-shell/shell';
import { becomeOnlyInstance } from '../../packages/desktop-shell/singleInstance';
import { UPLOAD_PATH } from '../core/host/renderRequest';
import { absoluteArgs, argOf, filesFromArgv, missingFromArgv } from './arguments';
import { openLink } from './desktop';
import { endProcess, lastWrites } from './ending';
import { Languages } from './language';
import { COMPANY, IS_DEVELOPMENT, MAKER_SITE, ORIGIN, PAGES, PRODUCT, VERSION } from './product';
import { SETTINGS_SCHEMA } from './settings';
import { failToStart } from './startFailure';
import { Windows } from './windows';
import { chosenScale, rememberDesktopScale, windowScale } from './windowScale';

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
const activity = new UpdateActivity();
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
const logs = path.join(userData, 'logs');
mkdirSync(logs, { recursive: true });
const languages = new Languages(() => settings.get().language, IS_DEVELOPMENT);
const uiScale = await chosenScale(userData);

const media = new MediaFiles(ORIGIN);
const uploads = new Uploads();
const shell = new DesktopShell({
  origin: ORIGIN,
  profile: path.join(userData, 'window'),
  className: 'movri-video-editor',
  environment: crashReporter.dumpEnvironment,
  routes: [
    async (...asked) => (await work).serveDecoded(...asked),
    media.serveMedia,
    serveJson('/language', () => languages.json()),
    serveApp(PAGES),
  ],
  sockets: { [UPLOAD_PATH]: uploads.receive },
  // The microphone for voice-overs, texts for the clipboard, and a screen that stays on while a film plays. Full screen needs no permission.
  permissions: ['audioCapture', 'clipboardSanitizedWrite', 'wakeLockScreen'],
  openExternal: openLink,
  devtools: process.env.MOVRI_DEVTOOLS === '1',
  graphicsCard: !settings.get().hardwareOff,
  scale: await windowScale(userData, uiScale),
});
const windows = new Windows(shell, () => settings.get().theme, async (...asked) => (await work).answer(...asked));
const takePending = () => {
  hasAsked = true;
  return pending.splice(0);
};
// The browser starts first. It takes longer than all of this.
const work = import('./work').then(({ createWork }) => createWork({
  userData, logs, settings, languages, crashReporter, shell, windows, media, uploads, activity, takePending,
}));

const quit = () => quitting ??= (async () => {
  const { updater, dispose } = await work;
  updater.stop();
  await lastWrites(dispose().catch((error: unknown) => console.error(error)).then(allTurnsTaken));
  await shell.quit();
  // Otherwise the window went while an update was still being prepared.
  if (activity.closing) await updater.launchPending();
  await endProcess();
})();
shell.onAllClosed = () => void quit();
let ending: Promise<void> | undefined;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    void work.then(({ closeFlow }) => closeFlow.end());
    // Told twice, the page would go before it has put its work away.
    ending ??= shell.closeWindows().then(quit);
  });
}

try {
  await windows.openEditor(args.includes('--movri-bench') ? '/?bench' : '/', work);
  isOpen = true;
  tellMissing();
  void rememberDesktopScale(userData, uiScale, shell.pixelRatio).catch((error: unknown) => console.error(error));
} catch (error) {
  // Its reason is told in the program's language.
  await work.catch(() => undefined);
  if (!quitting) await failToStart(error, userData);
}
await (await work).updater.start();
