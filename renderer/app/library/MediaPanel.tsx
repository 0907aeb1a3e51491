import { useEffect, useMemo, useRef, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { MediaKind } from '../../model/media/media';
import type { MenuEntries } from '../../ui';
import { Button, EmptyState, IconButton, PanelHeader, PopupMenu, SearchField, SegmentedControl } from '../../ui';
import { askDesktop } from '../editing/askDesktop';
import { setDragData } from '../editing/dragData';
import { sendEditorEvent } from '../editing/events';
import { useStore } from '../store/useStore';
import { importDialog, importFolderDialog } from './importDialog';
import { addToEnd, canReplaceWith, removeFromProject, replaceSelected } from './mediaEdits';
import type { MediaItem } from './mediaItems';
import { mediaItemsOf, mediaKindOf, placedItemIds } from './mediaItems';
import { MediaTile } from './MediaTile';
import { TileList } from './TileList';
import { useFileDelete } from './useFileDelete';

type Shown = MediaKind | 'all';

const KINDS: readonly { value: Shown; label: string }[] = [
  { value: 'all', label: t('All') },
  { value: 'video', label: t('Videos') },
  { value: 'photo', label: t('Photos') },
  { value: 'audio', label: t('Audio') },
];

/** So many are found at a glance. */
const WITHOUT_SEARCH = 6;

const recordScreen = () => sendEditorEvent('vyk:record');

function NoMedia() {
  return (
    <>
      <PanelHeader title={t('Media')} />
      <div className="library-empty">
        <EmptyState
          icon="film" title={t('Add videos, photos and music')}
          text={t('Drag files here or anywhere in the window. Your originals are never changed.')}
        >
          <Button variant="primary" size="lg" data-coach="import" onClick={() => void importDialog()}>{t('Import media…')}</Button>
          <Button onClick={() => void importFolderDialog()}>{t('Import a folder…')}</Button>
          <Button onClick={recordScreen}>{t('Record the screen…')}</Button>
          <p className="mv-hint">{t('MP4, MOV, MKV, WebM, AVI, MTS, JPG, PNG, HEIC, MP3, WAV and more.')}</p>
        </EmptyState>
      </div>
    </>
  );
}

const menuOf = (item: MediaItem): MenuEntries => [
  { label: t('Add to timeline'), icon: 'plus', run: () => addToEnd(item) },
  { label: t('Replace in timeline'), icon: 'refresh', disabled: !canReplaceWith(item), run: () => replaceSelected(item) },
  { label: t('Show in folder'), icon: 'folder', run: () => askDesktop('shell:show', item.media.path) },
  null,
  { label: t('Remove from project'), icon: 'trash', run: () => removeFromProject(item) },
];

/** The files of the project. */
export function MediaPanel() {
  const items = useStore((state) => state.project?.items);
  const used = useStore(({ project }) => project && placedItemIds(project));
  const missingPaths = useStore((state) => state.missing);
  const [kind, setKind] = useState<Shown>('all');
  const [search, setSearch] = useState('');
  const [selected, setSelected] = useState('');
  useFileDelete();
  const [menu, setMenu] = useState<{ item: MediaItem; x: number; y: number } | null>(null);
  const media = useMemo(() => (items ? mediaItemsOf({ items }) : []), [items]);
  const missing = useMemo(() => new Set(missingPaths), [missingPaths]);
  const known = useRef(media);
  const [firstNew, setFirstNew] = useState<string>();
  // In a long list nothing would seem to have come.
  useEffect(() => {
    const before = new Set(known.current.map(({ id }) => id));
    known.current = media;
    const first = before.size ? media.find(({ id }) => !before.has(id)) : undefined;
    if (!first) return;
    setKind((shown) => (shown === mediaKindOf(first) ? shown : 'all'));
    setSearch('');
    setSelected(first.id);
    setFirstNew(first.id);
  }, [media]);
  if (media.length === 0) return <NoMedia />;

  const hasSearch = media.length > WITHOUT_SEARCH;
  const wanted = hasSearch ? search.trim() : '';
  const shown = media.filter((item) =>
    (kind === 'all' || mediaKindOf(item) === kind) && item.name.toLowerCase().includes(wanted.toLowerCase()));
  return (
    <>
      <PanelHeader title={t('Media')}>
        <IconButton icon="record" label={t('Record the screen…')} onClick={recordScreen} />
        <IconButton icon="folder" label={t('Import a folder…')} onClick={() => void importFolderDialog()} />
        <Button size="sm" tip={t('Import (Ctrl+I)')} data-coach="import" onClick={() => void importDialog()}>{t('Import{media}…', { media: null })}</Button>
      </PanelHeader>
      <SegmentedControl label={t('Show')} options={KINDS} value={kind} onChange={setKind} />
      {hasSearch && (
        <SearchField
          label={t('Search media')} placeholder={t('Search media')} value={search} onChange={({ target }) => setSearch(target.value)}
        />
      )}
      {shown.length === 0 && (
        <p className="mv-hint" role="status">
          {wanted ? t('Nothing called “{q}” in this project.', { q: wanted }) : t('Nothing here yet.')}
        </p>
      )}
      <TileList
        label={t('Imported media')} items={shown} keyOf={({ id }) => id} isSelected={({ id }) => id === selected} firstNew={firstNew}
        tipOf={({ name }) => t('Double-click to add {name}', { name })}
        onPress={({ id }) => setSelected(id)} onOpen={(item) => addToEnd(item)}
        onMenu={(item, x, y) => { setSelected(item.id); setMenu({ item, x, y }); }}
        onDrag={({ id }, event) => setDragData(event, 'item', id)}
      >
        {(item) => <MediaTile item={item} used={used?.has(item.id) === true} missing={missing.has(item.media.path)} />}
      </TileList>
      {menu && <PopupMenu label={menu.item.name} x={menu.x} y={menu.y} items={menuOf(menu.item)} onClose={() => setMenu(null)} />}
    </>
  );
}
