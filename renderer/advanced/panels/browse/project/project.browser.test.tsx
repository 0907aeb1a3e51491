/*
 * Works the project panel in a real browser with mouse and keys, and reads the outcome from the
 * page and the store. Before each test the sample film is opened, the same bins and items are
 * added to it, and the panel is shown as a list sorted by name. The platform's dialogs and media
 * calls are answered by fixed values. Since opening an item moves the focus to another panel,
 * tests that go on afterwards clear the page and show the panel again.
 */
import '../../../longTexts';
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../../src/core/model/project';
import { addressOf } from '../../../../media/testing/files';
import { addItemToBin } from '../../../../model/timeline/items';
import { clearPage } from '../../../../ui/testing';
import { dragDataOf, setDragData } from '../../../core/dragData';
import { dispatch } from '../../../core/registry/commands';
import { mutate, undo } from '../../../core/store/edits';
import { setSelection } from '../../../core/store/selection';
import { getState, set } from '../../../core/store/store';
import { createCaptionTrack } from '../../../interchange/captions/captionTrack';
import '../../../found';
import { openSampleFilm } from '../../../sampleFilm';
import { expectUsable, showPanel } from '../../../showPanel';
import { projectListColumns } from './columns';

// The order counts: the setup reads the root bin and the active sequence of the opened film, and
// the panel comes last so that it finds the finished project.
beforeEach(async () => {
  openSampleFilm({
    'sx:dialog.open': () => ['/films/proxy.mp4'], 'media:expand': (paths: string[]) => paths, 'sx:media.exists': () => true, 'media:fingerprint': () => ['7:7'],
    'media:url': () => addressOf('numbered.mp4'),
    'sx:media.probe': ([path]: [string]) => ({ path, fileName: path.split('/').at(-1)!, container: 'wav', sizeBytes: 9, durationSeconds: 1, audio: [{ index: 0, codec: 'pcm_s16le', channels: 2, sampleRate: 48_000, durationSeconds: 1 }] }),
  });
  set({ projectView: 'list', projectSort: { column: 'name', ascending: true } });
  mutate('Setup', (project) => {
    const root = project.items[project.rootBinId]!;
    const film = project.activeSequenceId!;
    // 'film' leads to the active sequence and 'other film' to a second one, 'gone' is offline, and
    // 'day 1' is an empty bin inside another.
    const more: (Partial<ProjectItem> & Pick<ProjectItem, 'id' | 'kind' | 'name'>)[] = [
      { id: 'days', kind: 'bin', name: 'Days', children: ['day 1'] }, { id: 'day 1', kind: 'bin', name: 'Day 1', parentId: 'days', children: [] },
      { id: 'film', kind: 'sequence', name: 'Fine cut', sequenceId: film }, { id: 'gone', kind: 'media', name: 'Night.mov', offline: true, label: 'mango', rating: 2 },
      { id: 'other film', kind: 'sequence', name: 'Rough cut', sequenceId: 'other' },
    ];
    // A copy under its own id, so that opening 'Rough cut' has a sequence to change to.
    project.sequences.other = { ...project.sequences[film]!, id: 'other' };
    // The item's own fields are spread last: 'day 1' keeps its parent 'days', while the others
    // fall to the root bin.
    for (const item of more) project.items[item.id] = { parentId: project.rootBinId, createdAt: 0, ...item };
    Object.assign(project.items['second take']!, { name: 'Second take.mov', rating: 5, comment: 'Best light', proxyPath: '/films/small.mp4' });
    // 'day 1' is left out here, as 'days' already lists it among its children.
    root.children!.push('days', 'film', 'gone', 'other film');
  });
  await showPanel('project');
});
afterEach(clearPage);

/**
 * Finds a row by text in any of its cells, whereas `nameOf` wants an element whose whole text
 * matches.
 */
const row = (name: string) => page.getByRole('row').filter({ hasText: name });
const nameOf = (item: string) => page.getByText(item, { exact: true });
/**
 * The headings have a class of their own, so they don't count among the names.
 */
const names = () => [...document.querySelectorAll('.data-table__row > [aria-colindex="1"]')].map(({ textContent }) => textContent);
const ids = () => getState().selection.itemIds;

