import axe from 'axe-core';
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createMarker } from '../../../../src/core/model/clip';
import { pretendMain } from '../../../bridge/testing';
import { forgetThumbnails } from '../../../media/strips/thumbnails';
import { addTestItem } from '../../../model/timeline/testTimeline';
import { deleteTracks } from '../../../model/timeline/tracks';
import { applyTransition } from '../../../model/timeline/transitions';
import { createGraphic, createLayer } from '../../../model/titles/graphic';
import { placeTitle } from '../../../model/titles/placeTitle';
import { SCROLL_ZONE, walkTo } from '../../../ui';
import { layoutFaults } from '../../../ui/layoutFaults';
import type { Point } from '../../../ui/testing';
import { clearPage, drag, HELD, mouse, WHOLE_PAGE } from '../../../ui/testing';
import { editTitle, typing } from '../../core/commands/addTitle';
import { typedCaption } from '../../core/commands/typeCaption';
import { commandEnabled, dispatch } from '../../core/registry/commands';
import { mutate, replaceProject, setPlayhead, touchProject } from '../../core/store/edits';
import { selectClips, setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { closeDialog } from '../../core/store/windows';
import '../../found';
import { createCaptionTrack } from '../../interchange/captions/captionTrack';
import { LanesPicture } from './picture/lanesPicture';
import { Words } from './picture/words';
import { stage } from './stage';
import { at, film, lanes, openTimeline, SCALE, testCut } from './testing';
import { presentView } from './useLanesPicture';
import { scrollTo } from './view';

const selected = () => getState().selection.clipIds.toSorted().join();
const openMenuAt = ({ x, y }: Point) =>
  document.querySelector('.tracks-lanes')!.dispatchEvent(new MouseEvent('contextmenu', { clientX: x, clientY: y, bubbles: true, cancelable: true }));

beforeEach(() => page.viewport(1280, 720));
afterEach(clearPage);

test.each(['dark', 'light'])('everyone can use it, in the %s theme', async (theme) => {
  document.documentElement.dataset.theme = theme;
  openTimeline(testCut(100, 60));
  await expect.poll(() => document.querySelector('[data-thing]')).toBeTruthy();
  const { violations } = await axe.run(WHOLE_PAGE);
  expect(violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html}`))).toEqual([]);
  expect(layoutFaults()).toEqual([]);
});

test.each(['Mountains and lakes', 'رحلتنا إلى بانكوك'])('"%s" has the dots where its words go on, if there is no room for all', (name) => {
  const context = new OffscreenCanvas(200, 40).getContext('2d')!;
  context.font = '20px sans-serif';
  const cut = new Words(context).cut(name, 100);
  const drawnIn = (direction: CanvasDirection, text: string) => {
    Object.assign(context, { direction, textAlign: 'left' }).clearRect(0, 0, 200, 40);
    context.fillText(text, 0, 30);
    return context.getImageData(0, 0, 200, 40).data.join();
  };
  const plain = cut.replace(/[^…]*$/, '');
  expect(plain.length).toBeGreaterThan(3);
  expect(drawnIn('ltr', cut) === drawnIn(name.startsWith('M') ? 'ltr' : 'rtl', plain)).toBe(true);
});

test('a press selects a picture with its sound; a rectangle selects what it crosses, a click beside everything nothing', async () => {
  openTimeline(testCut(100, 60, 40));
  await drag(at(50, 'V1'));
  expect([selected(), getState().selection.focusedClipId]).toEqual(['a audio,a video', 'a video']);
  await mouse('mousePressed', at(130, 'A1'), HELD.shift);
  await mouse('mouseReleased', at(130, 'A1'), HELD.shift);
  expect(selected()).toBe('a audio,a video,b audio,b video');
  // The others stay until it is clear that nothing is dragged.
  await mouse('mousePressed', at(50, 'V1'));
  expect(getState().selection.clipIds.length).toBe(4);
  await mouse('mouseReleased', at(50, 'V1'));
  expect(selected()).toBe('a audio,a video');
  await drag(at(220, 'A2'), at(150, 'A1'));
  expect(selected()).toBe('b audio,b video,c audio,c video');
  await drag(at(50, 'V2'));
  expect(selected()).toBe('');
  set({ tool: 'track-select-forward' });
  await drag(at(130, 'V1'));
  expect([selected(), getState().selection.focusedClipId]).toEqual(['b video,c video', 'b video']);
  expect(getState().statusText).toContain('Hold Shift');
});

test('a gap that is pressed is seen, and closed by Ripple Delete; no other one after it', async () => {
  const opened = testCut(100, 60, 40, 20);
  const [main, sounds] = [opened.sequence.videoTracks[0]!, opened.sequence.audioTracks[0]!];
  for (const { clips } of [main, sounds]) clips.splice(0, 4, clips[0]!, clips[2]!, { ...clips[3]!, start: 260 });
  openTimeline(opened);
  const starts = () => film().videoTracks[0]!.clips.map(({ start }) => start);
  await drag(at(130, 'V1'));
  expect([...presentView()!.landing]).toEqual([[main.id, [[100, 160]]]]);
  await dispatch('edit.rippleDelete');
  expect([starts(), presentView()!.landing.size]).toEqual([[0, 100, 200], 0]);
  await dispatch('edit.rippleDelete');
  expect([starts(), getState().toasts.at(-1)?.text]).toEqual([[0, 100, 200], 'Select a clip first.']);
  // Whatever fills or moves a gap lets go of it, and so does a clip that is selected.
  await drag(at(170, 'V1'));
  mutate('Fill', (_, sequence) => { sequence!.videoTracks[0]!.clips[1]!.duration = 60; });
  expect(presentView()!.landing.size).toBe(0);
  await drag(at(180, 'V1'));
  await drag(at(50, 'V1'));
  expect(presentView()!.landing.size).toBe(0);
});

test('of clips within a rectangle the main picture comes first, though others lie above it: the first one stays when they are synchronized', async () => {
  const opened = testCut(100, 60);
  const [main, above] = opened.sequence.videoTracks;
  above!.clips = main!.clips.splice(1);
  openTimeline(opened);
  await drag(at(220, 'A2'), at(50, 'V2'));
  expect(getState().selection.clipIds.slice(0, 2)).toEqual(['a video', 'b video']);
});

test('the razor says that it cuts a picture without its sound, which goes on when that piece is deleted', async () => {
  openTimeline(testCut(100, 100));
  set({ tool: 'razor' });
  await drag(at(50, 'V1'));
  expect([film().videoTracks[0]!.clips.length, film().audioTracks[0]!.clips.length, getState().statusText])
    .toEqual([3, 2, expect.stringContaining('Hold Shift to cut all tracks.')]);
  set({ tool: 'selection' });
});

test('who comes by keyboard selects a picture with its sound, too, and gathers several with Shift', async () => {
  openTimeline(testCut(100, 60, 40));
  await expect.poll(() => document.querySelector('[data-thing="b video"]')).toBeTruthy();
  walkTo(document.querySelector<HTMLElement>('[data-thing="b video"]'));
  await userEvent.keyboard('{Enter}');
  expect([selected(), getState().selection.focusedClipId]).toEqual(['b audio,b video', 'b video']);
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  expect([selected(), getState().selection.focusedClipId], 'nor do effects go to it').toEqual(['', null]);
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}{Tab}');
  expect([selected(), document.activeElement?.getAttribute('data-thing')]).toEqual(['b audio,b video', 'c video']);
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  expect(selected()).toBe('b audio,b video,c audio,c video');
});

test('Shift and a click gather clips, and let go of one that was gathered; a drag takes them all along', async () => {
  openTimeline(testCut(100, 60, 40));
  const press = async (frame: number, to = frame) => {
    await mouse('mouseMoved', at(frame, 'V1'), HELD.shift);
    await mouse('mousePressed', at(frame, 'V1'), HELD.shift);
    await mouse('mouseMoved', at(to, 'V1'), HELD.shift);
    await mouse('mouseReleased', at(to, 'V1'), HELD.shift);
    return selected();
  };
  await press(50);
  expect(await press(130)).toBe('a audio,a video,b audio,b video');
  expect(await press(50)).toBe('b audio,b video');
  await press(180);
  expect(await press(130, 150)).toBe('b audio,b video,c audio,c video');
});

test.each([['a click on', 101], ['trimming', 103]])('of all clips, %s the end of one leaves only that selected: short clips are nothing but ends', async (_, to) => {
  openTimeline(testCut(100, 2, 40));
  selectClips(['a video', 'a audio', 'b video', 'b audio', 'c video', 'c audio']);
  await drag(at(101, 'V1'), at(to, 'V1'));
  expect(selected()).toBe('b audio,b video');
});

test('layers stay selected while the clip of their title is, not when another is pressed', async () => {
  const film = testCut(100);
  const graphic = { ...createGraphic('Opening'), layers: [createLayer('text')] };
  const title = placeTitle(film, graphic, { at: 0, trackId: film.sequence.videoTracks[1]!.id })!;
  openTimeline(film);
  const layerIds = [graphic.layers[0]!.id];
  editTitle(title.id, graphic.id, layerIds[0]);
  await drag(at(20, 'V2'));
  expect(getState().selection).toMatchObject({ focusedClipId: title.id, layerIds });
  await drag(at(20, 'V1'));
  expect(getState().selection).toMatchObject({ focusedClipId: 'a video', layerIds: [] });
});

test('a clip that is chosen elsewhere comes into sight', async () => {
  const film = testCut(100);
  const highest = film.sequence.videoTracks.at(-1)!;
  const title = placeTitle(film, createGraphic('Opening'), { at: 0, trackId: highest.id })!;
  openTimeline(film, 200);
  const rows = document.querySelector('.tracks-rows')!;
  // All of its track is out of sight, or all but its lower edge.
  for (const hidden of [1000, highest.height - 2]) {
    flushSync(() => selectClips([]));
    rows.scrollTop = hidden;
    expect(rows.scrollTop).toBeGreaterThan(highest.height - 3);
    flushSync(() => selectClips([title.id]));
    await expect.poll(() => rows.scrollTop).toBe(0);
  }
  flushSync(() => touchProject((_, sequence) => {
    sequence!.captionTracks.push(createCaptionTrack({ cues: [{ id: 'said', start: 0, duration: 10, text: 'Hello' }] }));
  }));
  flushSync(() => setSelection({ cueIds: ['said'] }));
  await expect.poll(() => rows.scrollTop + rows.clientHeight).toBe(rows.scrollHeight);
});

test('Tab leads to tracks that are out of sight, past empty ones', async () => {
  const film = testCut(100);
  const highest = film.sequence.videoTracks.at(-1)!;
  placeTitle(film, createGraphic('Opening'), { at: 0, trackId: highest.id });
  openTimeline(film, 200);
  const rows = document.querySelector('.tracks-rows')!;
  rows.scrollTop = 1000;
  await expect.poll(() => document.querySelectorAll('[data-kind="clip"]').length).toBeGreaterThan(0);
  await userEvent.keyboard('{Tab}');
  walkTo(document.querySelector<HTMLElement>('[data-thing="a audio"]'));
  for (let step = 0; step < 2; step++) {
    await new Promise((wait) => { setTimeout(wait, 300); });
    await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  }
  expect(document.activeElement?.ariaLabel).toContain('Opening');
  await expect.poll(() => rows.scrollTop).toBe(0);
});

test('captions are named by their words, without the marks of their file', async () => {
  const opened = testCut(100);
  const text = '{\\an8}<font color="#ffff00">Hello</font>';
  opened.sequence.captionTracks.push(createCaptionTrack({ name: 'Said', cues: [{ id: 'said', start: 0, duration: 90, text }] }));
  openTimeline(opened, 1000);
  await expect.element(page.getByRole('button', { name: 'Hello', exact: true })).toBeInTheDocument();
});

test('Delete takes the caption that was pressed last, and no clip that was selected before', async () => {
  const opened = testCut(100);
  opened.sequence.captionTracks.push(createCaptionTrack({ name: 'Said', cues: [0, 50].map((start) => ({ id: `said ${start}`, start, duration: 20, text: 'Hello' })) }));
  openTimeline(opened, 1000);
  await drag(at(50, 'V1'));
  await drag(at(10, 'Said'));
  expect(getState().selection).toMatchObject({ clipIds: [], focusedClipId: null, cueIds: ['said 0'] });
  await dispatch('edit.clear');
  expect([film().captionTracks[0]!.cues.map(({ id }) => id), film().videoTracks[0]!.clips.length]).toEqual([['said 50'], 1]);
});

test('what the menu of a caption offers is for its own track', async () => {
  const opened = testCut(100);
  const tracks = ['English', 'French'].map((name) => createCaptionTrack({ name, cues: [{ id: name, start: 0, duration: 20, text: name }] }));
  opened.sequence.captionTracks.push(...tracks);
  openTimeline(opened, 1000);
  openMenuAt(at(10, 'French'));
  setPlayhead(50);
  await dispatch('sequence.captions.addCaption', getState().contextMenu!.target);
  expect(film().captionTracks.map(({ cues }) => cues.length)).toEqual([1, 2]);
});

test('Shift gathers captions, which then can be merged, and lets go of one that was gathered', async () => {
  const opened = testCut(100);
  opened.sequence.captionTracks.push(createCaptionTrack({ name: 'Said', cues: [0, 50].map((start) => ({ id: `said ${start}`, start, duration: 20, text: 'Hello' })) }));
  openTimeline(opened, 1000);
  await drag(at(10, 'Said'));
  const gathered = async (frame: number) => {
    for (const type of ['mouseMoved', 'mousePressed', 'mouseReleased'] as const) await mouse(type, at(frame, 'Said'), HELD.shift);
    return getState().selection.cueIds;
  };
  expect(await gathered(60)).toEqual(['said 0', 'said 50']);
  expect(await gathered(10)).toEqual(['said 50']);
});

test('captions are left out of the picture by the switch of their track', async () => {
  const film = testCut(100);
  film.sequence.captionTracks.push(createCaptionTrack({ name: 'Deutsch' }));
  openTimeline(film, 1000);
  const output = page.getByRole('group', { name: 'Deutsch' }).getByRole('button', { name: 'Toggle Track Output' });
  const isHidden = () => getState().project.sequences[film.sequence.id]!.captionTracks.at(-1)!.hidden;
  await output.click();
  expect([isHidden(), getState().dirty]).toEqual([true, true]);
  await output.click();
  expect(isHidden()).toBe(false);
});

test('the menu of a picture is for its sound too, and for all that are selected', async () => {
  openTimeline(testCut(100, 60));
  // Panels show a selected transition in place of a clip.
  setSelection({ transitionIds: ['dissolve'] });
  openMenuAt(at(50, 'V1'));
  expect([selected(), getState().selection]).toMatchObject(['a audio,a video', { focusedClipId: 'a video', transitionIds: [] }]);
  await drag(at(20, 'V2'), at(150, 'A1'));
  openMenuAt(at(130, 'V1'));
  expect([selected(), getState().selection.focusedClipId]).toEqual(['a audio,a video,b audio,b video', 'b video']);
});

test('Delete after the menu of a transition means that, and no clip that was selected before', async () => {
  const { project, sequence } = testCut(100, 60);
  const transition = applyTransition(sequence, { effectId: 'cross-dissolve', trackId: sequence.videoTracks[0]!.id, cutAt: 100, durationFrames: 20 })!;
  openTimeline({ project });
  await drag(at(50, 'V1'));
  openMenuAt(at(100, 'V1', 0.1));
  expect(getState().contextMenu?.target).toMatchObject({ transitionId: transition.id });
  await dispatch('edit.clear');
  expect([film().videoTracks[0]!.clips.length, film().videoTracks[0]!.transitions]).toEqual([2, []]);
});

test('the wheel scrolls along the film or the tracks, and zooms with Ctrl', async () => {
  openTimeline(testCut(100), 200);
  const clientX = lanes().left + 300;
  const turn = (deltaY: number, keys: WheelEventInit = {}) => flushSync(() => {
    document.querySelector('.tracks-lanes')!.dispatchEvent(new WheelEvent('wheel', { deltaY, clientX, bubbles: true, cancelable: true, ...keys }));
  });
  turn(120);
  turn(-50);
  expect(getState().timelineView.scroll).toBe(70);
  // The frame under the pointer stays there.
  turn(1, { ctrlKey: true });
  expect(getState().timelineView).toMatchObject({ scale: SCALE * 1.15, scroll: expect.closeTo(370 / 1.15 - 300) });
  for (let i = 0; i < 80; i++) turn(-1, { ctrlKey: true });
  expect(getState().timelineView).toMatchObject({ scale: 0.02, scroll: expect.closeTo(370 * SCALE / 0.02 - 300) });
  set(({ timelineView }) => ({ timelineView: { ...timelineView, scroll: 70 } }));
  const { prefs } = getState();
  set({ prefs: { ...prefs, general: { ...prefs.general, timelineMouseScrolling: 'vertical' } } });
  const rows = document.querySelector('.tracks-rows')!;
  rows.scrollTop = 0;
  turn(30);
  expect([getState().timelineView.scroll, rows.scrollTop]).toEqual([70, 30]);
  turn(30, { shiftKey: true });
  expect(getState().timelineView.scroll).toBe(100);
  set({ prefs });
});

test('in a low panel the first tracks of both kinds are in sight, and the rows stay where they are scrolled to', async () => {
  const opened = testCut(100);
  openTimeline(opened, 200);
  const rowTops = () => ['V1', 'A1'].map((name) => document.querySelector(`[role="group"][aria-label="${name}"]`)!.getBoundingClientRect().top - lanes().top);
  const [pictures, sounds] = rowTops() as [number, number];
  expect([pictures > -60, sounds < lanes().height]).toEqual([true, true]);
  document.querySelector('.tracks-rows')!.scrollTop += 20;
  await expect.poll(() => stage.get().top).toBe(document.querySelector('.tracks-rows')!.scrollTop);
  clearPage();
  openTimeline(opened, 200);
  expect([rowTops(), stage.get().top]).toEqual([[pictures - 20, sounds - 20], document.querySelector('.tracks-rows')!.scrollTop]);
  // Maximised, the panel has room for all tracks.
  const panel = document.querySelector('main')!;
  panel.style.height = '900px';
  await expect.poll(() => stage.get().top).toBe(0);
  panel.style.height = '200px';
  await expect.poll(rowTops).toEqual([pictures - 20, sounds - 20]);
});

test('each sequence keeps its place, a new one is shown at its playhead, and a playhead that jumps out of sight is followed', async () => {
  const opened = testCut(9000);
  const { project, sequence } = opened;
  project.sequences.other = { ...testCut(9000).sequence, id: 'other', playhead: 8000 };
  openTimeline(opened);
  await expect.poll(() => stage.get().width).toBeGreaterThan(0);
  const show = (id: string) => flushSync(() => touchProject((draft) => { draft.activeSequenceId = id; }));
  const isSeen = () => at(getState().playhead, 'V1').x > lanes().left && at(getState().playhead, 'V1').x < lanes().right;
  flushSync(() => scrollTo(5000));
  show('other');
  expect([getState().playhead, getState().timelineView.scale, isSeen()]).toEqual([8000, 2, true]);
  show(sequence.id);
  expect(getState().timelineView).toMatchObject({ scale: SCALE, scroll: 5000 });
  flushSync(() => setPlayhead(7000));
  expect(isSeen()).toBe(true);
});

test('a film that comes back with its playhead elsewhere is shown there', async () => {
  const opened = testCut(9000);
  const { project, sequence } = opened;
  openTimeline(opened);
  await expect.poll(() => stage.get().width).toBeGreaterThan(0);
  flushSync(() => scrollTo(5000));
  const comesBackAt = (playhead: number) => {
    flushSync(() => replaceProject({ ...project, sequences: { [sequence.id]: { ...sequence, playhead } } }));
    const { x } = at(getState().playhead, 'V1');
    return [getState().playhead, x > lanes().left && x < lanes().right];
  };
  expect([comesBackAt(100), comesBackAt(8000)]).toEqual([[100, true], [8000, true]]);
});

test('a short copy of a long film is in sight when it is opened after that', async () => {
  const long = testCut(9000);
  openTimeline(long);
  await expect.poll(() => stage.get().width).toBeGreaterThan(0);
  flushSync(() => scrollTo(5000));
  const { sequence } = long;
  const short = { ...sequence, videoTracks: testCut(100).sequence.videoTracks, audioTracks: [] };
  flushSync(() => replaceProject({ ...long.project, id: 'copy', sequences: { [sequence.id]: short } }));
  expect([getState().project.id, getState().timelineView.scroll]).toEqual(['copy', 0]);
});

test('the whole film fits into what is in sight, and screens follow each other without a gap', async () => {
  openTimeline(testCut(2500, 700));
  await expect.poll(() => stage.get().width).toBe(Math.round(lanes().width));
  await dispatch('timeline.zoomToSequence');
  // Where the film ends, nothing scrolls yet.
  expect([at(0, 'V1').x, at(3200, 'V1').x]).toEqual([lanes().left, expect.closeTo(lanes().right - SCROLL_ZONE)]);
  await dispatch('timeline.showNextScreen');
  expect(at(3200, 'V1').x).toBeCloseTo(lanes().left - SCROLL_ZONE);
  await dispatch('timeline.showPreviousScreen');
  expect(getState().timelineView.scroll).toBe(0);
});

test('the playhead follows the pointer on the ruler, and stops at the film\'s beginning', async () => {
  openTimeline(testCut(100));
  const onRuler = (frame: number): Point => ({ ...at(frame, 'V1'), y: lanes().top - 10 });
  await mouse('mousePressed', onRuler(30));
  expect(getState().playhead).toBe(30);
  await mouse('mouseMoved', onRuler(77));
  expect(getState().playhead).toBe(77);
  await mouse('mouseMoved', { ...onRuler(0), x: 5 });
  await mouse('mouseReleased', { ...onRuler(0), x: 5 });
  expect(getState().playhead).toBe(0);
  expect(film().videoTracks[0]!.clips.length).toBe(1);
});

/** A double-click of the real mouse. */
async function doubleClick(point: Point): Promise<void> {
  await page.elementLocator(document.body).dblClick({ position: point, force: true });
}

test('a double-click opens a clip between its own marks, and the marker that was clicked', async () => {
  const opened = testCut(100, 60);
  const { project, sequence } = opened;
  project.items.take = { id: 'take', kind: 'media', name: 'Take', parentId: project.rootBinId, createdAt: 0, frameRate: { num: 50, den: 1 }, durationFrames: 2000 };
  Object.assign(sequence.videoTracks[0]!.clips[0]!, { itemId: 'take', speed: { ...sequence.videoTracks[0]!.clips[0]!.speed, rate: 2 } });
  sequence.markers.push(createMarker({ id: 'first', start: 10 }), createMarker({ id: 'second', start: 60 }));
  openTimeline(opened);
  set({ tool: 'zoom' });
  await doubleClick(at(50, 'V1'));
  // It zooms twice, and that is all.
  expect([getState().source.itemId, getState().timelineView.scale]).toEqual([null, expect.closeTo(0.5 / 1.5 ** 2)]);
  openTimeline(opened);
  await doubleClick(at(50, 'V1'));
  // 200 frames of the sequence from frame 100 on are twice as many of media at twice the rate.
  expect(getState().source).toMatchObject({ itemId: 'take', clipMarks: { inPoint: 200, outPoint: 600 }, playhead: 200 });
  await doubleClick({ ...at(60, 'V1'), y: lanes().top - 18 });
  expect([getState().playhead, getState().dialogs.at(-1)]).toMatchObject([60, { id: 'edit-marker', props: { markerId: 'second' } }]);
  closeDialog();
});

test('a double-click on a title leads to its words, also in a group', async () => {
  const opened = testCut(100);
  const words = createLayer('text');
  const title = placeTitle(opened, { ...createGraphic('Hello'), layers: [createLayer('rectangle'), createLayer('group', { children: [words] })] }, { at: 0, trackId: opened.sequence.videoTracks[1]!.id })!;
  openTimeline(opened);
  await doubleClick(at(20, 'V2'));
  expect([getState().source.itemId, typing.get().layerId, getState().selection.layerIds]).toEqual([title.itemId, words.id, [words.id]]);
  typing.set({ layerId: null });
});

test('a double-click on a caption leads to its text, among those of its track', async () => {
  const opened = testCut(100);
  const tracks = ['English', 'French'].map((name) => createCaptionTrack({ name, cues: [{ id: name, start: 0, duration: 60, text: name }] }));
  opened.sequence.captionTracks.push(...tracks);
  openTimeline(opened, 1000);
  set({ transcriptView: 'transcript' });
  await doubleClick(at(20, 'French'));
  expect(getState()).toMatchObject({ captionTrackId: tracks[1]!.id, transcriptView: 'captions', focusedPanel: 'captions', selection: { cueIds: ['French'] } });
  expect(typedCaption.get().cueId).toBe('French');
  typedCaption.set({ cueId: null });
});

test('Delete takes the marker that was pressed, and not the selected clip, until the playhead has gone on', async () => {
  const opened = testCut(100);
  opened.sequence.markers.push(...[10, 60, 90].map((start) => createMarker({ id: String(start), start })));
  openTimeline(opened);
  const isTaken = (keys?: KeyboardEventInit) =>
    !document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete', bubbles: true, cancelable: true, ...keys }));
  const press = (frame: number) => drag({ ...at(frame, 'V1'), y: lanes().top - 18 });
  await drag(at(50, 'V1'));
  await press(61);
  expect([isTaken(), film().markers.map(({ id }) => id), film().videoTracks[0]!.clips.length]).toEqual([true, ['10', '90'], 1]);
  await press(10);
  setPlayhead(40);
  expect([isTaken(), film().markers.length]).toEqual([false, 2]);
  await press(90);
  await drag(at(50, 'V1'));
  expect([isTaken(), film().markers.length]).toEqual([false, 2]);
  // Whoever selects by keys after it, or closes the gap of what goes, means clips.
  await press(90);
  expect(isTaken({ shiftKey: true })).toBe(false);
  flushSync(() => selectClips([film().videoTracks[0]!.clips[0]!.id]));
  expect([isTaken(), film().markers.length]).toEqual([false, 2]);
});

test('the menu of a marker is for that marker, wherever the playhead was', () => {
  const opened = testCut(100);
  opened.sequence.markers.push(createMarker({ id: 'first', start: 10 }), createMarker({ id: 'second', start: 60 }), createMarker({ id: 'same place', start: 60 }));
  openTimeline(opened);
  document.querySelector('[data-marker="same place"]')!.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  expect(commandEnabled('markers.clearSelectedMarker')).toBe(true);
  void dispatch('markers.clearSelectedMarker', getState().contextMenu!.target);
  expect(film().markers.map(({ id }) => id)).toEqual(['first', 'second']);
});

test('clips without their item, transitions of an unknown kind and keyframes outside their clip are drawn, selected and removed', async () => {
  const opened = testCut(100, 100);
  const [track] = opened.sequence.videoTracks;
  const transition = applyTransition(opened.sequence, { effectId: 'cross-dissolve', trackId: track!.id, cutAt: 100, durationFrames: 40 })!;
  transition.effectId = 'from-the-future';
  Object.assign(track!, { keyframeView: 'opacity' });
  Object.assign(track!.clips[0]!, { itemId: 'gone' });
  track!.clips[0]!.effects.push({
    id: 'opacity', effectId: 'opacity', name: 'Opacity', enabled: true, fixed: true,
    params: { opacity: { animated: true, value: 100, keyframes: [-500, 9000].map((time) => ({ time, value: 50, interpolation: 'linear' })) } },
  });
  openTimeline(opened);
  await expect.poll(() => document.querySelector('[data-kind="transition"]')?.ariaLabel).toBe('from-the-future');
  await drag(at(100, 'V1', 0.12));
  expect(getState().selection.transitionIds).toEqual([transition.id]);
  set({ tool: 'slip' });
  await drag(at(40, 'V1'));
  expect(selected()).toBe('a audio,a video');
  await dispatch('edit.clear');
  expect([film().videoTracks[0]!.clips.length, film().audioTracks[0]!.clips.length]).toEqual([1, 1]);
});

test('lanes that are still to be drawn are no black box', async () => {
  openTimeline(testCut(100));
  const drawn = document.querySelector<HTMLCanvasElement>('canvas.mv-drawn')!;
  expect(drawn.width).toBe(0);
  await expect.poll(() => drawn.width).toBeGreaterThan(300);
});

test('nothing of the last track stays where it was after one was deleted', async () => {
  const cut = testCut(100);
  cut.sequence.audioTracks.splice(1);
  openTimeline(cut);
  await expect.poll(() => presentView()!.width).toBeGreaterThan(300);
  const canvas = document.querySelector('main')!.appendChild(document.createElement('canvas'));
  const picture = new LanesPicture(canvas, () => {});
  const down = at(50, 'A1').y - lanes().top;
  const colour = (y: number) => canvas.getContext('2d')!.getImageData(100 * devicePixelRatio, y * devicePixelRatio, 1, 1).data.join();
  picture.draw(presentView()!);
  // Only from the second time on are rows that stayed the same left alone.
  picture.draw(presentView()!);
  const free = colour(presentView()!.height - 2);
  expect(colour(down)).not.toBe(free);
  mutate('Delete Tracks', (_, sequence) => deleteTracks(sequence!, [sequence!.videoTracks.at(-1)!.id]));
  picture.draw(presentView()!);
  expect(colour(down)).toBe(free);
});

test('pictures on the clips follow a file that was replaced', async () => {
  const cut = testCut(100);
  addTestItem(cut, { id: 'photo', media: { path: 'photo.png', fileName: 'photo.png', container: 'png', sizeBytes: 1, durationSeconds: 0, audio: [] } });
  Object.assign(cut.sequence.videoTracks[0]!.clips[0]!, { itemId: 'photo' });
  openTimeline(cut);
  const replaceBy = (colour: string) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 30 });
    const context = canvas.getContext('2d')!;
    context.fillStyle = colour;
    context.fillRect(0, 0, 40, 30);
    pretendMain({ 'media:url': () => canvas.toDataURL() });
    forgetThumbnails();
  };
  const colourAt = (frame: number) => {
    const drawn = document.querySelector<HTMLCanvasElement>('canvas.mv-drawn')!;
    const { x, y } = at(frame, 'V1');
    const { left, top } = drawn.getBoundingClientRect();
    const [red = 0, , blue = 0] = drawn.getContext('2d')!.getImageData((x - left) * devicePixelRatio, (y - top) * devicePixelRatio, 1, 1).data;
    return Math.abs(red - blue) < 60 ? 'neither' : red > blue ? 'red' : 'blue';
  };
  for (const colour of ['red', 'blue', 'red']) {
    replaceBy(colour);
    await expect.poll(() => colourAt(5)).toBe(colour);
  }

  // As a lost graphics card leaves it.
  const drawn = document.querySelector<HTMLCanvasElement>('canvas.mv-drawn')!;
  drawn.getContext('2d')!.reset();
  expect(colourAt(5)).toBe('neither');
  drawn.dispatchEvent(new Event('contextrestored'));
  await expect.poll(() => colourAt(5)).toBe('red');
});

test('a track gets higher by its lower edge, and another name by a double-click on it', async () => {
  openTimeline(testCut(100));
  const header = () => document.querySelector('[role="group"][aria-label="V1"]')!.getBoundingClientRect();
  const { left, top, height, bottom } = header();
  await drag({ x: left + 60, y: bottom - 2 }, { x: left + 60, y: bottom + 28 });
  expect([film().videoTracks[0]!.height, header().height]).toEqual([height + 30, height + 30]);
  await drag({ x: left + 60, y: bottom + 28 }, { x: left + 60, y: top - 900 });
  expect(film().videoTracks[0]!.height).toBe(24);
  await userEvent.dblClick(page.getByText('A1', { exact: true }));
  expect(getState().dialogs.at(-1)).toMatchObject({ id: 'rename-track', props: { trackId: film().audioTracks[0]!.id } });
});
