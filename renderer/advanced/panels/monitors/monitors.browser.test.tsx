/*
 * Runs the monitors in a real browser and checks them by what is seen and by the state behind it.
 * The test film has numbered frames, so numberOn can read from a canvas which frame was drawn. A
 * test opens a project, shows one or more monitors, changes the state or presses something, and
 * polls, as pictures arrive later than the change that asked for them. The store is shared by the
 * tests, which is why open puts the monitor settings, the focus and the trim back before each one.
 */
import { useLayoutEffect } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Rgb } from '../../../../src/core/color/looks';
import { createMarker } from '../../../../src/core/model/clip';
import { createSequence } from '../../../../src/core/model/sequence';
import type { Project } from '../../../../src/core/model/project';
import { addressOf, filmOf, middleOf, numberOn, testCache } from '../../../media/testing/files';
import { newEffect } from '../../../model/effects/effects';
import { overwriteEdit } from '../../../model/placing/sourceEdit';
import { enableMulticam, multicamAngleAt } from '../../../model/timeline/multicamAngles';
import { createMulticamSequence } from '../../../model/reshaping/multicamSequence';
import { addTestItem, layout, testClip } from '../../../model/timeline/testTimeline';
import type { GpuCompositor } from '../../../render/compositor';
import { takeKeys } from '../../../ui';
import { clearPage, show } from '../../../ui/testing';
import { setDragData } from '../../core/dragData';
import { openInSource } from '../../core/project/openInSource';
import { dispatch } from '../../core/registry/commands';
import { activeSequence, setPlayhead, touchProject } from '../../core/store/edits';
import { selectClips } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { usePlayhead } from '../../core/store/useApp';
import { projectMixer } from '../../media/files';
import { stop } from '../../media/transport';
import { cancelPicker, startPicker } from '../../core/store/windows';
import { openForTest } from '../../core/testing';
import '../../found';
import { monitorDrawer } from '../../media/playback/drawer';
import { playerOf } from '../../media/playback/players';
import type { MonitorKind } from './kinds';
import { Monitor } from './Monitor';
import monitorPanels from './monitors.panel';
import { changeMonitor } from '../../core/store/monitors';

/**
 * The whole panel for the source, for the test that needs its handling of Delete and not just the
 * monitor inside.
 */
const { 'source-monitor': SourceMonitor } = monitorPanels;
/**
 * Taken before a test has changed anything, so that open can put these settings back.
 */
const usual = getState().monitor;
/** Whether the film's file is where it was. */
let isThere = true;

/**
 * Replaces the project and answers requests for files. Both handlers look at isThere when they are
 * called, so a test can take the file away and bring it back while a monitor is open.
 */
function open(project: Project): void {
  isThere = true;
  openForTest(project, {
    'media:url': (path: string) => (isThere ? addressOf(path) : null),
    'sx:media.stamp': () => {
      // Fails as a file system does for a file that isn't there.
      if (!isThere) throw new Error('ENOENT');
      return 'as it was';
    },
  });
  // Settings changed by an earlier test, such as zoom or comparison, would otherwise carry over.
  set({ focusedPanel: 'program-monitor', monitor: usual, trimMode: null });
}

/**
 * Two clips of the same file: the first takes frames 0 to 49 and lies at 0, the second lies at 50
 * and shows 20 frames from number 10 on. Timeline frame 55 therefore shows number 15, and the film
 * ends at 70.
 */
const film = () => filmOf(testCache(), { name: 'numbered.mp4' }, { name: 'numbered.mp4', inPoint: 10, duration: 20 });
beforeEach(async () => {
  await page.viewport(900, 700);
  open((await film()).project);
});
afterEach(clearPage);

/**
 * Puts the monitors in equal columns of a fixed height. The data-kind attribute lets pictureOf
 * tell them apart.
 */
function showMonitor(...kinds: MonitorKind[]): void {
  const place = show(kinds.map((kind) => <div key={kind} data-kind={kind} style={{ display: 'grid' }}><Monitor kind={kind} /></div>));
  Object.assign(place.style, { display: 'grid', gridAutoFlow: 'column', gridAutoColumns: '1fr', height: '560px' });
}

/**
 * Null while that monitor has no picture, as with an empty source monitor.
 */
