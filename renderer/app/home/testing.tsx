/*
 * Gives tests of screens the settings and app facts that they read from the context. A change goes
 * to the pretended main process, and its answer becomes the new state, so pretendMain must have
 * been called before a setting changes.
 */
import { useCallback, useMemo, useState } from 'react';
import type { ReactNode } from 'react';
import type { AppSettings } from '../../../src/core/model/settings';
import { invokeMain } from '../../bridge/invoke';
import { AppInfoContext } from '../shell/appInfo';

export const SETTINGS: AppSettings = {
  theme: 'dark', language: 'en', crashReports: false, checkUpdates: true, onboardingDone: true, advancedMode: false, projectDir: null,
  recent: [], mode: 'simple', autosaveSeconds: 30, versions: 20, hardwareOff: false,
};

/** The application around a screen, with settings that the pretended main process keeps. */
export function AppAround({ settings: first, children }: { settings: AppSettings; children: ReactNode }) {
  // Only the first value counts; a later change of the prop is ignored.
  const [settings, setSettings] = useState(first);
  const changeSettings = useCallback(async (change: Partial<AppSettings>) => {
    const stored = await invokeMain<AppSettings>('settings:set', change);
    // Shows what was stored, not what was asked for. If the call fails, the old settings stay and
    // the caller gets the error.
    setSettings(stored);
    return stored;
  }, []);
  const context = useMemo(() => ({
    info: { name: 'Movri Video Editor', version: '1.0.0', copyright: '© Movri', theme: 'dark' as const, platform: 'linux' }, settings, changeSettings,
  }), [settings, changeSettings]);
  return <AppInfoContext value={context}>{children}</AppInfoContext>;
}
