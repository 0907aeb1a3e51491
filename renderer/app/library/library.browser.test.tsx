import axe from 'axe-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Project } from '../../../src/core/model/project';
import type { Answers, PretendedMain } from '../../bridge/testing';
import { pretendMain } from '../../bridge/testing';
import { addressOf } from '../../media/testing/files';
import { newEffect } from '../../model/effects/effects';
import { setFitChoice, setShape } from '../../model/simple/fit';
import { getFrame, setFrame } from '../../model/simple/frame';
import { FX } from '../../model/simple/fx';
import { mainTrack, seqOf, textTracks, voiceTrack } from '../../model/simple/lanes';
import { getLook } from '../../model/simple/look';
import { newProject } from '../../model/simple/project';
import { lanesOf, layout, testFilm, testItem } from '../../model/simple/testFilm';
import { addText, setText } from '../../model/simple/titles/simpleText';
import { setTransition, transitionIdOf } from '../../model/simple/transitions';
import { createMask } from '../../render/masks/mask';
import { takeKeys } from '../../ui';
import { clearPage, show } from '../../ui/testing';
import { importPaths } from '../editing/importPaths';
import { editPicture } from '../inspector/clipEdits';
import { seek } from '../player/transport';
import { simpleStore } from '../store/simpleStore';
import type { SimpleState } from '../store/state';
import { planDrop } from '../timeline/drops';
import { lanesOf as lanesOnScreen } from '../timeline/lanes';
import { carryOut } from '../timeline/plan';
import { LibraryPanel } from './LibraryPanel';

const AUDIO = { music: [{ path: '/m/calm.wav', name: 'Calm piano', seconds: 53.3 }], sounds: [{ path: '/s/bell.wav', name: 'Bell', seconds: 3.5 }] };

function open(library: SimpleState['library'], project: Project, answers: Answers = {}): PretendedMain {
  const asked = pretendMain({ 'library:audio': () => AUDIO, 'cap.ready': () => ({ ready: true, built: true }), ...answers });
  simpleStore.open(project, '/film.movrivid');
  simpleStore.set({ library, toast: null });
  show(<div style={{ display: 'grid', width: 304, height: 640 }}><LibraryPanel /></div>);
  return asked;
}

const film = () => simpleStore.get().project!;
const main = () => mainTrack(seqOf(film())).clips;
const option = (name: string | RegExp) => page.getByRole('option', { name });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const radio = (name: string) => page.getByRole('radio', { name, exact: true });
const notice = () => simpleStore.get().toast?.text;
/** Chooses from the menu of a file. */
async function choose(file: RegExp, entry: string): Promise<void> {
  await option(file).click({ button: 'right' });
  await page.getByRole('menuitem', { name: entry }).click();
}

beforeEach(() => page.viewport(1280, 720));
afterEach(() => {
  clearPage();
  simpleStore.close();
});

test('Delete after a press on a file takes no clip that was selected before, but one that was just added', async () => {
  open('media', testFilm(300, 200));
  const heard: string[] = [];
  const stopListening = takeKeys('application', ({ key }) => heard.push(key) > 0);
  simpleStore.set({ selection: [main()[0]!.id] });
  await option(/^b/).click();
  await userEvent.keyboard('{Delete}{Delete}');
  expect([heard, notice()]).toEqual([[], 'To remove a file from the project, right-click it under “Media”.']);
  await option(/^b/).dblClick();
  await userEvent.keyboard('{Delete}');
  expect([heard, simpleStore.get().selection]).toEqual([['Delete'], [main()[2]!.id]]);
  await option(/^b/).click();
  await radio('All').click();
  await userEvent.keyboard('{Delete}');
  expect(heard.length).toBe(2);
  stopListening();
});

test.each(['dark', 'light'])('everyone can use every panel, in the %s theme', async (theme) => {
  document.documentElement.dataset.theme = theme;
  const project = testFilm(300, 200);
  for (const id of ['c', 'd', 'e', 'f']) testItem(project, id);
  testItem(project, 'song', { picture: false });
  open('media', project);
  simpleStore.set({ missing: ['/media/b.mp4'], selection: [main()[0]!.id] });
  const found: string[] = [];
  const look = async (what: string) => {
    await expect.element(page.getByRole('listbox')).toBeVisible();
    const { violations } = await axe.run(document.body, { rules: { region: { enabled: false }, 'page-has-heading-one': { enabled: false } } });
    found.push(...violations.flatMap(({ id, nodes }) => nodes.map((node) => `${what} ${id}: ${node.html}`)));
  };
  await look('media');
  for (const [library, choices] of Object.entries({
    audio: ['Music', 'Sounds'], text: ['Titles', 'Lower thirds', 'Captions', 'Stickers'], transitions: [], filters: ['Looks', 'Effects'],
  })) {
    simpleStore.set({ library: library as SimpleState['library'] });
    if (choices.length === 0) await look(library);
    for (const choice of choices) {
      await radio(choice).click();
      await look(choice);
    }
  }
  expect(found).toEqual([]);
});

