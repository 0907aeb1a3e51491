/*
 * Keeps one UpdateState for the program and moves it through a check of the feeds, a download, a
 * verification and the start of an installer. Callers run start() to load the stored preferences;
 * after that, timers or a manual check() lead through runCheck and bring to a ready installer.
 * prepareInstall verifies that installer again and arms it, and launchPending starts it. Changes
 * are announced through set, which hands a copy of the state to the send callback. The generation
 * counter ties the asynchronous steps together: a new channel raises it, and a check begun under
 * an older number then leaves the state alone.
 */
import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../files/atomicWrite';
import { readMessage } from '../helper/messages';
import { t } from '../i18n/translator';
import type { AuthenticodeVerdict } from './authenticode';
import { authenticodeDecision } from './authenticode';
import type { Computer } from './computer';
import { thisComputer } from './computer';
import type { UpdateConfig, UpdateSettings } from './config';
import { settingsIn } from './config';
import { downloadRelease, verifyInstaller } from './download';
import type { UpdateEnvironment } from './environment';
import { environmentOf, needsAdministrator } from './environment';
import { evaluateFeeds } from './feeds';
import type { UpdateRelease } from './release';
import type { UpdatePreferences, UpdateState } from './state';
import { validPreferences } from './state';
import { codeOf, fail, QUIET_CODES } from './updateError';
import { compareVersions } from './version';

export interface UpdaterOptions {
  /** The running one. */
  version: string;
  userData: string;
  /** An error says why it could not be read. */
  config: UpdateConfig | Error;
  isDevelopment: boolean;
  /** Where the maker offers new versions, if there is such a page. */
  downloadPage: string | null;
  initialAutomatic: boolean;
  /** Receives every new state. */
  send: (state: UpdateState) => void;
  /** What a person reads of a failure. */
  reasonOf: (error: unknown) => string;
  computer?: Computer;
}

interface ReadyInstaller {
  file: string;
  release: UpdateRelease;
  authenticode: AuthenticodeVerdict;
}

/** Silent, in place, and with a start of the new version afterwards. */
const INSTALLER_ARGS = ['/S', '/UPDATE'];
/** Between two reports of a download's progress. */
const REPORT_MS = 250;

const readRecord = async (file: string) => readMessage(await readFile(file, 'utf8').catch(() => ''));

/** Finds new versions, brings them here, and starts their installer when the program has ended. */
export class Updater {
  private readonly computer: Computer;
  private readonly environment: UpdateEnvironment;
  private readonly settings: UpdateSettings;
  private readonly folder: string;
  private current: UpdateState;
  /** The installer that was verified last. It counts while the phase is "ready". */
  private ready: ReadyInstaller | null = null;
  /**
   * Set only by prepareInstall, after the second verification. While it is set, check returns at
   * once, so no new check can sweep the file out of the downloads folder.
   */
  private armed: { file: string; version: string } | null = null;
  private isPreparing = false;
  /** Rises with every change of the channel. What began before it has no say any more. */
  private generation = 0;
  private running: { generation: number; result: Promise<UpdateState> } | null = null;
  private cancel = new AbortController();
  private timers: NodeJS.Timeout[] = [];
  private started: Promise<UpdateState> | null = null;

  constructor(private readonly options: UpdaterOptions) {
    const { version, userData, config, isDevelopment, downloadPage, initialAutomatic, computer = thisComputer } = options;
    this.computer = computer;
    this.environment = environmentOf(computer, isDevelopment, downloadPage);
    this.settings = settingsIn(config);
    this.folder = path.join(userData, 'updates');
    const { keys, problem, defaultChannel } = this.settings;
    const configured = keys.length > 0;
    const unconfigured = problem
      ? t('Update settings are invalid: {configError}', { configError: problem })
      : t('Automatic updates are not set up for this build yet.');
    // The phase starts as "idle" even where updates can't work; load turns it into "disabled". For
    // the reason, an unsupported environment outranks missing settings.
    this.current = {
      phase: 'idle', version, supported: this.environment.supported, configured,
      reason: this.environment.supported ? configured ? '' : unconfigured : this.environment.reason,
      preferences: { automatic: initialAutomatic, channel: defaultChannel },
      installReason: this.environment.supported && this.environment.scope === 'machine' ? needsAdministrator() : null,
      installError: null, lastCheck: null, release: null, progress: null, error: null, authenticode: null, dismissed: false,
      pendingInstall: false, hasDownloads: downloadPage !== null,
    };
  }

