import { useCallback, useMemo, useState } from 'react';
import type { ReactNode } from 'react';
import type { AppSettings } from '../../../src/core/model/settings';
import type { Bridge } from '../../bridge/bridge';
import { invokeMain } from '../../bridge/invoke';
import { AppInfoContext } from '../shell/appInfo';

/** A main process for tests of screens: the requests it knows, and what it was asked. */
export type Answers = Record<string, (payload: never) => unknown>;

export interface PretendedMain {
  asked: { name: string; payload: unknown }[];
  /** The payloads of one request, in order. */
  payloads(name: string): unknown[];
}

/** What screens ask by themselves. */
const USUAL: Answers = {
  'app:pending': () => [], 'app:ready': () => null, 'project:recoverable': () => [], 'project:defaultDir': () => '/films', 'export:defaultDir': () => '/films',
};

/** Answers the window's requests in place of the main process; an unknown one fails. */
export function pretendMain(answers: Answers): PretendedMain {
  const asked: PretendedMain['asked'] = [];
  const bridge: Bridge = {
    invoke: async (name, payload) => {
      asked.push({ name, payload });
      const answer = answers[name] ?? USUAL[name];
      if (!answer) throw new Error(`nobody answers ${name}`);
      return answer(payload as never);
    },
    on: () => () => undefined,
    platform: 'linux',
    pathForFile: () => '',
  };
  Object.assign(globalThis, { movri: bridge });
  return { asked, payloads: (name) => asked.filter((one) => one.name === name).map(({ payload }) => payload) };
}

export const SETTINGS: AppSettings = {
  theme: 'dark', language: 'en', crashReports: false, checkUpdates: true, onboardingDone: true, advancedMode: false, projectDir: null,
  recent: [], mode: 'simple', autosaveSeconds: 30, versions: 20, hardwareOff: false,
};

/** The application around a screen, with settings that the pretended main process keeps. */
export function AppAround({ settings: first, children }: { settings: AppSettings; children: ReactNode }) {
  const [settings, setSettings] = useState(first);
  const changeSettings = useCallback(async (change: Partial<AppSettings>) => {
    const stored = await invokeMain<AppSettings>('settings:set', change);
    setSettings(stored);
    return stored;
  }, []);
  const context = useMemo(() => ({
    info: { name: 'Movri Video Editor', version: '1.0.0', copyright: '© Movri', theme: 'dark' as const, platform: 'linux' }, settings, changeSettings,
  }), [settings, changeSettings]);
  return <AppInfoContext value={context}>{children}</AppInfoContext>;
}
