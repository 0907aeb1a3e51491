import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, Checkbox } from '../../../ui';
import type { DuckingSettings } from '../../core/state/sound';
import { TYPES } from './audioTypes';
import { writeDuckingKeyframes } from './essentialSound';
import { Level, SoundSection } from './soundControls';
import type { SoundEditor } from './soundEditor';

type Amount = 'sensitivity' | 'duckAmount' | 'fades' | 'fadeDurationMs';

const AMOUNTS: readonly { name: Amount; label: string; min: number; max: number; step: number; field: { precision: number; unit?: string } }[] = [
  { name: 'sensitivity', label: t('Sensitivity'), min: 0, max: 10, step: 0.1, field: { precision: 1 } },
  { name: 'duckAmount', label: t('Duck Amount'), min: -60, max: 0, step: 0.5, field: { precision: 1, unit: ' dB' } },
  { name: 'fades', label: t('Fades'), min: 0, max: 5, step: 0.1, field: { precision: 1 } },
  { name: 'fadeDurationMs', label: t('Fade Duration'), min: 0, max: 4000, step: 10, field: { precision: 0, unit: ' ms' } },
];

/** How music, or the sound of a place, makes room for others. */
export function Ducking({ ducking, editor: { clipId, change } }: { ducking: DuckingSettings; editor: SoundEditor<{ ducking: DuckingSettings }> }) {
  const changeDucking = (part: Partial<DuckingSettings>) => change((draft) => { Object.assign(draft.ducking, part); });
  return (
    <SoundSection title={t('Ducking')} defaultOpen={false}>
      <Checkbox
        label={t('Duck against')} checked={ducking.enabled}
        onChange={(enabled) => (enabled ? writeDuckingKeyframes(clipId, ducking) : changeDucking({ enabled }))}
      />
      <div className="sound-buttons" role="group" aria-label={t('Duck against')}>
        {TYPES.map(({ type, name }) => {
          const isChosen = ducking.duckAgainst.includes(type);
          const others = ducking.duckAgainst.filter((other) => other !== type);
          return (
            <Button key={type} variant="ghost" size="sm" pressed={isChosen} onClick={() => changeDucking({ duckAgainst: isChosen ? others : [...others, type] })}>
              {name}
            </Button>
          );
        })}
      </div>
      {AMOUNTS.map(({ name, ...row }) => <Level key={name} {...row} value={ducking[name]} live={{ onCommit: (value) => changeDucking({ [name]: value }) }} />)}
      <Button size="sm" onClick={() => writeDuckingKeyframes(clipId, ducking)}>{t('Generate Keyframes')}</Button>
    </SoundSection>
  );
}
