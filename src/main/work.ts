/*
 * Builds what answers the windows and wires it together in the order in which the parts need each
 * other. The language comes first, then the updater and the context, then the services made from
 * that context, and last the close flow and the table of request handlers. Requests enter through
 * answer, are looked up by name in that table and leave as a result or a readable error. The
 * editor is reached through functions that look it up at the call, so it may open later than all
 * this is built.
 */
import path from 'node:path';
import { setCrashUpload } from '../../packages/app-core/crashReports';
import type { MediaFiles } from '../../packages/app-core/pages/media';
import type { Uploads } from '../../packages/app-core/pages/uploads';
import type { SettingsStore } from '../../packages/app-core/settings/settingsStore';
import type { UpdateActivity } from '../../packages/app-core/updater/activity';
import type { CloseFlow } from '../../packages/app-core/updater/closeFlow';
import { updateExit } from '../../packages/app-core/updater/closeFlow';
import { readUpdateConfig } from '../../packages/app-core/updater/config';
import type { Updater } from '../../packages/app-core/updater/updater';
import { create as createUpdater } from '../../packages/app-core/updater/updater';
import type { CrashReporter } from '../../packages/desktop-shell/crashReporter';
import type { Dialogs } from '../../packages/desktop-shell/dialogTypes';
import type { Route } from '../../packages/desktop-shell/privateOrigin';
import type { DesktopShell } from '../../packages/desktop-shell/shell';
import type { Answer } from '../../packages/desktop-shell/shellWindow';
import { userFolders } from '../../packages/desktop-shell/userFolders';
import { readUnfinishedWork } from './closeQuestion';
import type { MainContext } from './context';
import { createDesktop } from './desktop';
import { DecodedMedia } from './host/media/decodedMedia';
import type { Languages } from './language';
import { COMPANY, COPYRIGHT, DOWNLOAD_PAGE, IS_DEVELOPMENT, NAME, PRODUCT, RESOURCES, VERSION } from './product';
import type { RequestHandlers } from './requests';
import { joinHandlers, readable, reasonOf } from './router';
import { createServices } from './services';
import type { AppSettings } from './settings';
import { settingsRequests } from './settingsRequests';
import { updateRequests } from './updateRequests';
import { updateObstacle, UpdateSafety } from './updateSafety';
import type { Windows } from './windows';

/** What stands before the window opens. */
export interface Ground {
  /** Folder of everything that the program keeps. */
  userData: string;
  logs: string;
  settings: SettingsStore<AppSettings>;
  languages: Languages;
  crashReporter: CrashReporter;
  shell: DesktopShell;
  /**
   * Its editor may not be open yet. What is sent to the editor before that is dropped, not kept.
   */
  windows: Windows;
  media: MediaFiles;
  uploads: Uploads;
  /**
   * One object is handed to the services, the close flow and the safety check, so that they judge
   * by the same work.
   */
  activity: UpdateActivity;
  /** Files that a person wants opened, start by start, since this was asked last. */
  takePending: () => string[][];
}

/** What the program does for its windows. */
export interface Work {
  answer: Answer;
  /** Media that only FFmpeg reads. */
  serveDecoded: Route;
  dialogs: Dialogs;
  closeFlow: CloseFlow;
  updater: Updater;
  /** Ends child processes. */
  dispose: () => Promise<void>;
}

/** Is made ready while the browser starts, which takes longer. */
export async function createWork({
  userData, logs, settings, languages, crashReporter, shell, windows, media, uploads, activity, takePending,
}: Ground): Promise<Work> {
  // First of all: whatever speaks to a person is made after it.
  await languages.applyLanguage();
  // Written while a page waits for it, it would delay all files of that page.
  void languages.json();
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
  // Looks for the editor when the dialog opens. With no editor, the dialog stands alone and the
  // function it gets back does nothing.
  const desktop = createDesktop((pid) => windows.attachDialog(pid));
  const context: MainContext = {
    name: NAME,
    version: VERSION,
    browserVersion: () => shell.browserVersion(),
    folders: { ...userFolders(), userData, logs, resources: RESOURCES },
    settings,
    // Asked anew at each call, so a changed setting counts at once. A projectDir of null or
    // undefined leads to a folder with the program's name among the videos. The context is named
    // inside its own definition, which works only as long as nothing calls this before the object
    // is finished.
    projectFolder: () => settings.get().projectDir ?? path.join(context.folders.videos, NAME),
    editor: windows.editor,
    recordingControl: windows.recordingControl,
    desktop,
    mediaUrl: (file) => media.mediaUrl(file),
    uploads,
    activity,
  };
  const services = createServices(context);
  // Both must agree, and while the activity is unsafe the services are not asked. The editor's
  // send can be passed on its own, as it is an arrow function that keeps its Windows.
  const updateSafety = new UpdateSafety(windows.editor.send, async () => activity.safe && !await services.isBusy());
  const closeFlow = updateExit({
    updater,
    activity,
    safe: () => updateSafety.isSafe(),
    unavailable: () => updateObstacle(),
    // The updater's state is copied and only the copy gets the error, which takes the place of one
    // already in it.
    report: (reason) => windows.editor.send('update:state', { ...updater.state(), error: { code: 'deferred', message: reasonOf(reason) } }),
  });
  // What the page says under app:closing is kept in lastWords, where the window's confirmClose
  // waits to hear it.
  const appRequests: RequestHandlers = {
    'app:pending': takePending,
    'app:ready': () => true,
    'app:info': () => ({ name: NAME, version: VERSION, company: COMPANY, copyright: COPYRIGHT, theme: windows.theme, platform: process.platform }),
    'app:closing': (payload) => windows.lastWords.say(readUnfinishedWork(payload)),
    'app:restartSound': () => shell.restartSound(),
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
  return {
    answer: async (name, payload, from) => {
      // Only the editor can say whether its own work may be interrupted.
      if (name === 'update:safety') return windows.isEditor(from) ? updateSafety.answer(payload) : undefined;
      const handler = handlers.get(name);
      if (!handler) throw new Error(`channel not allowed: ${name}`);
      try {
        // Without await, a handler's promise that fails later would leave the try before the catch
        // could see it.
        return await handler(payload);
      } catch (error) {
        throw readable(error);
      }
    },
    serveDecoded: new DecodedMedia(media).serveDecoded,
    dialogs: desktop.dialogs,
    closeFlow,
    updater,
    dispose: services.dispose,
  };
}
