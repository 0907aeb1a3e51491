import { t, translateValue } from '../../../../packages/app-core/i18n/translator';
import { OVERLAY_POSITIONS } from '../../../../src/core/export/overlayPositions';
import type { FormRows } from '../../controls';
import type { ExportEffects } from '../../../../src/core/export/exportSettings';
import { PICTURE_EFFECTS } from './addedToPicture';
import { EffectSection } from './EffectSection';

type Effect<Name extends keyof ExportEffects> = NonNullable<ExportEffects[Name]>;

const hundred = { min: -100, max: 100 };

const LOOK_ROWS: FormRows<Effect<'ruzudodLook'>> = [{
  control: 'path', field: 'lookFile', label: t('Look file'), also: () => ({ intensity: 100 }),
  browse: { kind: 'file', title: t('Choose a LUT'), filters: [{ name: 'LUT', extensions: ['cube'] }] },
}];
const SDR_ROWS: FormRows<Effect<'sdrConform'>> = [
  { control: 'number', field: 'brightness', label: t('Brightness'), ...hundred },
  { control: 'number', field: 'contrast', label: t('Contrast'), ...hundred },
  { control: 'number', field: 'softness', label: t('Softness'), min: 0, max: 100 },
];
const IMAGE_ROWS: FormRows<Effect<'imageOverlay'>> = [{
  control: 'path', field: 'path', label: t('Overlay image'),
  browse: { kind: 'file', title: t('Overlay image'), filters: [{ name: t('Images'), extensions: ['png', 'jpg', 'tif'] }] },
}];
const NAME_ROWS: FormRows<Effect<'nameOverlay'>> = [{ control: 'text', field: 'text', label: t('Overlay text') }];
const TIMECODE_ROWS: FormRows<Effect<'timecodeOverlay'>> = [{
  control: 'choice', field: 'position', label: t('Timecode position'), options: OVERLAY_POSITIONS.map((value) => ({ value, label: translateValue(value) })),
}];

/** Of texts, in percent. */
const look = { size: 50, opacity: 85 };

interface EffectsTabProps {
  effects: ExportEffects;
  sequenceName: string;
  onChange(change: ExportEffects): void;
}

export function EffectsTab({ effects, sequenceName, onChange }: EffectsTabProps) {
  return (
    <>
      <EffectSection
        effect={effects.ruzudodLook} onChange={(ruzudodLook) => onChange({ ruzudodLook })} label={PICTURE_EFFECTS.ruzudodLook} rows={LOOK_ROWS}
        first={(before) => ({ intensity: before?.intensity ?? 100, lookFile: before?.lookFile ?? '' })}
      />
      <EffectSection
        effect={effects.sdrConform} onChange={(sdrConform) => onChange({ sdrConform })} label={PICTURE_EFFECTS.sdrConform} rows={SDR_ROWS} first={() => ({ brightness: 0, contrast: 0, softness: 20 })}
      />
      <EffectSection
        effect={effects.imageOverlay} onChange={(imageOverlay) => onChange({ imageOverlay })} label={PICTURE_EFFECTS.imageOverlay} rows={IMAGE_ROWS}
        first={(before) => ({ position: 'Top Right', offsetX: 24, offsetY: 24, size: 30, opacity: 90, path: before?.path ?? '' })}
      />
      <EffectSection
        effect={effects.nameOverlay} onChange={(nameOverlay) => onChange({ nameOverlay })} label={PICTURE_EFFECTS.nameOverlay} rows={NAME_ROWS} first={() => ({ text: sequenceName, position: 'Top Left', ...look })}
      />
      <EffectSection
        effect={effects.timecodeOverlay} onChange={(timecodeOverlay) => onChange({ timecodeOverlay })} label={PICTURE_EFFECTS.timecodeOverlay} rows={TIMECODE_ROWS}
        first={() => ({ position: 'Bottom Center', ...look, source: 'sequence' })}
      />
    </>
  );
}
