import axe from 'axe-core';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Clip } from '../../../src/core/model/clip';
import { rational } from '../../../src/core/time/rational';
import { pretendMain } from '../../bridge/testing';
import { middleOf } from '../../media/testing/files';
import { setDuckedLevels } from '../../model/attributes/duckedLevels';
import { newEffect } from '../../model/effects/effects';
import { setPip } from '../../model/effects/pip';
import { NAMES, placeEffect } from '../../model/effects/placeEffect';
import { addItem } from '../../model/simple/addItem';
import { getAdjust } from '../../model/simple/adjust';
import { setCleanup } from '../../model/simple/cleanup';
import { clipById } from '../../model/simple/clips';
import { getFrame } from '../../model/simple/frame';
import { mainTrack, musicTrack, overlayTrack, seqOf, soundTrack, textTracks, voiceTrack } from '../../model/simple/lanes';
import { getLook } from '../../model/simple/look';
import { moveFree, toOverlay } from '../../model/simple/move';
import { newProject } from '../../model/simple/project';
import { testItem } from '../../model/simple/testFilm';
import { textDoc } from '../../model/simple/titles/simpleGraphic';
import { addSticker } from '../../model/simple/titles/simpleSticker';
import { addText, getText } from '../../model/simple/titles/simpleText';
import { setTransition, transitionAtCut, transitionIdOf } from '../../model/simple/transitions';
import { detachAudio, setMuted } from '../../model/simple/volume';
import { createLayer } from '../../model/titles/graphic';
import { nestClips } from '../../model/reshaping/nesting';
import { takeKeys } from '../../ui';
import { clearPage, comeForward, drag, mouse, pointOn, show } from '../../ui/testing';
import { addTitleAtPlayhead } from '../editing/commands';
import { sendEditorEvent } from '../editing/events';
import { titleBox } from '../player/drawnTitles';
import { Player } from '../player/Player';
import { simpleStore } from '../store/simpleStore';
import { Inspector } from './Inspector';

const film = () => simpleStore.get().project!;
const sequence = () => seqOf(film());
const pick = (clip: Clip | undefined) => simpleStore.set({ selection: clip ? [clip.id] : [], cut: null });
const main = (at: number) => mainTrack(sequence()).clips[at]!;
const title = (at = 0) => textTracks(sequence())[0]!.clips[at]!;
const now = (clip: Clip) => clipById(sequence(), clip.id)!;
const button = (name: string) => page.getByRole('button', { name, exact: true });
const radio = (name: string) => page.getByRole('radio', { name, exact: true });
const tabs = () => page.getByRole('radiogroup', { name: 'Settings' });
const shownTab = () => tabs().element().querySelector('[aria-checked="true"]')?.textContent;

/** Two videos, a photo and an overlay with a title each over the first two, a song and a sticker. */
beforeEach(async () => {
  await page.viewport(1280, 720);
  pretendMain({ 'sx:media.fonts': () => ['Inter', 'Gentium'], 'project:save': () => ({}) });
  const project = newProject('Film', '16:9');
  for (const id of ['a', 'b', 'c']) addItem(project, testItem(project, id, { length: 90 }));
  addItem(project, testItem(project, 'photo', { length: 0 }));
  toOverlay(project, mainTrack(seqOf(project)).clips[2]!.id);
  addItem(project, testItem(project, 'song', { length: 900, picture: false }));
  for (const frame of [0, 120]) addText(project, 'title-clean', frame, 60);
  addSticker(project, 'star', 200);
  setTransition(project, 90, 'wipe', 1);
  simpleStore.open(project, '/film.movrivid');
  sendEditorEvent('vyk:tab', 'edit');
  show(<Inspector />);
});
afterEach(clearPage);

