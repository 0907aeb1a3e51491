import type { CloseFlow } from '../../packages/app-core/updater/closeFlow';
import type { Dialogs } from '../../packages/desktop-shell/dialogTypes';
import type { DesktopShell } from '../../packages/desktop-shell/shell';
import type { Answer, ShellWindow } from '../../packages/desktop-shell/shellWindow';
import { CHANNELS } from './channels';
import { closeQuestion, LastWords } from './closeQuestion';
import type { EditorWindow, RecordingControl } from './context';
import type { AppSettings } from './settings';
import type { Theme } from './theme';
import { BACKGROUNDS, effectiveTheme } from './theme';

/** The editor window and, while the screen is recorded, the small recording control window. */
export class Windows {
  private editorWindow?: ShellWindow;
  private controlWindow?: ShellWindow;
  readonly lastWords = new LastWords();
  private readonly pageLeftListeners: (() => void)[] = [];

  constructor(private readonly shell: DesktopShell, private readonly themeSetting: () => AppSettings['theme'], private readonly answer: Answer) {
    shell.onDarkMode = () => this.applyTheme();
  }

  get theme(): Theme {
    return effectiveTheme(this.themeSetting(), this.shell.dark);
  }

  isEditor(window: ShellWindow): boolean {
    return window === this.editorWindow;
  }

  /** `page` is the editor, or the engine benchmark in its place. It loads once the manners of its window are known. */
  async openEditor(page: '/' | '/?bench', manners: Promise<{ dialogs: Dialogs; closeFlow: CloseFlow }>): Promise<void> {
    const window = await this.shell.openWindow({
      page: manners.then(() => page), size: [1440, 900], minimumSize: [1024, 680], requests: CHANNELS, answer: this.answer,
      background: this.themeSetting() === 'system' ? BACKGROUNDS : BACKGROUNDS[this.theme],
    });
    const { dialogs, closeFlow } = await manners;
    this.editorWindow = window;
    closeFlow.attach(window);
    for (const listener of this.pageLeftListeners) window.onPageLeft(listener);
    window.onClosed(() => {
      this.editorWindow = undefined;
      // Nothing is left to return to.
      void this.recordingControl.close();
    });
    window.confirmClose = async (must, refused) => {
      const [unfinished] = await Promise.all([this.lastWords.hear(), refused]);
      if (must) return true;
      if (!closeFlow.mayClose(unfinished !== null)) return false;
      if (!unfinished) return true;
      const question = closeQuestion(unfinished);
      try {
        return await dialogs.message(question) === 0;
      } catch {
        // Without the program for dialogs, the window must still close.
        return window.confirm(`${question.message}\n\n${question.detail}`);
      }
    };
  }

  /** Keeps a dialog above the editor window until the answered function is called. */
  attachDialog(pid: number): () => void {
    return this.editorWindow ? this.shell.attachDialog(this.editorWindow, pid) : () => undefined;
  }

  /** Tells the editor window which theme holds now. */
  applyTheme(): void {
    void this.editorWindow?.setBackground(BACKGROUNDS[this.theme]).catch(() => undefined);
    this.editor.send('settings:theme', this.theme);
  }

  readonly editor: EditorWindow = {
    send: (event, payload) => this.editorWindow?.send(event, payload),
    minimize: async () => this.editorWindow?.minimize(),
    show: async () => this.editorWindow?.show(),
    toggleMaximized: async () => this.editorWindow?.toggleMaximized(),
    setFullScreen: async (full) => this.editorWindow?.setFullScreen(full),
    isFullScreen: async () => await this.editorWindow?.isFullScreen() ?? false,
    setTitle: async (title) => this.editorWindow?.setTitle(title),
    // The page may object, as to the window's own button: exports may be running. Whoever asks for it is at work until they are
    // answered, and no update begins during work.
    close: async () => void setImmediate(() => this.editorWindow?.close().catch(() => undefined)),
    onPageLeft: (listener) => { this.pageLeftListeners.push(listener); },
  };

  readonly recordingControl: RecordingControl = {
    open: async (corner) => {
      if (this.controlWindow) return;
      const window = await this.shell.openWindow({
        page: '/#hud', size: [280, 56], floating: true, corner, requests: CHANNELS, answer: this.answer, background: BACKGROUNDS.dark,
      });
      this.controlWindow = window;
      window.onClosed(() => { this.controlWindow = undefined; });
    },
    close: async () => this.controlWindow?.close({ force: true }),
    send: (event, payload) => this.controlWindow?.send(event, payload),
  };
}
