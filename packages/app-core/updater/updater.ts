import { t } from '../i18n/translator';
import type { UpdateActivity } from './activity';

export interface UpdateState {
  phase: 'idle' | 'disabled' | 'checking' | 'up-to-date' | 'downloading' | 'verifying' | 'ready' | 'error';
  /** The running version. */
  version: string;
  supported: boolean;
  configured: boolean;
  /** Why updates cannot work here, else empty. */
  reason: string;
  preferences: { automatic: boolean; channel: 'stable' | 'beta' };
  error: { code: string; message: string } | null;
}

export interface Updater {
  /** The state once the updater has begun its work; one start for all callers. */
  start(): Promise<UpdateState>;
  state(): UpdateState;
  check(options: { manual: boolean }): Promise<UpdateState>;
  setPreferences(preferences: { automatic: boolean }): Promise<UpdateState>;
  /** Starts an installer that was armed, when the program quits. */
  launchPending(): void;
  stop(): void;
}

export interface UpdaterOptions {
  version: string;
  initialAutomatic: boolean;
  /** Receives every new state. */
  send: (state: UpdateState) => void;
}

/**
 * The updater of a copy that did not come from the program's own installer: it never looks for updates, says why, and
 * keeps the person's choice for a copy that does.
 */
export function create({ version, initialAutomatic, send }: UpdaterOptions): Updater {
  const preferences: UpdateState['preferences'] = { automatic: initialAutomatic, channel: 'stable' };
  const state = (): UpdateState => ({
    phase: 'disabled', version, supported: false, configured: false,
    reason: t('Automatic updates are available in the installed Windows app.'),
    preferences: { ...preferences }, error: null,
  });
  return {
    start: () => Promise.resolve(state()),
    state,
    check: () => Promise.resolve(state()),
    setPreferences: ({ automatic }) => {
      preferences.automatic = automatic;
      send(state());
      return Promise.resolve(state());
    },
    launchPending: () => undefined,
    stop: () => undefined,
  };
}

export interface CloseFlowOptions {
  updater: Updater;
  activity: UpdateActivity;
  /** Whether nothing runs that an update would interrupt. */
  safe: () => Promise<boolean>;
  /** Why this installation cannot be updated, or null. */
  unavailable: () => string | null;
}

/** Installs an update that is ready when the person asks for it. Fails with the reason why it cannot. */
export function updateExit({ updater, activity, safe, unavailable }: CloseFlowOptions): { install(): Promise<void> } {
  return {
    async install() {
      const reason = unavailable();
      if (reason) throw new Error(reason);
      if (!activity.safe || !await safe()) {
        throw new Error(t('Update deferred. Finish active work and save your changes, then try again.'));
      }
      throw new Error(updater.state().reason);
    },
  };
}