test('a zoom on a detail still shows it once the picture fills the frame', async () => {
  simpleStore.commit('Add', (project) => {
    const [clip] = addItem(project, testItem(project, 'narrow', { width: 1440 }));
    placeEffect(clip!, newEffect('motion', undefined, { position: [0.5, 0.2], scale: 200 }));
  });
  const clip = mainTrack(sequence()).clips.at(-1)!;
  pick(clip);
  await radio('Fill').click();
  expect(getFrame(now(clip)).y).toBeCloseTo(0.5 - 0.3 * 4 / 3);
});

test('a tab that was chosen comes back with the next clip that has it', async () => {
  const seen: unknown[] = [];
  const shown = async (clip: Clip) => {
    pick(clip);
    await expect.element(page.getByRole('heading', { name: clip.name, exact: true, level: 2 })).toBeVisible();
    seen.push(shownTab());
  };
  await shown(main(2));
  sendEditorEvent('vyk:tab', 'speed');
  await shown(main(2));
  await shown(main(0));
  await radio('Color').click();
  pick(undefined);
  await expect.element(page.getByText(/^Select a clip, a title or a cut/)).toBeVisible();
  await shown(main(1));
  await shown(title());
  await shown(main(0));
  expect(seen).toEqual(['Edit', 'Edit', 'Speed', 'Color', 'Text', 'Edit']);
});

test('a locked lane keeps its clips, and the notice that tells so is all that comes of trying', async () => {
  simpleStore.commit('Lock lane', (project) => { mainTrack(seqOf(project)).locked = true; });
  pick(main(0));
  await button('Put on top of the video').click();
  simpleStore.set({ toast: null });
  await radio('Fill').click();
  expect(simpleStore.get().toast?.text).toBe('This lane is locked. Unlock it first.');
  pick(overlayTrack(seqOf(film())).clips[0]!);
  await radio('Color').click();
  await button('Apply to all clips').click();
  await radio('Edit').click();
  await button('Back into the main video').click();
  expect([simpleStore.get().undoLabel, simpleStore.get().toast?.text]).toEqual(['Lock lane', 'This lane is locked. Unlock it first.']);
});

test('a sequence inside the film is offered no tools that read a file', async () => {
  pick(main(0));
  const offered = () => page.getByRole('switch', { name: /Stabilise|Remove the background/ }).elements().length;
  await expect.poll(offered).toBe(2);
  simpleStore.commit('Nest', (project) => { delete project.items[main(0).itemId!]!.media; });
  await expect.poll(offered).toBe(0);
});

test('a slider changes the project once, when it is let go, and a double-click takes that back', async () => {
  pick(main(0));
  const zoom = page.getByRole('slider', { name: 'Zoom' });
  await expect.element(zoom).toBeVisible();
  const films = new Set([film()]);
  const end = simpleStore.subscribe(() => { films.add(film()); });
  await drag(pointOn(zoom.element(), 0.2), pointOn(zoom.element(), 0.5), pointOn(zoom.element(), 1.2));
  end();
  expect([getFrame(main(0)).zoom, films.size, simpleStore.get().undoLabel]).toEqual([300, 2, 'Zoom']);
  await zoom.dblClick();
  expect(getFrame(main(0)).zoom).toBe(100);
});

test('a speed that no step of the slider has can be typed', async () => {
  pick(main(0));
  await radio('Speed').click();
  const speed = page.getByRole('spinbutton', { name: 'Exact speed' });
  const typed: unknown[] = [];
  for (const text of ['0.75', '1,5×', '0', '40']) {
    await speed.fill(text);
    await userEvent.keyboard('{Enter}');
    typed.push([now(main(0)).speed.rate, (speed.element() as HTMLInputElement).value]);
  }
  expect(typed).toEqual([[0.75, '0.75×'], [1.5, '1.50×'], [1.5, '1.50×'], [10, '10.00×']]);
});

