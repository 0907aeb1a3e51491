import { useState } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { DirectoryEntry } from '../../../../../src/core/host/directoryEntry';
import { momentLabel } from '../../../../bridge/dates';
import { Button, EditorIcon, EmptyState, TextField } from '../../../../ui';
import { setDragData } from '../../../core/dragData';
import { useDelete } from '../../../core/keys/useDelete';
import { useSelectAll } from '../../../core/keys/useSelectAll';
import type { PanelViews } from '../../../core/registry/panels';
import { set } from '../../../core/store/store';
import { useApp } from '../../../core/store/useApp';
import { bringIn } from '../../../media/ingest/importFiles';
import '../browse.css';
import { megabytes } from '../megabytes';
import type { TableColumn } from '../table/DataTable';
import { DataTable } from '../table/DataTable';
import './media.css';
import { folderAround, useFolder } from './useFolder';

const COLUMNS: readonly TableColumn<DirectoryEntry>[] = [
  {
    id: 'name', heading: t('Name'), width: 'minmax(160px, calc(100cqi - 274px))',
    cell: ({ name, directory }) => <><EditorIcon name={directory ? 'bin' : 'media'} /><span className="mv-cut" dir="auto">{name}</span></>,
  },
  {
    id: 'size', heading: t('Size'), width: '90px', isAtEnd: true,
    cell: ({ directory, sizeBytes }) => (directory ? '—' : t('{value} MB', { value: megabytes(sizeBytes) })),
  },
  { id: 'modified', heading: t('Modified'), width: '170px', cell: ({ modifiedAt }) => momentLabel(modifiedAt) },
];

const show = (mediaBrowserPath: string) => set({ mediaBrowserPath });

/** The folders of the computer, and the files in them that can be brought in. */
function MediaBrowserPanel() {
  const path = useApp((state) => state.mediaBrowserPath);
  const { path: listed, entries, error, isLoading } = useFolder(path);
  const [selected, setSelected] = useState<readonly string[]>([]);
  // Nobody deletes files here, or means the clips that are selected on the timeline.
  useDelete(['media-browser'], () => selected.length > 0);
  useSelectAll(['media-browser'], () => setSelected(error === undefined ? entries.map((entry) => entry.path) : []));
  return (
    <div className="browse">
      <div className="browse-bar">
        <Button
          variant="ghost" size="sm" className="mv-btn--icon" aria-label={t('Up one level')} tip={t('Up one level')} disabled={path === null}
          onClick={() => show(folderAround(path ?? ''))}
        >
          <EditorIcon name="level-up" />
        </Button>
        <TextField
          label={t('Path')} hideLabel className="media-path" spellCheck={false} dir="ltr" value={path ?? ''} aria-busy={isLoading}
          onChange={({ target }) => show(target.value)}
        />
        <Button size="sm" disabled={selected.length === 0} onClick={() => bringIn(selected)}>
          {t('Import {value}', { value: selected.length > 0 ? `(${selected.length})` : '' }).trim()}
        </Button>
      </div>
      {error !== undefined && <EmptyState icon="folder" title={t('That folder could not be read')} text={error} />}
      {error === undefined && !isLoading && entries.length === 0 && <EmptyState icon="folder-open" title={t('Nothing to import in this folder')} />}
      {error === undefined && (isLoading || entries.length > 0) && (
        <DataTable
          key={listed} label={t('Media Browser')} panel="media-browser" columns={COLUMNS} rows={entries} keyOf={(entry) => entry.path}
          selected={selected} onSelect={setSelected} onOpen={(entry) => (entry.directory ? show(entry.path) : bringIn([entry.path]))}
          onDrag={(entry, event) => setDragData(event, 'files', selected.includes(entry.path) ? selected : [entry.path])}
        />
      )}
    </div>
  );
}

export default { 'media-browser': MediaBrowserPanel } satisfies PanelViews;