  /** The state once the stored preferences are known. All callers share one start. */
  start(): Promise<UpdateState> {
    // Storing the promise, not its result, lets setPreferences wait for a load in progress, which
    // would otherwise overwrite the new choice with the old one from the file.
    return this.started ??= this.load();
  }

  state(): UpdateState {
    return structuredClone(this.current);
  }

  /** One check of the feeds, and all that follows from it. Whoever asks during a check shares it. */
  async check({ manual = false } = {}): Promise<UpdateState> {
    if (this.isPreparing || this.armed || !(manual || this.current.preferences.automatic)) return this.state();
    // With nothing running, the left side is undefined, which also differs from the number, so one
    // test covers both "none" and "one for an older channel".
    if (this.running?.generation !== this.generation) {
      const { generation } = this;
      // One for another channel may still be letting go of its files.
      const result = Promise.resolve(this.running?.result).then(() => this.runCheck(manual)).finally(() => {
        // By now a newer check may hold the field, and that one must stay.
        if (this.running?.generation === generation) this.running = null;
      });
      this.running = { generation, result };
    }
    return this.running.result;
  }

  async setPreferences(value: Partial<UpdatePreferences>): Promise<UpdateState> {
    await this.started;
    const before = this.current.preferences;
    const preferences = validPreferences(value, before);
    // Written before the state changes, so a failed write throws and leaves the old preferences in
    // force. The new ones must be set before schedule runs, as it reads them from current.
    await this.store('preferences.json', preferences);
    this.set({ preferences });
    if (!preferences.automatic) this.cancelInstall();
    if (preferences.channel !== before.channel) this.forgetChannel();
    this.schedule();
    return this.state();
  }

  /** The person doesn't want to hear of the offered release now. */
  later(): UpdateState {
    return this.set({ dismissed: true });
  }

  /** Verifies the ready installer once more, and has it start when the program ends. */
  async prepareInstall(): Promise<UpdateState> {
    const { ready, generation } = this;
    if (this.current.phase !== 'ready' || !ready || this.isPreparing) throw new Error(t('No verified update is ready to install.'));
    // Set before the first await, so a second call is refused and check starts nothing while the
    // file is being read.
    this.isPreparing = true;
    try {
      await this.verifyDownloaded(ready.file, ready.release);
      // Verification takes time, and setPreferences may have changed the channel meanwhile; the
      // installer then comes from a channel that is no longer chosen.
      if (generation !== this.generation) fail('aborted', t('The update settings changed. Check for updates again.'));
    } catch (error) {
      this.ready = null;
      this.armed = null;
      this.set({ phase: 'error', pendingInstall: false, error: this.told(error) });
      throw error;
    } finally {
      this.isPreparing = false;
    }
    // No await lies between clearing isPreparing and this line, so no check can slip in.
    this.armed = { file: ready.file, version: ready.release.version };
    return this.set({ pendingInstall: true });
  }

  cancelInstall(): void {
    if (!this.armed) return;
    this.armed = null;
    this.set({ pendingInstall: false });
  }

  /** Starts the installer that was prepared, as the program's last deed. */
  async launchPending(): Promise<{ pid?: number; file: string; args: readonly string[] } | null> {
    const { armed } = this;
    if (!armed) return null;
    // Cleared first, so a second call gets null and can't start the installer twice.
    this.armed = null;
    try {
      // Must precede the start: at the next run, lastInstallError compares this version with the
      // running one. If the write fails, the installer isn't started.
      await this.store('install-attempt.json', { version: armed.version });
      return { pid: this.computer.start(armed.file, INSTALLER_ARGS), file: armed.file, args: INSTALLER_ARGS };
    } catch (error) {
      this.set({ pendingInstall: false, installError: this.options.reasonOf(error) });
      return null;
    }
  }

