/*
 * Draws the project panel: the way to the shown bin, the search, its items as a list or as tiles,
 * and a line of status. Bin, view, sort, search and selection live in the store, so commands and
 * other panels can change them. The items pass through a chain: the contents of the bin are put in
 * order of name, sorted by the chosen column and then searched. What comes out is drawn, and the
 * selection is cut down to it.
 */
import type { DragEvent } from 'react';
import { useEffect, useMemo } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import { rational } from '../../../../../src/core/time/rational';
import { contentsOf, foundItems, itemsByName, shownBin, sortItems } from '../../../../model/housekeeping/listedItems';
import { around, Button, EmptyState, SearchField, SelectField, useKeys } from '../../../../ui';
import { dragDataOf } from '../../../core/dragData';
import { useKeysInTips } from '../../../core/keys/commandKeys';
import { dispatch } from '../../../core/registry/commands';
import type { PanelViews } from '../../../core/registry/panels';
import type { AppState } from '../../../core/store/appState';
import { activeOf } from '../../../core/store/edits';
import { setSelection } from '../../../core/store/selection';
import { getState, set } from '../../../core/store/store';
import { useApp } from '../../../core/store/useApp';
import { openContextMenu } from '../../../core/store/windows';
import { bringIn } from '../../../media/ingest/importFiles';
import '../browse.css';
import { binProject } from './binProject';
import { Breadcrumbs } from './Breadcrumbs';
import { projectListColumns } from './columns';
import { ItemTable } from './ItemTable';
import { ItemTiles } from './ItemTiles';
import './project.css';
import { StatusLine } from './StatusLine';

type View = AppState['projectView'];

const VIEWS: readonly { value: View; label: string }[] = [
  { value: 'list', label: t('List View') },
  { value: 'icon', label: t('Icon View') },
  { value: 'freeform', label: t('Freeform') },
];

/**
 * Stands in while no sequence is active, as the facts for the columns include a timebase.
 */
const UNKNOWN_RATE = rational(25);

/** What has a double press of its own, or none. Around it is free space, which asks for files. */
const TAKEN = '.browse-bar, .browse-foot, button, [role="row"], [role="option"]';

/** What is searched for may lie in other bins. */
function NoMatch({ search }: { search: string }) {
  // A copy of the root bin poses as a search bin, so `contentsOf` looks through the whole project.
  // The project itself stays as it is.
  const isElsewhere = useApp(({ project }) => contentsOf(project, { ...project.items[project.rootBinId]!, kind: 'search-bin', searchQuery: search }).length > 0);
  return (
    <EmptyState
      icon="search" title={t('No match for “{query}”', { query: search })}
      text={isElsewhere ? t('Other bins have some. A search bin finds them all.') : undefined}
    >
      {isElsewhere && <Button variant="primary" onClick={() => void dispatch('file.new.searchBin')}>{t('Search Bin')}</Button>}
    </EmptyState>
  );
}

/** The bins of the project and what lies in them. */
function ProjectPanel() {
  const project = useApp(binProject);
  const binId = useApp((state) => state.currentBinId);
  const view = useApp((state) => state.projectView);
  const { column, ascending } = useApp((state) => state.projectSort);
  const timebase = useApp((state) => activeOf(state.project)?.settings.timebase) ?? UNKNOWN_RATE;
  const selected = useApp((state) => state.selection.itemIds);
  const withKeys = useKeysInTips();
  const search = useApp((state) => state.projectSearch);
  const setSearch = (projectSearch: string) => set({ projectSearch });
  // Runs as the panel goes, so that a search doesn't outlast it.
  useEffect(() => () => set({ projectSearch: '' }), []);

  const bin = shownBin(project, binId);
  const facts = useMemo(() => ({ project, timebase }), [project, timebase]);
  // The steps are remembered one by one, and a change repeats only those after it: a letter typed
  // into the search filters again but doesn't sort again.
  const byName = useMemo(() => (bin ? itemsByName(contentsOf(project, bin)) : []), [project, bin]);
  const sorted = useMemo(() => {
    // A column that isn't known falls back to the first one.
    const { text } = projectListColumns.find(({ id }) => id === column) ?? projectListColumns[0]!;
    return sortItems(byName, (item) => text(item, facts), ascending);
  }, [byName, facts, column, ascending]);
  const items = useMemo(() => foundItems(sorted, search), [sorted, search]);
  // Delete and dialogs mean what one sees: not the bin that was just opened, nor what went into another.
  useEffect(() => {
    const listed = new Set(items.map(({ id }) => id));
    // Read from the store and not from `selected`, so the effect needs to run only when the listed
    // items change.
    const { itemIds } = getState().selection;
    // With 'gone' and 'film' selected and only 'film' listed, 'film' remains. If all are listed
    // the selection isn't touched.
    if (itemIds.some((id) => !listed.has(id))) setSelection({ itemIds: itemIds.filter((id) => listed.has(id)) });
  }, [items]);
  // Set only if exactly one item is selected and still in the project; F2 and the status line go
  // by it.
  const itemId = selected.length === 1 && project.items[selected[0]!] ? selected[0] : undefined;
  // As file managers have it.
  useKeys('panel', ({ key }) => {
    // The answer tells whether the key was used here, so other keys are reported as not taken.
    const isMeant = key === 'F2' && itemId !== undefined;
    if (isMeant) void dispatch('clip.rename');
    return isMeant;
  }, useApp((state) => state.focusedPanel === 'project'));

  // A browser drops only where the drag was prevented on its way. Beside the rows the panel
  // accepts paths from the app's own drags alone, not items.
  const follow = (event: DragEvent) => { if (dragDataOf(event.dataTransfer)?.kind === 'files') event.preventDefault(); };

  const importButton = <Button variant="primary" onClick={() => void dispatch('file.import')}>{t('Import…')}</Button>;
  return (
    <div
      className="browse" onContextMenu={(event) => openContextMenu('project-empty', event, { binId: bin?.id })}
      onDoubleClick={(event) => { if (!around(event, TAKEN)) void dispatch('file.import'); }}
      onDragEnter={follow} onDragOver={follow}
      onDrop={(event) => {
        const dragged = dragDataOf(event.dataTransfer);
        if (dragged?.kind === 'files') bringIn(dragged.value);
      }}
    >
      <div className="browse-bar">
        <Breadcrumbs project={project} bin={bin} />
        <Button once variant="ghost" size="sm" tip={withKeys(t('New Bin (Ctrl+/)'), 'file.new.bin')} onClick={() => void dispatch('file.new.bin')}>{t('New Bin')}</Button>
        <Button size="sm" tip={withKeys(t('Import (Ctrl+I)'), 'file.import')} onClick={() => void dispatch('file.import')}>{t('Import…')}</Button>
      </div>
      <div className="browse-bar">
        <SearchField label={t('Search')} placeholder={t('Search bin…')} value={search} onChange={({ target }) => setSearch(target.value)} />
        <SelectField
          label={t('View')} hideLabel size="sm" className="project-view" options={VIEWS} value={view}
          onChange={({ target }) => set({ projectView: target.value as View })}
        />
      </div>
      {items.length === 0 && (search ? <NoMatch search={search} /> : (
        <EmptyState icon="folder-open" title={t('This bin is empty')} text={t('Import media, or drag files in from the Media Browser.')}>
          {importButton}
        </EmptyState>
      ))}
      {items.length > 0 && (view === 'list' ? <ItemTable items={items} facts={facts} /> : <ItemTiles items={items} />)}
      <StatusLine project={project} itemId={itemId}>{items.length}</StatusLine>
    </div>
  );
}

export default { project: ProjectPanel } satisfies PanelViews;
