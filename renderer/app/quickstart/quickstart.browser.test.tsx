import axe from 'axe-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { pretendMain } from '../../bridge/testing';
import { addressOf } from '../../media/testing/files';
import { mainTrack, musicTrack, seqOf } from '../../model/simple/lanes';
import { FPS } from '../../model/simple/project';
import { clearPage, mouse, show } from '../../ui/testing';
import { simpleStore } from '../store/simpleStore';
import type { QuickStartKind } from './QuickStartDialog';
import { QuickStartDialog } from './QuickStartDialog';
import { createFromTemplate, createSlideshow } from './quickStarts';
import { TEMPLATES } from './templates';
import { StartWithCards } from './StartWithCards';

beforeEach(() => page.viewport(1440, 900));
afterEach(() => {
  clearPage();
  simpleStore.set({ toast: null });
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
const KINDS: QuickStartKind[] = ['beat', 'slideshow', 'template'];
const LOOKS = ['dark', 'light'].flatMap((theme) => [[1440, 900], [1024, 680]].map(([width, height]) => ({ theme, width: width!, height: height! })));

test.each(LOOKS)('the dialogs can be used by everyone, $theme, $width × $height', async ({ theme, width, height }) => {
  await page.viewport(width, height);
  document.documentElement.dataset.theme = theme;
  for (const kind of KINDS) {
    show(<QuickStartDialog kind={kind} onClose={() => undefined} />);
    await document.fonts.ready;
    await Promise.all(document.getAnimations().map((animation) => animation.finished));
    await page.screenshot({ path: `../../../dist/quickstart/${kind}-${theme}-${width}.png` });
    const { violations } = await axe.run(document.body, { rules: { region: { enabled: false }, 'page-has-heading-one': { enabled: false } } });
    expect(violations.flatMap(({ id, nodes }) => nodes.map((node) => `${kind} ${id}: ${node.html}`))).toEqual([]);
    clearPage();
  }
});

test('in a low window the templates scroll, and their words stay on their cards', async () => {
  await page.viewport(1024, 560);
  show(<QuickStartDialog kind="template" onClose={() => undefined} />);
  await document.fonts.ready;
  const cards = [...document.querySelectorAll('.mv-cards > button')];
  const bottom = (element: Element) => element.getBoundingClientRect().bottom;
  expect(cards).toHaveLength(12);
  expect(cards.filter((card) => bottom(card.querySelector('.mv-card__text')!) > bottom(card)).map(({ textContent }) => textContent)).toEqual([]);
});

test('a press beside the dialog closes it only while nothing was chosen', async () => {
  pretendMain({ 'dialog:import': () => ['/v/a.jpg'] });
  let closed = 0;
  show(<QuickStartDialog kind="slideshow" onClose={() => { closed++; }} />);
  const pressBeside = () => mouse('mousePressed', { x: 10, y: 10 }).then(() => mouse('mouseReleased', { x: 10, y: 10 }));
  await pressBeside();
  expect(closed).toBe(1);
  await button('Add photos…').click();
  await expect.element(page.getByText('1 photo or video')).toBeVisible();
  await pressBeside();
  expect(closed).toBe(1);
});

test('while the sample film is being made, its card turns and nothing else can be begun', async () => {
  let fail = (_reason: Error) => {};
  pretendMain({ 'library:sample': () => new Promise((_done, failed) => { fail = failed; }) });
  show(<StartWithCards />);
  const card = page.getByRole('button', { name: 'Sample project' });
  await card.click();
  await expect.element(card).toHaveAttribute('aria-busy', 'true');
  expect(document.querySelectorAll('.mv-spinner')).toHaveLength(1);
  expect([...document.querySelectorAll('button')].filter(({ disabled }) => !disabled)).toEqual([]);
  fail(new Error('The disk is full.'));
  await expect.element(card).toBeEnabled();
  expect(document.querySelector('.mv-spinner')).toBeNull();
});

test('a montage needs clips and a song; a picture chosen as the song takes the song away', async () => {
  let chosen: string[] = [];
  pretendMain({ 'dialog:import': () => chosen });
  show(<QuickStartDialog kind="beat" onClose={() => undefined} />);
  const isReady = () => !(button('Create project').element() as HTMLButtonElement).disabled;
  chosen = ['/v/a.mp4', '/v/a.mp4', '/v/b.jpg', '/v/song.mp3'];
  await button('Add clips…').click();
  await expect.element(page.getByText('2 clips')).toBeVisible();
  expect(isReady()).toBe(false);
  await button('Choose music…').click();
  await expect.element(page.getByText('song.mp3')).toBeVisible();
  expect(isReady()).toBe(true);
  chosen = [];
  await button('Change…').click();
  expect(isReady()).toBe(true);
  expect(simpleStore.get().toast).toBeNull();
  chosen = ['/v/one.mp3', '/v/two.mp3'];
  await button('Change…').click();
  await expect.element(page.getByText('one.mp3')).toBeVisible();
  expect(simpleStore.get().toast?.text).toContain('one song');
  chosen = ['/v/b.jpg'];
  await button('Change…').click();
  await expect.element(page.getByText('Choose the song to cut to')).toBeVisible();
  expect(isReady()).toBe(false);
});

test('files that are dropped while the dialog asks for some are its clips and its song, and no film of their own', async () => {
  pretendMain({ 'media:expand': (paths) => paths });
  Object.assign((globalThis as unknown as { movri: object }).movri, { pathForFile: ({ name }: File) => `/v/${name}` });
  show(<QuickStartDialog kind="beat" onClose={() => undefined} />);
  const drop = (...names: string[]) => {
    const dataTransfer = new DataTransfer();
    for (const name of names) dataTransfer.items.add(new File(['x'], name));
    return !document.querySelector('h2')!.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  };
  expect(drop('a.mp4', 'song.mp3', 'b.jpg')).toBe(true);
  await expect.element(page.getByText('2 clips')).toBeVisible();
  await expect.element(page.getByText('song.mp3')).toBeVisible();
  // A film that is dropped opens, as anywhere.
  expect(drop('Film.movrivid')).toBe(false);
});

test('a spoken message that ends as films do is no picture of a slideshow', async () => {
  pretendMain({ 'media:url': (path: string) => addressOf(path.slice(3)), 'media:fingerprints': () => [] });
  const project = await createSlideshow('16:9', { clips: ['/v/clear.webm', '/v/voice.webm'], song: '/v/centre.flac' }, { transition: 'none', kenBurns: true });
  const sequence = seqOf(project);
  expect([mainTrack, musicTrack].map((lane) => lane(sequence).clips.map(({ name }) => name))).toEqual([['clear.webm'], ['centre.flac']]);
  // Pictures of another shape have no black bars.
  expect(mainTrack(sequence).clips[0]!.frameScaling).toBe('fit-blur');
});

/** A photo of one pixel. */
const PHOTO = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

test('a slideshow opens before its photos are looked at; damaged ones go from it then, are named, and leave no plain cut', async () => {
  let see = () => {};
  const seen = new Promise<void>((resolve) => { see = resolve; });
  pretendMain({
    'dialog:import': () => ['/v/whole.jpg', '/v/damaged.jpg', '/v/other.jpg'],
    'media:url': async (path: string) => { await seen; return path === '/v/damaged.jpg' ? 'data:,' : PHOTO; },
    'media:fingerprint': () => [], 'media:missing': () => [],
  });
  show(<QuickStartDialog kind="slideshow" onClose={() => undefined} />);
  await button('Add photos…').click();
  await button('Create project').click();
  const names = () => mainTrack(seqOf(simpleStore.get().project!)).clips.map(({ name }) => name);
  await expect.poll(() => simpleStore.get().project && names()).toEqual(['whole.jpg', 'damaged.jpg', 'other.jpg']);
  see();
  await expect.poll(names).toEqual(['whole.jpg', 'other.jpg']);
  expect(mainTrack(seqOf(simpleStore.get().project!)).transitions).toMatchObject([{ effectId: 'cross-dissolve', cutAt: 4 * FPS }]);
  await expect.poll(() => simpleStore.get().toast?.text).toBe('1 file could not be read: damaged.jpg');
});

test('whoever has more photos than their song lasts reads that the end is silent', async () => {
  pretendMain({ 'media:url': (path: string) => (path.endsWith('.jpg') ? PHOTO : addressOf(path.slice(3))), 'media:fingerprints': () => [] });
  const files = { clips: ['/v/a.jpg', '/v/b.jpg'], song: '/v/centre.flac' };
  const told = async (secondsEach?: number) => {
    await createSlideshow('16:9', files, { secondsEach, transition: 'none', kenBurns: true });
    return simpleStore.get().toast?.text;
  };
  // Who chose the seconds knows.
  expect(await told(3)).toBeUndefined();
  expect(await told()).toMatch(/^The song ends 0:03 before the film\./);
  await createFromTemplate(TEMPLATES.find(({ id }) => id === 'wedding')!, files);
  expect(simpleStore.get().toast?.text).toMatch(/^The song ends 0:09 before the film\./);
});
