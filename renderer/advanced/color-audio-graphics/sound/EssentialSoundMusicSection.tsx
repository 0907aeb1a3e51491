import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, Checkbox, FieldRow, SelectField } from '../../../ui';
import type { DuckingSettings, MusicSound } from '../../core/state/sound';
import { TYPES } from './audioTypes';
import type { SoundPanelProps } from './DialogueSoundPanel';
import { duckClip, removeDuckingKeyframes, stretchMusicToDuration, writeDuckingKeyframes } from './essentialSound';
import { musicPresets, withMusicPreset } from './presets';
import { LEVEL, Level, Loudness, PresetChoice, raise, SoundSection } from './soundControls';

const METHODS = [
  { value: 'stretch', label: t('Stretch') }, { value: 'remix', label: t('Remix (not available: analysis-based)'), disabled: true },
];

type Amount = 'sensitivity' | 'duckAmount' | 'fades' | 'fadeDurationMs';

const AMOUNTS: readonly { name: Amount; label: string; min: number; max: number; step: number; field: { precision: number; unit?: string } }[] = [
  { name: 'sensitivity', label: t('Sensitivity'), min: 0, max: 10, step: 0.1, field: { precision: 1 } },
  { name: 'duckAmount', label: t('Duck Amount'), min: -60, max: 0, step: 0.5, field: { precision: 1, unit: ' dB' } },
  { name: 'fades', label: t('Fades'), min: 0, max: 5, step: 0.1, field: { precision: 1 } },
  { name: 'fadeDurationMs', label: t('Fade Duration'), min: 0, max: 4000, step: 10, field: { precision: 0, unit: ' ms' } },
];

export function EssentialSoundMusicSection({ sound, editor }: SoundPanelProps<MusicSound>) {
  const { duration, volume, ducking } = sound;
  const { clipId, change, follow } = editor;
  /** While its box is ticked, the music is as long as its target says. */
  const changeDuration = (part: Partial<MusicSound['duration']>) => {
    const next = { ...duration, ...part };
    change((draft) => { draft.duration = next; });
    if (next.enabled) stretchMusicToDuration(clipId, next.targetSeconds);
  };
  /** While the music makes room for others, other settings are heard at once. */
  const changeDucking = (part: Partial<DuckingSettings>) => {
    const next = { ...ducking, ...part };
    change((draft) => { draft.ducking = next; });
    if (next.enabled) duckClip(clipId, next);
  };
  const duck = (next: DuckingSettings) => (next.enabled ? writeDuckingKeyframes(clipId, next) : removeDuckingKeyframes(clipId));
  return (
    <>
      <Loudness clipId={clipId} onDone={(gainDb) => change((draft) => raise(draft.volume, gainDb))} />
      <SoundSection title={t('Duration')}>
        <PresetChoice
          presets={musicPresets} value={sound.preset ?? ''}
          onChoose={(name) => {
            const next = withMusicPreset(sound, name);
            change((draft) => { Object.assign(draft, next); });
            if (next.ducking.enabled !== ducking.enabled) duck(next.ducking);
          }}
        />
        <Checkbox label={t('Duration')} checked={duration.enabled} onChange={(enabled) => changeDuration({ enabled })} />
        <FieldRow label={t('Method')}>
          <SelectField
            label={t('Method')} hideLabel size="sm" options={METHODS} value={duration.method}
            onChange={({ target }) => change((draft) => { draft.duration.method = target.value as MusicSound['duration']['method']; })}
          />
        </FieldRow>
        <Level
          label={t('Target Duration')} min={1} max={600} field={{ precision: 0, unit: ' s' }} value={duration.targetSeconds}
          live={{ onCommit: (targetSeconds) => changeDuration({ targetSeconds }) }}
        />
        <Button size="sm" onClick={() => stretchMusicToDuration(clipId, duration.targetSeconds)}>{t('Apply stretch')}</Button>
      </SoundSection>
      <SoundSection title={t('Volume')}>
        <Level {...LEVEL} value={volume.level} live={follow((draft, level) => { draft.volume = { enabled: true, level }; })} />
      </SoundSection>
      <SoundSection title={t('Ducking')} defaultOpen={false}>
        <Checkbox
          label={t('Duck against')} checked={ducking.enabled}
          onChange={(enabled) => {
            change((draft) => { draft.ducking.enabled = enabled; });
            duck({ ...ducking, enabled });
          }}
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
    </>
  );
}
