import { t } from '../../../../packages/app-core/i18n/translator';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { CaptionTrack } from '../../../../src/core/model/captions';
import type { FormRows } from '../../controls';
import { captionFileFormats } from '../../interchange/captions/captionFormats';

type Captions = ExportSettings['captions'];

export const captionRows = (tracks: readonly CaptionTrack[]): FormRows<Captions> => [
  {
    control: 'choice', field: 'mode', label: t('Export options'), name: t('Caption export'),
    options: [
      { value: 'none', label: t('None') }, { value: 'burn-in', label: t('Burn Captions Into Video') }, { value: 'sidecar', label: t('Create Sidecar File') },
      { value: 'embed', label: t('Embed in Output File') },
    ],
  },
  {
    control: 'choice', field: 'format', label: t('File format'), name: t('Caption file format'), shown: ({ mode }) => mode === 'sidecar' || mode === 'embed',
    disabled: ({ mode }) => mode === 'embed' && t('A film holds captions in a form of its own.'),
    options: captionFileFormats.map(({ id, label }) => ({ value: id, label })),
  },
  {
    control: 'choice', field: 'trackId', label: t('Caption track'),
    options: tracks.length > 0 ? tracks.map(({ id, name }) => ({ value: id, label: name })) : [{ value: undefined, label: t('(no caption tracks)') }],
  },
];
