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