test('more than six files can be searched, in any letters', async () => {
  const project = newProject('Film', '16:9');
  for (const id of ['lake', 'b', 'c', 'd', 'e', 'f']) testItem(project, id);
  open('media', project);
  await expect.element(option(/lake/)).toBeVisible();
  const search = page.getByRole('searchbox', { name: 'Search media' });
  expect(search.query()).toBeNull();
  simpleStore.commit('one more', (draft) => { testItem(draft, 'g'); });
  await search.fill(' LAKE ');
  await expect.poll(() => page.getByRole('option').elements()).toHaveLength(1);
  await search.fill(' The Sea ');
  await expect.element(page.getByText('Nothing called “The Sea” in this project.')).toBeVisible();
});

test('files that come to a long list are in sight, whatever it showed', async () => {
  const project = newProject('Film', '16:9');
  for (let n = 1; n <= 40; n++) testItem(project, `old ${n}`);
  open('media', project);
  await radio('Photos').click();
  simpleStore.commit('Import', (draft) => { for (let n = 1; n <= 20; n++) testItem(draft, `new ${n}`); });
  const [list, first] = [page.getByRole('listbox'), option(/new 1\b/)];
  await expect.element(first).toHaveAttribute('aria-selected', 'true');
  const below = () => first.element().getBoundingClientRect().top - list.element().getBoundingClientRect().top;
  await expect.poll(below).toBeCloseTo(0, -1);
});

test('whoever rests on a file or a song reads how it gets into the film', async () => {
  const project = testFilm(100);
  testItem(project, 'song', { picture: false });
  open('media', project);
  const tip = page.getByRole('tooltip');
  await option(/^a/).hover({ position: { x: 20, y: 20 } });
  await expect.element(tip).toHaveTextContent('Double-click to add a');
  simpleStore.set({ library: 'audio' });
  await option(/song/).hover();
  await expect.element(tip).toHaveTextContent('Double-click to add song');
});

test('a recorded voice is a sound, though its file could hold a video', async () => {
  const project = testFilm(100);
  testItem(project, 'voice', { picture: false });
  open('media', project);
  const shown = () => page.getByRole('option').elements().map(({ textContent }) => textContent);
  await radio('Videos').click();
  expect(shown()).toEqual([expect.stringMatching('a, 0:03')]);
  await radio('Audio').click();
  expect(shown()).toEqual([expect.stringMatching('voice, 0:10')]);
  simpleStore.set({ library: 'audio' });
  await expect.element(option(/voice/)).toBeVisible();
});

test('what is added from the library is selected, so that the next key means it', async () => {
  open('media', testFilm(100, 60));
  simpleStore.set({ selection: [main()[1]!.id] });
  await option(/^a/).dblClick();
  expect(main()).toHaveLength(3);
  expect(simpleStore.get().selection).toEqual([main()[2]!.id]);
});

test('a file takes the place of the selected clip, and leaves the project with its clips', async () => {
  const project = testFilm(100, 60, 40);
  testItem(project, 'new', { length: 80 });
  project.items.bin = { id: 'bin', kind: 'bin', name: 'Trip', parentId: project.rootBinId, createdAt: 0, children: ['a'] };
  project.items.a!.parentId = 'bin';
  open('media', project);
  simpleStore.set({ selection: [main()[1]!.id] });
  await choose(/new/, 'Replace in timeline');
  expect(lanesOf(film())).toEqual({ Video: 'a 0-100, new 100-180, c 180-220', Voice: 'a 0-100, new 100-180, c 180-220' });
  expect(simpleStore.get().selection).toEqual([main()[1]!.id]);

  await choose(/^a/, 'Remove from project');
  expect(lanesOf(film())).toEqual({ Video: 'new 0-80, c 80-120', Voice: 'new 0-80, c 80-120' });
  expect([film().items.a, film().items.bin?.children]).toEqual([undefined, []]);

  simpleStore.commit('lock', (draft) => { voiceTrack(seqOf(draft)).locked = true; });
  const before = film();
  await choose(/^c/, 'Remove from project');
  expect(film()).toBe(before);
  expect(notice()).toBe('“c” stays in the project: a locked lane or another sequence uses it.');
});

