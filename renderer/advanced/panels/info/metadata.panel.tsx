import { t } from '../../../../packages/app-core/i18n/translator';
import type { MediaInfo } from '../../../../src/core/model/media';
import type { ProjectItem } from '../../../../src/core/model/project';
import { momentLabel } from '../../../bridge/dates';
import { EmptyState, FieldRow, SelectField, TextField } from '../../../ui';
import type { PanelViews } from '../../core/registry/panels';
import { mutate } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import '../browse/browse.css';
import { megabytes } from '../browse/megabytes';
import './info.css';

const FIELDS = [
  ['comment', t('Comment')], ['logNote', t('Log Note')], ['scene', t('Scene')], ['shot', t('Shot')], ['tapeName', t('Tape Name')],
  ['description', t('Description')],
] as const;

/** Writes into an item, unless it has gone. */
function describe(label: string, itemId: string, change: Partial<ProjectItem>): void {
  mutate(label, ({ items }) => {
    const item = items[itemId];
    return item ? Object.assign(item, change) : false;
  });
}

/** Cameras write the moment as they like. */
const dayAndTime = (written: string): string => (Number.isNaN(Date.parse(written)) ? written : momentLabel(Date.parse(written)));

const fileFacts = ({ path, container, sizeBytes, startTimecode, createdAt }: MediaInfo): string[] => [
  t('File: {path}', { path }), t('Container: {container}', { container }), t('Size: {value} MB', { value: megabytes(sizeBytes) }),
  ...startTimecode ? [t('Start timecode: {startTimecode}', { startTimecode })] : [], ...createdAt ? [t('Created: {createdAt}', { createdAt: dayAndTime(createdAt) })] : [],
];

/** What people write down about an item, and what its file says. */
function MetadataPanel() {
  const item = useApp(({ project, selection }) => project.items[selection.itemIds[0] ?? '']);
  const labels = useApp(({ project }) => project.settings.labels);
  if (!item) return <EmptyState icon="file-text" title={t('Select a project item')} />;
  const { id, name, media } = item;
  return (
    <div className="browse-scroll info-metadata">
      <strong className="mv-cut" dir="auto">{name}</strong>
      {FIELDS.map(([field, label]) => (
        <FieldRow key={field} label={label}>
          <TextField
            label={label} hideLabel value={item[field] ?? ''}
            onChange={({ target }) => describe(t('Metadata: {label}', { label }), id, { [field]: target.value })}
          />
        </FieldRow>
      ))}
      <FieldRow label={t('Label')}>
        <SelectField
          label={t('Label')} hideLabel size="sm" value={item.label ?? ''}
          options={[{ value: '', label: t('None') }, ...labels.map((label) => ({ value: label.id, label: label.name }))]}
          onChange={({ target }) => describe(t('Label'), id, { label: target.value })}
        />
      </FieldRow>
      {media && <div className="info-file">{fileFacts(media).map((fact) => <p key={fact} dir="auto">{fact}</p>)}</div>}
    </div>
  );
}

export default { metadata: MetadataPanel } satisfies PanelViews;
