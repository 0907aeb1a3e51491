import axe from 'axe-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Project, ShapeId } from '../../../src/core/model/project';
import { rational } from '../../../src/core/time/rational';
import { pretendMain } from '../../bridge/testing';
import { setPip } from '../../model/effects/pip';
import { addItem } from '../../model/simple/addItem';
import { filmLength, mainTrack, overlayTrack, seqOf } from '../../model/simple/lanes';
import { newProject } from '../../model/simple/project';
import { testItem } from '../../model/simple/testFilm';
import { addText } from '../../model/simple/titles/simpleText';
import { nestClips } from '../../model/reshaping/nesting';
import { clearPage, show } from '../../ui/testing';
import { simpleStore } from '../store/simpleStore';
import type { SimpleExportJob } from '../store/state';
import { runTool } from '../tools/toolRuns';
import { blackParts, estimatedBytes, filmSeconds, settingsFor, usualDestination } from './choices';
import { ExportDialog } from './ExportDialog';
import { exportSize } from './sizes';
import { stayAwakeForExports } from './stayAwake';

/** A film of one minute with three titles, in clips of this many lines. */
function film(shape: ShapeId, lines = 1080): Project {
  const project = newProject('Trip: day 1', shape);
  const clip = testItem(project, 'clip', { length: 1800 });
  Object.assign(clip.media!.video!, { width: lines * 16 / 9, height: lines });
  addItem(project, clip);
  for (const second of [0, 20, 40]) addText(project, 'title-clean', second * 30, 60, `At ${second}`);
  return project;
}

function open(project: Project, folder = '/home/anna/Videos', address: (path: string) => string | null = () => null): void {
  pretendMain({
    'export:defaultDir': () => folder,
    'project:proxyDir': () => '/proxies',
    'media:url': address,
    'export:open': () => { throw new Error('no room left'); },
  });
  simpleStore.open(project, null);
  show(<ExportDialog open onClose={() => undefined} />);
}

const button = (name: string) => page.getByRole('button', { name, exact: true });
const destination = (name: string) => page.getByRole('radio', { name });
const sizes = () => [...(page.getByLabelText('Size').element() as HTMLSelectElement).options].map(({ text }) => text);

beforeEach(() => page.viewport(1440, 900));
afterEach(() => {
  clearPage();
  simpleStore.close();
  simpleStore.set({ exports: [], toast: null });
});