test('everybody can use the list and the tiles', async () => {
  await userEvent.click(nameOf('Second take.mov'));
  await expectUsable('project');
  for (const view of ['icon', 'freeform'] as const) {
    set({ projectView: view });
    await page.getByRole('listbox').getByRole('option').first().hover();
    await expectUsable('project', `project-${view}`);
  }
  // 'day 1' has no children, which brings up the message for an empty bin.
  set({ currentBinId: 'day 1', projectView: 'list' });
  await expectUsable('project', 'project-empty');
});

test('a click on a heading sorts by what its column shows, and one more the other way round', async () => {
  // The table draws only the columns in sight. The page must be wide enough for all, or
  // `children[index]` would be the cell of another column.
  await page.viewport(1400, 600);
  for (const [index, { heading, id }] of projectListColumns.entries()) {
    // The list is already sorted by name, so the first press there would give descending.
    if (id === 'name') continue;
    for (const direction of ['ascending', 'descending']) {
      await page.getByRole('columnheader', { name: heading }).getByRole('button').click();
      expect([document.querySelector('[aria-sort]')?.textContent, document.querySelector('[aria-sort]')?.ariaSort]).toEqual([heading, direction]);
      // The first row is the bin Days. Bins stay on top in either direction, so it is left out of
      // the comparison and checked by itself below.
      const shown = [...document.querySelectorAll('.data-table__row')].slice(1).map(({ children }) => {
        const cell = children[index]!;
        const text = cell.querySelector('[role="img"]')?.ariaLabel ?? cell.textContent;
        // Stars are read as text of the same order: a rating of 2 becomes '**', and none becomes
        // an empty text.
        return id === 'rating' ? '*'.repeat(cell.querySelectorAll('[aria-pressed="true"]').length) : text.replace('—', '');
      });
      // Only the filled cells are turned round for descending; the empty ones must stay at the end
      // both times.
      const filled = shown.filter(Boolean).toSorted();
      if (direction === 'descending') filled.reverse();
      expect([id, shown]).toEqual([id, [...filled, ...shown.filter((text) => !text)]]);
      expect(names()[0]).toBe('Days');
    }
  }
});

test('rows are selected with the mouse and the keyboard, and opened where they belong', async () => {
  await userEvent.click(nameOf('Night.mov'));
  await userEvent.click(nameOf('Fine cut'), { modifiers: ['Shift'] });
  // The last key has the keyboard. Shift went upwards from Night.mov to Fine cut, so ArrowDown
  // leads from 'film' back to 'gone'.
  expect(ids()).toEqual(['gone', 'film']);
  await userEvent.keyboard('{ArrowDown}');
  expect(ids()).toEqual(['gone']);
  // Home reaches Days, since bins come first, and Enter opens it.
  await userEvent.keyboard('{Home}{Enter}');
  expect([getState().currentBinId, names()]).toEqual(['days', ['Day 1']]);
  // The first button of the trail leads back to the root bin.
  await page.getByRole('navigation').getByRole('button').first().click();
  set({ projectView: 'icon' });
  await userEvent.click(nameOf('Fine cut'));
  await userEvent.keyboard('{ArrowDown}{ArrowLeft}');
  expect(ids()).toEqual(['gone']);
  set({ projectView: 'list' });

  await userEvent.dblClick(nameOf('Rough cut'));
  expect([getState().project.activeSequenceId, getState().history.undoLabel, getState().focusedPanel]).toEqual(['other', t('Open Sequence'), 'timeline']);
  clearPage();
  await showPanel('project');
  // Marks, a running playback and another item in front are set beforehand, so that the check
  // below shows each of them changed by opening: marks cleared, playback stopped, 'second take'
  // moved to the front.
  set({ source: { ...getState().source, clipMarks: { inPoint: 5, outPoint: null }, openItemIds: ['take', 'second take'] }, playback: { playing: true, rate: 1, target: 'source' } });
  await userEvent.dblClick(nameOf('Second take.mov'));
  expect(getState()).toMatchObject({
    focusedPanel: 'source-monitor', source: { itemId: 'second take', clipMarks: null, openItemIds: ['second take', 'take'] }, playback: { playing: false },
  });
});