test('the picture follows a slider before the project changes, and Escape takes that back', async () => {
  clearPage();
  const project = newProject('Star', '16:9');
  const { id } = addSticker(project, 'star', 0);
  simpleStore.open(project, null);
  simpleStore.set({ playhead: 45, selection: [id] });
  show(
    <>
      <div style={{ width: 480, height: 320, display: 'grid' }}><Player fullScreen={false} onFullScreen={() => undefined} /></div>
      <Inspector />
    </>,
  );
  const middle = () => middleOf(document.querySelector<HTMLCanvasElement>('.player canvas')!);
  const yellow = [242, 201, 76];
  await expect.poll(middle).toEqual(yellow);
  await radio('Timing').click();
  const start = pointOn(page.getByRole('slider', { name: 'Starts at' }).element(), 0);
  await mouse('mouseMoved', start);
  await mouse('mousePressed', start);
  await mouse('mouseMoved', { x: start.x + 60, y: start.y });
  await expect.poll(middle).toEqual([0, 0, 0]);
  await userEvent.keyboard('{Escape}');
  await expect.poll(middle).toEqual(yellow);
  await mouse('mouseReleased', start);
  expect(simpleStore.get().undoLabel).toBeUndefined();
});

test('what is changed on a clip\'s picture is brought into the player; its sound and what is seen already move nothing', async () => {
  const playhead = () => simpleStore.get().playhead;
  const clip = main(1);
  pick(clip);
  await radio('Audio').click();
  await page.getByRole('switch', { name: 'Mute this clip' }).click();
  expect(playhead()).toBe(0);
  await radio('Color').click();
  await radio('Mono').click();
  expect(playhead()).toBe(clip.start + clip.duration / 2);
  simpleStore.set({ playhead: clip.start + 3 });
  await radio('Warm').click();
  expect(playhead()).toBe(clip.start + 3);
  await radio('Edit').click();
  simpleStore.set({ playhead: 0 });
  await button('Freeze the frame at the playhead for 3 s').click();
  expect(playhead()).toBe(clip.start);
  simpleStore.undo();
  simpleStore.set({ playhead: 0 });
  await page.getByRole('switch', { name: 'Stabilise shaky video' }).click();
  expect(playhead()).toBe(clip.start + clip.duration / 2);
  await button('Put on top of the video').click();
  const { start, duration } = now(clip);
  expect([playhead() >= start, playhead() < start + duration]).toEqual([true, true]);
});

test('a title that is added to a photo that was just changed begins with it', async () => {
  const photo = main(2);
  pick(photo);
  simpleStore.set({ playhead: 0 });
  await button('Rotate right').click();
  expect(simpleStore.get().playhead).toBe(photo.start + photo.duration / 2);
  addTitleAtPlayhead();
  expect(now({ id: simpleStore.get().selection[0] } as Clip).start).toBe(photo.start);
});

test('words that are typed at the beginning of their title, where it is invisible, are seen', async () => {
  pick(title(1));
  simpleStore.set({ playhead: title(1).start });
  await page.getByRole('textbox', { name: 'Text' }).fill('449,000');
  // It comes in over half a second.
  expect(simpleStore.get().playhead).toBe(title(1).start + 15);
  simpleStore.set({ playhead: title(1).start + 3 });
  await page.getByRole('textbox', { name: 'Text' }).fill('439,000');
  expect(simpleStore.get().playhead).toBe(title(1).start + 3);
});

test('a sound that was muted before it was detached can be heard again', async () => {
  pick(main(1));
  await radio('Audio').click();
  await page.getByRole('switch', { name: 'Mute this clip' }).click();
  await button('Detach audio').click();
  const sound = voiceTrack(sequence()).clips[1]!;
  pick(sound);
  await page.getByRole('switch', { name: 'Mute this clip' }).click();
  expect(now(sound).enabled).toBe(true);
});