  /**
   * Leaves armed as it is, so launchPending still works afterwards.
   */
  stop(): void {
    this.clearTimers();
    this.cancel.abort();
  }

  private get isUsable(): boolean {
    return this.current.supported && this.current.configured;
  }

  private get downloads(): string {
    return path.join(this.folder, 'downloads');
  }

  /** Changes the state and tells of it. */
  private set(change: Partial<UpdateState>): UpdateState {
    this.current = { ...this.current, ...change };
    try {
      this.options.send(this.state());
    } catch {
      // Nobody hears it.
    }
    return this.state();
  }

  private told(error: unknown): UpdateState['error'] {
    return { code: codeOf(error), message: this.options.reasonOf(error) };
  }

  private async store(name: string, record: object): Promise<void> {
    await mkdir(this.folder, { recursive: true });
    await atomicWrite(path.join(this.folder, name), JSON.stringify(record));
  }

  private async load(): Promise<UpdateState> {
    const preferences = validPreferences(await readRecord(path.join(this.folder, 'preferences.json')), this.current.preferences);
    const installError = await this.lastInstallError();
    this.set({ preferences, installError, ...!this.isUsable && { phase: 'disabled' } });
    this.schedule();
    return this.state();
  }

  /** Whether the installer that the last run started has done its work. */
  private async lastInstallError(): Promise<string | null> {
    const file = path.join(this.folder, 'install-attempt.json');
    const attempted = (await readRecord(file))?.version;
    try {
      // With 1.3.0 on record, a running 1.2.0 compares as -1 and the message is given; the record
      // stays, so later starts repeat it. A running 1.3.0 gives 0 and the record is removed.
      // Without a record, String yields "undefined", compareVersions throws, and the answer is
      // null.
      if (compareVersions(this.current.version, String(attempted)) < 0) {
        return t('The previous update did not finish. Try again, or use Official downloads.');
      }
      await rm(file, { force: true });
    } catch {
      // There was none, or nobody can tell which.
    }
    return null;
  }

  private clearTimers(): void {
    // Node's clearTimeout also ends intervals, so one list can hold both kinds.
    for (const timer of this.timers) clearTimeout(timer);
    this.timers = [];
  }

  private schedule(): void {
    this.clearTimers();
    if (!this.isUsable || !this.current.preferences.automatic) return;
    const check = () => void this.check();
    // Both count from now: with a delay of 10 s and an interval of 60 s, checks are asked for at
    // 10, 60 and 120 s.
    this.timers = [setTimeout(check, this.settings.checkDelayMs), setInterval(check, this.settings.checkIntervalMs)];
  }

  private forgetChannel(): void {
    // Raised before the abort, so that the check which the abort ends finds itself late and
    // doesn't report a failure.
    this.generation++;
    this.cancelInstall();
    this.cancel.abort();
    this.ready = null;
    this.set({ phase: this.isUsable ? 'idle' : 'disabled', release: null, progress: null, authenticode: null, error: null });
  }

  /**
   * Serves both the fresh download and the later prepareInstall, which ignores the returned
   * verdict and reacts only to an error. The file is matched against its release before its
   * signature is read.
   */
  private async verifyDownloaded(file: string, release: UpdateRelease): Promise<AuthenticodeVerdict> {
    await verifyInstaller(file, release);
    return authenticodeDecision(await this.computer.readAuthenticode(file), this.settings.authenticode);
  }

  private async removeDownloads(isKept: (name: string) => boolean): Promise<void> {
    const names = await readdir(this.downloads).catch(() => []);
    await Promise.all(names.filter((name) => !isKept(name)).map(
      // One that another program holds open goes next time.
      (name) => rm(path.join(this.downloads, name), { recursive: true, force: true }).catch(() => undefined),
    ));
  }

