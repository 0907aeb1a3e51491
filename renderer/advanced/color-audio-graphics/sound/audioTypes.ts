import { t } from '../../../../packages/app-core/i18n/translator';
import type { IconName } from '../../../ui';
import type { AudioType } from '../../core/state/sound';

/** What a sound can be. `color`: the clips that it is like. */
export const TYPES: readonly { type: AudioType; name: string; icon: IconName; color: string }[] = [
  { type: 'dialogue', name: t('Dialogue'), icon: 'mic', color: 'voice' },
  { type: 'music', name: t('Music'), icon: 'music', color: 'music' },
  { type: 'sfx', name: t('SFX'), icon: 'volume', color: 'sound' },
  { type: 'ambience', name: t('Ambience'), icon: 'wave', color: 'overlay' },
];
