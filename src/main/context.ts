import type { SettingsStore } from '../../packages/app-core/settings/settingsStore';
import type { Uploads } from '../../packages/app-core/pages/uploads';
import type { UpdateActivity } from '../../packages/app-core/updater/activity';
import type { Dialogs } from '../../packages/desktop-shell/dialogTypes';
import type { RequestHandlers } from './requests';
import type { AppSettings } from './settings';

/** The editor window. While there is none, everything here does nothing. */
export interface EditorWindow {
  /** Sends a named event, such as "progress:collect". Events arrive in order. */
  send(event: string, payload?: unknown): void;
  minimize(): Promise<void>;
  /** Brings the window back from the task bar and forward. */
  show(): Promise<void>;
  toggleMaximized(): Promise<void>;
  setFullScreen(full: boolean): Promise<void>;
  isFullScreen(): Promise<boolean>;
  setTitle(title: string): Promise<void>;
  /** Closes the window without another question: the person has answered it. */
  close(): Promise<void>;
  /** Calls the listener whenever the page ends or loads again: what it was asked is never answered. */
  onPageLeft(listener: () => void): void;
}

/** The small window with the elapsed time, Pause and Stop, which stays above all others. */
export interface RecordingControl {
  /** In the upper right corner of the first screen, or where that of another one is. */
  open(corner?: readonly [right: number, top: number]): Promise<void>;
  close(): Promise<void>;
  /** Does nothing while it is not open. */
  send(event: string, payload?: unknown): void;
}

/** What the program may ask of the desktop. Each fails with a message fit to show when the desktop cannot do it. */
export interface Desktop {
  dialogs: Dialogs;
  /** Opens a file or folder with the system's program for it. */
  openPath(path: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  /** Opens an https address in the system browser; ignores any other. */
  openExternal(url: string): Promise<void>;
  moveToTrash(path: string): Promise<void>;
  clipboard: {
    /** Paths of the files that the file manager copied, none without any. */
    readFiles(): Promise<string[]>;
    writeText(text: string): Promise<void>;
  };
}

/** Absolute paths. Only `userData` and `logs` are sure to exist. */
export interface Folders {
  userData: string;
  logs: string;
  home: string;
  documents: string;
  videos: string;
  temporary: string;
  /** What the program brings along: `library`, and the folders of its native programs. */
  resources: string;
}

/** What a service may ask of the program and of the platform under it. */
export interface MainContext {
  name: string;
  version: string;
  /** The engine that draws the window, with its version. */
  browserVersion(): Promise<string>;
  folders: Folders;
  settings: SettingsStore<AppSettings>;
  /** The folder of the user's projects, voice-overs and recordings: the chosen one or the default. May not exist. */
  projectFolder(): string;
  editor: EditorWindow;
  recordingControl: RecordingControl;
  desktop: Desktop;
  /** The address under which the window reads a file, or null when the path names no file. */
  mediaUrl(path: unknown): Promise<string | null>;
  uploads: Uploads;
  /** Counts helper calls and jobs, and refuses them while an update is prepared. */
  activity: UpdateActivity;
}

/** What `createServices` in `services/index.ts` answers. */
export interface Services {
  /** Every request but `app:`, `settings:`, `i18n:`, `update:` and `media:url`, which start-up answers itself. */
  handlers: RequestHandlers;
  /** Whether anything runs that must not be interrupted: an open export, a render queue, a recording. */
  isBusy(): Promise<boolean>;
  /** Ends child processes. The program waits for it before it quits. */
  dispose(): Promise<void>;
}
