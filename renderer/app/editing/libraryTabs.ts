import { t } from '../../../packages/app-core/i18n/translator';
import type { IconName } from '../../ui';
import type { SimpleState } from '../store/state';

export const LIBRARY_TABS: readonly { id: SimpleState['library']; label: string; icon: IconName }[] = [
  { id: 'media', label: t('Media'), icon: 'film' },
  { id: 'audio', label: t('Audio'), icon: 'music' },
  { id: 'text', label: t('Text'), icon: 'text' },
  { id: 'transitions', label: t('Transitions'), icon: 'transition' },
  { id: 'filters', label: t('Filters'), icon: 'looks' },
];