test('a song that should go down for speech tells when it plays over some that does not do that', async () => {
  const { clips: [song] } = musicTrack(sequence());
  const hint = page.getByText(/^Music goes down for voice-overs and detached audio on the Voice lane/);
  pick(song);
  await radio('Audio').click();
  await expect.element(hint).not.toBeInTheDocument();
  await page.getByRole('switch', { name: 'Lower music while someone talks' }).click();
  const speaker = overlayTrack(sequence()).clips[0]!;
  simpleStore.commit('Detach audio', (project) => detachAudio(seqOf(project), clipById(seqOf(project), speaker.id)!));
  await expect.element(hint).toBeVisible();
  for (const at of [0, 1]) simpleStore.commit('Mute', (project) => setMuted(seqOf(project), mainTrack(seqOf(project)).clips[at]!, true));
  await expect.element(hint).toBeVisible();
  simpleStore.commit('Move clip', (project) => moveFree(project, soundTrack(seqOf(project)).clips[0]!.id, 0, voiceTrack(seqOf(project)).id));
  await expect.element(hint).not.toBeInTheDocument();
  simpleStore.commit('Mute', (project) => setMuted(seqOf(project), mainTrack(seqOf(project)).clips[0]!, false));
  await expect.element(hint).toBeVisible();
});

test('a song that the advanced editor lowers for speech counts as lowered, and never goes down twice', async () => {
  const { clips: [song] } = musicTrack(sequence());
  simpleStore.commit('Generate Ducking Keyframes', (project) => {
    const level = (time: number, value: number) => ({ time, value, interpolation: 'linear' as const });
    setDuckedLevels(seqOf(project), clipById(seqOf(project), song!.id)!, [level(0, 0), level(10, -18)]);
  });
  pick(song);
  await radio('Audio').click();
  const lowers = page.getByRole('switch', { name: 'Lower music while someone talks' });
  await expect.element(lowers).toBeChecked();
  await lowers.click();
  expect(now(song!).effects.map(({ params }) => params.level)).toEqual([0]);
  await lowers.click();
  await expect.element(lowers).toBeChecked();
  expect(now(song!).movriDuck).toBe(true);
});

test('what is on can be switched off, also where it could not be switched on', async () => {
  const clip = main(1);
  simpleStore.commit('Set', (project) => {
    const steady = clipById(seqOf(project), clip.id)!;
    placeEffect(steady, newEffect('warp-stabilizer'));
    setCleanup(seqOf(project), steady, true);
    return toOverlay(project, clip.id);
  });
  pick(clip);
  await page.getByRole('switch', { name: 'Stabilise shaky video' }).click();
  expect(now(clip).effects).toEqual([]);
  await radio('Audio').click();
  await button('Detach audio').click();
  const sound = soundTrack(sequence()).clips.find(({ itemId }) => itemId === clip.itemId)!;
  pick(sound);
  await page.getByRole('switch', { name: 'Clean up the voice' }).click();
  expect(now(sound).effects).toEqual([]);
  // As a photo that was on top of the video, and went into it.
  const photo = main(1);
  simpleStore.commit('Set', (project) => {
    placeEffect(clipById(seqOf(project), photo.id)!, newEffect('alpha-adjust', NAMES.background, { opacity: 0 }));
  });
  pick(photo);
  await page.getByRole('switch', { name: 'Remove the background' }).click();
  expect(now(photo).effects).toEqual([]);
});

test('whoever puts a clip on top sees where to make it smaller', async () => {
  pick(main(0));
  await expect.element(button('Put on top of the video')).toBeInTheDocument();
  document.querySelector<HTMLElement>('.inspector')!.style.height = '400px';
  document.querySelector('.inspector-body')!.scrollTop = 1000;
  await button('Put on top of the video').click();
  const edges = (element: Element | null) => element?.getBoundingClientRect() ?? { top: -1, bottom: -1 };
  await expect.poll(() => {
    const [choice, body] = [edges(page.getByRole('combobox', { name: 'Where' }).query()), edges(document.querySelector('.inspector-body'))];
    return choice.top >= body.top && choice.bottom <= body.bottom;
  }).toBe(true);
});