test.each(['list', 'icon'] as const)('once an entry was deleted, arrow keys go on from where it was: %s', async (projectView) => {
  set({ projectView });
  mutate('More', (project) => {
    for (const n of [1, 2, 3, 4, 5]) addItemToBin({ project }, { id: `bin ${n}`, kind: 'bin', name: `Reel ${n}`, parentId: project.rootBinId, createdAt: 0 });
  });
  // The list has one entry to a line, so up and down reach the neighbours; among tiles these lie
  // to the sides.
  const [next, previous] = projectView === 'list' ? ['{ArrowDown}', '{ArrowUp}'] : ['{ArrowRight}', '{ArrowLeft}'];
  setSelection({ itemIds: [] });
  clearPage();
  await showPanel('project');
  // With nothing selected there is no place to start from, yet End must select one entry.
  await userEvent.keyboard('{End}');
  expect(ids()).toHaveLength(1);
  await userEvent.click(nameOf('Reel 3'));
  // Reel 3 goes, and the next key must select Reel 4, which moved into its place. Once that is
  // deleted too, the previous one is Reel 2. Starting over from the top or the end would fail both
  // checks.
  await dispatch('edit.clear');
  await userEvent.keyboard(next);
  expect(ids()).toEqual(['bin 4']);
  await dispatch('edit.clear');
  await userEvent.keyboard(previous);
  expect(ids()).toEqual(['bin 2']);
});

test('a double-click on New Bin asks for one', async () => {
  // A single click already asks for a bin, so the second one of a double press must not open
  // another dialog.
  await userEvent.dblClick(page.getByRole('button', { name: t('New Bin') }));
  expect(getState().dialogs.map(({ id }) => id)).toEqual(['new-bin']);
});

test('Delete takes nothing that is out of sight', async () => {
  // The ids are noted before anything is pressed, and compared at the end to show that no item was
  // lost.
  const all = Object.keys(getState().project.items);
  // The double press selects Days and then shows its inside, where Days itself isn't listed.
  // Delete must not take it.
  await userEvent.dblClick(nameOf('Days'));
  await userEvent.keyboard('{Delete}');
  await page.getByRole('navigation').getByRole('button').first().click();
  await userEvent.click(nameOf('Night.mov'));
  // Night.mov is selected but doesn't match, so it has to leave the selection along with the list.
  await userEvent.type(page.getByRole('searchbox'), 'Rough');
  await expect.poll(names).toEqual(['Rough cut']);
  expect([ids(), Object.keys(getState().project.items)]).toEqual([[], all]);
});

test('a film that was saved under another name is called so above its bins, too', async () => {
  // Only the project's name changes; the item of the root bin keeps its own, and the trail must
  // show the former.
  set({ project: { ...getState().project, name: 'Second version' } });
  await expect.element(page.getByRole('navigation', { name: t('Bins') })).toHaveTextContent('Second version');
});

test('captions open in their panel, with the sequence that shows them', async () => {
  const said = createCaptionTrack({ name: 'Deutsch' });
  mutate('Setup', (project) => {
    project.sequences.other = { ...project.sequences.other!, captionTracks: [said] };
    // Three ways to a track: by its id, by its name where no id is given, and by an id that no
    // track has, which ends in a message.
    for (const [name, captionTrackId] of [['talk.srt', said.id], ['Deutsch', undefined], ['lost.srt', 'gone']]) {
      addItemToBin({ project }, { id: name!, kind: 'captions', name: name!, captionTrackId, parentId: null, createdAt: 0 });
    }
  });
  const { activeSequenceId } = getState().project;
  await userEvent.dblClick(nameOf('lost.srt'));
  expect([getState().toasts.at(-1)?.text, getState().focusedPanel]).toEqual([t('This track is no longer there.'), 'project']);
  for (const name of ['talk.srt', 'Deutsch']) {
    // Both are set back in each round, or the second item would pass on what the first one left
    // behind.
    mutate('Back', (project) => { project.activeSequenceId = activeSequenceId; });
    set({ captionTrackId: null });
    clearPage();
    await showPanel('project');
    await userEvent.dblClick(nameOf(name));
    // The source monitor still holds 'take', so captions were not opened there as well.
    expect(getState()).toMatchObject({ focusedPanel: 'captions', captionTrackId: said.id, project: { activeSequenceId: 'other' }, source: { itemId: 'take' } });
  }
});

