/*
 * Exercises the rendered timeline in a real browser and reads the outcome back both as data and as
 * what is on the page. A test builds a small project, hands it to the one shared store, renders
 * the panel over it, and then acts by pointer, keyboard, dropped files or a change to the store.
 * The film is read from the store as a line of text such as `a 0-100, b 100-160`, while selection,
 * order and visibility are read from the clips' elements. Store, page and loaded media outlive a
 * test, so they are emptied after each one. Store changes render later unless wrapped in
 * `flushSync`; tests that skip it poll for the result.
 */
import axe from 'axe-core';
import type { CSSProperties } from 'react';
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import type { Project } from '../../../src/core/model/project';
import type { Answers } from '../../bridge/testing';
import { pretendMain } from '../../bridge/testing';
import { addressOf } from '../../media/testing/files';
import { createSubclip } from '../../model/housekeeping/subclips';
import { addItem } from '../../model/simple/addItem';
import { mainTrack, musicTrack, overlayTrack, seqOf, soundTrack, textTracks, voiceTrack } from '../../model/simple/lanes';
import { newProject } from '../../model/simple/project';
import { layout, testFilm, testItem } from '../../model/simple/testFilm';
import { moveFree, toOverlay } from '../../model/simple/move';
import { addText } from '../../model/simple/titles/simpleText';
import { setTransition } from '../../model/simple/transitions';
import { nestClips } from '../../model/reshaping/nesting';
import type { Point } from '../../ui/testing';
import { clearPage, drag, HELD, mouse, pointOn, show, WHOLE_PAGE } from '../../ui/testing';
import { forgetFilmMedia } from '../player/filmMedia';
import { simpleStore } from '../store/simpleStore';
import { dropFiles } from './drops';
import { lanesOf } from './lanes';
import { Timeline } from './Timeline';

/** Two pixels a frame. */
const ZOOM = 60;

/** `pixels`: the panel's height, as a rule enough for every lane. */
function open(project: Project, answers: Answers = {}, pixels = 400): void {
  // The answers are in place before the store opens the film and the panel renders, so that
  // whatever either asks for at once meets them.
  pretendMain(answers);
  simpleStore.open(project, '/films/film.movrivid');
  const height = { '--timeline': `${pixels}px` } as CSSProperties;
  show(<div style={height}><Timeline onVoiceOver={() => undefined} /></div>);
  // Set after the panel is rendered, because a film is fitted to the panel as it opens, which
  // would replace an earlier zoom. With snapping off a distance in pixels is exactly half as many
  // frames: dragging by 40 moves by 20. Tests of snapping switch it on themselves. `flushSync` has
  // the clips at their final places before a test measures them.
  flushSync(() => simpleStore.set({ zoom: ZOOM, snap: false }));
}

/**
 * Read from the store at each call, so that a test sees the film after its last step or undo and
 * not the one it opened with.
 */
const film = () => seqOf(simpleStore.get().project!);
/**
 * Each clip is written as name, start and end in frames, and after an `@` the frame of its source
 * it begins with, where that is not 0. `b 100-140@20` lies at 100 to 140 and has lost its first 20
 * frames.
 */
const main = () => layout(mainTrack(film()));
/**
 * Finds the clips that are drawn, in one lane by its label. In a long film those are just the ones
 * near the view, so a count here is no count of the film's clips.
 */
const boxes = (lane = 'Video') => [...document.querySelectorAll<HTMLElement>(`[role="group"][aria-label="${lane}"] [data-clip]`)];
/**
 * The label reads like `a, 0:00 to 0:03`; with the comma in the search, `a` does not match a
 * longer name that begins with it. Of several clips with one name, as after a split, the first is
 * taken.
 */
const box = (name: string, lane?: string) => boxes(lane).find((each) => each.ariaLabel?.startsWith(`${name},`));
/**
 * Pixels, positive to the right and downwards.
 */
const by = ({ x, y }: Point, right: number, down = 0): Point => ({ x: x + right, y: y + down });
/** A point on the grip at an edge, which is there once the mouse is; clear of the markers at the cuts. */
const edge = (name: string, side: 'start' | 'end', lane?: string): Point =>
  by(pointOn(box(name, lane), side === 'end' ? 1 : 0), side === 'end' ? -4 : 4, 14);
/**
 * In the order of the selection, not of the film. It looks among the boxes of the Video lane, so a
 * chosen clip of another lane comes out as undefined.
 */
const selectedNames = () => simpleStore.get().selection.map((id) => boxes().find((each) => each.dataset.clip === id)?.ariaLabel);
/**
 * The label of the step that undo would take back. Undefined means that nothing was recorded since
 * the film was opened, which is how tests show that a gesture left no trace.
 */
const steps = () => {
  const { undoLabel } = simpleStore.get();
  return undoLabel;
};

// Several tests count the clips in sight or compare them with fixed pixel positions, so they
// depend on this size.
beforeEach(() => page.viewport(1280, 720));
afterEach(() => {
  clearPage();
  simpleStore.close();
  forgetFilmMedia();
});

