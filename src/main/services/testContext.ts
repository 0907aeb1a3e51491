/*
 * Builds a main context over a new temporary folder, with a real settings store, uploads and
 * activity, while windows, dialogs and desktop only record or imitate. Events sent and dialogs
 * asked go into `heard` in order, and file dialogs take their answers from `chosen`, which a test
 * fills beforehand. A test ends with dispose(), which removes the folder and all that services
 * wrote there.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { SettingsStore } from '../../../packages/app-core/settings/settingsStore';
import { Uploads } from '../../../packages/app-core/pages/uploads';
import { UpdateActivity } from '../../../packages/app-core/updater/activity';
import type { MessageOptions, OpenDialogOptions, SaveDialogOptions } from '../../../packages/desktop-shell/dialogTypes';
import type { MainContext } from '../context';
import { SETTINGS_SCHEMA } from '../settings';

/** A program without a window, over a folder of its own, for the tests of services. */
export class TestContext implements MainContext {
  /**
   * Must stay the first field: initializers run from top to bottom, and later ones call at(),
   * which joins names to this path.
   */
  readonly root = mkdtempSync(path.join(tmpdir(), 'movri-services-'));
  readonly name = 'Movri Video Editor';
  readonly version = '1.0.0';
  readonly browserVersion = () => Promise.resolve('Chrome/142.0');
  readonly folders = {
    userData: this.at('data'), logs: this.at('data/logs'), home: this.root, documents: this.at('Documents'), videos: this.at('Videos'),
    temporary: this.at('tmp'), resources: this.at('resources'),
  };
  readonly settings = new SettingsStore(this.at('data/settings.json'), SETTINGS_SCHEMA);
  readonly activity = new UpdateActivity();
  /** Everything that was sent or asked, in order. */
  readonly heard: unknown[] = [];
  /** Answers of the next dialogs. */
  readonly chosen: (string | null)[] = [];
  copiedFiles: string[] = [];
  private controlIsOpen = false;

  constructor() {
    // Creating data/logs creates data as well. Documents, tmp and resources don't exist until
    // something makes them.
    for (const folder of ['data/logs', 'Videos']) mkdirSync(this.at(folder), { recursive: true });
  }

  at(name: string): string {
    return path.join(this.root, name);
  }

  dispose(): void {
    rmSync(this.root, { recursive: true, force: true });
  }

  /**
   * Reads the setting at each call, so a projectDir set in the middle of a test counts at once.
   */
  projectFolder = () => this.settings.get().projectDir ?? this.at('Videos/Movri Video Editor');
  mediaUrl = () => Promise.resolve(null);
  readonly uploads = new Uploads();

  /**
   * Makes a method that records its name and arguments: setTitle('Film') adds ['setTitle',
   * 'Film']. It has to stand above `editor` and `desktop`, whose initializers call it.
   */
  private readonly note = (what: string) => (...values: unknown[]) => {
    this.heard.push([what, ...values]);
    return Promise.resolve();
  };

  readonly editor = {
    send: (event: string, payload?: unknown) => void this.heard.push([event, payload]),
    minimize: this.note('minimize'), show: this.note('show'), toggleMaximized: this.note('toggleMaximized'),
    setFullScreen: this.note('setFullScreen'), isFullScreen: () => Promise.resolve(false), setTitle: this.note('setTitle'),
    close: this.note('close'), onPageLeft: (listener: () => void) => { this.pageLeft = listener; },
  };
  /** Ends the page. */
  pageLeft = () => {};
  readonly recordingControl = {
    open: (corner?: readonly [number, number]) => {
      // Opening twice is heard once. The corner is added only when given: open([10, 20]) records
      // ['control opens', [10, 20]], open() just ['control opens'].
      if (!this.controlIsOpen) this.heard.push(['control opens', ...corner ? [corner] : []]);
      this.controlIsOpen = true;
      return Promise.resolve();
    },
    close: () => {
      this.controlIsOpen = false;
      return this.note('control closes')();
    },
    send: (event: string, payload?: unknown) => void this.heard.push([event, payload]),
  };
  readonly desktop = {
    dialogs: {
      open: (options: OpenDialogOptions) => {
        this.heard.push(options);
        // Takes all waiting answers at once and leaves the list empty. A null is filtered out, so
        // [null] acts as a cancelled dialog and gives [].
        return Promise.resolve(this.chosen.splice(0).filter((file) => file !== null));
      },
      save: (options: SaveDialogOptions) => {
        this.heard.push(options);
        // Takes only the first answer, unlike open. An empty list counts as cancelled.
        return Promise.resolve(this.chosen.shift() ?? null);
      },
      message: ({ message, cancelId = 0 }: MessageOptions) => {
        this.heard.push(['message', message]);
        // As if it were dismissed.
        return Promise.resolve(cancelId);
      },
    },
    openPath: this.note('opens'),
    showInFolder: this.note('shows'),
    openExternal: this.note('browses'),
    moveToTrash: async (file: string) => {
      this.heard.push(['trash', file]);
      // Without force, rm rejects for a file that isn't there, as the trash call then does too,
      // after it was recorded.
      await rm(file);
    },
    clipboard: {
      readFiles: () => Promise.resolve(this.copiedFiles),
      // The program that holds a text has to start before the files are gone.
      writeText: () => new Promise<void>((resolve) => {
        setTimeout(() => { this.copiedFiles = []; resolve(); }, 10);
      }),
    },
  };
}
