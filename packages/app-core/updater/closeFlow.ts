import { t } from '../i18n/translator';
import type { UpdateActivity } from './activity';
import type { Updater } from './updater';

/** The editor window, as an update sees it. */
export interface ClosableWindow {
  readonly closed: boolean;
  /** Closes it, unless its page objects. */
  close(): Promise<void>;
  /** Called when the page's process is gone. */
  onCrashed?: () => void;
}

export interface CloseFlowOptions {
  updater: Updater;
  activity: UpdateActivity;
  /** Whether nothing runs or is unsaved that an update would end. */
  safe: () => Promise<boolean>;
  /** Why this installation cannot be updated by the program, or null. */
  unavailable: () => string | null;
  /** Hears why an update was not installed although the window closes. */
  report: (reason: unknown) => void;
}

/** Installs an update when the window closes or the person asks for it, and only when nothing is lost by that. */
export class CloseFlow {
  private window: ClosableWindow | null = null;
  private isChecking = false;
  /** The next close is the flow's own. */
  private pass = false;
  /** The person logs out, or the page has crashed: this window closes without an update. */
  private isEnding = false;

  constructor(private readonly options: CloseFlowOptions) {}

  attach(window: ClosableWindow): void {
    this.window = window;
    this.isEnding = false;
    window.onCrashed = () => this.end();
  }

  /** "Install and restart". Fails with the reason why it cannot be. */
  async install(): Promise<void> {
    await this.run({ manual: true });
  }

  /**
   * The window is about to close. When this answers false, it stays open, and closes by itself once the update is
   * prepared or put off. `loses` says that closing would lose work, so that the person is asked.
   */
  mayClose(loses: boolean): boolean {
    if (this.pass) {
      this.pass = false;
      if (loses) this.cancel();
      return true;
    }
    if (this.isChecking) return false;
    if (this.isEnding || !this.isAutomatic || this.options.updater.state().phase !== 'ready') {
      this.cancel();
      return true;
    }
    void this.run({ manual: false });
    return false;
  }

  cancel(): void {
    this.options.updater.cancelInstall();
    this.options.activity.freeze(false);
  }

  /** From now on, whatever closes the window doesn't do it for an update. */
  end(): void {
    this.isEnding = true;
    this.cancel();
  }

  private get isAutomatic(): boolean {
    return this.options.updater.state().preferences.automatic;
  }

  private async run({ manual }: { manual: boolean }): Promise<void> {
    const { window } = this;
    if (this.isChecking || !window || window.closed) return;
    this.isChecking = true;
    try {
      await this.prepare(window);
      if (this.isEnding || !(manual || this.isAutomatic)) this.cancel();
    } catch (error) {
      this.cancel();
      if (manual) throw error;
      this.options.report(error);
    } finally {
      this.isChecking = false;
    }
    if (window.closed) return;
    this.pass = true;
    // A window that is gone answers nothing more.
    window.close().catch(() => undefined);
  }

  /** Has the installer start when the program ends. From then on, the program begins nothing new. */
  private async prepare(window: ClosableWindow): Promise<void> {
    const { updater, activity, unavailable } = this.options;
    const obstacle = unavailable();
    if (obstacle) throw new Error(obstacle);
    if (!await this.isSafe()) throw new Error(t('Update deferred. Finish active work and save your changes, then try again.'));
    await updater.prepareInstall();
    if (!await this.isSafe()) throw new Error(t('Update deferred because work started while the installer was being verified.'));
    if (window.closed || window !== this.window) throw new Error(t('Update deferred because the window changed.'));
    activity.freeze(true);
  }

  /** Calls may begin while the window is asked. */
  private async isSafe(): Promise<boolean> {
    const { activity, safe } = this.options;
    return activity.safe && await safe() && activity.safe;
  }
}

export const updateExit = (options: CloseFlowOptions): CloseFlow => new CloseFlow(options);
