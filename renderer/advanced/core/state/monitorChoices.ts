import { t } from '../../../../packages/app-core/i18n/translator';
import type { MonitorResolution, MonitorSettings } from './monitors';

interface Choice<Value extends string> {
  value: Value;
  label: string;
}

/** What of the picture a monitor shows. */
export const monitorDisplayModes: readonly Choice<string>[] = [
  { value: 'composite', label: t('Composite Video') },
  { value: 'alpha', label: t('Alpha') },
  { value: 'all-channels', label: t('All Scopes') },
  { value: 'red', label: t('Red') },
  { value: 'green', label: t('Green') },
  { value: 'blue', label: t('Blue') },
  { value: 'luma', label: t('Luma') },
];

/** Parts of the full frame size. The monitors' context menus offer all but the last. */
export const playbackResolutionLabels: readonly Choice<MonitorResolution>[] = [
  { value: '1', label: t('Full') },
  { value: '1/2', label: t('1/2') },
  { value: '1/4', label: t('1/4') },
  { value: '1/8', label: t('1/8') },
  { value: '1/16', label: '1/16' },
];

/** How the program monitor shows its reference frame. */
export const comparisonModes: readonly Choice<MonitorSettings['comparison']>[] = [
  { value: 'off', label: t('Off') },
  { value: 'side-by-side', label: t('Side by Side') },
  { value: 'vertical-split', label: t('Vertical Split') },
  { value: 'horizontal-split', label: t('Horizontal Split') },
];