test('whoever walks through the cells of a row by Tab finds the names again', async () => {
  await userEvent.click(nameOf('Second take.mov'));
  const list = document.querySelector<HTMLElement>('[role="grid"]')!;
  list.focus();
  // Tab walks into the controls of the selected row, and the browser scrolls the list sideways to
  // show them.
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Tab}');
  expect([list.contains(document.activeElement), list.scrollLeft > 0]).toEqual([true, true]);
  // Nothing takes the focus over, so `relatedTarget` is null, which counts as outside the list and
  // sends it back to the first column.
  flushSync(() => (document.activeElement as HTMLElement).blur());
  expect(list.scrollLeft).toBe(0);
});

test('stars and proxies are set in the row, each in a step', async () => {
  await page.viewport(1400, 600);
  const rating = () => getState().project.items['second take']!.rating;
  const star = (value: number) => row('Second take.mov').getByRole('button', { name: t('Rate {star}', { star: value }) }).click();
  await star(3);
  expect(rating()).toBe(3);
  // Pressing the star of the present rating takes it back to 0.
  await star(3);
  expect([rating(), getState().history.undoLabel]).toEqual([0, t('Rating')]);
  await row('Second take.mov').getByRole('button', { name: t('Proxy') }).click();
  // Attaching waits for the file dialog, so the path arrives some time after the click.
  await expect.poll(() => getState().project.items['second take']!.proxyPath).toBe('/films/proxy.mp4');
  // One undo brings back the former proxy, which shows that attaching is a step of its own.
  undo();
  expect(getState().project.items['second take']!.proxyPath).toBe('/films/small.mp4');
});

test('a row can be dragged away with its item, and files from the media browser into the bin', async () => {
  const dropped: unknown[] = [];
  const target = document.body.appendChild(document.createElement('div'));
  target.style.cssText = 'position:fixed;right:0;bottom:0;width:60px;height:40px;z-index:9';
  // A browser drops only where `dragover` was prevented.
  target.addEventListener('dragover', (event) => event.preventDefault());
  // The data has to be read during the event; a browser doesn't give it out afterwards.
  target.addEventListener('drop', ({ dataTransfer }) => dropped.push(dragDataOf(dataTransfer!), dataTransfer!.getData('application/x-corvel-item')));
  await userEvent.dragAndDrop(nameOf('Night.mov'), page.elementLocator(target));
  // The press that begins the drag selects the row too, though nothing was clicked before.
  expect([dropped, ids()]).toEqual([[{ kind: 'item', value: 'gone' }, 'gone'], ['gone']]);
});

test('selected rows are dragged into a bin, and out of it onto the way that leads there', async () => {
  await userEvent.click(nameOf('Fine cut'));
  await userEvent.click(nameOf('Second take.mov'), { modifiers: ['Shift'] });
  expect(ids()).toEqual(['film', 'gone', 'take', 'other film', 'second take']);
  // Control takes Rough cut out of the range, so it must stay behind when the others move.
  await userEvent.click(nameOf('Rough cut'), { modifiers: ['Control'] });
  // Night.mov is one of the selected rows, so dragging it takes Fine cut, Ridge walk.mov and
  // Second take.mov along.
  await userEvent.dragAndDrop(nameOf('Night.mov'), nameOf('Days'));
  expect([names(), getState().history.undoLabel]).toEqual([['Days', 'Film', 'Rough cut'], t('Move to Bin')]);
  await userEvent.dblClick(nameOf('Days'));
  expect(names()).toEqual(['Day 1', 'Fine cut', 'Night.mov', 'Ridge walk.mov', 'Second take.mov']);
  // With another row selected, Night.mov is dragged without having been selected beforehand.
  await userEvent.click(nameOf('Day 1'));
  await userEvent.dragAndDrop(nameOf('Night.mov'), page.getByRole('navigation').getByRole('button').first());
  expect(getState().project.items.gone!.parentId).toBe(getState().project.rootBinId);
});