  private async runCheck(manual: boolean): Promise<UpdateState> {
    const { generation, environment, current: { version, phase, preferences: { channel } } } = this;
    if (!environment.supported || !this.isUsable) return this.set({ phase: 'disabled' });
    // Must be read before the phase becomes "checking". It lets an unchanged release skip the
    // download, and lets afterFailure restore what was ready.
    const before = phase === 'ready' ? this.ready : null;
    const isLate = () => generation !== this.generation;
    const { signal } = this.cancel = new AbortController();
    this.set({ phase: 'checking', error: null });
    try {
      const decision = await evaluateFeeds(this.settings, {
        currentVersion: version, channel, platform: environment.platform, signal,
      }).finally(() => {
        // Written without set, so it goes out with the next change. A failed check counts too, but
        // not one for an abandoned channel.
        if (!isLate()) this.current.lastCheck = new Date(this.computer.now()).toISOString();
      });
      if (isLate()) return this.state();
      if (decision.status === 'current') {
        this.ready = null;
        await this.removeDownloads(() => false);
        if (!isLate()) this.set({ phase: 'up-to-date', release: null, progress: null, authenticode: null });
      } else if (before?.release.sha256 === decision.release.sha256) {
        this.set({ phase: 'ready' });
      } else {
        await this.bring(decision.release, signal, isLate);
      }
    } catch (error) {
      if (!isLate()) this.set(this.afterFailure(error, manual, before));
    }
    return this.state();
  }

  /** Downloads and verifies an installer. The one before it stays until then. */
  private async bring(release: UpdateRelease, signal: AbortSignal, isLate: () => boolean): Promise<void> {
    const isOurs = (name: string) => name.startsWith(release.sha256);
    // Every .exe stays for now, as the ready installer may be one of them and must survive a
    // failed download. The sweep after verification keeps only names that begin with the new hash.
    await this.removeDownloads((name) => isOurs(name) || name.endsWith('.exe'));
    if (isLate()) return;
    this.set({ phase: 'downloading', release, progress: { received: 0, total: release.size }, dismissed: false, authenticode: null });
    // Lets the first report through, whatever the clock says.
    let told = -Infinity;
    const file = await downloadRelease(release, this.downloads, {
      signal,
      allowLoopbackHttp: this.settings.allowLoopbackHttp,
      onProgress: (progress) => {
        if (isLate()) return;
        this.current.progress = progress;
        const now = this.computer.now();
        // Take reports at 1000, 1250 and 1251 ms: the first is sent, the second comes exactly 250
        // ms later and is held back, the third is sent. The last one, with received equal to
        // total, goes out regardless. Those held back still show in state(), through
        // current.progress.
        if (progress.received < progress.total && now - told <= REPORT_MS) return;
        told = now;
        this.set({ progress });
      },
    });
    if (isLate()) return;
    this.set({ phase: 'verifying' });
    const authenticode = await this.verifyDownloaded(file, release);
    await this.removeDownloads(isOurs);
    if (isLate()) return;
    this.ready = { file, release, authenticode };
    this.set({ phase: 'ready', authenticode, error: null });
  }

  /** Without a connection, nobody hears of a check that they didn't ask for, and a verified installer stays ready. */
  private afterFailure(error: unknown, manual: boolean, before: ReadyInstaller | null): Partial<UpdateState> {
    const told = { error: this.told(error) };
    if (manual || !QUIET_CODES.has(codeOf(error))) return { phase: 'error', ...told };
    if (!before) return { phase: 'idle', ...told };
    const { release, authenticode } = before;
    // The bring method may have put the newer release and its partial progress into the state, so
    // the older installer's fields are all set back.
    return { phase: 'ready', release, authenticode, progress: { received: release.size, total: release.size }, ...told };
  }
}

export const create = (options: UpdaterOptions): Updater => new Updater(options);