test.each(['dark', 'light'])('everyone can use it, in the %s theme', async (theme) => {
  document.documentElement.dataset.theme = theme;
  const project = testFilm(300, 200, 100);
  setTransition(project, 300, 'dissolve');
  addItem(project, testItem(project, 'song', { picture: false, length: 500 }));
  addText(project, 'title-clean', 30);
  open(project);
  simpleStore.set({ selection: [mainTrack(film()).clips[0]!.id], missing: ['/media/b.mp4'] });
  // The store was changed without a flush, so the check waits until the selected clip is drawn as
  // pressed; otherwise axe could judge the page before its selected and missing states are there.
  await expect.poll(() => document.querySelector('[aria-pressed="true"][data-clip]')).toBeTruthy();
  const { violations } = await axe.run(WHOLE_PAGE);
  // Spelled out as rule and element, so that a failure shows at once what has to be changed.
  expect(violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html}`))).toEqual([]);
});

test('transitions between short clips are lines, and no row of icons that cover each other', () => {
  // The cuts lie at 100, 104 and 108, and the first two get transitions. At two pixels a frame the
  // clips between them are 8 pixels wide.
  const project = testFilm(100, 4, 4, 100);
  for (const cut of [100, 104]) setTransition(project, cut, 'dissolve');
  open(project);
  const icons = () => [...document.querySelectorAll<HTMLElement>('[data-cut]')].map((marker) => [marker.dataset.cut, marker.querySelector('svg') !== null]);
  expect(icons()).toEqual([['100', false], ['104', false]]);
  flushSync(() => simpleStore.set({ cut: 104 }));
  expect(icons()).toEqual([['100', false], ['104', true]]);
  // Ten pixels a frame make the short clips 40 pixels wide, which is room for both icons, whether
  // their cut is selected or not.
  flushSync(() => simpleStore.set({ zoom: 300 }));
  expect(icons().filter(([, icon]) => icon)).toHaveLength(2);
});

test('a clip that is too short for icon and name shows the icon, then the name; a missing one always its sign', () => {
  open(testFilm(20, 30, 50, 30));
  simpleStore.set({ missing: ['/media/d.mp4'] });
  // Has React render at once what the change before it left waiting, so that the boxes can be read
  // without polling.
  flushSync(() => undefined);
  const shown = boxes().map((each) => [each.querySelector('.mv-icon') !== null, each.querySelector('.mv-cut') !== null]);
  // Pairs of icon and name. The clips are 40, 60, 100 and 60 pixels wide: the first has room for
  // the icon, the second for its name, the third for both. The last is as narrow as the second but
  // its file is missing, so it keeps the icon beside the name.
  expect(shown).toEqual([[true, false], [false, true], [true, true], [true, true]]);
});

test.each([
  [6, null], [6, 30], [18, 30], [24, null], [30, null],
])('a photo %i pixels wide between transitions is moved by whoever grabs it near its middle; selected transition: %s', async (pixels, selected) => {
  const project = testFilm(30, 30, 30);
  for (const cut of [30, 60]) setTransition(project, cut, 'dissolve');
  open(project);
  // The photos last 30 frames, one second, so the zoom in pixels a second is also their width in
  // pixels. A selected cut of 30 is the one at the photo's own start, close to where it is
  // grabbed.
  flushSync(() => simpleStore.set({ zoom: pixels, cut: selected }));
  // A fifth of the width left of the middle: 1.2 pixels for the narrowest photo, 6 for the widest.
  // The drag then goes on for two widths, which carries b behind c.
  const grabbed = by(pointOn(box('b')), -pixels / 5);
  await drag(grabbed, by(grabbed, pixels), by(grabbed, 2 * pixels));
  expect(main()).toBe('a 0-30, c 30-60, b 60-90');
});

test('a photo a few pixels wide that was clicked first is moved, too, wherever it is grabbed', async () => {
  open(testFilm(30, 30, 30));
  flushSync(() => simpleStore.set({ zoom: 6 }));
  await userEvent.click(box('b')!);
  const { left, top } = box('b')!.getBoundingClientRect();
  // One pixel from the left edge, where a wider clip would be trimmed. The click before has
  // selected the clip, and a selected clip this narrow still has to give way to moving.
  const grabbed = { x: left + 1, y: top + 20 };
  await drag(grabbed, by(grabbed, 6), by(grabbed, 12));
  expect(main()).toBe('a 0-30, c 30-60, b 60-90');
});

test('a clip is carried between others, which make room, and lands once', async () => {
  open(testFilm(100, 60, 40));
  const from = pointOn(box('a'));
  await mouse('mouseMoved', from);
  await mouse('mousePressed', from);
  await mouse('mouseMoved', by(from, 100));
  // 190 pixels are 95 frames, so the hand goes from frame 50, the middle of a, to frame 145, in
  // the second half of b. The steps are sent one by one because the checks below need the button
  // still held.
  await mouse('mouseMoved', by(from, 190));
  // "a" would go behind "b": that one lies at the beginning already, while the film is still as it was.
  await expect.poll(() => box('b')?.offsetLeft).toBe(0);
  expect(document.querySelector('.is-ghost')).toBeTruthy();
  // Gliding there, the place would stay behind a hand that the timeline scrolls under.
  expect(getComputedStyle(document.querySelector('.is-landing')!).transitionProperty).not.toContain('left');
  // While the button is down, only the drawing shows the new order. The film in the store changes
  // on release.
  expect(main()).toBe('a 0-100, b 100-160, c 160-200');
  await mouse('mouseReleased', by(from, 190));
  expect([main(), steps()]).toEqual(['b 0-60, a 60-160, c 160-200', 'Move clip']);
  expect(document.querySelector('.is-ghost')).toBeNull();
  // A single undo restores the order and leaves nothing more to undo, so the whole gesture was
  // recorded as one step, whatever number of moves it had.
  simpleStore.undo();
  expect([main(), steps()]).toEqual(['a 0-100, b 100-160, c 160-200', undefined]);
});

test('a short photo is moved, not stretched, by whoever grabs it beside its middle', async () => {
  open(testFilm(9, 9, 9));
  const { left, top, width } = box('a')!.getBoundingClientRect();
  expect(width).toBeCloseTo(18, 0);
  // Nine frames are 18 pixels, so this point is 4 pixels from the end, the same distance at which
  // `edge` takes hold of a longer clip to trim it. Here the drag of 26 pixels, 13 frames, has to
  // move the photo.
  const grabbed = { x: left + 14, y: top + 10 };
  await drag(grabbed, by(grabbed, 12), by(grabbed, 26));
  expect(main()).toBe('b 0-9, a 9-18, c 18-27');
});

test('a double-click shows a clip, and leaves the film where it is for a sound', async () => {
  const project = testFilm(100, 60, 40);
  addItem(project, testItem(project, 'song', { picture: false, length: 200 }));
  open(project);
  const shown = async (name: string, lane?: string) => {
    await userEvent.dblClick(box(name, lane)!);
    return simpleStore.get().playhead;
  };
  // The calls run in this order, and each reads the playhead its predecessor left. 130 and 50 are
  // the middles of b and a. The middle of the song would be 100, so the second 130 shows that the
  // playhead stayed.
  expect([await shown('b'), await shown('song', 'Music'), await shown('a')]).toEqual([130, 130, 50]);
});

test('Split cuts the selected clip, or the film where the playhead has moved on', async () => {
  open(testFilm(100, 60, 40));
  const split = () => userEvent.click(document.querySelector('[aria-label="Split"], [data-tip^="Split"]')!);
  simpleStore.set({ selection: [mainTrack(film()).clips[0]!.id], playhead: 50 });
  await split();
  expect(main()).toBe('a 0-50, a 50-100@50, b 100-160, c 160-200');
  // The chosen part of a ends at 100 at the latest, so at 130 there is nothing of the selection to
  // cut, and the cut goes through b instead. Its second half begins 30 frames into the source.
  simpleStore.set({ playhead: 130 });
  await split();
  expect(main()).toBe('a 0-50, a 50-100@50, b 100-130, b 130-160@30, c 160-200');
});

test('two cuts take a passage out of a sound, and leave the film whole', async () => {
  const project = testFilm(200);
  addItem(project, testItem(project, 'song', { picture: false, length: 200 }));
  open(project);
  simpleStore.set({ selection: [musicTrack(film()).clips[0]!.id] });
  // The selection is not set again for the second cut. It has to reach the part of the song behind
  // 50 through what the first cut left chosen; otherwise the cut at 80 would go through the film.
  for (const playhead of [50, 80]) {
    simpleStore.set({ playhead });
    await userEvent.click(document.querySelector('[data-tip^="Split"]')!);
  }
  expect([main(), layout(musicTrack(film()))]).toEqual(['a 0-200', 'song 0-50, song 50-80@50, song 80-200@80']);
});

test('a cut through the film leaves a sound whole that was selected where it is heard earlier', async () => {
  const project = testFilm(200);
  const bell = testItem(project, 'bell', { picture: false, length: 50 });
  for (const frame of [0, 100]) addItem(project, bell, { frame });
  open(project);
  // The chosen bell lies at 0 to 50 and the playhead at 120, within the second bell. Having the
  // same source does not make that one chosen, so the film is cut and both bells stay whole.
  simpleStore.set({ selection: [musicTrack(film()).clips[0]!.id], playhead: 120 });
  await userEvent.click(document.querySelector('[data-tip^="Split"]')!);
  expect([main(), layout(musicTrack(film()))]).toEqual(['a 0-120, a 120-200@120', 'bell 0-50, bell 100-150']);
});

test('what a dropped folder holds comes into the film, also what the project has, and is selected, so that Delete takes that', async () => {
  const project = testFilm(100, 50, 70);
  // The project now has a second item made from a, ten frames long. The dropped file must bring in
  // the whole clip of 100 frames, not this part.
  createSubclip(project, 'a', 'A part of it, from the advanced editor', { subclipIn: 10, subclipOut: 20, subclipHardBoundaries: true });
  // Stands in for reading the folder: the one path dropped below comes back as the two files
  // within it.
  open(project, { 'media:expand': () => ['/media/a.mp4', '/media/b.mp4'] });
  simpleStore.set({ selection: [mainTrack(film()).clips[2]!.id] });
  const lane = lanesOf(film()).find(({ kind }) => kind === 'main')!;
  await dropFiles(['/media'], { lane, frame: 0 });
  // Dropped at frame 0, the new a and b come first and push the three old clips back by 150
  // frames. The selection then holds the first two boxes and no longer c, which was chosen before.
  expect(main()).toBe('a 0-100, b 100-150, a 150-250, b 250-300, c 300-370');
  expect(selectedNames()).toEqual([boxes()[0]!.ariaLabel, boxes()[1]!.ariaLabel]);
});

test('a picture that is dropped on the lane for overlays lies over the film, and a song beside it is heard from there', async () => {
  const project = testFilm(100, 60);
  // The film is 100 frames long once b has left the main lane, and b lies so that it ends with it,
  // at 40 to 100. The logo of 30 frames fits before it.
  toOverlay(project, mainTrack(seqOf(project)).clips[1]!.id);
  testItem(project, 'logo', { length: 30 });
  testItem(project, 'song', { length: 40, picture: false });
  open(project, { 'media:expand': (paths: string[]) => paths });
  const lane = lanesOf(film()).find(({ kind }) => kind === 'overlay')!;
  await dropFiles(['/media/logo.mp4', '/media/song.mp4'], { lane, frame: 5 });
  expect([main(), layout(overlayTrack(film())), layout(musicTrack(film()))]).toEqual(['a 0-100', 'logo 5-35, b 40-100', 'song 5-45']);
  // One undo takes back picture and song together. The same files in the other order must then
  // give the same result, so that the place of each does not depend on which file comes first.
  simpleStore.undo();
  await dropFiles(['/media/song.mp4', '/media/logo.mp4'], { lane, frame: 5 });
  expect([layout(overlayTrack(film())), layout(musicTrack(film()))]).toEqual(['logo 5-35, b 40-100', 'song 5-45']);
});

test('a still that is dropped on the lane for overlays ends with the film', async () => {
  const project = testFilm(100, 20);
  const { id } = mainTrack(seqOf(project)).clips[1]!;
  toOverlay(project, id);
  // Puts b at the beginning, so that the overlay lane is free from frame 20 to the film's end and
  // the still has room to reach it.
  moveFree(project, id, 0);
  // A length of 0 makes the item a still, which has no end of its own. Dropped at 30 in a film of
  // 100 frames it gets 70.
  testItem(project, 'logo', { length: 0 });
  open(project, { 'media:expand': (paths: string[]) => paths });
  await dropFiles(['/media/logo.jpg'], { lane: lanesOf(film()).find(({ kind }) => kind === 'overlay')!, frame: 30 });
  expect(layout(overlayTrack(film()))).toBe('b 0-20, logo 30-100');
});

test('a song that is dropped with pictures begins with them, and alone where it is dropped', async () => {
  const project = testFilm();
  for (const id of ['one', 'two']) testItem(project, id, { length: 100 });
  testItem(project, 'song', { length: 40, picture: false });
  open(project, { 'media:expand': (paths: string[]) => paths });
  const drop = (paths: string[], frame: number) => dropFiles(paths, { lane: lanesOf(film()).find(({ kind }) => kind === 'main')!, frame });
  // The main lane has no gaps, so a picture dropped at 240 in an empty film begins at 0, and the
  // song goes with it rather than staying at 240. In the next drop the picture lands at 100
  // instead of 160, and its song too. Without a picture the song keeps the frame it is dropped at.
  await drop(['/media/song.mp4', '/media/one.mp4'], 240);
  expect([main(), layout(musicTrack(film()))]).toEqual(['one 0-100', 'song 0-40']);
  await drop(['/media/two.mp4', '/media/song.mp4'], 160);
  await drop(['/media/song.mp4'], 300);
  expect([main(), layout(musicTrack(film()))]).toEqual(['one 0-100, two 100-200', 'song 0-40, song 100-140, song 300-340']);
});

test('sounds that are dropped together follow each other', async () => {
  const project = testFilm(100);
  for (const [id, length] of [['whoosh', 20], ['bang', 35]] as const) testItem(project, id, { length, picture: false });
  open(project, { 'media:expand': (paths: string[]) => paths });
  await dropFiles(['/media/whoosh.mp4', '/media/bang.mp4'], { lane: lanesOf(film()).find(({ kind }) => kind === 'music')!, frame: 10 });
  // The first begins at the frame of the drop, and each next one where the last ends: 10 + 20 =
  // 30, and 30 + 35 = 65.
  expect(layout(musicTrack(film()))).toBe('whoosh 10-30, bang 30-65');
});

test('Escape, a step of three pixels and a clip\'s own place change nothing', async () => {
  const project = testFilm(100, 60, 40);
  setTransition(project, 100, 'dissolve');
  open(project);
  const at = pointOn(box('a'));
  await drag(at, by(at, 3, 3));
  // Goes far enough to count as a drag, then lets go 10 frames from where it began, which is still
  // the clip's own place. Recording that as a move would leave an empty step to undo.
  await drag(at, by(at, 40), by(at, 20));
  await mouse('mousePressed', at);
  await mouse('mouseMoved', by(at, 190));
  // Comes before the release, which must then not drop the clip after all. The transition is
  // counted below because a clip that was taken out and put back could lose it while the layout
  // looks the same.
  await userEvent.keyboard('{Escape}');
  await mouse('mouseReleased', by(at, 190));
  expect([main(), steps(), mainTrack(film()).transitions.length]).toEqual(['a 0-100, b 100-160, c 160-200', undefined, 1]);
  expect(document.querySelector('.is-ghost')).toBeNull();
});

test('edges are trimmed to the frame, by no more than there is, and snap', async () => {
  open(testFilm(100, 60, 40));
  // Six pixels are three frames, and b and c close up behind the shorter clip. The next drag asks
  // for 50 frames more, but the source has just those three left, so a stops at 100.
  await drag(edge('a', 'end'), by(edge('a', 'end'), -6));
  expect([main(), steps()]).toEqual(['a 0-97, b 97-157, c 157-197', 'Trim']);
  await drag(edge('a', 'end'), by(edge('a', 'end'), 100));
  expect(main()).toBe('a 0-100, b 100-160, c 160-200');
  // The start follows the hand, and the lane closes up behind it.
  await drag(edge('b', 'start'), by(edge('b', 'start'), 20), by(edge('b', 'start'), 40));
  // Forty pixels take 20 frames off the start of b, which stays at 100 while its source begins at
  // 20. The sounds on the voice lane have to be trimmed and closed up in the same way, or they
  // would drift from their pictures.
  expect([main(), layout(voiceTrack(film()))]).toEqual(Array(2).fill('a 0-100, b 100-140@20, c 140-180'));
  simpleStore.set({ snap: true, playhead: 120 });
  // 34 pixels are 17 frames, which would bring the end from 140 to 123. The playhead at 120 is
  // near enough to draw it the last three frames.
  await drag(edge('b', 'end'), by(edge('b', 'end'), -34));
  expect(main()).toBe('a 0-100, b 100-120@20, c 120-160');
});

test('the last pixel of a clip trims it, where the line before the next one is', async () => {
  open(testFilm(100, 60));
  // One pixel inside the right edge, where `edge` keeps 4 pixels away.
  const line = by(pointOn(box('a'), 1), -1, 14);
  await drag(line, by(line, -20));
  expect(main()).toBe('a 0-90, b 90-150');
});

test('N lets go of what an edge snaps to, also while it is dragged', async () => {
  open(testFilm(100, 60));
  simpleStore.set({ snap: true, playhead: 90 });
  const from = edge('a', 'end');
  await mouse('mouseMoved', from);
  await mouse('mousePressed', from);
  // Eight frames back, at 92, the edge is within reach of the playhead at 90. After N has let go
  // of it, nine frames back have to give 91, not 90. Delete is pressed with the button still down
  // and must not remove a clip in the middle of the gesture.
  await mouse('mouseMoved', by(from, -16));
  await userEvent.keyboard('n{Delete}');
  await mouse('mouseMoved', by(from, -18));
  await mouse('mouseReleased', by(from, -18));
  expect([main(), simpleStore.get().snap]).toEqual(['a 0-91, b 91-151', false]);
});

test('who grabs the marker between two clips trims the one on whose side it is held', async () => {
  open(testFilm(100, 100));
  // Looked up at each use, since the marker moves from 100 to 90 with the first trim.
  const marker = () => pointOn(document.querySelector('[data-cut]'));
  await drag(by(marker(), -4), by(marker(), -24));
  expect([main(), selectedNames()]).toEqual(['a 0-90, b 90-190', ['a, 0:00 to 0:03']]);
  await drag(by(marker(), 4), by(marker(), 24));
  expect(main()).toBe('a 0-90, b 90-180@10');
  // Pressed and released without moving, the marker selects the cut, and the clip that the trims
  // had selected is let go. A cut and clips are not selected together.
  await userEvent.click(document.querySelector('[data-cut]')!);
  expect(simpleStore.get()).toMatchObject({ selection: [], cut: 90 });
});

test('other clips move in time and to lanes of their kind', async () => {
  const project = testFilm(300);
  addText(project, 'title-clean', 30, 60, 'One');
  addText(project, 'title-clean', 40, 60, 'Two');
  addItem(project, testItem(project, 'song', { picture: false, length: 100 }));
  open(project);
  const titles = () => textTracks(film()).map(layout);
  // The two overlap in time and so need two lanes.
  expect(titles()).toEqual(['One 30-90', 'Two 40-100']);
  const two = pointOn(box('Two', 'Text 2'));
  // 140 pixels are 70 frames, from 40 to 110, where the first lane is free. The lane that Two
  // leaves stays in the film, empty.
  await drag(two, by(two, 40, 20), by(two, 140, 40));
  expect(titles()).toEqual(['One 30-90, Two 110-170', '']);
  // A song finds no place among titles, but goes along in time.
  const song = pointOn(box('song', 'Music'));
  await drag(song, by(song, 50), by(song, 60, -200));
  expect(layout(musicTrack(film()))).toBe('song 30-130');
});

test('shots that are chosen together find another place together', async () => {
  open(testFilm(100, 100, 100, 100));
  const [a, b] = mainTrack(film()).clips;
  // Chosen in reverse on purpose: they land in the order they have in the film, not in that of the
  // selection.
  simpleStore.set({ selection: [b!.id, a!.id] });
  await drag(pointOn(box('a')), by(pointOn(box('c')), 45));
  expect(main()).toBe('c 0-100, a 100-200, b 200-300, d 300-400');
});

test('shots that are chosen with Ctrl move together while that is still held, and only a click lets one of them go', async () => {
  open(testFilm(100, 100, 100, 100));
  const [a, b] = mainTrack(film()).clips;
  simpleStore.set({ selection: [a!.id, b!.id] });
  const from = pointOn(box('a'));
  const to = by(pointOn(box('c')), 45);
  await mouse('mousePressed', from, HELD.ctrl);
  for (const point of [by(from, 20), to]) await mouse('mouseMoved', point, HELD.ctrl);
  await mouse('mouseReleased', to, HELD.ctrl);
  expect(main()).toBe('c 0-100, a 100-200, b 200-300, d 300-400');
  // Ctrl pressed on a chosen clip cannot let it go at once, because a drag may follow. Only this
  // press and release without a move between them takes a out of the selection.
  for (const type of ['mousePressed', 'mouseReleased'] as const) await mouse(type, pointOn(box('a')), HELD.ctrl);
  expect(selectedNames()).toEqual(['b, 0:06 to 0:10']);
});

test('chosen clips beside the main lane move together and keep their distances', async () => {
  const project = testFilm(300);
  for (const [name, start] of [['One', 30], ['Two', 90], ['Alone', 200]] as const) addText(project, 'title-clean', start, 60, name);
  addItem(project, testItem(project, 'song', { picture: false, length: 100 }));
  open(project);
  const [one, two] = textTracks(film())[0]!.clips;
  simpleStore.set({ selection: [one!.id, two!.id, musicTrack(film()).clips[0]!.id] });
  const places = () => [...textTracks(film()), musicTrack(film())].map(layout);
  // Two points, at half the way and the whole: `frames` frames are twice as many pixels.
  const carry = (frames: number) => { const from = pointOn(box('One', 'Text')); return drag(from, by(from, frames), by(from, frames * 2)); };
  await carry(20);
  expect(places()).toEqual(['One 50-110, Two 110-170, Alone 200-260', 'song 20-120']);
  // The song is at the film's beginning before the titles are.
  await carry(-40);
  expect(places()).toEqual(['One 30-90, Two 90-150, Alone 200-260', 'song 0-100']);
});

test('a picture on top that is chosen with its sound moves as far as that, and away from where they began together', async () => {
  const project = testFilm(300, 100);
  toOverlay(project, mainTrack(seqOf(project)).clips[1]!.id);
  open(project);
  // Collects the starts of both clips called b, picture and sound, from whatever lanes they are
  // in.
  const places = () => lanesOf(film()).flatMap(({ track }) => track.clips.filter(({ name }) => name === 'b').map(({ start }) => start));
  const [picture] = overlayTrack(film()).clips;
  const sound = soundTrack(film()).clips[0]!;
  simpleStore.set({ selection: [picture!.id, sound.id] });
  const from = pointOn(box('b', 'Sound'));
  expect(places()).toEqual([200, 200]);
  await drag(from, by(from, -20), by(from, -100));
  expect(places()).toEqual([150, 150]);
  simpleStore.set({ snap: true });
  const again = pointOn(box('b', 'Sound'));
  // Three frames, near enough for an edge to be drawn back at this zoom. The picture still begins
  // at 150, where the sound did, but it moves along and so must not hold the sound there.
  await drag(again, by(again, -6));
  expect(places()).toEqual([147, 147]);
});

test('Ctrl chooses several, a click one of them, a locked lane keeps its clips, and an empty place lets all go', async () => {
  open(testFilm(100, 60, 40));
  const press = (name: string) => drag(pointOn(box(name)));
  await press('a');
  await userEvent.keyboard('{Control>}');
  for (const name of ['b', 'c', 'b']) {
    const { x, y } = pointOn(box(name));
    // These events count from the corner of the outer page, while the tests run in a frame within
    // it, so the frame's own place is added. The modifier 2 is Ctrl. As b is pressed twice, it is
    // chosen and let go again, which leaves a and c.
    const frame = window.frameElement!.getBoundingClientRect();
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      await cdp().send('Input.dispatchMouseEvent', { type, x: x + frame.left, y: y + frame.top, button: 'left', clickCount: 1, modifiers: 2 });
    }
  }
  await userEvent.keyboard('{/Control}');
  expect(selectedNames()).toEqual(['a, 0:00 to 0:03', 'c, 0:05 to 0:06']);
  await press('c');
  expect(selectedNames()).toEqual(['c, 0:05 to 0:06']);
  // A single point means press and release in one place, here 100 frames right of the middle of c
  // and behind the film's end at 200. The playhead goes no further than the last frame, 199.
  await drag(by(pointOn(box('c')), 200));
  expect([selectedNames(), simpleStore.get().playhead]).toEqual([[], 199]);
  await page.getByRole('button', { name: 'Lock Video' }).click();
  await drag(pointOn(box('a')), by(pointOn(box('a')), 200));
  expect([selectedNames(), main()]).toEqual([[], 'a 0-100, b 100-160, c 160-200']);
});

test('a film that the advanced editor has hidden can be shown again', () => {
  const project = testFilm(100);
  mainTrack(seqOf(project)).hidden = true;
  open(project);
  document.querySelector<HTMLElement>('[aria-label="Show Video"]')!.click();
  expect(mainTrack(film()).hidden).toBe(false);
});

test('the keyboard selects, opens the menu and selects cuts', async () => {
  const project = testFilm(100, 60);
  addItem(project, testItem(project, 'photo', { length: 0 }));
  open(project);
  await userEvent.keyboard('{Tab}');
  box('photo')!.focus();
  expect(selectedNames()).toEqual(['photo, 0:05 to 0:10']);
  await userEvent.keyboard('{Shift>}{F10}{/Shift}');
  const entries = () => [...document.querySelectorAll<HTMLButtonElement>('[role="menuitem"]')].filter(({ disabled }) => !disabled)
    .map((entry) => entry.querySelector('.mv-menu__label')?.textContent);
  await expect.poll(entries).toEqual(['Duplicate', 'Freeze this frame for 3 s', 'Delete']);
  // One step down from the first entry reaches the second, so the menu has to open with its first
  // entry in focus.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.poll(steps).toBe('Freeze frame');
  document.querySelector<HTMLElement>('[data-cut="100"]')!.focus();
  await userEvent.keyboard('{Enter}');
  expect(simpleStore.get()).toMatchObject({ selection: [], cut: 100 });
});

test('Enter leads to the settings of the clip that has the focus, also where others are chosen with it', async () => {
  open(testFilm(100, 60, 40));
  simpleStore.set({ selection: mainTrack(film()).clips.slice(0, 2).map(({ id }) => id) });
  await userEvent.keyboard('{Tab}');
  box('b')!.focus();
  await userEvent.keyboard('{Enter}');
  // With a and b chosen, Enter narrows the selection to the one that has the focus.
  expect(selectedNames()).toEqual(['b, 0:03 to 0:05']);
});

test('a scene and its caption are cut out of the film together, from the menu of the scene too', async () => {
  const project = testFilm(100, 60, 40);
  const caption = addText(project, 'cap-clean', 100, 60, 'two');
  addText(project, 'cap-clean', 160, 40, 'three');
  open(project);
  flushSync(() => simpleStore.set({ selection: [caption.id, mainTrack(film()).clips[1]!.id] }));
  // A right click on a clip that is already chosen must keep the whole selection, or the menu
  // would delete the scene and leave its caption. The caption three then moves from 160 to 100
  // with its own scene.
  await userEvent.click(box('b')!, { button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete and close the gap' }).click();
  expect([main(), textTracks(film()).map(layout)]).toEqual(['a 0-100, c 100-140', ['three 100-140']]);
});

test('what follows a clip that goes moves along in one piece, however many clips that are', async () => {
  const project = testFilm(...Array.from({ length: 2000 }, () => 54));
  for (const { kind, clips } of [mainTrack(seqOf(project)), voiceTrack(seqOf(project))]) {
    for (const [number, clip] of clips.entries()) clip.id = `${kind} ${number}`;
  }
  open(project);
  // 54 frames are 1.8 seconds, so each clip is 3.6 pixels wide, and that is how far all that
  // follows has to move when one goes.
  simpleStore.set({ zoom: 2 });
  await expect.poll(() => boxes().length).toBeGreaterThan(300);
  const place = (name: string) => box(name)!.getBoundingClientRect().left;
  const [third, last] = [boxes()[2]!.ariaLabel!, boxes().at(-1)!.ariaLabel!].map((label) => label.split(',')[0]!) as [string, string];
  const [start, end] = [place(third), place(last)];
  const watcher = new MutationObserver(() => undefined);
  watcher.observe(document.querySelector('.timeline-lanes')!, { subtree: true, attributes: true, attributeFilter: ['style'] });
  flushSync(() => simpleStore.commit('Delete', (draft) => { mainTrack(seqOf(draft)).clips.splice(1, 1); }));
  // `takeRecords` hands over the changes at once, without waiting for the observer's callback.
  // Fewer than half as many style changes as clips means that the clips are not each given a new
  // place, which would be too slow in a long film.
  expect(watcher.takeRecords().length).toBeLessThan(boxes().length / 2);
  expect([place(third) - start, place(last) - end]).toEqual([expect.closeTo(-3.6, 1), expect.closeTo(-3.6, 1)]);
  watcher.disconnect();
});

test('a sequence within the film shows the pictures and sounds that are in it', async () => {
  const project = testFilm(60, 60);
  nestClips({ project, sequence: seqOf(project) }, mainTrack(seqOf(project)).clips.map(({ id }) => id), 'Inside');
  open(project, { 'media:url': () => addressOf('numbered.mp4') });
  expect(boxes()).toHaveLength(1);
  const pictures = () => [...document.querySelectorAll<HTMLElement>('.media-strip > i')].map(({ style }) => style.backgroundImage.slice(0, 15));
  await expect.poll(pictures).toEqual(Array(3).fill('url("data:image'));
  // Left edge, width and number of waveforms of each clip inside: 60 frames are 120 pixels, and
  // the second begins where the first ends.
  await expect.poll(() => [...document.querySelectorAll<HTMLElement>('.timeline-inside')].map((inside) => [inside.offsetLeft, inside.offsetWidth, inside.querySelectorAll('path').length]))
    .toEqual([[0, 120, 1], [120, 120, 1]]);
  flushSync(() => simpleStore.set({ zoom: 100 }));
  // Checked right after the render and without polling, so waveforms that vanish until new ones
  // are ready would fail here.
  expect(document.querySelectorAll('.timeline-inside path'), 'without a blink while one zooms').toHaveLength(2);
});

test('Split is offered where it would cut something', async () => {
  const project = testFilm(100);
  addText(project, 'title-clean', 150);
  open(project);
  const split = page.getByRole('button', { name: 'Split' });
  // Within the title but behind the film's end at 100, so there is something to cut only once the
  // title is selected.
  simpleStore.set({ playhead: 160 });
  await expect.element(split).toBeDisabled();
  simpleStore.set({ selection: [textTracks(film())[0]!.clips[0]!.id] });
  await expect.element(split).toBeEnabled();
});

test('a film of two thousand clips draws those in sight, and redraws what changed', async () => {
  const project = testFilm(...Array.from({ length: 2000 }, () => 54));
  addText(project, 'title-clean', 0, 60, 'One');
  open(project);
  // Twenty pixels a frame: the 108,000 frames, an hour, are 2,160,000 pixels wide and each clip
  // 1080, so just a few may be drawn. Scrolling to 1,080,000 below is frame 54,000, or 30:00.
  simpleStore.set({ zoom: 600 });
  const area = document.querySelector<HTMLElement>('[data-timeline-scroll]')!;
  await expect.poll(() => area.scrollWidth).toBeGreaterThan(2_000_000);
  expect(boxes().length).toBeLessThan(8);
  area.scrollTo({ left: 1_080_000 });
  await expect.poll(() => boxes().map((each) => each.ariaLabel).join('\n')).toContain(', 30:00 to 30:01');

  const changed = new Set<string>();
  const watcher = new MutationObserver((records) => {
    for (const { target } of records) {
      const element = target instanceof Element ? target : target.parentElement;
      // Names a change by the lane it happened in, or by the class of the element if it lies
      // outside the lanes. A changed text is no element, hence the step to its parent above.
      changed.add(element?.closest('[role="group"]')?.ariaLabel ?? element?.className ?? '');
    }
  });
  simpleStore.set({ playing: true, playhead: 54_009 });
  // Lets the start of playing be drawn first, so that the watcher sees just what each further
  // frame of playback costs.
  await new Promise(requestAnimationFrame);
  watcher.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
  for (let frame = 54_010; frame < 54_020; frame++) {
    simpleStore.set({ playhead: frame });
    await new Promise(requestAnimationFrame);
  }
  expect([...changed].sort()).toEqual(['timeline-playhead', 'timeline-ruler']);
  simpleStore.set({ playing: false });
  area.scrollTo({ left: 0 });
  await expect.poll(() => boxes()[0]?.offsetLeft).toBe(0);
  // Throws away what scrolling back has changed, so that the rename is measured alone.
  watcher.takeRecords();
  changed.clear();
  simpleStore.commit('Rename', (draft) => { textTracks(seqOf(draft))[0]!.clips[0]!.name = 'Two'; });
  await expect.poll(() => box('Two', 'Text')).toBeTruthy();
  expect([...changed]).toEqual(['Text']);
  watcher.disconnect();
});

test('clips that are scrolled into sight are there in the same frame', async () => {
  open(testFilm(...Array.from({ length: 300 }, () => 54)));
  const area = document.querySelector<HTMLElement>('[data-timeline-scroll]')!;
  await expect.poll(() => boxes().length).toBeGreaterThan(5);
  area.scrollTo({ left: 15_000 });
  // A single frame and no polling: the clips have to be drawn before the new position is painted,
  // or one would see empty lanes while scrolling.
  await new Promise(requestAnimationFrame);
  expect(boxes().some((each) => each.offsetParent && each.getBoundingClientRect().left > 400 && each.getBoundingClientRect().right < 1000)).toBe(true);
});

test('a film is opened whole and stays so while it grows; zoomed in, what is added comes into sight', async () => {
  // A zoom that shows far too little of the film, set before it is opened, so that the check fails
  // if opening does not fit it. `open` is not used here because it sets a zoom of its own
  // afterwards.
  simpleStore.set({ zoom: 600 });
  pretendMain({});
  simpleStore.open(testFilm(900, 900), '/films/film.movrivid');
  show(<Timeline onVoiceOver={() => undefined} />);
  const area = document.querySelector<HTMLElement>('[data-timeline-scroll]')!;
  /** The part of a clip that is in sight, 0 to 1. */
  const seen = (name: string, lane?: string) => {
    // The first 148 pixels of the view do not count as sight, and the same width is taken off
    // wherever this test turns a pixel into a frame. A clip without a box counts as 0.
    const [clip, view] = [box(name, lane)?.getBoundingClientRect(), area.getBoundingClientRect()];
    return clip ? Math.max(0, Math.min(clip.right, view.right) - Math.max(clip.left, view.left + 148)) / clip.width : 0;
  };
  await expect.poll(() => [seen('a'), seen('b')]).toEqual([1, 1]);
  const add = (name: string, where?: { frame: number }) => simpleStore.commit('Add', (project) => {
    addItem(project, testItem(project, name, { length: 900, picture: !where }), where);
  });
  add('c');
  await expect.poll(() => [seen('a'), seen('b'), seen('c')]).toEqual([1, 1, 1]);
  // The room behind the film lets it be scrolled away.
  area.scrollTo({ left: 50 });
  await userEvent.click(page.getByRole('button', { name: 'Fit the whole video' }));
  await expect.poll(() => [seen('a'), seen('c')]).toEqual([1, 1]);
  // At 20 pixels a second c begins 1200 pixels into the film, beyond the view. Having been zoomed
  // by hand, the timeline keeps this zoom for d and scrolls to it instead of fitting the film
  // again.
  simpleStore.set({ zoom: 20 });
  await expect.poll(() => seen('c')).toBe(0);
  add('d');
  await expect.poll(() => [simpleStore.get().zoom, seen('d')]).toEqual([20, 1]);
  add('song', { frame: 30 });
  await expect.poll(() => seen('song', 'Music')).toBe(1);
  // A cut where one looks moves nothing, also right before the edge.
  area.scrollTo({ left: 100 });
  // The frame at the right edge of the view: pixels scrolled and visible, divided by 20 a second,
  // times 30 frames. The second cut is made 30 frames, or 20 pixels, before it.
  const edge = Math.round((100 + area.clientWidth - 148) / 20 * 30);
  for (const [playhead, clips] of [[600, 5], [edge - 30, 6]] as const) {
    simpleStore.set({ playhead });
    await userEvent.click(page.getByRole('button', { name: 'Split' }));
    await expect.poll(() => mainTrack(seqOf(simpleStore.get().project!)).clips.length).toBe(clips);
    await new Promise(requestAnimationFrame);
    expect(area.scrollLeft).toBe(100);
  }
});

test('after a long clip was taken back from an empty film, a short one is seen as large as in a new one', async () => {
  pretendMain({});
  simpleStore.open(newProject('Film', '16:9'), null);
  show(<Timeline onVoiceOver={() => undefined} />);
  await expect.poll(() => page.getByText('Drag clips here').elements().length).toBe(1);
  // Read once the empty film is on the page, as the size to come back to. Undoing the clip of
  // 36,000 frames, 20 minutes, has to restore it, or the 7 seconds added next would be a sliver.
  const usual = simpleStore.get().zoom;
  const add = (name: string, length: number) => simpleStore.commit('Add', (project) => { addItem(project, testItem(project, name, { length })); });
  add('game', 36_000);
  await expect.poll(() => simpleStore.get().zoom).toBeLessThan(usual / 10);
  simpleStore.undo();
  await expect.poll(() => simpleStore.get().zoom).toBe(usual);
  add('goal', 210);
  await expect.poll(() => box('goal')?.offsetWidth).toBeGreaterThan(300);
});

test.each([[1, true], [4, false]])('a film with more lanes than fit, %i of them for titles, opens with its main lane in sight, and with those if there is room: %s', (titles, isAtTop) => {
  const project = testFilm(100, 100);
  toOverlay(project, mainTrack(seqOf(project)).clips[1]!.id);
  for (let i = 0; i < titles; i++) addText(project, 'title-clean', 0);
  for (const name of ['song', 'whoosh']) addItem(project, testItem(project, name, { picture: false, length: 90 }), { frame: 0 });
  open(project, {}, 330);
  const area = document.querySelector('[data-timeline-scroll]')!;
  expect(area.scrollTop === 0).toBe(isAtTop);
  expect(box('a')!.getBoundingClientRect().bottom).toBeLessThan(area.getBoundingClientRect().bottom);
});

test('captions stay in sight where a film opens a few pixels short of the room for them and its sound', async () => {
  const project = testFilm(100, 100);
  toOverlay(project, mainTrack(seqOf(project)).clips[1]!.id);
  for (let i = 0; i < 2; i++) addText(project, 'cap-clean', 0);
  open(project, {}, 290);
  const area = document.querySelector('[data-timeline-scroll]')!;
  expect(area.scrollTop).toBeGreaterThan(0);
  // Scrolled just far enough for the sound of a to fit at the bottom; going further would push the
  // captions out at the top for nothing.
  expect(area.scrollTop).toBeLessThan(20);
  expect(box('a', 'Voice')!.getBoundingClientRect().bottom).toBeLessThanOrEqual(area.getBoundingClientRect().bottom);
});

test('Ctrl and the wheel zoom where the pointer is; the wheel alone goes along the film', async () => {
  open(testFilm(3000));
  const area = document.querySelector<HTMLElement>('[data-timeline-scroll]')!;
  const at = by(pointOn(area), 0, 20);
  // The frame under the pointer, from its place in the view, the distance scrolled and the zoom in
  // pixels a second. It must stay the same while the zoom changes.
  const frameUnder = () => (at.x - area.getBoundingClientRect().left - 148 + area.scrollLeft) / simpleStore.get().zoom * 30;
  const wheel = async (deltaY: number, ctrlKey: boolean) => {
    area.dispatchEvent(new WheelEvent('wheel', { deltaY, ctrlKey, clientX: at.x, clientY: at.y, bubbles: true, cancelable: true }));
    await new Promise(requestAnimationFrame);
  };
  await wheel(700, false);
  expect(area.scrollLeft).toBe(700);
  const before = frameUnder();
  for (const turn of [-100, -100, 100, -100]) await wheel(turn, true);
  // Each turn is a factor of 1.25. Three in and one out leave two, from 60 to 93.75, so that a
  // turn back undoes a turn exactly.
  expect(simpleStore.get().zoom).toBeCloseTo(ZOOM * 1.25 ** 2);
  expect(frameUnder()).toBeCloseTo(before, 0);
});