test('the sound library says that it is being made, and offers no music where there is none', async () => {
  let finish: (audio: unknown) => void = () => undefined;
  open('audio', newProject('Film', '16:9'), { 'library:audio': () => new Promise((resolve) => { finish = resolve; }) });
  await radio('Music').click();
  await expect.element(page.getByText(/being made/)).toBeVisible();
  finish({ music: [], sounds: AUDIO.sounds });
  await expect.element(page.getByText('Import a song or a sound to use it.')).toBeVisible();
  expect(radio('Music').query()).toBeNull();
  await radio('Sounds').click();
  await expect.element(option(/Bell/)).toBeVisible();
});

test('a song of the program keeps its name in the film', async () => {
  open('audio', testFilm(100), {
    'media:expand': (paths: string[]) => paths, 'media:url': () => addressOf('numbered.mp4'), 'media:fingerprints': () => [null],
  });
  await radio('Music').click();
  await option(/Calm piano/).dblClick();
  await expect.poll(() => Object.values(film().items).map(({ name }) => name)).toContain('Calm piano');
});

test('each file that can\'t be read is named once', async () => {
  open('media', testFilm(100), {
    'media:expand': (paths: string[]) => paths, 'media:url': () => 'data:,', 'media:fingerprint': () => [null],
  });
  expect(await importPaths(['/trip/film.mp4', '/trip/photo.jpg'])).toHaveLength(1);
  await expect.poll(notice).toBe('1 file could not be read: photo.jpg');
  expect(simpleStore.get().olderErrors.map(({ text }) => text)).toEqual(['1 file could not be read: film.mp4']);
  expect(Object.values(film().items).map(({ name }) => name)).not.toContain('photo.jpg');
  expect(simpleStore.get().undoLabel).toBeUndefined();
  await importPaths(['/trip/Logo.svg']);
  await expect.poll(notice).toBe('1 file could not be read: Logo.svg. Save drawings as PNG first.');
  await importPaths(['/trip/Talk.srt']);
  await expect.poll(notice).toBe('1 file could not be read: Talk.srt. Captions can be imported in the advanced editor.');
});

test('whoever brings a recording with several sound tracks reads that the first one is heard', async () => {
  open('media', newProject('Film', '16:9'), {
    'media:expand': (paths: string[]) => paths, 'media:url': () => addressOf('game.webm'), 'media:fingerprint': () => [null],
  });
  await importPaths(['/games/Round 1.webm']);
  await expect.poll(notice).toBe('Only the first of several sound tracks is heard: Round 1.webm. The advanced editor has all of them.');
});

test('the pictures of a prepared file come from its copy in every panel', async () => {
  const project = testFilm(100, 100);
  for (const id of ['a', 'b']) project.items[id]!.proxyPath = `/copies/${id}.mp4`;
  const { payloads } = open('media', project, { 'media:url': () => addressOf('numbered.mp4') });
  for (const library of ['media', 'text', 'transitions', 'filters'] as const) {
    simpleStore.set({ library });
    await expect.poll(() => document.querySelector('[src^="data:image"], [style*="data:image"]'), { message: library }).toBeTruthy();
  }
  expect(new Set(payloads('media:url'))).toEqual(new Set(['/copies/a.mp4', '/copies/b.mp4']));
});

test('a film that the window can\'t decode shows its picture, and that it isn\'t prepared', async () => {
  const project = testFilm(100);
  project.items.a!.media!.decodable = false;
  open('media', project, { 'media:url': () => addressOf('numbered.mp4') });
  await expect.element(option(/^a.*Not prepared yet/)).toBeVisible();
  await expect.poll(() => option(/^a/).element().querySelector('img')).toBeTruthy();
});

test('a prepared song is heard from its copy', async () => {
  const project = newProject('Film', '16:9');
  testItem(project, 'song', { picture: false });
  project.items.song!.proxyPath = '/copies/song.webm';
  const { payloads } = open('audio', project, { 'media:url': () => addressOf('numbered.mp4') });
  await option(/song/).click({ position: { x: 20, y: 20 } });
  await expect.poll(() => payloads('media:url')).toEqual(['/copies/song.webm']);
});

