import { t } from '../../../../packages/app-core/i18n/translator';
import { hasPicture } from '../../../../src/core/export/exportFormats';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { isCropped } from '../../../../src/core/export/pictures';

/** What an export can add to the film's picture. */
export const PICTURE_EFFECTS = {
  ruzudodLook: t('Ruzudod Look / LUT'), sdrConform: t('SDR Conform'), imageOverlay: t('Image Overlay'), nameOverlay: t('Name Overlay'),
  timecodeOverlay: t('Timecode Overlay'),
} as const;

type PictureEffect = keyof typeof PICTURE_EFFECTS;

/** Some are drawn from a file: until one is chosen, the film goes without them. */
function nameOf(id: PictureEffect, { ruzudodLook, imageOverlay }: ExportSettings['effects']): string {
  const lacksFile = (id === 'ruzudodLook' && !ruzudodLook?.lookFile) || (id === 'imageOverlay' && !imageOverlay?.path);
  return lacksFile ? t('{effect}: no file is chosen', { effect: PICTURE_EFFECTS[id] }) : PICTURE_EFFECTS[id];
}

/** The names of all that the export adds to the picture, or takes from it. Some of it may still be set from the last film. */
export function addedToPicture(settings: ExportSettings): string[] {
  const { effects, captions } = settings;
  if (!hasPicture(settings)) return [];
  return [
    ...(Object.keys(PICTURE_EFFECTS) as PictureEffect[]).filter((id) => effects[id]?.enabled).map((id) => nameOf(id, effects)),
    ...isCropped(settings) ? [t('Crop')] : [],
    ...settings.useProxies ? [t('Use Proxies (faster, lower quality)')] : [],
    ...captions.mode === 'burn-in' ? [t('Captions')] : [],
  ];
}
