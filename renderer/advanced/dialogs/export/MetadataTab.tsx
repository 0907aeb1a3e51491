import { t } from '../../../../packages/app-core/i18n/translator';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { FormRows } from '../../controls';
import { Form } from '../../controls';

/** As containers name them. */
const KEYS = ['title', 'artist', 'comment', 'copyright', 'description'] as const;

type Texts = Record<typeof KEYS[number] | 'timecode', string>;

const ROWS: FormRows<Texts> = [
  ...KEYS.map((field) => ({ control: 'text', field, label: field[0]!.toUpperCase() + field.slice(1) }) as const),
  { control: 'text', field: 'timecode', label: t('Start timecode'), monospaced: true, placeholder: '00:00:00:00' },
];

interface MetadataTabProps {
  settings: ExportSettings;
  onChange(change: Partial<ExportSettings>): void;
}

/** What is written beside the film. A text that was never touched is none. */
export function MetadataTab({ settings: { metadata, setStartTimecode }, onChange }: MetadataTabProps) {
  const texts = { title: '', artist: '', comment: '', copyright: '', description: '', ...metadata, timecode: setStartTimecode ?? '' };
  const change = ({ timecode, ...next }: Texts) => onChange({
    metadata: Object.fromEntries(Object.entries(next).filter(([key, text]) => text !== '' || key in metadata)),
    ...(timecode !== texts.timecode && { setStartTimecode: timecode }),
  });
  return <Form rows={ROWS} values={texts} onChange={change} />;
}
