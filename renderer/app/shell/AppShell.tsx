/*
 * Asks the main process for the program's facts and settings, then draws the home screen or an
 * editor, with the settings dialog, questions and toasts around it. Until both answers are there,
 * nothing but a failure is drawn. The simple editor's code is loaded separately once start-up is
 * done, and the main process then hears app:ready. Settings are held in one state, which rereads
 * and changes replace, and a context hands them to the screens.
 */
import { createElement, useCallback, useEffect, useMemo, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { AppSettings } from '../../../src/core/model/settings';
import { faultIn } from '../../bridge/faults';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain, mainBridge } from '../../bridge/invoke';
import { ProjectSaver } from '../../model/saving/projectSaver';
import { Button, Dialog, EmptyState, Questions, setTheme, Toast, UpdatesPanel } from '../../ui';
import { ExportStatus } from '../editor/ExportStatus';
import type { SimpleEditor as SimpleEditorScreen } from '../editor/SimpleEditor';
import { HomeScreen } from '../home/HomeScreen';
import { useStore } from '../store/useStore';
import type { AppInfo } from './appInfo';
import { AppInfoContext } from './appInfo';
import { beginWork } from './beginWork';
import { advancedNotices, advancedScreen, goHome, setMode } from './editors';
import { followMain } from './followMain';
import { ScreenGuard } from './ScreenGuard';

interface Started {
  info: AppInfo;
  settings: AppSettings;
}

/** Until the home screen is drawn, the editor's code would only hold it up. */
const EDITOR_DELAY = 300;

/**
 * Both requests run side by side, and if either fails the whole start fails. The saver and the
 * theme are set as the answers arrive, so they are in place before the first screen is drawn.
 */
async function start(): Promise<Started> {
  const [info, settings] = await Promise.all([
    invokeMain<AppInfo>('app:info').then((answer) => {
      ProjectSaver.setVersion(answer.version);
      setTheme(answer.theme);
      return answer;
    }),
    invokeMain<AppSettings>('settings:get').then((answer) => {
      ProjectSaver.setDelay(answer.autosaveSeconds);
      return answer;
    }),
  ]);
  return { info, settings };
}

/** The top of the page: start-up, settings, and the screen that fills the window. */
export function AppShell() {
  const [started, setStarted] = useState<Started>();
  // With ofEditor, trying again reloads the page; without it, only the start is repeated.
  const [failure, setFailure] = useState<{ reason: string; ofEditor?: boolean }>();
  const [SimpleEditor, setSimpleEditor] = useState<typeof SimpleEditorScreen>();
  const [showsUpdates, setShowsUpdates] = useState(false);
  const screen = useStore((state) => state.screen);
  const mode = useStore((state) => state.mode);
  const toast = useStore((state) => state.toast);
  const olderErrors = useStore((state) => state.olderErrors);

  // Also serves as the retry. The old failure is cleared only on success, so its message stays
  // while a new attempt runs.
  const begin = useCallback(() => {
    start().then((answers) => {
      setStarted(answers);
      setFailure(undefined);
    }, (error: unknown) => setFailure({ reason: hostErrorMessage(error) }));
  }, []);
  useEffect(begin, [begin]);

  useEffect(() => {
    void beginWork().catch(faultIn('Beginning the work'));
    return followMain();
  }, []);

  // The recent list and its counts change while a project is open.
  const readSettings = useCallback(() => {
    // An answer that comes before the start is complete is dropped, because there is no info yet
    // to keep it with.
    void invokeMain<AppSettings>('settings:get')
      .then((settings) => setStarted((now) => now && { ...now, settings }))
      .catch(faultIn('settings:get'));
  }, []);
  useEffect(() => { if (screen === 'home') readSettings(); }, [screen, readSettings]);

  // A boolean, so that the effects below don't run again whenever the settings change.
  const ready = started !== undefined;
  // The home screen is drawn without it.
  useEffect(() => {
    if (!ready) return;
    // React calls a function given to a state setter. The extra arrow makes it store the component
    // instead of calling it.
    const load = () => void import('../editor/SimpleEditor')
      .then((editor) => setSimpleEditor(() => editor.SimpleEditor), (error: unknown) => setFailure({ reason: hostErrorMessage(error), ofEditor: true }));
    // Leaving the home screen after 100 ms, say, clears the timer of 300 ms and starts loading at
    // once.
    const timer = setTimeout(load, screen === 'home' ? EDITOR_DELAY : 0);
    return () => clearTimeout(timer);
  }, [ready, screen]);

  useEffect(() => {
    if (!ready) return;
    const frame = requestAnimationFrame(() => void invokeMain('app:ready').catch(faultIn('app:ready')));
    return () => cancelAnimationFrame(frame);
  }, [ready]);

  const changeSettings = useCallback(async (change: Partial<AppSettings>) => {
    const settings = await invokeMain<AppSettings>('settings:set', change);
    if (change.autosaveSeconds) ProjectSaver.setDelay(settings.autosaveSeconds);
    setStarted((now) => now && { ...now, settings });
    return settings;
  }, []);
  // Keeps the same object between renders, so a toast or a screen change alone doesn't redraw
  // everything that reads the context.
  const context = useMemo(() => started && { ...started, changeSettings }, [started, changeSettings]);

  // The early returns have to stay below all hooks, since React needs the same hooks in each
  // render.
  if (failure !== undefined) {
    return (
      <EmptyState icon="warning" title={t('The program could not start completely.')} text={failure.reason}>
        <Button variant="primary" onClick={failure.ofEditor ? () => location.reload() : begin}>{t('Try again')}</Button>
      </EmptyState>
    );
  }
  if (!context) return null;
  const openUpdates = () => setShowsUpdates(true);
  const closeUpdates = () => setShowsUpdates(false);
  const advanced = mode === 'advanced' && advancedScreen();
  const notices = advancedNotices();
  const editor = advanced
    ? createElement(advanced, { onSimple: () => void setMode('simple'), onBack: () => void goHome().then(readSettings), onUpdates: openUpdates, exports: <ExportStatus /> })
    : SimpleEditor && <SimpleEditor onUpdates={openUpdates} />;
  // Only the screen is inside the guard: dialogs, questions and toasts remain when drawing it
  // fails.
  return (
    <AppInfoContext value={context}>
      <ScreenGuard>{screen === 'home' ? <HomeScreen /> : editor}</ScreenGuard>
      <Dialog open={showsUpdates} title={t('Settings')} onClose={closeUpdates} actions={<Button onClick={closeUpdates}>{t('Close')}</Button>}>
        <UpdatesPanel bridge={mainBridge} />
      </Dialog>
      <Questions />
      {[...olderErrors, ...toast ? [toast] : []].map(({ kind, text }) => <Toast key={text} kind={kind}>{text}</Toast>)}
      {notices && createElement(notices)}
    </AppInfoContext>
  );
}
