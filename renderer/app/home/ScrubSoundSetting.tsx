/*
 * Switches the sound while scrubbing. The toggle reads the store, and a change goes both there and
 * into the kept numbers.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { SettingRow, Toggle } from '../../ui';
import { keepNumber } from '../store/kept';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';

/**
 * The store makes the change count at once. What is kept is a number, so true becomes 1 and false
 * 0.
 */
function setScrubSound(scrubSound: boolean): void {
  simpleStore.set({ scrubSound });
  keepNumber('vyk.scrubSound', Number(scrubSound));
}

export function ScrubSoundSetting() {
  const checked = useStore((state) => state.scrubSound);
  return (
    <SettingRow
      title={t('Sound while scrubbing')} description={t('Hear a short snippet when you drag the playhead or step through frames.')}
      control={<Toggle label={t('Sound while scrubbing')} checked={checked} onChange={setScrubSound} />}
    />
  );
}