test.each(['dark', 'light'].flatMap((theme) => [[1440, 900], [1024, 680]].map(([width, height]) => ({ theme, width: width!, height: height! }))))(
  'the dialog can be used by everyone, $theme, $width × $height', async ({ theme, width, height }) => {
    await page.viewport(width, height);
    document.documentElement.dataset.theme = theme;
    open(film('16:9'));
    await document.fonts.ready;
    await Promise.all(document.getAnimations().map((animation) => animation.finished));
    await page.screenshot({ path: `../../../dist/export/dialog-${theme}-${width}.png` });
    const { violations } = await axe.run(document.body, { rules: { region: { enabled: false }, 'page-has-heading-one': { enabled: false } } });
    expect(violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html}`))).toEqual([]);
  },
);

test.each([['9:16', 'Shorts'], ['4:5', 'Instagram'], ['1:1', 'Instagram'], ['16:9', 'YouTube']] as const)('a film in %s goes to %s', (shape, name) => {
  open(film(shape));
  expect(destination(name).element().ariaChecked).toBe('true');
});

test('the archive takes the clips\' own sharpness, and sound has neither size nor format', async () => {
  open(film('16:9'));
  await destination('TV and archive').click();
  expect(sizes()).toEqual(['854 × 480', '1280 × 720', '1920 × 1080']);
  expect((page.getByLabelText('Size').element() as HTMLSelectElement).value).toBe('1080');
  clearPage();
  open(film('16:9', 2160));
  await destination('TV and archive').click();
  expect(sizes().slice(-2)).toEqual(['2560 × 1440', '3840 × 2160']);
  await destination('Sound only').click();
  expect(page.getByLabelText('Size').elements()).toEqual([]);
  await expect.element(page.getByText('1:00 long, about 1 MB.')).toBeVisible();
});

test('a film with a gap between its clips tells where nothing is seen', async () => {
  const project = film('16:9');
  const sequence = seqOf(project);
  // From the advanced editor: here the clips would close up.
  project.movri = { ...project.movri, advancedEdited: true };
  for (const track of sequence.videoTracks) track.clips = track.clips.filter(({ duration }) => duration === 1800).map((clip) => ({ ...clip, start: 60 }));
  open(project);
  await expect.element(page.getByText('Black, without a picture: 0:00.00 → 0:02.00.')).toBeVisible();
});

test('photos over which the export would fail are told before it starts', async () => {
  const project = film('16:9');
  for (const name of ['fine', 'broken', 'unused']) {
    const photo = testItem(project, name, { length: 0 });
    if (name !== 'unused') addItem(project, photo);
  }
  const canvas = new OffscreenCanvas(16, 9);
  canvas.getContext('2d')!.fillRect(0, 0, 16, 9);
  const whole = URL.createObjectURL(await canvas.convertToBlob());
  open(project, '/home/anna/Videos', (path) => (path.includes('fine') ? whole : 'data:,'));
  const told = page.getByText(/gives no picture/);
  await expect.element(told).toHaveTextContent(/^broken\S* gives no picture\./);
});

test('the dialog tells, as long as it is so, that a tool is still at work on the film', async () => {
  open(film('16:9'));
  const hint = page.getByText('A tool is still at work on this film.');
  await expect.element(button('Export')).toBeEnabled();
  expect(hint.elements()).toEqual([]);
  let finish = () => {};
  const run = runTool('stabilise', () => new Promise<void>((done) => { finish = done; }));
  await expect.element(hint).toBeVisible();
  finish();
  await run;
  await expect.element(hint).not.toBeInTheDocument();
});

test('whoever exports a film that is too long to have its loudness evened out reads so', async () => {
  const project = film('16:9');
  addItem(project, testItem(project, 'talk', { picture: false, length: 31 * 60 * 30 }));
  open(project);
  const hint = page.getByText('The loudness stays as it is');
  await expect.element(hint).toBeVisible();
  await destination('Sound only').click();
  await expect.element(hint).not.toBeInTheDocument();
  clearPage();
  open(film('16:9'));
  expect(hint.elements()).toEqual([]);
});

test('a film whose song is longer than its pictures tells of its black end', async () => {
  const project = film('16:9');
  addItem(project, testItem(project, 'song', { picture: false, length: 2700 }));
  open(project);
  await expect.element(page.getByText('The last 0:30 are black')).toBeVisible();
  await destination('Sound only').click();
  await expect.element(page.getByText('are black')).not.toBeInTheDocument();
});

test.each([['16:9', 1], ['9:16', 0]] as const)('who sends a film in %s to Shorts reads whether it is upright', async (shape, hints) => {
  open(film(shape));
  const hint = page.getByText('choose “9:16 Vertical” at the top');
  await destination('YouTube').click();
  expect(hint.elements()).toHaveLength(0);
  await destination('Shorts').click();
  await expect.poll(() => hint.elements().length).toBe(hints);
});

test('a film whose last title outlasts its pictures tells of the black behind it; closing words are meant so', async () => {
  const project = film('16:9');
  addText(project, 'title-clean', filmLength(seqOf(project)) - 105);
  open(project);
  await expect.element(page.getByText('A text or logo stays on black for 0.5 s after the last picture.')).toBeVisible();
  const closing = film('16:9');
  addText(closing, 'title-clean', filmLength(seqOf(closing)));
  expect(blackParts(closing)).toEqual({ gaps: [], titles: 0, sound: 0 });
});

test.each([['tr', 2], ['full', 0]] as const)('a picture on top (%s) that outlasts the film leaves %i s of black around it', (corner, titles) => {
  const project = film('16:9');
  const sequence = seqOf(project);
  const [onTop] = addItem(project, testItem(project, 'logo', { length: 0 }), { frame: 1710, trackId: overlayTrack(sequence).id });
  setPip(sequence, onTop!, { corner });
  expect(blackParts(project)).toEqual({ gaps: [], titles, sound: 0 });
});

test('the end of a clip is black whose scene was shortened', () => {
  const project = film('16:9');
  const { sequence: { videoTracks: [scene] } } = nestClips({ project, sequence: seqOf(project) }, [mainTrack(seqOf(project)).clips[0]!.id]);
  scene!.clips[0]!.duration = 1500;
  expect(blackParts(project)).toEqual({ gaps: [[50, 60]], titles: 0, sound: 0 });
});

test('a podcast that never had a picture is not told to end with one', () => {
  const project = newProject('Podcast', '16:9');
  addItem(project, testItem(project, 'talk', { picture: false, length: 900 }));
  expect(blackParts(project)).toEqual({ gaps: [], titles: 0, sound: 0 });
});

test.each([
  ['C:\\Videos\\', 'C:\\Videos\\Trip_ day 1.mp4'],
  ['/home/anna/Videos/', '/home/anna/Videos/Trip_ day 1.mp4'],
])('a film exported to %s is called %s, and says why it failed', async (folder, target) => {
  open(film('16:9'), folder);
  await expect.poll(() => (button('Export').element() as HTMLButtonElement).disabled).toBe(false);
  await button('Export').click();
  expect(simpleStore.get().exports[0]).toMatchObject({ target, preset: 'YouTube and computer, 1920 × 1080' });
  await expect.poll(() => simpleStore.get().exports[0]!.error).toBe('no room left');
});

test('Enter behind a name exports under it, whether that has its ending or not', async () => {
  open(film('16:9'));
  await expect.poll(() => (button('Export').element() as HTMLButtonElement).disabled).toBe(false);
  await page.getByLabelText('File name').fill('');
  await userEvent.keyboard('{Enter}');
  expect(simpleStore.get().exports).toEqual([]);
  for (const name of ['Fjord', 'Lake.MP4']) {
    await page.getByLabelText('File name').fill(name);
    await userEvent.keyboard('{Enter}');
  }
  await expect.poll(() => simpleStore.get().exports.map((one) => one.name)).toEqual(['Lake.mp4', 'Fjord.mp4']);
});

test('an empty film can\'t be exported; chapters are offered where there are any, else how to make some', () => {
  open(newProject('Empty', '16:9'));
  expect((button('Export').element() as HTMLButtonElement).disabled).toBe(true);
  expect(page.getByText('YouTube chapters: Add titles (or markers in Advanced mode) where chapters start.').elements()).toHaveLength(1);
  clearPage();
  open(film('16:9'));
  expect(page.getByText('3 YouTube chapters from your titles').elements()).toHaveLength(1);
});

test.each([
  ['16:9', 1080, '1920 × 1080, MP4', '1920 × 1080, MP4'], ['9:16', 1080, '1080 × 1920, MP4', '1080 × 1920, MP4'],
  ['16:9', 2160, '1920 × 1080, MP4', '3840 × 2160, MP4'],
] as const)('from a film in %s of %i lines, Shorts get %s and the archive %s', (shape, lines, shorts, archive) => {
  open(film(shape, lines));
  expect(['Shorts', 'TV and archive'].map((name) => destination(name).element().textContent))
    .toEqual([`Shorts, TikTok, Reels${shorts}`, `TV and archive${archive}`]);
});

test('every picture of a film gets its bits, however many pass in a second', () => {
  const bitsAt = (rate: number) => {
    const project = film('16:9');
    seqOf(project).settings.timebase = rational(rate);
    const choices = { ...settingsFor(project, usualDestination(project)), name: '', folder: '', loudness: false };
    return estimatedBytes(project, choices) * 8 / filmSeconds(project);
  };
  expect(bitsAt(60) - bitsAt(30)).toBeCloseTo(1920 * 1080 * 30 * 0.14, -1);
});

test('a GIF is told to be about as large as those of filmed pictures are', () => {
  const project = film('16:9');
  const choices = { ...settingsFor(project, usualDestination(project)), format: 'gif', name: '', folder: '', loudness: false } as const;
  // Four seconds of a hand-held camera took 11 to 15 MB, on a tripod 9 to 12.
  const megabytes = estimatedBytes(project, choices) * 4 / filmSeconds(project) / 1e6;
  expect(megabytes).toBeGreaterThan(11);
  expect(megabytes).toBeLessThan(15);
});

test('the dialog remembers whether the loudness is evened out', async () => {
  const loudness = () => page.getByRole('switch', { name: 'Even out the loudness' });
  open(film('16:9'));
  await loudness().click();
  clearPage();
  open(film('16:9'));
  expect(loudness().element().ariaChecked).toBe('false');
  await loudness().click();
});

test.each([
  [1920, 1080, 1080, [1920, 1080]], [1080, 1920, 720, [720, 1280]], [1080, 1350, 480, [480, 600]], [2560, 1080, 2160, [2560, 1080]],
  [7680, 1080, 1080, [3840, 540]], [1001, 701, 480, [686, 480]], [1920, 1080, 0, [0, 0]],
])('a frame of %i × %i at %i lines is %j', (frameWidth, frameHeight, size, [width, height]) => {
  const project = newProject('Film', '16:9');
  Object.assign(project.sequences[project.activeSequenceId!]!.settings, { frameWidth, frameHeight });
  expect(exportSize(project, size)).toEqual({ width, height });
});

test('the computer stays awake as long as films are made', async () => {
  const release = vi.fn();
  const asking = vi.spyOn(navigator.wakeLock, 'request').mockResolvedValue({ release } as unknown as WakeLockSentinel);
  const told: unknown[] = [];
  pretendMain({ 'app:awake': (isAtWork) => told.push(isAtWork) });
  const end = stayAwakeForExports();
  const job = (id: string, state: SimpleExportJob['state']): SimpleExportJob => ({ id, name: id, target: id, preset: '', started: 0, frame: 0, total: 1, fps: 0, state });
  const counts = () => [asking.mock.calls.length, release.mock.calls.length];
  simpleStore.set({ exports: [job('x1', 'running'), job('x2', 'running')] });
  await expect.poll(counts).toEqual([1, 0]);
  simpleStore.set({ exports: [job('x1', 'done'), job('x2', 'running')] });
  expect(counts()).toEqual([1, 0]);
  simpleStore.set({ exports: [job('x1', 'done'), job('x2', 'failed')] });
  await expect.poll(counts).toEqual([1, 1]);
  expect(told).toEqual([true, false]);
  end();
  asking.mockRestore();
});