test('a straightened picture fills its frame, but one in a corner keeps its size', async () => {
  const straighten = async (clip: Clip) => {
    pick(clip);
    const slider = page.getByRole('slider', { name: 'Straighten' });
    await expect.element(slider).toHaveValue('0');
    await drag(pointOn(slider.element(), 0.5), pointOn(slider.element(), 0.7), pointOn(slider.element(), 1.2));
    const { rotation, zoom } = getFrame(now(clip));
    return [rotation, Math.round(zoom)];
  };
  expect(await straighten(main(0))).toEqual([10, 129]);
  const [guest] = overlayTrack(sequence()).clips;
  simpleStore.commit('Where', (project) => setPip(seqOf(project), clipById(seqOf(project), guest!.id)!, { corner: 'br' }));
  expect(await straighten(guest!)).toEqual([10, 100]);
});

test('a crop shape is its own clip\'s', async () => {
  pick(main(0));
  await radio('1:1').click();
  pick(main(1));
  await expect.element(radio('Free')).toBeChecked();
  pick(main(0));
  await expect.element(radio('1:1')).toBeChecked();
});

test('whoever turns or moves a picture while cropping it sees that', async () => {
  for (const press of [() => button('Rotate left').click(), () => radio('Fill').click(), () => page.getByRole('slider', { name: 'Zoom' }).fill('150')]) {
    pick(main(0));
    await button('Crop on the picture').click();
    await expect.element(button('Done')).toBeVisible();
    await press();
    await expect.element(button('Crop on the picture')).toBeVisible();
  }
});

test('typed text lands in its own title, whatever is done next', async () => {
  const [first, second] = [title(0), title(1)];
  pick(first);
  const field = page.getByRole('textbox', { name: 'Text' });
  await field.fill('One');
  pick(second);
  await expect.element(field).toHaveValue('Your title');
  await field.fill('Two');
  await simpleStore.save();
  const words = [first, second].map((clip) => [now(clip).name, getText(film(), now(clip))?.text]);
  expect(words).toEqual([['One', 'One'], ['Two', 'Two']]);
  // Another step in between, so that the two texts don't become one step however quickly they follow each other.
  simpleStore.commit('Other', () => undefined);
  await field.fill('Three');
  simpleStore.undo();
  await expect.element(field).toHaveValue('Two');
});

test('whoever points at a letter of their own words mends that one; a sample goes with the first letter', async () => {
  pick(title());
  const field = page.getByRole('textbox', { name: 'Text' });
  await field.click();
  await field.click();
  await userEvent.keyboard('Ingredeents: rice');
  pick(title(1));
  await expect.element(field).toHaveValue('Your title');
  pick(title());
  await expect.element(field).toHaveValue('Ingredeents: rice');
  await userEvent.dblClick(field, { position: { x: 30, y: 14 } });
  await userEvent.keyboard('Ingredients');
  await expect.element(field).toHaveValue('Ingredients: rice');
});

test('whose long sentence makes the letters small is told how they get larger', async () => {
  const clip = title();
  pick(clip);
  const field = page.getByRole('textbox', { name: 'Text' });
  const size = () => getText(film(), now(clip))!.size;
  const hint = page.getByText('Enter begins a new line', { exact: false });
  const full = size();
  await field.fill('The whole family');
  await expect.poll(() => now(clip).name).toBe('The whole family');
  expect([size(), hint.query()]).toEqual([full, null]);
  await field.fill('The whole family went to see the waterfall, and nobody wanted to go home again');
  await expect.element(hint).toBeVisible();
  expect(size()).toBeLessThan(full / 2);
  await field.fill('The whole family\nwent to see the waterfall,\nand nobody wanted\nto go home again');
  await expect.poll(() => hint.query()).toBeNull();
  expect(size()).toBe(full);
});

test('whoever looks up a name in another window goes on typing where they were', async () => {
  pick(title());
  const field = page.getByRole('textbox', { name: 'Text' });
  await field.click();
  await userEvent.keyboard('{Control>}a{/Control}Anna ');
  comeForward();
  await userEvent.keyboard('Smith');
  await expect.element(field).toHaveValue('Anna Smith');
});

