/*
 * Shows the updater's state and sends the user's requests to it over a bridge. The state is held
 * as it was last received, whether pushed by an event or returned by a request, and both ways go
 * through the same check. Requests from the controls share one path, which blocks most controls
 * meanwhile and turns a failure into a warning line. The status sentence is worked out from the
 * state alone.
 */
import { useEffect, useState } from 'react';
import { dateText, t } from '../../packages/app-core/i18n/translator';
import { Button } from './Button';
import { WarningLine } from './panels';
import { SettingRow, SettingsGroup } from './settings';
import { Toggle } from './Toggle';

/** The way to the main process, as far as updates need it. */
export interface UpdatesBridge {
  invoke(name: string, payload?: unknown): Promise<unknown>;
  /**
   * The returned function ends the listening; the panel hands it to React as the effect's cleanup.
   */
  on(event: string, listener: (payload: unknown) => void): () => void;
}

/** What is shown of the updater's state. */
export interface ShownUpdates {
  phase: string;
  supported: boolean;
  configured: boolean;
  reason: string;
  preferences: { automatic: boolean };
  installReason: string | null;
  installError: string | null;
  /** ISO 8601. */
  lastCheck: string | null;
  release: { version: string } | null;
  /** Bytes. */
  progress: { received: number; total: number } | null;
  error: { message: string } | null;
  hasDownloads: boolean;
}

/**
 * Phases in which checking and installing are blocked. The type admits undefined so that it can be
 * asked before a state has arrived.
 */
const WORKING: ReadonlySet<string | undefined> = new Set(['checking', 'downloading', 'verifying']);

/**
 * The order matters: where updates are unsupported or not configured, the reason is shown whatever
 * the phase says.
 */
function statusOf(state: ShownUpdates | null): string {
  if (!state) return t('Loading update settings…');
  const { phase, supported, configured, reason, installReason, progress } = state;
  const version = state.release?.version ?? '';
  if (!supported || !configured) return reason;
  if (phase === 'checking') return t('Checking for updates…');
  if (phase === 'downloading') {
    // 512 of 2048 bytes gives 25%. Without progress it is 0%, and a total of 0 is replaced by 1 to
    // avoid dividing by zero.
    return t('Downloading update: {percent}%', { percent: Math.round((100 * (progress?.received ?? 0)) / (progress?.total || 1)) });
  }
  if (phase === 'verifying') return t('Verifying the update…');
  if (phase === 'ready') {
    // The panel prints the install reason on a line of its own, so this sentence leaves out the
    // promise to install on closing.
    return installReason
      ? t('Version {version} was downloaded and verified.', { version })
      : t('Version {version} is ready. It will install when you close safely if automatic updates are on.', { version });
  }
  return phase === 'up-to-date' ? t('You are up to date.') : t('Check for a newer version.');
}

const shortTime = (moment: string) => dateText(new Date(moment), { dateStyle: 'medium', timeStyle: 'short' });

/** Whether the program keeps itself up to date, what it found, and the buttons for it. */
export function UpdatesPanel({ bridge }: { bridge: UpdatesBridge }) {
  const [state, setState] = useState<ShownUpdates | null>(null);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  // An answer without a phase is ignored, and what was shown before stays.
  const show = (answer: unknown) => { if (typeof answer === 'object' && answer !== null && 'phase' in answer) setState(answer as ShownUpdates); };
  const tell = (failure: unknown) => setError(failure instanceof Error ? failure.message : String(failure));

  useEffect(() => {
    // Listens before asking, so that a change during the first request isn't missed.
    const end = bridge.on('update:state', show);
    bridge.invoke('update:state').then(show, tell);
    return end;
  }, [bridge]);

  const run = async (request: string, payload?: unknown) => {
    setBusy(true);
    setError('');
    // A rejection ends in `tell` and is not thrown on, so the line that clears `busy` is still
    // reached.
    await bridge.invoke(request, payload).then(show, tell);
    setBusy(false);
  };

  // `busy` covers a request from this panel, the phase covers work that the updater reports by
  // itself.
  const working = busy || WORKING.has(state?.phase);
  const complaint = error || state?.error?.message;
  return (
    <SettingsGroup title={t('Updates')}>
      <SettingRow
        title={t('Automatic updates')}
        description={t('Check at startup, download eligible updates, and install on a safe normal exit.')}
        control={(
          <Toggle
            label={t('Automatic updates')} checked={state?.preferences.automatic ?? true} disabled={busy || !state}
            onChange={(automatic) => void run('update:preferences', { automatic })}
          />
        )}
      />
      <div className="mv-setting mv-updates">
        <p className="mv-setting__title" role="status">{statusOf(state)}</p>
        {state?.installReason && <p>{state.installReason}</p>}
        {state?.lastCheck && <p className="mv-hint">{t('Last checked: {time}', { time: shortTime(state.lastCheck) })}</p>}
        {state?.installError && <WarningLine role="alert">{state.installError}</WarningLine>}
        {complaint && <WarningLine role="alert">{complaint}</WarningLine>}
        <div className="mv-updates__actions">
          <Button icon="refresh" disabled={working || !state?.supported || !state.configured} onClick={() => void run('update:check')}>
            {t('Check now')}
          </Button>
          <Button disabled={working || state?.phase !== 'ready'} onClick={() => void run('update:install')}>{t('Install and restart')}</Button>
          {state?.hasDownloads && (
            <Button icon="external" onClick={() => void run('update:downloads')}>{t('Official downloads')}</Button>
          )}
        </div>
      </div>
    </SettingsGroup>
  );
}
