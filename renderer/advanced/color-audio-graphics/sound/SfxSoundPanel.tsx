import { t } from '../../../../packages/app-core/i18n/translator';
import { Checkbox } from '../../../ui';
import type { SfxSound } from '../../core/state/sound';
import type { SoundPanelProps } from './DialogueSoundPanel';
import { sfxPresets, withSfxPreset } from './presets';
import { reverbPresetNames } from './settings';
import { Level, NameChoice, PresetChoice, SoundSection, WET } from './soundControls';

export function SfxSoundPanel({ sound, editor: { change, follow } }: SoundPanelProps<SfxSound>) {
  const { creative: { reverb }, pan } = sound;
  return (
    <>
      <SoundSection title={t('Creative')}>
        <PresetChoice presets={sfxPresets} value={sound.preset ?? ''} onChoose={(name) => change((draft) => { Object.assign(draft, withSfxPreset(draft, name)); })} />
        <Checkbox label={t('Reverb')} checked={reverb.enabled} onChange={(enabled) => change((draft) => { draft.creative.reverb.enabled = enabled; })} />
        <NameChoice
          label={t('Reverb preset')} names={reverbPresetNames} value={reverb.preset}
          onChoose={(preset) => change((draft) => { draft.creative.reverb.preset = preset; })}
        />
        <Level {...WET} value={reverb.amount} live={follow((draft, amount) => { draft.creative.reverb.amount = amount; })} />
      </SoundSection>
      <SoundSection title={t('Pan')}>
        <Checkbox label={t('Pan Position')} checked={pan.enabled} onChange={(enabled) => change((draft) => { draft.pan.enabled = enabled; })} />
        <Level
          label={t('Position')} min={-100} max={100} reset={0} center field={{ precision: 0, width: 46 }} value={pan.position}
          live={follow((draft, position) => { draft.pan = { enabled: true, position }; })}
        />
      </SoundSection>
    </>
  );
}
