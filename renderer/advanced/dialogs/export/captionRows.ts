import { t } from '../../../../packages/app-core/i18n/translator';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { FormRows, Options } from '../../controls';
import { captionFileFormats, captionFormatNote } from '../../interchange/captions/captionFormats';
import { exportedCaptions, seenCaptions } from '../../media/export/captionFile';

type Captions = ExportSettings['captions'];

/** Which tracks can be taken along: several at once only where they are burnt in. */
function trackOptions(sequence: Sequence, { mode }: Captions): Options<string | undefined> {
  const tracks = sequence.captionTracks.map(({ id, name }) => ({ value: id, label: name }));
  if (tracks.length === 0) return [{ value: undefined, label: t('(no caption tracks)') }];
  return mode === 'burn-in' && seenCaptions(sequence).length > 1 ? [{ value: undefined, label: t('All that are visible') }, ...tracks] : tracks;
}

/** What is to be known about the file of captions that is made beside the film. */
const noteOn = (sequence: Sequence, captions: Captions): string =>
  (captions.mode === 'sidecar' && captionFormatNote(captions.format, exportedCaptions({ sequence, settings: { captions } })[0]?.cues)) || '';

export const captionRows = (sequence: Sequence, captions: Captions): FormRows<Captions> => [
  {
    control: 'choice', field: 'mode', label: t('Export options'), name: t('Caption export'),
    options: [
      { value: 'none', label: t('None') }, { value: 'burn-in', label: t('Burn Captions Into Video') }, { value: 'sidecar', label: t('Create Sidecar File') },
      { value: 'embed', label: t('Embed in Output File') },
    ],
    // What is seen in the monitor, whichever track would go into a file.
    also: ({ mode }) => (mode === 'burn-in' ? { trackId: undefined } : {}),
  },
  {
    control: 'choice', field: 'format', label: t('File format'), name: t('Caption file format'), shown: ({ mode }) => mode === 'sidecar' || mode === 'embed',
    disabled: ({ mode }) => mode === 'embed' && t('A film holds captions in a form of its own.'),
    options: captionFileFormats.map(({ id, label }) => ({ value: id, label })),
  },
  { note: (values) => noteOn(sequence, values), shown: (values) => noteOn(sequence, values) !== '' },
  { control: 'choice', field: 'trackId', label: t('Caption track'), options: trackOptions(sequence, captions) },
];