test('whoever added a title by mistake and typed into it is rid of it by undo alone, and can have it back', async () => {
  const before = film();
  pick(title());
  addTitleAtPlayhead();
  const added = now({ id: simpleStore.get().selection[0]! } as Clip);
  const field = page.getByRole('textbox', { name: 'Text' });
  await field.click();
  for (const words of ['Anna', ' Smith']) {
    await userEvent.keyboard(words);
    await expect.poll(() => now(added).name).toMatch(new RegExp(`${words}$`));
    // Steps that follow each other at once would be one.
    await new Promise((rest) => { setTimeout(rest, 100); });
  }
  onTestFinished(takeKeys('application', () => {
    simpleStore.undo();
    return true;
  }));
  for (let presses = 0; clipById(sequence(), added.id) && presses < 6; presses++) await userEvent.keyboard('{Control>}z{/Control}');
  expect(film()).toEqual(before);
  for (let steps = 0; steps < 3; steps++) simpleStore.redo();
  expect(now(added).name).toBe('Anna Smith');
});

test('whoever goes elsewhere in the film right after typing stays there', async () => {
  pick(title());
  await page.getByRole('textbox', { name: 'Text' }).fill('Anna');
  simpleStore.set({ playhead: 150 });
  simpleStore.applyPendingEdits();
  expect([getText(film(), now(title()))!.text, simpleStore.get().playhead]).toEqual(['Anna', 150]);
});

test('a title that grows while it is typed stays within the frame, and has its size again with fewer words', async () => {
  pick(title());
  const size = () => getText(film(), title())!.size;
  const before = size();
  const field = page.getByRole('textbox', { name: 'Text' });
  await field.fill('The long way home over the ridge and down again to the sea');
  simpleStore.applyPendingEdits();
  expect(size()).toBeLessThan(before * 0.8);
  await field.fill('The long way home');
  simpleStore.applyPendingEdits();
  expect(size()).toBe(before);
  // Also for whoever comes back to it later.
  await field.fill('The long way home over the ridge and down again to the sea');
  simpleStore.applyPendingEdits();
  (document.activeElement as HTMLElement).blur();
  expect(size()).toBeLessThan(before * 0.8);
  await field.fill('The long way home');
  simpleStore.applyPendingEdits();
  expect(size()).toBe(before);
});

test('lines are aligned where the title stands', async () => {
  pick(title());
  await page.getByRole('textbox', { name: 'Text' }).fill('A long first line\nand another');
  const place = () => getText(film(), title())!;
  await radio('Right').click();
  expect(place()).toMatchObject({ align: 'right' });
  expect(place().x).toBeGreaterThan(0.6);
  await radio('Centre').click();
  expect(place()).toMatchObject({ align: 'center' });
  expect(place().x).toBeCloseTo(0.5);
});

test('another alignment leaves a title where it stands, also in a film whose pixels are wide', async () => {
  simpleStore.commit('PAL', (project) => { Object.assign(seqOf(project).settings, { frameWidth: 720, frameHeight: 576, pixelAspect: rational(64, 45) }); });
  pick(title());
  const left = () => titleBox(film(), title(), 30, 1024, 576)!.x;
  left();
  // Letters are measured anew once their font is there.
  await document.fonts.ready;
  const before = left();
  await radio('Right').click();
  expect(getText(film(), title())!.align).toBe('right');
  expect(left()).toBeCloseTo(before, 0);
});

test('all that a sticker is made of gets larger with it', async () => {
  const sticker = () => textTracks(sequence()).flatMap(({ clips }) => clips).at(-1)!;
  simpleStore.commit('Badge', (project) => { textDoc(project, sticker())!.layers.push(createLayer('ellipse')); });
  pick(sticker());
  await page.getByRole('slider', { name: 'Size' }).fill('200');
  await userEvent.keyboard('{ArrowUp}{ArrowDown}');
  expect(textDoc(film(), sticker())!.layers.map(({ scale }) => Math.round(scale[0]))).toEqual([200, 200]);
});

