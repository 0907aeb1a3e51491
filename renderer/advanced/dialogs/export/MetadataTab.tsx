import { t } from '../../../../packages/app-core/i18n/translator';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { FormRows } from '../../controls';
import { Form } from '../../controls';

const LABELS = {
  title: t('Title'), artist: t('Artist'), comment: t('Comment'), copyright: t('Copyright'), description: t('Description'),
} as const;
/** As containers name them. */
const KEYS = Object.keys(LABELS) as (keyof typeof LABELS)[];

type Texts = Record<keyof typeof LABELS | 'timecode', string>;

const ROWS: FormRows<Texts> = [
  ...KEYS.map((field) => ({ control: 'text', field, label: LABELS[field] }) as const),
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
