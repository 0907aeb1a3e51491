import type { IconName } from '../../../ui';
import type { AudioType } from '../../core/state/sound';

/** What a sound can be. The names are the same in every language. `color`: the clips that it is like. */
export const TYPES: readonly { type: AudioType; name: string; icon: IconName; color: string }[] = [
  { type: 'dialogue', name: 'Dialogue', icon: 'mic', color: 'voice' },
  { type: 'music', name: 'Music', icon: 'music', color: 'music' },
  { type: 'sfx', name: 'SFX', icon: 'volume', color: 'sound' },
  { type: 'ambience', name: 'Ambience', icon: 'wave', color: 'overlay' },
];
