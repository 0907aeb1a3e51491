import axe from 'axe-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { pretendMain } from '../../bridge/testing';
import { addressOf } from '../../media/testing/files';
import { addItem } from '../../model/simple/addItem';
import { remove } from '../../model/simple/cut';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { isFollowingAction } from '../../model/simple/pan';
import { testFilm, testItem } from '../../model/simple/testFilm';
import { clearPage, show } from '../../ui/testing';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { FollowActionBox } from './FollowActionBox';
import { RemoveBackgroundBox } from './RemoveBackgroundBox';
import { RemoveSilencesButton } from './RemoveSilencesButton';
import { SpeechCaptionsBox } from './SpeechCaptionsBox';
import { StabiliseBox } from './StabiliseBox';

afterEach(() => {
  clearPage();
  simpleStore.close();
});

function Boxes() {
  const clip = useStore(({ project }) => project && mainTrack(seqOf(project)).clips[0]);
  return clip && (
    <main>
      <FollowActionBox clip={clip} />
      <StabiliseBox clip={clip} />
      <RemoveBackgroundBox clip={clip} />
      <RemoveSilencesButton clip={clip} />
      <SpeechCaptionsBox />
    </main>
  );
}

test('tools tell how far they are, can be stopped, and read well', async () => {
  let progress = 0;
  let isCancelled = false;
  const main = pretendMain({
    'matte:dir': () => '/mattes',
    helper: ({ method }: { method: string }) => {
      if (method === 'cap.ready') return { ready: true, built: true, languages: ['en'] };
      isCancelled ||= method.endsWith('.cancel');
      return method.endsWith('.start') ? { job: 1 } : { state: isCancelled ? 'cancelled' : 'running', progress };
    },
  });
  simpleStore.open(testFilm(90), null);
  const place = show(<Boxes />);
  const background = page.getByRole('switch', { name: 'Remove the background' });
  await background.click();
  await expect.element(background).toBeDisabled();
  progress = 0.42;
  await expect.element(page.getByText('Finding the subject… 42%')).toBeVisible();
  expect((await axe.run(place)).violations.map(({ id, nodes }) => [id, nodes.map(({ html }) => html)])).toEqual([]);

  // Whoever comes back to the clip finds the tool at work.
  clearPage();
  show(<Boxes />);
  await page.getByRole('button', { name: 'Stop' }).click();
  await expect.element(background).toBeEnabled();
  await expect.element(background).not.toBeChecked();
  expect(main.payloads('helper').at(-1)).toEqual({ method: 'bg.close', params: { job: 1 } });
  const language = page.getByRole('combobox', { name: 'Language' });
  await expect.element(language).toHaveValue('en');
  expect([...language.element().querySelectorAll('option')].map(({ text }) => text)).toEqual(['English']);
});

test('all clips but one that is deleted meanwhile follow the action', async () => {
  let goOn = (): void => undefined;
  const isDeleted = new Promise<void>((resolve) => { goOn = resolve; });
  pretendMain({ helper: () => ({}), 'media:url': async () => { await isDeleted; return addressOf('numbered.mp4'); } });
  const film = testFilm(50, 50);
  Object.assign(seqOf(film).settings, { frameWidth: 1080, frameHeight: 1920 });
  simpleStore.open(film, null);
  show(<Boxes />);
  await page.getByRole('button', { name: 'In all clips' }).click();
  simpleStore.commit('Delete', (project) => remove(project, [mainTrack(seqOf(project)).clips[0]!.id]));
  goOn();
  await expect.poll(() => simpleStore.get().toast?.text, { timeout: 20_000 }).toBe('1 clip now follows the action. The others stay as they are.');
});

test('one undo takes the pans of all clips back, however long each was looked at', async () => {
  pretendMain({
    helper: () => ({}),
    'media:url': async () => {
      await new Promise((wait) => { setTimeout(wait, 450); });
      return addressOf('numbered.mp4');
    },
  });
  const film = testFilm(50, 50, 50);
  Object.assign(seqOf(film).settings, { frameWidth: 1080, frameHeight: 1920 });
  simpleStore.open(film, null);
  const following = () => mainTrack(seqOf(simpleStore.get().project!)).clips.filter(isFollowingAction).length;
  show(<Boxes />);
  await page.getByRole('button', { name: 'In all clips' }).click();
  await expect.poll(following, { timeout: 20_000 }).toBe(3);
  simpleStore.undo();
  expect(following()).toBe(0);
});

test('captions are offered while the helper starts, and refused only when it says so', async () => {
  const answers: object[] = [];
  const main = pretendMain({ helper: () => {
    if (!answers[0]) throw new Error('helper not reachable');
    return answers[0];
  } });
  simpleStore.open(testFilm(90), null);
  show(<SpeechCaptionsBox />);
  const make = page.getByRole('button', { name: 'Make captions from speech' });
  await expect.poll(() => main.payloads('helper').length).toBe(1);
  await expect.element(make).toBeEnabled();
  answers.push({ ready: false, built: false });
  await expect.element(page.getByText('Captions from speech are not part of this version of the editor.'), { timeout: 5000 }).toBeVisible();
  await expect.element(make).toBeDisabled();
});

test.each([['de', 1], ['en', 0]])('whoever works in %s is told in that language that only English is understood: %i time(s)', async (language, times) => {
  pretendMain({ helper: () => ({ ready: true, built: true, languages: ['en'] }) });
  const { lang } = document.documentElement;
  onTestFinished(() => { document.documentElement.lang = lang; });
  document.documentElement.lang = language;
  simpleStore.open(testFilm(90), null);
  show(<SpeechCaptionsBox />);
  await expect.element(page.getByRole('combobox', { name: 'Language' })).toHaveValue('en');
  expect(page.getByText('Only Englisch is understood.').elements()).toHaveLength(times);
});

test('whoever wants captions of a recording that lies among the music is told to drag it to the voices', async () => {
  pretendMain({
    helper: ({ method }: { method: string }) => (method === 'cap.ready' ? { ready: true, built: true } : { job: 1, state: 'done', result: {} }),
  });
  simpleStore.open(testFilm(90), null);
  show(<SpeechCaptionsBox />);
  const make = page.getByRole('button', { name: 'Make captions from speech' });
  const notice = () => simpleStore.get().toast?.text;
  await make.click();
  await expect.poll(notice).toBe('No speech was found in the film.');
  simpleStore.commit('Add', (project) => addItem(project, testItem(project, 'told', { picture: false })));
  await make.click();
  await expect.poll(notice).toMatch(/^No speech was found in the film\. If someone talks on the Music lane, drag that sound to the Voice lane\.$/);
});

test('what a tool is doing comes into view, also in a panel that is full to its edge', async () => {
  pretendMain({ helper: ({ method }: { method: string }) => (method === 'cap.ready' ? { ready: true, built: true } : new Promise(() => undefined)) });
  simpleStore.open(testFilm(90), null);
  show(<div style={{ height: 260, overflow: 'auto' }}><SpeechCaptionsBox /></div>);
  await page.getByRole('button', { name: 'Make captions from speech' }).click();
  await expect.element(page.getByRole('button', { name: 'Stop' })).toBeInViewport({ ratio: 0.9 });
});