test('speech in the middle of a surround sound is heard in the library too', async () => {
  const project = newProject('Film', '16:9');
  const { media } = testItem(project, 'interview', { picture: false });
  media!.audio = media!.audio.map((sound) => ({ ...sound, channels: 6 }));
  open('audio', project, { 'media:url': () => addressOf('centre.flac') });
  const { start } = AudioBufferSourceNode.prototype;
  /** Of each piece that begins, on the left and the right. The sound is over soon, and silence follows. */
  const levels: string[] = [];
  AudioBufferSourceNode.prototype.start = function startHeard(this: AudioBufferSourceNode, ...at) {
    levels.push([0, 1].map((side) => Math.round(Math.max(...this.buffer!.getChannelData(side).subarray(0, 4800)) * 100)).join());
    start.apply(this, at);
  };
  try {
    await option(/interview/).click({ position: { x: 20, y: 20 } });
    await expect.poll(() => levels).toContain('35,35');
  } finally {
    AudioBufferSourceNode.prototype.start = start;
  }
});

test('a double press adds one title, which is selected and in sight', async () => {
  open('text', testFilm(100));
  await option('Poster').dblClick();
  const titles = textTracks(seqOf(film())).flatMap(({ clips }) => clips.map(({ id }) => id));
  expect(titles).toHaveLength(1);
  // It comes in over half a second.
  expect(simpleStore.get()).toMatchObject({ selection: titles, playhead: 15 });
});

test('whoever tries several styles has one title, until that is written or stands elsewhere', async () => {
  open('text', testFilm(300));
  const titles = () => textTracks(seqOf(film())).flatMap(({ clips }) => clips.map(({ name, start }) => `${name} ${start}`));
  const styles = () => Object.values(film().graphics).map(({ name }) => name);
  for (const style of ['Poster', 'Clean title', 'Bold title']) await option(style).click();
  expect([titles(), styles(), simpleStore.get().selection.length]).toEqual([['Your title 0'], ['Bold title'], 1]);
  // A look at how it goes is no reason for a second one.
  seek(100);
  await option('Clean title').click();
  expect([titles(), styles()]).toEqual([['Your title 0'], ['Clean title']]);
  simpleStore.commit('Edit text', (project) => setText(project, textTracks(seqOf(project))[0]!.clips[0]!, { text: 'Sun' }));
  await option('Poster').click();
  seek(200);
  await option('Poster').click();
  await radio('Lower thirds').click();
  await option('Plain line').click();
  expect(titles().sort()).toEqual(['Name Surname 200', 'Sun 0', 'Your title 0', 'Your title 200']);
});

test('a title that was dropped on the timeline takes another style, too', async () => {
  open('text', testFilm(300));
  const magnet = { sequence: seqOf(film()), playhead: 0, reach: 0 };
  const [lane] = lanesOnScreen(magnet.sequence);
  carryOut(planDrop(film(), magnet, { kind: 'style', value: 'title-poster' }, { lane: lane!, frame: 100 })!);
  await option('Bold title').click();
  expect(textTracks(seqOf(film())).map(layout)).toEqual(['Your title 100-220']);
});

test('on the last second of a film, which a title makes longer, another style begins where the first did', async () => {
  open('text', testFilm(300));
  seek(290);
  for (const style of ['Poster', 'Clean title', 'Bold title']) await option(style).click();
  expect(textTracks(seqOf(film())).flatMap(({ clips }) => clips.map(({ start }) => start))).toEqual([290]);
});

test('an answer, its sticker and its bell begin together, though the playhead goes on to show them', async () => {
  const project = testFilm(300);
  testItem(project, 'bell', { picture: false });
  open('text', project);
  simpleStore.set({ playhead: 100 });
  await option('Poster').click();
  await radio('Stickers').click();
  await option('Star').click();
  expect(simpleStore.get().playhead).toBeGreaterThan(100);
  simpleStore.set({ library: 'audio' });
  await option(/bell/).dblClick();
  const starts = () => [...textTracks(seqOf(film())), ...seqOf(film()).audioTracks].flatMap(({ clips }) => clips.map(({ start }) => start)).filter(Boolean);
  await expect.poll(starts).toEqual([100, 100, 100]);
  simpleStore.set({ playhead: 200, library: 'text' });
  await option('Poster').click();
  expect(starts().sort()).toEqual([100, 100, 100, 200]);
});

test.each([0, 200])('music that is added after the first title was written begins with that: the playhead went on from %s to show it', async (playhead) => {
  const project = testFilm(300);
  testItem(project, 'song', { length: 300, picture: false });
  const title = addText(project, 'title-marker', 0);
  open('audio', project);
  seek(playhead);
  editPicture(title, 'Edit text', (clip, draft) => setText(draft, clip, { text: 'Happy birthday' }));
  expect(simpleStore.get().playhead).toBeGreaterThan(0);
  await option(/song/).dblClick();
  await expect.poll(() => lanesOf(film())).toMatchObject({ Music: 'song 0-300' });
});

