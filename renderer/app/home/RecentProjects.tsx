/*
 * Lists the recent projects in a sortable table and gives each row a menu of actions. The rows
 * come from the app's settings, while sorting, selection, the open menu and the dialogs' rows are
 * state of this component. The menu can be opened by the button, a right click or the keyboard,
 * and all three fill the same state with a row and a position. Rename and delete don't act at
 * once: they hand their row to a dialog, which does the work and closes by setting it back to
 * null.
 */
import { useState } from 'react';
import type { KeyboardEvent, MouseEvent } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { RecentProject } from '../../../src/core/model/settings';
import { editedLabel } from '../../bridge/dates';
import { formatTime } from '../../bridge/formatTime';
import { hostErrorMessage } from '../../bridge/host';
import type { MenuEntries } from '../../ui';
import { EmptyState, Icon, IconButton, isMenuKey, PopupMenu } from '../../ui';
import { askDesktop } from '../editing/askDesktop';
import { useApp } from '../shell/appInfo';
import { editorInFront } from '../shell/editors';
import { simpleStore } from '../store/simpleStore';
import { DeleteProjectDialog } from './DeleteProjectDialog';
import { distinction } from './distinction';
import { duplicateProject } from './duplicateProject';
import { openProject } from './openProject';
import { RenameProjectDialog } from './RenameProjectDialog';

/**
 * The menu is placed by its left edge, so this width is subtracted to line its right edge up with
 * the row or the button.
 */
const MENU_WIDTH = 240;
/** Until the editor listens. */
const EDITOR_READY_MS = 300;

/**
 * How the rows compare under each heading. Names run from A to Z, the other two from the largest
 * down: 90 seconds come before 30, and the latest edit comes first.
 */
const ORDERS = {
  name: (a: RecentProject, b: RecentProject) => a.name.localeCompare(b.name),
  length: (a: RecentProject, b: RecentProject) => b.seconds - a.seconds,
  edited: (a: RecentProject, b: RecentProject) => b.edited - a.edited,
};
/**
 * Derived from the table above, so a new order there can be used as a key at once.
 */
type SortKey = keyof typeof ORDERS;

/** Pixels that a thumbnail 36 high is wide, by the beginning of the stored shape. */
const THUMB_WIDTHS: readonly [shape: string, width: number][] = [['9:16', 20], ['1:1', 36], ['4:5', 29]];
/**
 * The widths follow from the height: 36 × 9 / 16 is about 20, and 36 × 4 / 5 about 29. A shape
 * that none of the beginnings fits gets 64, which is 36 × 16 / 9.
 */
const thumbWidth = (shape: string) => THUMB_WIDTHS.find(([start]) => shape.startsWith(start))?.[1] ?? 64;

async function exportAgain(path: string): Promise<void> {
  // The editor is asked after the wait, and not at all when the project didn't open. Asking at
  // once could come before it listens.
  if (await openProject(path)) setTimeout(() => editorInFront().askForExport(), EDITOR_READY_MS);
}

/**
 * Which project the menu is for and where its top left corner goes, in pixels from the window's
 * edges.
 */
interface OpenMenu {
  row: RecentProject;
  x: number;
  y: number;
}

/** A project's small picture and its name, with its place where others are called like it. */
const NameCell = ({ row, place }: { row: RecentProject; place: string | undefined }) => (
  <td className="is-name">
    <div className="home-name">
      <span className="home-thumbs">
        <span className="home-thumb" style={{ width: thumbWidth(row.shape) }}>
          {row.thumb ? <img src={row.thumb} alt="" /> : <Icon name="film" size={16} />}
        </span>
      </span>
      <span className="home-name__text" data-tip={place && row.path}>
        <span className="mv-cut" dir="auto">{row.name}</span>
        {place && <small className="mv-cut" dir="auto">{place}</small>}
      </span>
    </div>
  </td>
);

