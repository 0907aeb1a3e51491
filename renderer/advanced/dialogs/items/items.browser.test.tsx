import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { MediaInfo } from '../../../../src/core/model/media';
import type { ProjectItem } from '../../../../src/core/model/project';
import { rational } from '../../../../src/core/time/rational';
import { addressOf } from '../../../media/testing/files';
import { createGraphic, createLayer } from '../../../model/titles/graphic';
import { pictureFiles } from '../../../model/titles/pictures';
import { clearPage } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { undo } from '../../core/store/edits';
import { setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { showDialog, fillIn } from '../../showDialog';

register(import.meta.glob(['./*.dialog.tsx', '../../commands/{edit,file,newItem}.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

const items = (): ProjectItem[] => Object.values(getState().project.items);
const made = (name: string) => items().find((item) => item.name === name);

test.each([[rational(30_000, 1001), 75], [null, 63]])('a matte of 2.5 seconds lasts as long in a sequence of %o', async (timebase, durationFrames) => {
  await showDialog('file.new.colorMatte', (film) => {
    if (timebase) film.sequences[film.activeSequenceId!]!.settings.timebase = timebase;
    else film.activeSequenceId = null;
  });
  await fillIn('Name', 'Sky');
  await fillIn('Frame height', '1920{Tab}');
  await fillIn('Duration', '2.5{Enter}');
  expect(made('Sky')).toMatchObject({
    kind: 'color-matte', color: '#808080', width: 1920, height: 1920, durationFrames, frameRate: timebase ?? rational(25), parentId: getState().project.rootBinId,
  });
  expect(undo()).toBe('New Sky');
});

test('a bin has the name that is typed at once, and goes into the bin that is shown', async () => {
  await showDialog('file.new.bin');
  await userEvent.keyboard('Days{Enter}');
  const { id, parentId } = made('Days')!;
  expect([parentId, getState().history.undoLabel]).toEqual([getState().project.rootBinId, 'New Bin']);
  set({ currentBinId: id });
  await dispatch('file.new.bin');
  await userEvent.keyboard('{Enter}');
  expect(made('Days')!.children).toEqual([made('Bin')!.id]);
});

test('new items go to the bin that is shown, not into a search', async () => {
  await showDialog('file.new.searchBin', (film) => {
    film.items.day = { id: 'day', kind: 'bin', name: 'Day 1', parentId: film.rootBinId, children: [], createdAt: 0 };
  });
  set({ currentBinId: 'day' });
  await expect.element(page.getByRole('button', { name: 'OK' })).toBeDisabled();
  await fillIn('Contains', ' take{Enter}');
  const search = made('Search Bin')!;
  expect(search).toMatchObject({ kind: 'search-bin', searchQuery: ' take', parentId: 'day', children: [] });
  set({ currentBinId: search.id });
  await dispatch('file.new.offlineFile');
  await userEvent.keyboard('Interview');
  await fillIn('Timecode', '10:00:00;00{Tab}');
  await fillIn('Timecode', 'noon{Tab}');
  await userEvent.selectOptions(page.getByLabelText('Media Type'), 'Audio');
  await expect.element(page.getByLabelText('Frame width')).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  expect(made('Interview')).toMatchObject({
    kind: 'offline', offline: true, parentId: 'day', durationFrames: 300, frameRate: rational(30_000, 1001),
    media: { path: 'Interview.offline', startTimecode: '10:00:00;00', durationSeconds: 10, audio: [{ channels: 2 }] },
  });
  expect(made('Interview')!.media!.video).toBeUndefined();
});

test('a search bin takes on what was just searched for, and is listed while it is', async () => {
  await showDialog(() => {
    set({ projectSearch: 'take 3' });
    void dispatch('file.new.searchBin');
  });
  await userEvent.keyboard('{Enter}');
  expect(made('take 3')).toMatchObject({ kind: 'search-bin', searchQuery: 'take 3' });
  set({ projectSearch: '' });
});

test('what is offline is found again; a file that can\'t be read leaves it offline, with the reason', async () => {
  let chosen = '/films/notes.txt';
  const probe = ([path]: [string]): MediaInfo => {
    if (path.endsWith('.txt')) throw new Error('There is no film in it.');
    return { ...getState().project.items.take!.media!, path, fileName: 'found.mp4' };
  };
  const offerThree = () => {
    setSelection({ itemIds: ['take', 'day', 'merged'] });
    void dispatch('file.makeOffline');
  };
  await showDialog(offerThree, (film) => {
    film.items['second take']!.kind = 'offline';
    film.items.day = { id: 'day', kind: 'bin', name: 'Day', parentId: null, children: ['second take'], createdAt: 0 };
    // It plays a sequence of the take.
    film.items.merged = { ...film.items.take!, id: 'merged', kind: 'merged', sequenceId: film.activeSequenceId! };
  }, {
    'sx:media.probe': probe, 'media:fingerprint': () => ['7:new'], 'media:url': () => addressOf('numbered.mp4'), 'sx:dialog.open': () => [chosen],
  });
  await expect.element(page.getByText('2 item(s) will be marked offline.')).toBeVisible();
  await userEvent.click(page.getByRole('radio', { name: 'Forget the media file path' }));
  await userEvent.keyboard('{Enter}');
  expect(items().filter(({ offline, media }) => offline && media?.path === '')).toHaveLength(2);

  await dispatch('file.linkMedia');
  await userEvent.click(page.getByRole('button', { name: 'Locate…' }).first());
  await expect.poll(() => getState().toasts.at(-1)).toMatchObject({ kind: 'error', text: 'Could not read that file.', detail: 'There is no film in it.' });
  expect(items().filter(({ offline }) => offline)).toHaveLength(2);
  chosen = '/films/found.mp4';
  for (const left of [1, 0]) {
    await userEvent.click(page.getByRole('button', { name: 'Locate…' }).first());
    await expect.poll(() => items().filter(({ offline }) => offline).length).toBe(left);
  }
  await expect.element(page.getByText('Nothing is offline.')).toBeVisible();
  expect(getState().project.items['second take']!.kind).toBe('media');
  expect(undo()).toBe('Link Media');
});

test('what lay on a disk that is gone is listed for as long as that is away', async () => {
  let missing = ['/films/take.mov'];
  await showDialog('file.linkMedia', undefined, { 'media:missing': () => missing });
  await expect.element(page.getByRole('button', { name: 'Locate…' }).first()).toBeVisible();
  await userEvent.keyboard('{Escape}');
  missing = [];
  await dispatch('file.linkMedia');
  await expect.element(page.getByText('Nothing is offline.')).toBeVisible();
});

test('a logo that titles have lost is found once for all of them, with what lies beside it', async () => {
  const svg = URL.createObjectURL(new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>'], { type: 'image/svg+xml' }));
  const there = new Set(['/films/take.mov', '/new/Brand.svg', '/new/Star.png']);
  await showDialog('file.linkMedia', (film) => {
    for (const [id, ...files] of [['first', '/old/Logo.svg'], ['second', '/old/Logo.svg', '/old/Star.png']] as const) {
      film.graphics[id] = { ...createGraphic(id), id, layers: files.map((filePath) => createLayer('file', { filePath })) };
      film.items[id] = { id, kind: 'graphic', name: id, parentId: null, graphicId: id, createdAt: 0 };
    }
  }, {
    'media:missing': (paths: string[]) => paths.filter((path) => !there.has(path)), 'media:url': () => svg, 'sx:dialog.open': () => ['/new/Brand.svg'],
  });
  await expect.element(page.getByText('/old/Star.png')).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'Locate…' }).first());
  await expect.element(page.getByText('Nothing is offline.')).toBeVisible();
  const { graphics } = getState().project;
  expect([graphics.first!, graphics.second!].map(pictureFiles)).toEqual([['/new/Brand.svg'], ['/new/Brand.svg', '/new/Star.png']]);
});

test('properties are those of what was pressed last: of the clip, or of the first selected item', async () => {
  await showDialog('file.properties.selection', (film) => {
    film.sequences[film.activeSequenceId!]!.videoTracks[0]!.clips[0]!.itemId = 'second take';
    film.items['second take']!.name = 'Other walk.mov';
  });
  const row = (name: string) => page.getByRole('row', { name });
  await expect.element(row('Name Other walk.mov')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  set({ focusedPanel: 'project' });
  await dispatch('file.properties.file');
  await expect.element(row('Name Ridge walk.mov')).toBeVisible();
  await expect.element(row('File Size 1,000,000')).toBeVisible();
  setSelection({ itemIds: [getState().project.rootBinId] });
  await expect.element(row('Total Duration —')).toBeVisible();
  setSelection({ itemIds: [], clipIds: [] });
  await expect.element(page.getByText('Select a project item.')).toBeVisible();
});

test('clips are found while one types, and a press leads to them', async () => {
  await showDialog('edit.find', (film) => { film.sequences[film.activeSequenceId!]!.videoTracks[0]!.clips[1]!.label = 'violet'; });
  await expect.element(page.getByText('Type to search.')).toBeVisible();
  await userEvent.keyboard('ridge');
  await expect.element(page.getByRole('option', { name: 'Ridge walk.mov 00:00:08:00' }).first()).toBeVisible();
  await userEvent.click(page.getByRole('checkbox', { name: 'Match case' }));
  await expect.element(page.getByText('No matches.')).toBeVisible();
  await userEvent.click(page.getByRole('checkbox', { name: 'Match case' }));
  await userEvent.selectOptions(page.getByLabelText('Column'), 'Label');
  await userEvent.fill(page.getByRole('textbox', { name: 'Find' }), 'Vio');
  await userEvent.click(page.getByRole('listbox').getByRole('option'));
  expect([getState().selection.clipIds, getState().playhead, getState().history.undoLabel]).toEqual([['V1 100'], 100, undefined]);
});

test('Find Next leads from clip to clip of those that were searched last, round and round', async () => {
  await showDialog('edit.find', (film) => { for (const at of [0, 2]) film.sequences[film.activeSequenceId!]!.videoTracks[0]!.clips[at]!.name = 'Lake'; });
  await userEvent.keyboard('lake{Enter}');
  expect(getState().selection.clipIds).toEqual(['V1 200']);
  await userEvent.keyboard('{Escape}');
  const next = async () => {
    await dispatch('edit.findFaces');
    return getState().selection.clipIds;
  };
  expect([await next(), await next()]).toEqual([['V1 0'], ['V1 200']]);
  expect(getState().playhead).toBe(200);
});