const pictureOf = (kind: MonitorKind) => document.querySelector<HTMLCanvasElement>(`[data-kind="${kind}"] canvas.monitor-picture`);
/**
 * Reads the number out of the drawn pixels again and again until it fits, so that decoding has
 * time to finish.
 */
const shows = (frame: number, kind: MonitorKind = 'program') => expect.poll(() => pictureOf(kind) && numberOn(pictureOf(kind)!)).toBe(frame);
/**
 * A string has to match the whole name. Transport buttons are found by a pattern instead, because
 * their names can end in the keys of their command.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' });

test('the program’s picture follows the playhead and edits, steps, plays, and goes on from wherever it is put', async () => {
  showMonitor('program');
  await shows(0);
  await button(/^Step forward/).click();
  await shows(1);
  // Five frames into the second clip, which starts at number 10: 10 + 5 = 15.
  setPlayhead(55);
  await shows(15);
  // One second and five frames at 25 frames a second is frame 30.
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Current time' }), '00:00:01:05');
  await userEvent.keyboard('{Enter}');
  await shows(30);

  await button(/^Play\/Stop/).click();
  // Beyond 33 the film is surely running and not just one late step ahead.
  await expect.poll(() => getState().playhead).toBeGreaterThan(33);
  // The playhead is moved while the film plays, and playback has to go on from there.
  setPlayhead(5);
  await expect.poll(() => getState().playhead).toBeGreaterThan(8);
  // Below 30 proves that it went on from 5: without the jump it would be past 33 by now.
  expect([getState().playback.playing, getState().playhead < 30]).toEqual([true, true]);
  // From 60 the film runs out at 70, its end, and stops by itself.
  setPlayhead(60);
  await expect.poll(() => getState().playback.playing).toBe(false);
  expect(getState().playhead).toBe(70);
});

test('a film of another shape is dark until its first picture is there: that of the film before isn\'t squeezed into its frame', async () => {
  // The address of slow.mp4 never arrives, so its first picture stays outstanding for the whole
  // test.
  openForTest(getState().project, { 'media:url': (path: string) => (path === 'slow.mp4' ? new Promise(() => undefined) : addressOf(path)) });
  showMonitor('program');
  setPlayhead(5);
  await shows(5);
  const { settings } = activeSequence()!;
  // The same settings with width and height exchanged make an upright frame.
  const upright = createSequence('Short', { ...settings, frameWidth: settings.frameHeight, frameHeight: settings.frameWidth });
  upright.videoTracks[0]!.clips = [testClip(0, 50, { itemId: 'slow' })];
  // The item, the new sequence and the change to it are made in one step, so the monitor goes
  // straight from the old film to the new one.
  touchProject((project, sequence) => {
    addTestItem({ project, sequence: sequence! }, { id: 'slow', media: { ...Object.values(project.items).find(({ media }) => media)!.media!, path: 'slow.mp4' } });
    project.sequences[upright.id] = upright;
    project.activeSequenceId = upright.id;
  });
  // A width of 2 pixels shows that the canvas no longer holds the picture of the film before.
  await expect.poll(() => pictureOf('program')!.width).toBe(2);
});

test('what is marked plays again and again while the monitors loop, else up to its last frame', async () => {
  showMonitor('program');
  setPlayhead(20);
  await dispatch('markers.markIn');
  setPlayhead(27);
  await dispatch('markers.markOut');
  await dispatch('playback.loop');
  const seen = new Set<number>();
  await dispatch('playback.playInToOut');
  let starts = 0;
  // A playhead that is lower than at the last look means a new start. Three of them are enough,
  // and the deadline of ten seconds keeps a film that doesn't loop from hanging the test.
  for (let last = 0, end = Date.now() + 10_000; starts < 3 && Date.now() < end; last = getState().playhead) {
    await new Promise(requestAnimationFrame);
    seen.add(getState().playhead);
    if (getState().playhead < last) starts++;
  }
  await dispatch('playback.playStop');
  // The out mark at 27 is itself played, so frames from 20 up to 27 may be seen, and 28 may not.
  expect([starts, Math.min(...seen) >= 20, Math.max(...seen) < 28]).toEqual([3, true, true]);
  // The command switches looping off again, and now the film halts on the marked last frame.
  await dispatch('playback.loop');
  await dispatch('playback.playInToOut');
  await expect.poll(() => getState().playback.playing).toBe(false);
  expect(getState().playhead).toBe(27);
});

test('the shuttle keys play backwards, faster and not at all, and the picture follows', async () => {
  showMonitor('program');
  setPlayhead(45);
  await shows(45);
  const rate = () => getState().playback.rate;
  // Checks the rate in the state and the words in the monitor together.
  const goesLeftAt = async (expected: number) => {
    await dispatch('playback.shuttleLeft');
    expect(rate()).toBe(expected);
    await expect.element(page.getByText(`${expected}×`, { exact: true })).toBeVisible();
  };
  await goesLeftAt(-0.5);
  // The slower the machine, the fewer pictures; each is earlier in the film than the one before.
  const seen = new Set<number>();
  // Gathers three different pictures, however long a slow machine needs for them, up to ten
  // seconds.
  for (const end = Date.now() + 10_000; seen.size < 3 && Date.now() < end;) {
    await new Promise(requestAnimationFrame);
    seen.add(numberOn(pictureOf('program')!));
  }
  // A set keeps the order in which its members came, so sorting them downwards changes nothing if
  // the film ran backwards.
  expect([...seen]).toEqual([...seen].sort((a, b) => b - a));
  expect(seen.size).toBe(3);
  await goesLeftAt(-1);
  await goesLeftAt(-2);
  // Played backwards, the film arrives at frame 0, stops there and has the rate 0.
  await expect.poll(() => [getState().playback.playing, getState().playhead, rate()]).toEqual([false, 0, 0]);
  await shows(0);
  // From a standstill the presses go from 0.5 up to 16, and the last one shows that 16 is the
  // limit.
  for (const expected of [0.5, 1, 2, 4, 8, 16, 16]) {
    await dispatch('playback.shuttleRight');
    expect(rate()).toBe(expected);
  }
  await dispatch('playback.shuttleStop');
  expect(rate()).toBe(0);
});

test('the source monitor shows an item at its own rate and size, moves with the program when ganged, and can be dragged', async () => {
  const [item] = Object.values(getState().project.items).filter(({ kind }) => kind === 'media');
  showMonitor('source', 'program', 'reference');
  // No item is open yet, so there is no canvas at all.
  expect(pictureOf('source')).toBe(null);
  openInSource(item!.id);
  await shows(0, 'source');
  await expect.poll(() => page.getByRole('combobox', { name: 'Source clip' }).element().textContent).toContain('numbered.mp4');
  // The reference monitor shares the program's target and moves with its playhead.
  setPlayhead(10);
  await shows(10, 'reference');
  // Buttons are found in the order of the monitors, so the first is the source's and the second
  // the program's.
  await button('Gang').first().click();
  // One step in the program takes both along: the source goes from 0 to 1 and the program from 10
  // to 11.
  await button(/^Step forward/).nth(1).click();
  await shows(1, 'source');
  await shows(11);
  await button(/^Go to Out/).first().click();
  // Commands go by the focused panel, so the end that is meant next is that of the source.
  set({ focusedPanel: 'source-monitor' });
  await dispatch('playback.goToEnd');
  // The last picture is number 49, as the count starts at 0.
  await shows(49, 'source');

  const data = new DataTransfer();
  // The event bubbles from the canvas to the frame around it, which is what has the drag handler.
  pictureOf('source')!.dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer: data }));
  expect(data.getData('application/x-corvel-source')).toBe(item!.id);
});

test('an item that is dragged into the source monitor is shown there; a bin isn\'t taken', async () => {
  const { items, rootBinId } = getState().project;
  const item = Object.values(items).find(({ kind }) => kind === 'media')!;
  showMonitor('source', 'program');
  // The result of dispatchEvent is false if a handler prevented the default, which is how a
  // monitor takes a drop. True means that nobody took it.
  const drop = (kind: MonitorKind, id: string) => {
    const dataTransfer = new DataTransfer();
    setDragData({ dataTransfer }, 'item', id);
    return document.querySelector(`[data-kind="${kind}"] .monitor-area`)!.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }));
  };
  // The bin is refused by the source monitor and the item by the program, so no item is open
  // afterwards.
  expect([drop('source', rootBinId), drop('program', item.id), getState().source.itemId]).toEqual([true, true, null]);
  // The list is worked out from left to right, so the state is read after the drop.
  expect([drop('source', item.id), getState().source.itemId]).toEqual([false, item.id]);
  await shows(0, 'source');
});

test('Delete takes a clip that was opened in the source monitor, and none that was selected before other footage was', async () => {
  const { project, sequence } = await film();
  addTestItem({ project, sequence }, { id: 'other', kind: 'offline' });
  open(project);
  const heard: string[] = [];
  // Listens behind the panel and writes down the keys that get through to the application.
  const stopListening = takeKeys('application', ({ key }) => heard.push(key) > 0);
  show(<SourceMonitor />);
  const [clip] = sequence.videoTracks[0]!.clips;
  // This selection is older than what is opened below, which is the case that matters for Delete.
  selectClips([clip!.id]);
  for (const itemId of ['other', clip!.itemId!]) {
    openInSource(itemId);
    await userEvent.keyboard('{Delete}');
    // With other footage open, Delete doesn't get through, so the clip selected before is spared.
    // With the clip's own item open it does, and is heard once.
    expect(heard).toEqual(itemId === 'other' ? [] : ['Delete']);
  }
  stopListening();
});

test('of an item that is only heard, the source monitor shows how loud it is, and a press moves the playhead there', async () => {
  const { project } = await film();
  const [item] = Object.values(project.items).filter(({ media }) => media);
  // Without its video description the item counts as sound only.
  delete item!.media!.video;
  open(project);
  set({ source: { ...getState().source, itemId: item!.id, playhead: 0 } });
  showMonitor('source');
  // A path that begins with a drawn point shows that the waveform has been worked out and isn't
  // just an empty frame.
  await expect.poll(() => document.querySelector('.monitor-sound .media-wave path')?.getAttribute('d')).toMatch(/^M1 /);
  // The click lands in the middle of the scrubber, far beyond frame 5.
  await userEvent.click(document.querySelector('.monitor-sound .monitor-scrubber')!);
  expect(getState().source.playhead).toBeGreaterThan(5);
});

test('an eyedropper takes the colour that is seen under the pointer, once', async () => {
  const { project, sequence } = await film();
  addTestItem({ project, sequence }, { id: 'matte', kind: 'color-matte', color: '#ff8040' });
  // One matte fills the whole picture, so it doesn't matter where exactly the pointer lands.
  sequence.videoTracks[0]!.clips = [testClip(0, 100, { itemId: 'matte' })];
  open(project);
  showMonitor('program');
  // The colour #ff8040 is 255, 128 and 64. Waiting for it makes sure there is a picture to pick
  // from.
  await expect.poll(() => pictureOf('program') && middleOf(pictureOf('program')!)).toEqual([255, 128, 64]);
  const picked: Rgb[] = [];
  const target = { projectId: project.id, sequenceId: sequence.id, clipId: '', itemId: '', scope: 'clip', effectId: null } as const;
  startPicker({ id: 'wb', hint: 'Click a grey', target, onPick: (color) => { picked.push(color); } });
  await expect.element(page.getByText('Click a grey')).toBeVisible();
  // The second press finds no picker any more and has to change nothing.
  for (let press = 0; press < 2; press++) await userEvent.click(pictureOf('program')!.parentElement!);
  // The colour arrives in parts of 1, so 128 becomes 128 / 255. One entry in the list proves that
  // it was taken once.
  await expect.poll(() => [picked, getState().picker]).toEqual([[[1, 128 / 255, 64 / 255]], null]);
});

test('a picture shows one channel, its safe margins, and grows beyond its area', async () => {
  const { project, sequence } = await film();
  addTestItem({ project, sequence }, { id: 'matte', kind: 'color-matte', color: '#ff8040' });
  sequence.videoTracks[0]!.clips = [testClip(0, 100, { itemId: 'matte' })];
  open(project);
  showMonitor('program');
  const middle = () => pictureOf('program') && middleOf(pictureOf('program')!);
  await expect.poll(middle).toEqual([255, 128, 64]);
  changeMonitor({ displayMode: 'green' });
  // Red and blue go to 0, and green keeps its 128.
  await expect.poll(middle).toEqual([0, 128, 0]);
  changeMonitor({ displayMode: 'composite', safeMargins: true });
  // The matte's blue is 64, so a value above 80 in the middle means that something brighter is
  // drawn over it.
  await expect.poll(() => middle()![2]).toBeGreaterThan(80);
  const { width } = pictureOf('program')!.getBoundingClientRect();
  changeMonitor({ zoom: 2 });
  // Measured against the width before, which makes the test independent of how large the monitor
  // is.
  await expect.poll(() => pictureOf('program')!.getBoundingClientRect().width).toBeCloseTo(2 * width, 0);
  const stage = document.querySelector('.monitor-stage')!;
  expect(stage.scrollWidth).toBeGreaterThan(stage.clientWidth);
  // The precision of -1 allows a difference of up to 5 pixels, enough for rounding.
  expect(stage.scrollLeft).toBeCloseTo((stage.scrollWidth - stage.clientWidth) / 2, -1);
  changeMonitor({ zoom: 0.5 });
  await expect.poll(() => pictureOf('program')!.getBoundingClientRect().width).toBeLessThan(width);
});

test('what was rendered is shown from its file, and the film itself where that can’t be read', async () => {
  // The rendered file covers the timeline from 52 up to, but not including, 60.
  const setRendered = (file: string) => touchProject((_, sequence) => { sequence!.renderedRanges = [{ start: 52, end: 60, file }]; });
  showMonitor('program');
  setPlayhead(55);
  await shows(15);
  setRendered('/numbered.mp4');
  // The file begins where the range does, so frame 55 is its number 55 - 52 = 3.
  await shows(3);
  setPlayhead(60);
  // Frame 60 lies just behind the range and comes from the film again: 10 + 10 = 20.
  await shows(20);
  setPlayhead(55);
  await shows(3);
  // This file can't be read, so the monitor falls back to the film's own 15 instead of staying
  // dark.
  setRendered('/gone.mp4');
  await shows(15);
  // An earlier failure of another file must not keep this one from being used.
  setRendered('/numbered.mp4');
  await shows(3);
});

test('the processor draws the monitors where the project chose it, and says what it leaves out', async () => {
  const { project, sequence } = await film();
  // Has the processor draw instead of the graphics card.
  project.settings.rendererOverride = 'software';
  // A lens flare is an effect that this way of drawing leaves out, so the note below the picture
  // has something to name.
  sequence.videoTracks[0]!.clips[0]!.effects.push({ id: 'fx', effectId: 'lens-flare', name: '', enabled: true, params: {} });
  open(project);
  showMonitor('program');
  await shows(0);
  setPlayhead(7);
  await shows(7);
  await expect.element(page.getByText('Software preview skips: Lens Flare')).toBeVisible();
});

test('the picture returns by itself when the graphics card was lost', async () => {
  showMonitor('program');
  setPlayhead(4);
  await shows(4);
  const { canvas } = monitorDrawer() as GpuCompositor;
  // The extension lets a test lose and restore the drawing context on purpose.
  const card = (canvas.getContext('webgl2') as WebGL2RenderingContext).getExtension('WEBGL_lose_context')!;
  card.loseContext();
  // The browser reports the loss later than the call, so the listener is still in time here.
  await new Promise((lost) => { canvas.addEventListener('webglcontextlost', lost, { once: true }); });
  // The playhead moves while nothing can be drawn, and this frame has to appear after the return
  // without being asked for again.
  setPlayhead(9);
  await new Promise((wait) => { setTimeout(wait, 100); });
  card.restoreContext();
  await shows(9);
  // A further step shows that drawing goes on as usual, beyond the one picture that was made up
  // for.
  setPlayhead(11);
  await shows(11);
});

test('a missing file is named, and its picture returns with it', async () => {
  isThere = false;
  showMonitor('program');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not decode frame 0 of numbered.mp4. Check that the media is available.');
  isThere = true;
  // Nothing but the file changes here, so the monitor has to try again by itself. That may take a
  // while, hence the longer limit.
  await expect.poll(() => numberOn(pictureOf('program')!), { timeout: 10_000 }).toBe(0);
  setPlayhead(3);
  await shows(3);
  // The message goes once a picture could be decoded.
  expect(page.getByRole('alert').elements()).toEqual([]);
});

test('a sound returns with its file, also through an effect of its track', async () => {
  showMonitor('program');
  // A delay on the track has the sound go through an effect, which must not hold on to the silence
  // from when the file was missing.
  touchProject((_, sequence) => { for (const track of sequence!.audioTracks) track.inserts = [newEffect('delay')]; });
  // Renders a short piece and looks for a sample that isn't 0. A render that gives nothing counts
  // as silence too.
  const isHeard = async () => (await projectMixer.render({ project: getState().project, sequence: activeSequence()! }, 0, 20))?.channels[0]!.some((sample) => sample !== 0) === true;
  isThere = false;
  // The lost file is also named in the state, and the set is replaced rather than changed, so that
  // those who compare it notice.
  set({ lostFiles: new Set(['numbered.mp4']) });
  expect(await isHeard()).toBe(false);
  isThere = true;
  set({ lostFiles: new Set() });
  expect(await isHeard()).toBe(true);
});

test('a frame is compared with another, and equal ones look alike', async () => {
  showMonitor('program');
  setPlayhead(12);
  await shows(12);
  // The reference frame is still the usual one, which is frame 0.
  changeMonitor({ comparison: 'vertical-split' });
  const reference = () => document.querySelector<HTMLCanvasElement>('.monitor-reference canvas');
  await expect.poll(() => reference() && numberOn(reference()!)).toBe(0);
  await expect.element(page.getByText('Reference (frame 0)')).toBeVisible();
  changeMonitor({ referenceFrame: 12 });
  await expect.poll(() => numberOn(reference()!)).toBe(12);
  // Joins the bytes of all pixels into one string, so that two pictures can be compared by a
  // single test.
  const pixels = (canvas: HTMLCanvasElement) => canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data.join();
  expect(pixels(reference()!) === pixels(pictureOf('program')!)).toBe(true);

  // Nobody picks a colour that they don't see.
  startPicker({ id: 'wb', hint: '', target: { projectId: '', sequenceId: '', clipId: '', itemId: '', scope: 'clip', effectId: null }, onPick: () => undefined });
  // While a colour is picked the comparison is taken away, and it returns when the picker is
  // cancelled.
  await expect.poll(reference).toBeNull();
  cancelPicker();
  await expect.poll(reference).not.toBeNull();

  // Also where pixels are seen wider than high.
  touchProject((_, sequence) => { sequence!.settings.pixelAspect = { num: 4, den: 3 }; });
  changeMonitor({ comparison: 'side-by-side' });
  const shape = (canvas: HTMLCanvasElement) => canvas.clientWidth / canvas.clientHeight;
  // The frame of 16 by 9 is stretched by the pixels' 4 by 3, which gives about 2.37.
  await expect.poll(() => shape(reference()!)).toBeCloseTo(16 / 9 * 4 / 3, 1);
  // Both pictures have to be stretched alike, or they couldn't be compared.
  expect(shape(pictureOf('program')!)).toBeCloseTo(shape(reference()!), 1);
});

test('a cut is trimmed by keys that nobody else gets meanwhile, and its sound with it', async () => {
  const { project, sequence } = await film();
  // Picture and sound that start together get the same link, so a trim of the one takes the other
  // along.
  for (const track of [...sequence.videoTracks, ...sequence.audioTracks]) for (const clip of track.clips) clip.linkId = String(clip.start);
  open(project);
  showMonitor('program');
  set({ focusedPanel: 'timeline' });
  setPlayhead(50);
  await dispatch('sequence.trimEdit');
  const side = (name: string) => page.getByRole('img', { name }).element() as HTMLCanvasElement;
  // Before the trim, the first clip ends with number 49 and the second begins with number 10.
  await expect.poll(() => [numberOn(side('Outgoing')), numberOn(side('Incoming'))]).toEqual([49, 10]);
  // Adds up to -6: five back with Shift, one back, one forward and one back again. K alone adds
  // nothing.
  await userEvent.keyboard('{Shift>}j{/Shift}jl{ArrowLeft}k');
  // The outgoing side follows the keys before anything is applied: 49 - 6 = 43.
  await expect.poll(() => numberOn(side('Outgoing'))).toBe(43);
  // Neither K nor the arrow has reached the transport, so nothing plays and the playhead is where
  // it was.
  expect([getState().playback.playing, getState().playhead]).toEqual([false, 50]);
  await userEvent.keyboard('{Enter}');
  const tracks = () => {
    const now = activeSequence()!;
    return [now.videoTracks[0]!, now.audioTracks[0]!].map(({ name }) => layout({ project: getState().project, sequence: now }, name).join(' '));
  };
  expect([getState().trimMode, getState().statusText]).toEqual([null, 'Ripple trim, outgoing: -6 frames']);
  // The next T means the next cut.
  expect(getState().focusedPanel).toBe('timeline');
  // The first clip ends at 44 instead of 50, and the second moves up to 44 with its 20 frames and
  // its start at number 10 unchanged. The sound matches.
  expect(tracks()).toEqual(['0-44@0 44-64@10', '0-44@0 44-64@10']);
  await dispatch('sequence.trimEdit');
  // The keys that trim selected clips go for the cut as well, and leave those alone.
  selectClips([sequence.videoTracks[0]!.clips[0]!.id]);
  await dispatch('timeline.trimBackFive');
  // The step is in the trim's delta, and the track is as it was, because nothing has been applied.
  expect([getState().trimMode?.delta, tracks()[0]]).toEqual([-5, '0-44@0 44-64@10']);
  // Who chose something elsewhere meanwhile goes on there.
  set({ focusedPanel: 'project' });
  // Escape drops the trim, so the steps taken so far leave no trace in the track.
  await userEvent.keyboard('{ArrowRight}{Escape}');
  expect([getState().trimMode, tracks()[0], getState().focusedPanel]).toEqual([null, '0-44@0 44-64@10', 'project']);
  // A clip that is split meanwhile ends elsewhere.
  await dispatch('sequence.trimEdit');
  setPlayhead(20);
  await dispatch('sequence.addEdit');
  // The first clip now ends at 20 and no longer at the cut, so the trim ends by itself.
  await expect.poll(() => getState().trimMode).toBeNull();
});

test('whoever works by keyboard chooses how to trim, and ends it by Enter', async () => {
  const { project } = await film();
  open(project);
  showMonitor('program');
  set({ focusedPanel: 'timeline' });
  // Tab marks the person as somebody who walks by keyboard, on which the monitor's taking of the
  // focus depends.
  await userEvent.keyboard('{Tab}');
  setPlayhead(50);
  await dispatch('sequence.trimEdit');
  await expect.element(page.getByRole('region', { name: 'Trim Edit' })).toHaveFocus();
  // Two tabs go past the side to the kind of trim, the arrow moves on from Ripple to Rolling, and
  // the two presses of J take two frames back.
  await userEvent.keyboard('{Tab}{Tab}{ArrowRight}jj{Enter}');
  expect([getState().trimMode, getState().statusText]).toEqual([null, 'Rolling trim, outgoing: -2 frames']);
});

test('a trim takes the keys, tells what buttons do and plays its cut as the preferences say', async () => {
  const { project } = await film();
  open(project);
  showMonitor('program');
  const before = getState().prefs;
  // Switches off the move of the focus and the tips, and sets one second of film before and after
  // the cut.
  set({ prefs: { ...before, trim: { ...before.trim, focusFollowsTrimSelection: false, showDetailedTooltips: false, dynamicTrimmingPreroll: 1, dynamicTrimmingPostroll: 1 } }, focusedPanel: 'timeline' });
  setPlayhead(5);
  await dispatch('sequence.trimEdit');
  const { cutAt } = getState().trimMode!;
  // The focus stays in the timeline and the button carries no tip.
  expect([getState().focusedPanel, (page.getByRole('button', { name: '+5' }).element() as HTMLElement).dataset.tip]).toEqual(['timeline', undefined]);
  await userEvent.keyboard('{Shift>}k{/Shift}');
  // One second before the cut is 25 frames, and the start can't lie before frame 0.
  await expect.poll(() => getState().playhead).toBeGreaterThanOrEqual(Math.max(0, cutAt - 25));
  expect(getState().playback.playing).toBe(true);
  // Stopped here, since playback would otherwise run on into the next test.
  stop();
  await userEvent.keyboard('{Escape}');
  set({ prefs: before });
});

/** A film of two cameras, both shown in the monitor. */
async function openCameras() {
  const { project, sequence } = await film();
  // The usual clips are cleared away, so the multi-camera clip is alone in the sequence.
  for (const track of [...sequence.videoTracks, ...sequence.audioTracks]) track.clips = [];
  const [camera] = Object.values(project.items).filter(({ kind }) => kind === 'media');
  // The second camera uses the same file with a marker at frame 10. Its number then tells by how
  // much the two are apart.
  project.items.second = { ...camera!, id: 'second', name: 'second', markers: [createMarker({ start: 10 })] };
  // Lines the cameras up by their markers, which puts the second ten frames ahead of the first.
  const { item } = createMulticamSequence({ project, sequence }, [camera!.id, 'second'], { syncPoint: 'clip-marker' });
  // Places the picture alone at frame 0 and has the new clip in created, for the tests to find it
  // again.
  const { created } = overwriteEdit({ project, sequence }, { itemId: item.id, takeVideo: true, takeAudio: false }, { at: 0 });
  enableMulticam(created[0]!, 2);
  open(project);
  changeMonitor({ multicamView: true });
  return { camera, created };
}

