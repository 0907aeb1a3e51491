import { readMessage } from '../helper/messages';
import { t } from '../i18n/translator';
import type { Computer } from './computer';

/** Whether updates can work on this copy, decided once. */
export type UpdateEnvironment =
  | { supported: false; reason: string }
  /** `platform` is how releases name their installers, such as "win32-x64". */
  | { supported: true; platform: string; scope: InstallScope };

/** For whom the program was installed, or null where the installer's marker doesn't tell. */
export type InstallScope = 'user' | 'machine' | null;

export function scopeIn(marker: string | null): InstallScope {
  const scope = readMessage(marker ?? '')?.scope;
  return scope === 'user' || scope === 'machine' ? scope : null;
}

export const needsAdministrator = () =>
  t('This installation needs administrator approval. Use Official downloads to update when background work has finished.');

/** `downloadPage` is where the maker offers new versions, if there is such a page. */
export function environmentOf({ platform, processor, installMarker }: Computer, isDevelopment: boolean, downloadPage: string | null): UpdateEnvironment {
  const unsupported = (...sentences: string[]): UpdateEnvironment => ({ supported: false, reason: sentences.join(' ') });
  if (platform !== 'win32') return unsupported(t('Automatic updates are available in the installed Windows app.'));
  if (isDevelopment) return unsupported(t('Automatic updates are available in the installed app, not in a development copy.'));
  const marker = installMarker();
  if (marker !== null) return { supported: true, platform: `${platform}-${processor}`, scope: scopeIn(marker) };
  return unsupported(
    t('This copy was not installed with the Movri installer.'),
    ...downloadPage ? [t('New versions are at {address}.', { address: downloadPage })] : [],
  );
}