test('a look and its adjustments go to all main clips', async () => {
  pick(main(0));
  await radio('Color').click();
  await radio('Vivid').click();
  await page.getByRole('slider', { name: 'Warmth' }).fill('40');
  await userEvent.keyboard('{ArrowUp}');
  await button('Apply to all clips').click();
  const looks = [mainTrack, overlayTrack].flatMap((lane) => lane(sequence()).clips)
    .map((clip) => [getLook(clip).id, getAdjust(clip).warmth]);
  expect(looks).toEqual([['vivid', 41], ['vivid', 41], ['vivid', 41], ['none', 0]]);
});

test('looks are shown on the picture of a scene that was nested', async () => {
  const photo = new OffscreenCanvas(16, 9);
  photo.getContext('2d')!.fillRect(0, 0, 16, 9);
  const address = URL.createObjectURL(await photo.convertToBlob());
  pretendMain({ 'media:url': () => address });
  simpleStore.commit('Nest', (project) => { nestClips({ project, sequence: seqOf(project) }, [main(2).id]); });
  pick(main(2));
  await radio('Color').click();
  await expect.poll(() => document.querySelectorAll('.mv-tiles img').length).toBe(6);
});

test('the length that was chosen for a photo is marked, also where a second has no whole number of frames', async () => {
  simpleStore.commit('NTSC', (project) => { seqOf(project).settings.timebase = rational(30000, 1001); });
  pick(main(2));
  await radio('Duration').click();
  for (const name of ['3 s', '8 s']) {
    await radio(name).click();
    await expect.element(radio(name)).toBeChecked();
  }
});

test('a photo stands as long as typed, also longer than the slider reaches', async () => {
  pick(main(2));
  await radio('Duration').click();
  const lengths: number[] = [];
  for (const text of ['19,1', '95 s', '0']) {
    await page.getByRole('spinbutton', { name: 'Exact' }).fill(text);
    await userEvent.keyboard('{Enter}');
    lengths.push(now(main(2)).duration);
  }
  expect(lengths).toEqual([573, 2850, 15]);
});

test('a transition takes another kind, another length, and goes', async () => {
  simpleStore.set({ selection: [], cut: 90 });
  const made = () => transitionAtCut(sequence(), 90);
  simpleStore.commit('In the advanced editor', (project) => { transitionAtCut(seqOf(project), 90)!.effectId = 'clock-wipe'; });
  await expect.element(page.getByRole('combobox', { name: 'Type' })).toHaveDisplayValue('Clock Wipe');
  await page.getByRole('combobox', { name: 'Type' }).selectOptions('Blur');
  expect([transitionIdOf(made()!), made()!.duration]).toEqual(['blur', 30]);
  await page.getByRole('slider', { name: 'Duration' }).fill('2');
  await userEvent.keyboard('{ArrowUp}{ArrowDown}');
  expect([transitionIdOf(made()!), made()!.duration]).toEqual(['blur', 60]);
  await button('Remove transition').click();
  expect([made(), simpleStore.get().cut]).toEqual([null, null]);
});

test('nobody is kept out of any tab', async () => {
  const problems: unknown[] = [];
  // The page around the inspector is missing here.
  const rules = { region: { enabled: false }, 'page-has-heading-one': { enabled: false } };
  const sticker = textTracks(sequence()).flatMap(({ clips }) => clips).at(-1);
  const [overlay, song] = [overlayTrack, musicTrack].map((lane) => lane(sequence()).clips[0]);
  for (const clip of [main(0), main(2), overlay, title(), sticker, song]) {
    pick(clip);
    await expect.element(tabs()).toBeVisible();
    for (const tab of tabs().getByRole('radio').elements()) {
      await userEvent.click(tab);
      const body = document.querySelector('.inspector-body')!;
      if (body.scrollWidth > body.clientWidth) problems.push(`${clip?.name} ${tab.textContent}: scrolls sideways`);
      const { violations } = await axe.run(document.body, { rules });
      problems.push(...violations.map(({ id, nodes }) => `${clip?.name} ${tab.textContent}: ${id} ${nodes[0]?.html}`));
    }
  }
  expect(problems).toEqual([]);
});