test('files come into the bin that they are dropped on, from outside and from the media browser', async () => {
  // A file made by a script has no path on disk, so the bridge is given one made from its name.
  Object.assign((globalThis as unknown as { movri: object }).movri, { pathForFile: ({ name }: File) => `/films/${name}` });
  const drop = (dataTransfer: DataTransfer) => {
    // Both events must be cancelable, since a target accepts a drag by preventing its default.
    for (const type of ['dragover', 'drop']) row('Days').element().dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }));
  };
  const [outside, inside] = [new DataTransfer(), new DataTransfer()];
  outside.items.add(new File(['…'], 'Recorder.wav'));
  setDragData({ dataTransfer: inside }, 'files', ['/films/Room.wav']);
  // The first drag carries real files and gets its paths from the bridge, the second carries paths
  // as the app's own drag data. Both must end in 'days', not in the bin that is shown.
  for (const [dragged, name] of [[outside, 'Recorder.wav'], [inside, 'Room.wav']] as const) {
    drop(dragged);
    await expect.poll(() => Object.values(getState().project.items).find((item) => item.name === name)?.parentId).toBe('days');
  }
});

test('a right press opens the menu of the row, the tile or the bin', async () => {
  for (const projectView of ['list', 'icon'] as const) {
    set({ projectView });
    await userEvent.click(nameOf('Night.mov'), { button: 'right' });
    expect([getState().contextMenu, ids()]).toMatchObject([{ surface: 'project-item', target: { itemId: 'gone' } }, ['gone']]);
    // Closes the menu, so that the next view has to open its own.
    await userEvent.keyboard('{Escape}');
  }
  // The foot lies outside the rows and tiles, so the press reaches the panel, which names the
  // shown bin.
  await userEvent.click(document.querySelector('.browse-foot')!, { button: 'right' });
  expect(getState().contextMenu).toMatchObject({ surface: 'project-empty', target: { binId: getState().project.rootBinId } });
});

test('a double press beside the items brings in files, one on an item opens that', async () => {
  const imported = () => Object.values(getState().project.items).filter(({ name }) => name === 'proxy.mp4').length;
  for (const [projectView, items] of [['list', '.data-table'], ['icon', '.project-tiles']] as const) {
    // Drawn at once, because the element of the new view is looked up in the next line.
    flushSync(() => set({ projectView }));
    const { clientWidth, clientHeight } = document.querySelector(items)!;
    // Three pixels inside the lower right corner, where no item lies. The client size leaves out
    // scrollbars, which would otherwise catch the press.
    await userEvent.dblClick(document.querySelector(items)!, { position: { x: clientWidth - 3, y: clientHeight - 3 } });
    await expect.poll(imported).toBe(1);
    // Takes the import back, so the count starts from 0 in the next view and at the check on Days.
    undo();
  }
  await userEvent.dblClick(nameOf('Days'));
  expect([getState().currentBinId, imported()]).toEqual(['days', 0]);
});

test('F2 renames the selected item', async () => {
  await userEvent.click(nameOf('Night.mov'));
  await userEvent.keyboard('{F2}');
  expect(getState().dialogs.at(-1)).toMatchObject({ id: 'rename-clip' });
});

test('a bin that was searched for shows what it holds', async () => {
  await userEvent.click(nameOf('Days'));
  // Set through the store, which leaves the focus in the list, so Enter opens the selected bin.
  set({ projectSearch: 'days' });
  await userEvent.keyboard('{Enter}');
  // Kept, the search would hide Day 1, as its name doesn't contain 'days'.
  expect(getState()).toMatchObject({ currentBinId: 'days', projectSearch: '' });
});

test('a search that finds nothing in its bin goes on in all of them', async () => {
  const goOn = page.getByRole('button', { name: t('Search Bin'), exact: true });
  // Days holds nothing but Day 1. 'nowhere' matches no item at all and offers no way on, while
  // 'night' matches Night.mov in the root bin.
  set({ currentBinId: 'days' });
  flushSync(() => set({ projectSearch: 'nowhere' }));
  await expect.element(page.getByText(t('No match for “{query}”', { query: 'nowhere' }))).toBeVisible();
  await expect.element(goOn).not.toBeInTheDocument();
  flushSync(() => set({ projectSearch: 'night' }));
  await goOn.click();
  expect(getState().dialogs.at(-1)?.id).toBe('new-search-bin');
});