test('music that is added after a film was watched to its end begins with it; a short sound goes on from there', async () => {
  const project = testFilm(600);
  testItem(project, 'song', { length: 3000, picture: false });
  testItem(project, 'gong', { length: 60, picture: false });
  open('audio', project);
  for (const [sound, heard] of [['gong', { Music: 'gong 600-660' }], ['song', { Music: 'song 0-3000', Sound: 'gong 600-660' }]] as const) {
    seek(Infinity);
    await option(new RegExp(sound)).dblClick();
    await expect.poll(() => lanesOf(film())).toMatchObject(heard);
  }
});

test('titles that are added at the end of a film follow each other on one lane', async () => {
  open('text', newProject('Quiz', '16:9'));
  for (let n = 0; n < 3; n++) {
    seek(Infinity);
    await option('Poster').click();
  }
  expect(textTracks(seqOf(film())).map(({ clips }) => clips.map(({ start }) => start))).toEqual([[0, 120, 240]]);
});

test('a transition goes to the cut nearest to the playhead, and then to all', async () => {
  open('transitions', testFilm(100, 100, 100));
  const joints = () => mainTrack(seqOf(film())).transitions.map((each) => `${each.cutAt} ${transitionIdOf(each)} ${each.duration}`);
  simpleStore.set({ playhead: 150 });
  await expect.element(button('Apply to all cuts')).toBeDisabled();
  await option('Slide up').click();
  expect([joints(), simpleStore.get().cut]).toEqual([['100 slide-up 30'], 100]);
  simpleStore.commit('longer', (draft) => { setTransition(draft, 100, 'slide-up', 2); });
  await button('Apply to all cuts').click();
  expect(joints()).toEqual(['100 slide-up 60', '200 slide-up 60']);

  simpleStore.open(testFilm(100), null);
  simpleStore.set({ library: 'transitions' });
  await option('Slide up').click();
  expect(notice()).toBe('Add at least two clips to the timeline, then pick the cut between them.');
});

test('looks and effects go to the selected clip, and from there to all', async () => {
  open('filters', testFilm(100, 100));
  const before = film();
  await option('Noir').click();
  expect([notice(), film()]).toEqual(['Select a clip in the timeline first.', before]);
  simpleStore.set({ selection: [voiceTrack(seqOf(simpleStore.get().project!)).clips[0]!.id] });
  await option('Noir').click();
  expect([notice(), film()]).toEqual(['Select a clip with video first.', before]);

  simpleStore.set({ selection: [main()[1]!.id] });
  await option('Noir').click();
  await button('Apply to all clips').click();
  expect(main().map((clip) => getLook(clip).id)).toEqual(['noir', 'noir']);
  await radio('Effects').click();
  const effects = () => main().map((clip) => FX.filter(({ on }) => on(clip)).map(({ id }) => id).join());
  await option('Glow').dblClick();
  expect(effects()).toEqual(['', 'glow']);
  await button('Apply to all clips').click();
  await option('Glow').click();
  expect(effects()).toEqual(['glow', '']);

  simpleStore.open(testFilm(100), null);
  simpleStore.set({ library: 'filters', selection: [main()[0]!.id] });
  await button('Apply to all clips').click();
  expect(simpleStore.get().undoLabel).toBeUndefined();
});

test('a picture that was moved to fill the frame is seen whole over its blurred background', async () => {
  const project = testFilm(100, 100);
  setShape(project, 1080, 1920, '9:16');
  setFitChoice(project, 'fill');
  for (const clip of mainTrack(seqOf(project)).clips) setFrame(clip, { x: 0.8 });
  open('filters', project);
  simpleStore.set({ selection: [main()[0]!.id] });
  await radio('Effects').click();
  await option('Blur background').click();
  const places = () => main().map((clip) => getFrame(clip).x);
  expect(places()).toEqual([0.5, 0.8]);
  await button('Apply to all clips').click();
  expect(places()).toEqual([0.5, 0.5]);
});

test('masks stay on their pictures when all clips get the background of one', async () => {
  const project = testFilm(100, 100);
  setShape(project, 1080, 1080, '1:1');
  setFitChoice(project, 'fill');
  mainTrack(seqOf(project)).clips[1]!.effects.push({ ...newEffect('gaussian-blur'), masks: [createMask('ellipse', [[0.34, 0.34], [0.66, 0.66]])] });
  open('filters', project);
  simpleStore.set({ selection: [main()[0]!.id] });
  await radio('Effects').click();
  await option('Blur background').click();
  await button('Apply to all clips').click();
  expect(main()[1]!.effects.at(-1)!.masks![0]!.points.flat()).toEqual([0.41, 0.41, 0.59, 0.59].map((place) => expect.closeTo(place, 6)));
});