/** The projects that were last opened or saved, with everything that can be done to them. */
export function RecentProjects() {
  const app = useApp();
  const { recent } = app.settings;
  const [sorting, setSorting] = useState<SortKey>('edited');
  // Holds a path and not an index, so the selection stays with its project when the order changes.
  const [selected, setSelected] = useState('');
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  // This and the next one each hold the row of a dialog; null keeps that dialog closed.
  const [renamed, setRenamed] = useState<RecentProject | null>(null);
  const [deleted, setDeleted] = useState<RecentProject | null>(null);

  // Stands below all the hooks, because a return between them would change how many run once the
  // list fills or empties.
  if (!recent.length) {
    return <EmptyState icon="film" title={t('Your projects show up here.')} text={t('Create one above, or open a project file.')} />;
  }

  // toSorted makes a new array, so the list in the settings keeps its own order. The place is
  // worked out against the whole list, and is there for names that need telling apart.
  const rows = recent.toSorted(ORDERS[sorting]).map((row) => ({ row, place: distinction(row, recent) }));
  // Built for the row whose menu is open. The null stands between the everyday actions and the two
  // that take the project away.
  const entries = (row: RecentProject): MenuEntries => [
    { label: t('Open'), icon: 'folder-open', run: () => void openProject(row.path) },
    { label: t('Rename…'), icon: 'edit', run: () => setRenamed(row) },
    { label: t('Duplicate'), icon: 'copy', run: () => void duplicateProject(row, app) },
    { label: t('Show in folder'), icon: 'folder', run: () => askDesktop('shell:show', row.path) },
    { label: t('Export again'), icon: 'upload', run: () => void exportAgain(row.path) },
    null,
    {
      label: t('Remove from this list'), icon: 'close',
      // Compares by path, since names can repeat. This changes the list in the settings and asks
      // nothing of the project file.
      run: () => void app.changeSettings({ recent: recent.filter(({ path }) => path !== row.path) })
        .catch((error: unknown) => simpleStore.toast('error', hostErrorMessage(error))),
    },
    {
      label: app.info.platform === 'win32' ? t('Move to Recycle Bin…') : t('Move to trash…'), icon: 'trash', run: () => setDeleted(row),
    },
  ];
  // A column heading that sorts by its key. Pressing it again doesn't turn the order round, as
  // each key has one direction, and aria-sort states it: ascending for names, descending for the
  // rest.
  const heading = (key: SortKey, label: string) => (
    <th className={key === 'length' ? 'is-end' : undefined} aria-sort={key !== sorting ? undefined : key === 'name' ? 'ascending' : 'descending'}>
      <button type="button" onClick={() => setSorting(key)}>{label}{key === sorting && <Icon name="chevron-down" size={14} />}</button>
    </th>
  );
  const press = (row: RecentProject, event: KeyboardEvent<HTMLElement>) => {
    // The row's button has keys of its own.
    if (event.target !== event.currentTarget) return;
    // Enter does what a double click does.
    if (event.key === 'Enter') void openProject(row.path);
    else if (isMenuKey(event)) {
      // A key press has no pointer position, so the menu hangs from the row's lower right corner.
      // With right at 900 it starts at 660.
      const { right, bottom } = event.currentTarget.getBoundingClientRect();
      setMenu({ row, x: right - MENU_WIDTH, y: bottom });
    } else return;
    // Reached for the keys handled above; any other key has returned already and keeps its usual
    // effect.
    event.preventDefault();
  };
  const openMenuBelow = (row: RecentProject, event: MouseEvent<HTMLElement>) => {
    // Keeps the click from reaching the row, which would select it.
    event.stopPropagation();
    const { right, bottom } = event.currentTarget.getBoundingClientRect();
    // Four pixels lower than the button, so that the menu doesn't touch it.
    setMenu({ row, x: right - MENU_WIDTH, y: bottom + 4 });
  };

  return (
    <section>
      <h2>{t('Recent projects')}</h2>
      <table className="mv-table home-projects" aria-label={t('Recent projects')}>
        <thead>
          <tr>
            {heading('name', t('Name'))}
            <th>{t('Shape')}</th>
            {heading('length', t('Length'))}
            {heading('edited', t('Last edited'))}
            <th><span className="mv-sr">{t('More')}</span></th>
          </tr>
        </thead>
        <tbody>
          {/* By their places: whoever renames or removes a project by keyboard goes on there. */}
          {rows.map(({ row, place }, index) => (
            <tr
              key={index} tabIndex={0} aria-selected={row.path === selected}
              onClick={() => setSelected(row.path)} onDoubleClick={() => void openProject(row.path)} onKeyDown={(event) => press(row, event)}
              onContextMenu={(event) => {
                // Keeps the browser's own context menu from opening as well.
                event.preventDefault();
                setMenu({ row, x: event.clientX, y: event.clientY });
              }}
            >
              <NameCell row={row} place={place} />
              <td>{row.shape}</td>
              <td className="is-end">{formatTime(row.seconds)}</td>
              <td>{editedLabel(row.edited)}</td>
              <td>
                <IconButton
                  icon="more" label={t('More for {name}', { name: row.name })} aria-haspopup="menu"
                  onClick={(event) => openMenuBelow(row, event)} onDoubleClick={(event) => event.stopPropagation()}
                />
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      {menu && <PopupMenu x={menu.x} y={menu.y} label={menu.row.name} items={entries(menu.row)} onClose={() => setMenu(null)} />}
      <RenameProjectDialog row={renamed} onClose={() => setRenamed(null)} />
      <DeleteProjectDialog row={deleted} onClose={() => setDeleted(null)} />
    </section>
  );
}
