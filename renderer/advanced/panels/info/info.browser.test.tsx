/*
 * Tests the smaller panels, among them markers, history, info, metadata and timecode, on one
 * sample film that is opened afresh before each test. A test prepares the store, draws one panel
 * with showPanel, uses it, and compares the project, the history or the text on the page.
 * touchProject changes the film without leaving an undo step, mutate leaves one; the tests that
 * count steps rest on that difference. The answers of the main process are pretended, and what was
 * sent to it can be read back.
 */
import '../../longTexts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { t } from '../../../../packages/app-core/i18n/translator';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import type { ExportJob } from '../../../../src/core/export/exportJob';
import { createMarker } from '../../../../src/core/model/clip';
import { rational } from '../../../../src/core/time/rational';
import type { PretendedMain } from '../../../bridge/testing';
import { addItemToBin } from '../../../model/timeline/items';
import { clearPage } from '../../../ui/testing';
import { commandEnabled, dispatch } from '../../core/registry/commands';
import { activeSequence, mutate, redo, setPlayhead, touchProject, undo } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { clearSelection, setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import '../../found';
import { openSampleFilm } from '../../sampleFilm';
import { expectUsable, showPanel } from '../../showPanel';

let main: PretendedMain;
beforeEach(() => {
  // The brackets are needed: a statement that begins with a brace would be read as a block and not
  // as an assignment.
  ({ main } = openSampleFilm({ 'sx:exports.cancel': () => null }));
  touchProject((_, sequence) => {
    // The markers are stored out of order on purpose, and two of them share frame 30, so tests can
    // tell the order shown from the order stored and see that equal times keep their order.
    sequence!.markers = [['late', 90], ['first', 30], ['second', 30]].map(([name, start]) => createMarker({ id: String(name), name: String(name), start: Number(start) }));
  });
});
afterEach(clearPage);

const button = (name: string) => page.getByRole('button', { name, exact: true });
const shown = () => document.querySelector('.advanced-panel')!.textContent;
/**
 * The status serves as the id as well, so a list may hold only one job of each status.
 */
const job = (status: ExportJob['status'], progress: number): ExportJob => (
  { id: status, label: `${status} of a film with a long name.mp4`, status, progress, fps: 24.25, sequenceId: '', settings: defaultExportSettings(), startFrame: 0, endFrame: 9, queuedAt: 0 }
);

test.each(['markers', 'history', 'info', 'metadata', 'events', 'progress', 'timecode', 'properties', 'tools'] as const)('everybody can use %s', async (panel) => {
  // Two edits give the history something to show.
  for (const label of ['Insert', 'Ripple Delete']) mutate(label, (project) => { project.name = label; });
  await showPanel(panel, 357, 406);
  set({ exportJobs: [job('rendering', 0.996), job('failed', 0.3), job('done', 1)] });
  toast('warning', 'Select a clip first.', 'A second line');
  toast('error', 'Could not read that file.');
  await expectUsable(panel);
  await page.viewport(900, 406);
  await expectUsable(panel, `${panel}-wide`);
  // Now everything that could fill a panel is taken away, down to the open sequence, and the empty
  // state is checked in a narrow window.
  clearSelection();
  set({ exportJobs: [], toasts: [] });
  getState().history.clear();
  touchProject((project) => { project.activeSequenceId = null; });
  await page.viewport(230, 406);
  await expectUsable(panel, `${panel}-empty`);
});

test('markers stand by their times and are changed where they stand, each change in a step', async () => {
  await showPanel('markers', 900, 406);
  const marker = (id: string) => activeSequence()!.markers.find((one) => one.id === id)!;
  const order = () => [...document.querySelectorAll<HTMLElement>('[data-marker]')].map(({ dataset }) => dataset.marker);
  // Every row has fields with the same labels, so the search is kept within the row of one marker.
  const cell = (id: string, name: string) => page.elementLocator(document.querySelector(`[data-marker="${id}"]`)!).getByLabelText(name, { exact: true });
  expect(order()).toEqual(['first', 'second', 'late']);

  // A busy machine may take its time between two changes.
  const quickly = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  // With the clock held still, both entries fall in the same moment and are joined into one step,
  // however slow the machine is.
  await userEvent.fill(cell('first', t('Marker name')), 'Sun');
  await userEvent.fill(cell('first', t('Marker name')), 'Sunrise');
  quickly.mockRestore();
  await userEvent.selectOptions(cell('late', t('Marker type')), 'chapter');
  await userEvent.click(cell('second', t('Duration')));
  await userEvent.keyboard('-5{Enter}');
  // A length of -5 is held at 0, which the marker already had.
  expect([marker('first').name, marker('late').kind, marker('second').duration]).toEqual(['Sunrise', 'chapter', 0]);
  // Quick changes are one step, and a length that stays the same is none.
  expect(getState().history.entries.map(({ label }) => label)).toEqual([t('Marker Name'), t('Marker Type')]);

  await userEvent.click(cell('first', t('In')));
  await userEvent.keyboard('00:00:10:00{Enter}');
  // Ten seconds at 25 frames make 250, so the first marker moves to the end of the list. In the
  // sequence it keeps its index 1: sorting is done for display and doesn't reorder what is stored.
  expect([order(), marker('first').start, activeSequence()!.markers[1]!.id]).toEqual([['second', 'late', 'first'], 250, 'first']);
  await userEvent.dblClick(document.querySelector('[data-marker="late"] .is-color')!, { position: { x: 1, y: 1 } });
  // A double click on the row takes the playhead to the start of its marker.
  expect(getState().playhead).toBe(90);
  await userEvent.click(page.elementLocator(document.querySelector('[data-marker="late"] .is-delete button')!));
  expect(order()).toEqual(['second', 'first']);
});

test('the menu of a marker is for that marker, wherever the playhead was', async () => {
  await showPanel('markers', 900, 406);
  // The playhead is put on the late marker, while the menu is opened on one of the two at frame
  // 30. Neither the playhead nor the time alone would lead to the right one.
  setPlayhead(90);
  document.querySelector('[data-marker="second"] .is-in')!.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  expect(commandEnabled('markers.clearSelectedMarker')).toBe(true);
  // The target comes from the open menu, as it would for a person who picks the entry.
  await dispatch('markers.clearSelectedMarker', getState().contextMenu!.target);
  expect(activeSequence()!.markers.map(({ id }) => id)).toEqual(['late', 'first']);
});

test('Delete takes the marker whose row was used last, and never the clips that are selected besides', async () => {
  await showPanel('markers', 900, 406);
  // Counted beforehand, to show that the key did not reach the clips.
  const { length } = activeSequence()!.videoTracks[0]!.clips;
  set({ focusedPanel: 'markers' });
  await userEvent.click(document.querySelector('[data-marker="second"] .is-color')!, { position: { x: 1, y: 1 } });
  // The second press may come in a hurry.
  await userEvent.keyboard('{Delete}{Delete}');
  // Two presses take one marker: the row that was used is gone after the first, and the second
  // must not fall on a neighbour or a clip.
  expect([activeSequence()!.markers.map(({ id }) => id), activeSequence()!.videoTracks[0]!.clips.length]).toEqual([['late', 'first'], length]);
  // Focus alone, without a click, already makes this row the one in use.
  document.querySelector<HTMLElement>('[data-marker="late"] .is-delete button')!.focus();
  await userEvent.keyboard('{Delete}');
  expect(activeSequence()!.markers.map(({ id }) => id)).toEqual(['first']);
});

test('whoever moves a marker far away follows it in a list of hundreds', async () => {
  touchProject((_, sequence) => { sequence!.markers = Array.from({ length: 600 }, (_mark, n) => createMarker({ id: `m${n}`, start: n * 10 })); });
  await showPanel('markers', 357, 406);
  await userEvent.click(document.querySelector('[data-marker="m2"] .is-in input')!);
  // Three minutes are 180 × 25 = 4500 frames. The markers stand 10 frames apart, so the moved one
  // goes from the third row to about the 450th, far out of sight.
  await userEvent.keyboard('00:03:00:00{Enter}');
  // Being in the document is enough as proof, as the list holds only rows near the visible part.
  await expect.poll(() => document.querySelector('[data-marker="m2"]')).not.toBeNull();
});

test('history leads back to before the first edit, and redo to the newest again', async () => {
  const before = getState().project;
  const names = ['One', 'Two', 'Three'];
  for (const name of names) mutate(name, (_, sequence) => { sequence!.name = name; });
  const newest = getState().project;
  await showPanel('history');
  // The newest step stands first and alone bears the bullet.
  expect([shown().includes(t('{entries} steps', { entries: 3 })), document.querySelector('[role="option"]')!.textContent]).toEqual([true, expect.stringContaining('•Three')]);
  // A press on the oldest step goes back to before it, so all three edits are undone at once.
  await userEvent.click(page.getByText('One', { exact: true }));
  expect(getState().project.sequences).toEqual(before.sequences);
  await expect.poll(shown).toContain(t('Nothing yet'));
  for (const name of names) {
    await userEvent.click(button(t('Redo')));
    // Redo brings the steps back one by one in the order they were made.
    expect(activeSequence()!.name).toBe(name);
  }
  expect(getState().project.sequences).toEqual(newest.sequences);
  // By the second click another step lies there.
  await userEvent.dblClick(page.getByText('Three', { exact: true }));
  // Only the newest step was undone, although "Two" lay under the second click. The array is
  // filled from left to right, so the label is read before redo runs and returns it.
  expect([activeSequence()!.name, getState().history.redoLabel, redo()]).toEqual(['Two', 'Three', 'Three']);
});

test('what people write down about an item is kept, a label taken away, and an item that has gone left alone', async () => {
  await showPanel('metadata');
  await userEvent.fill(page.getByLabelText(t('Log Note')), 'Wind');
  expect(getState().history.undoLabel).toBe(t('Metadata: {label}', { label: t('Log Note') }));
  // The empty choice removes the label. The note written before must be there after both changes.
  for (const [chosen, stored] of [['mango', 'mango'], ['', '']] as const) {
    await userEvent.selectOptions(page.getByLabelText(t('Label'), { exact: true }), chosen);
    expect(getState().project.items.take).toMatchObject({ logNote: 'Wind', label: stored });
  }
});

// A date that can be read is put into words; a text that can't is shown as it was found.
test.each([['2026-08-14T05:30:00.000000Z', /Aug 14, 2026/], ['summer', /: summer/]])('a file made at "%s" tells it in people’s words', async (createdAt, told) => {
  touchProject(({ items }) => { items.take!.media!.createdAt = createdAt; });
  await showPanel('metadata');
  expect(document.querySelector('.info-file > :last-child')!.textContent).toMatch(told);
});

test('the source counts at its own rate, and facts follow the selection', async () => {
  touchProject((project, sequence) => {
    // The source now counts 50 frames a second and the sequence 25. The same playhead of 60 thus
    // reads 1 second and 10 frames in one, and 2 seconds and 10 frames in the other. The missing
    // in point shows as a dash.
    project.items.take!.interpret = { frameRate: rational(50) };
    sequence!.inPoint = null;
  });
  set({ source: { ...getState().source, playhead: 60 } });
  setPlayhead(60);
  await showPanel('timecode');
  expect([...document.querySelectorAll('dd')].map(({ textContent }) => textContent)).toEqual([
    '00:00:02:10', '00:00:01:10Ridge walk.mov', '00:00:12:00', '— → 00:00:03:04',
  ]);
  clearPage();
  await showPanel('info');
  // Turns the table into an object from label to value, so that a test can name the facts it cares
  // about and pass over the others.
  const facts = () => Object.fromEntries([...document.querySelectorAll('tr')].map(({ children: [label, value] }) => [label!.textContent, value!.textContent]));
  expect(facts()).toMatchObject({ [t('Clip in')]: '00:00:02:00', [t('Speed')]: '100%', [t('Frame rate')]: '50.000', [t('Playhead')]: '00:00:02:10' });
  // A picture that is pressed comes after its sound among what is selected.
  for (const [pressed, effects] of [['V1 0', t('Gaussian Blur')], ['A1 0', t('none')]] as const) {
    // Both clips are selected with the sound in front, so only the focused id can decide whose
    // effects are listed.
    setSelection({ clipIds: ['A1 0', 'V1 0'], focusedClipId: pressed });
    await expect.poll(facts).toMatchObject({ [t('Effects')]: effects });
  }
  // Without a clip, the item that is selected in the bin fills the rows about the file, while
  // those of the sequence stay.
  setSelection({ clipIds: [] });
  await expect.poll(() => Object.keys(facts())).not.toContain(t('Clip in'));
  expect(facts()).toMatchObject({ [t('Name')]: 'Ridge walk.mov', [t('Video tracks')]: '2' });
});

test('a title shows its layers, and running exports can be ended', async () => {
  mutate('Title', (project, sequence) => {
    // The title borrows the first graphic of the project, and the first clip on the track is then
    // pointed at it.
    addItemToBin({ project }, { id: 'title', kind: 'graphic', name: 'Title', parentId: null, createdAt: 0, graphicId: Object.keys(project.graphics)[0] });
    sequence!.videoTracks[0]!.clips[0]!.itemId = 'title';
  });
  await showPanel('properties');
  expect(shown()).toContain(t('{count} layer(s) · {width}×{height}', { count: 1, width: '1920', height: '1080' }));
  clearPage();
  set({ exportJobs: [job('rendering', 0.996), job('done', 1)] });
  await showPanel('progress');
  // A progress of 0.996 is rounded to whole percent, which gives 100 although the job still runs.
  expect(document.querySelector('[role="progressbar"]')!.ariaValueNow).toBe('100');
  await userEvent.click(button(t('Cancel')));
  // One request goes out and names only the running job; the finished one has nothing to cancel.
  expect(main.payloads('sx:exports.cancel')).toEqual([['rendering']]);
  undo();
});
