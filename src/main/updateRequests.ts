/*
 * Answers the window's requests about updates by way of the updater, the close flow and the
 * desktop. Handlers that use the updater wait for its start() before they read or change its
 * state. Installing goes through the close flow instead of the updater itself.
 */
import { t } from '../../packages/app-core/i18n/translator';
import type { SettingsStore } from '../../packages/app-core/settings/settingsStore';
import type { CloseFlow } from '../../packages/app-core/updater/closeFlow';
import type { Updater } from '../../packages/app-core/updater/updater';
import type { Desktop } from './context';
import { DOWNLOAD_PAGE } from './product';
import type { RequestHandlers } from './requests';
import type { AppSettings } from './settings';

export interface UpdateSurroundings {
  settings: SettingsStore<AppSettings>;
  updater: Updater;
  closeFlow: CloseFlow;
  desktop: Desktop;
}

export function updateRequests({ settings, updater, closeFlow, desktop }: UpdateSurroundings): RequestHandlers {
  return {
    'update:state': async () => {
      await updater.start();
      return updater.state();
    },
    'update:preferences': async (payload) => {
      await updater.start();
      const automatic = (payload as { automatic?: unknown } | undefined)?.automatic;
      // A payload without a true or false changes nothing and gets the present state as its
      // answer.
      if (typeof automatic !== 'boolean') return updater.state();
      const state = await updater.setPreferences({ automatic });
      // Stores what the updater reports after the change, not what was asked for, so both hold the
      // same value. If setPreferences rejects, the setting stays as it was.
      settings.set({ checkUpdates: state.preferences.automatic });
      return state;
    },
    'update:check': async () => {
      await updater.start();
      return updater.check({ manual: true });
    },
    'update:install': () => closeFlow.install(),
    'update:downloads': async () => {
      if (!DOWNLOAD_PAGE) throw new Error(t('This build names no download page.'));
      await desktop.openExternal(DOWNLOAD_PAGE);
    },
  };
}