test('cameras go with their clip while another panel follows the playhead', async () => {
  await openCameras();
  const Timeline = () => {
    const playhead = usePlayhead();
    // Sets the state in a layout effect, which falls in the same moment in which the tiles are
    // taken away. A tile that still followed the store then would reach for a canvas that is gone.
    useLayoutEffect(() => set(({ timelineView }) => ({ timelineView: { ...timelineView, scroll: playhead } })), [playhead]);
    return <output>{playhead}</output>;
  };
  const place = show(<><Monitor kind="program" /><Timeline /></>);
  const cameras = () => place.querySelectorAll('.monitor-cameras canvas').length;
  await expect.poll(cameras).toBe(2);
  // Far behind the end of the clip there is no camera to show.
  setPlayhead(500);
  await expect.poll(cameras).toBe(0);
  expect(place.querySelector('output:last-child')?.textContent).toBe('500');
});

test('a low monitor shows each camera whole', async () => {
  await openCameras();
  const place = show(<Monitor kind="program" />);
  place.style.height = '230px';
  // Measures how far a canvas sticks out below its button; 0 means that it ends exactly with it.
  const cutOff = () => [...place.querySelectorAll('.monitor-cameras canvas')].map((canvas) => canvas.getBoundingClientRect().bottom - canvas.parentElement!.getBoundingClientRect().bottom);
  await expect.poll(cutOff).toEqual([0, 0]);
});

test('cameras run in step in their tiles, and a click cuts to one', async () => {
  const { camera, created } = await openCameras();
  showMonitor('program');
  const tiles = () => [...document.querySelectorAll<HTMLCanvasElement>('.monitor-cameras canvas')].map(numberOn);
  // The first camera is at 20 - 10 = 10, the second at 20.
  setPlayhead(20);
  // The second camera was switched on ten frames earlier.
  await expect.poll(tiles).toEqual([10, 20]);
  await shows(10);
  // The cut is made at the playhead, frame 20, to the second camera.
  await button(/^2\. second/).click();
  await shows(20);
  expect(getState().selection.focusedClipId).toBe(created[0]!.id);
  // Frame 15 lies before that cut and still belongs to the first camera, which is at 15 - 10 = 5
  // there.
  setPlayhead(15);
  await shows(5);
  // Of two clips over each other, as a dancer and her mirrored double, the selected one.
  touchProject((_, cut) => { cut!.videoTracks.push({ ...cut!.videoTracks[0]!, id: 'above', index: 1, clips: [{ ...created[0]!, id: 'double' }] }); });
  selectClips(['double']);
  await button(/^2\. second/).click();
  // At frame 15 the lower clip keeps the first camera, and just the selected double above it has
  // gone over to the second.
  expect(activeSequence()!.videoTracks.flatMap(({ clips }) => clips).map((clip) => multicamAngleAt(clip, 15))).toEqual([0, 1]);
  // The first one isn't running yet.
  setPlayhead(5);
  const first = page.getByRole('group', { name: 'Cameras' }).getByRole('button').first();
  await expect.poll(() => getComputedStyle(first.element().querySelector('canvas')!).visibility).toBe('hidden');
  // The tile without a picture still tells which camera it is, by what that camera filmed.
  expect(first.element().textContent).toBe(`1. ${camera!.name}`);
});

test('scopes measure what the monitor shows', async () => {
  showMonitor('program');
  setPlayhead(7);
  await shows(7);
  // Asks for a picture 80 pixels wide; at 16 to 9 that is 45 high.
  const image = await playerOf('program').measure(80);
  expect([image!.width, image!.height]).toEqual([80, 45]);
  // The measured pixels are put on a canvas of their own so that numberOn can read them like a
  // monitor's picture.
  const canvas = new OffscreenCanvas(80, 45);
  canvas.getContext('2d')!.putImageData(image!, 0, 0);
  expect(numberOn(canvas)).toBe(7);
});
