import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createClip } from '../../../../src/core/model/clip';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { createSequence } from '../../../../src/core/model/sequence';
import { createMulticamSequence } from '../../../model/reshaping/multicamSequence';
import { addSequence } from '../../../model/timeline/items';
import { findClip } from '../../../model/timeline/lookup';
import { clearPage } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { mutate } from '../../core/store/edits';
import { setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { showDialog } from '../../showDialog';

register(import.meta.glob(['./*.dialog.tsx', './*.actions.ts', '../../commands/{clip,multicam,newItem}.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

const activeOf = ({ sequences, activeSequenceId }: Project): Sequence => sequences[activeSequenceId!]!;
const cut = () => activeOf(getState().project);
const layout = (track = cut().videoTracks[0]!) => track.clips.map(({ start, duration }) => `${start}+${duration}`);
const confirm = () => userEvent.click(page.getByRole('button', { name: 'OK', exact: true }));
const noise = (seconds: number) => Float32Array.from({ length: seconds * 16_000 }, () => Math.random() - 0.5);

/** Sounds that begin at odd moments. */
function clatter(seconds: number): Float32Array {
  const sounds = new Float32Array(seconds * 16_000);
  for (let at = 0; at < sounds.length; at += Math.round(16_000 * (0.2 + Math.random()))) sounds.set(noise(0.1), Math.min(at, sounds.length - 1600));
  return sounds;
}

/** Makes a multi-camera sequence of items, as a person does in the dialog. */
async function lineUpBySound(itemIds: string[]): Promise<void> {
  await userEvent.keyboard('{Escape}');
  setSelection({ itemIds });
  openDialog('multicam-source');
  await page.getByLabelText('Synchronize point').selectOptions('Audio');
  await confirm();
  await expect.poll(() => getState().toasts.at(-1)?.text, { timeout: 50_000 }).toMatch(/ Multicam is ready\.$/);
}

test('without a sound nothing moves or is read, and a doubtful match is used and told', async () => {
  let read = 0;
  await showDialog('clip.synchronize', (film) => {
    const [first, second] = activeOf(film).videoTracks;
    second!.clips = [{ ...first!.clips.pop()!, itemId: 'second take', name: 'Second take' }];
    film.items['second take']!.media!.audio = [];
  }, { 'sx:media.decodeAudio': () => { read++; return [noise(5)]; } });
  setSelection({ clipIds: ['V1 0', 'V1 200'] });
  await userEvent.click(page.getByRole('radio', { name: 'Audio' }));
  await confirm();
  await expect.poll(() => getState().toasts.at(-1)).toMatchObject({ kind: 'error', text: 'Could not sync by audio.', detail: 'Second take has no sound to sync by' });
  expect(layout(cut().videoTracks[1])).toEqual(['200+100']);
  expect(read).toBe(0);

  setSelection({ clipIds: ['V1 0', 'A1 200'] });
  await dispatch('clip.synchronize');
  await userEvent.click(page.getByRole('radio', { name: 'Audio' }));
  await confirm();
  await expect.poll(() => getState().toasts.map(({ text }) => text)).toContain('The sound of Ridge walk.mov matched only weakly; check the result.');
});

test('whoever lines up by nothing but a steady beat is told to look: the next one matches as well', async () => {
  const beats = () => noise(20).map((sample, i) => (i % 8000 < 1600 ? sample : sample / 50));
  await showDialog('clip.synchronize', undefined, { 'sx:media.decodeAudio': () => [beats()] });
  setSelection({ clipIds: ['V1 0', 'A1 200'] });
  await userEvent.click(page.getByRole('radio', { name: 'Audio' }));
  await confirm();
  await expect.poll(() => getState().toasts.map(({ text }) => text)).toContain('The sound of Ridge walk.mov matched only weakly; check the result.');
});

test('a clip that was trimmed while its sound was compared stays where it is, and that is told', async () => {
  let answer = (): void => undefined;
  const listening = new Promise<void>((resolve) => { answer = resolve; });
  await showDialog('clip.synchronize', undefined, { 'sx:media.decodeAudio': async () => { await listening; return [clatter(20)]; } });
  setSelection({ clipIds: ['V1 0', 'A1 200'] });
  await userEvent.click(page.getByRole('radio', { name: 'Audio' }));
  await confirm();
  mutate('Trim', (_, sequence) => {
    const clip = findClip(sequence!, 'A1 200')!;
    Object.assign(clip, { start: clip.start + 10, inPoint: clip.inPoint + 10, duration: clip.duration - 10 });
  });
  const trimmed = cut();
  answer();
  await expect.poll(() => getState().toasts.map(({ text }) => text)).toContain('The clip was changed or removed meanwhile. Please try again.');
  expect(cut()).toBe(trimmed);
});

test('whose clips have no timecode is told what that does, and of their sound', async () => {
  await showDialog('clip.synchronize');
  const note = page.getByText('None of these clips has a timecode.');
  await expect.element(note).toBeVisible();
  await userEvent.click(page.getByRole('radio', { name: 'Audio' }));
  await expect.element(note).not.toBeInTheDocument();
  await userEvent.keyboard('{Escape}');
  mutate('Timecode', ({ items }) => { items.take!.interpret = { startTimecode: '10:00:00:00' }; });
  await dispatch('clip.synchronize');
  await expect.element(page.getByRole('radio', { name: 'Timecode' })).toBeChecked();
  await expect.element(note).not.toBeInTheDocument();
});

test('whose cameras film at another rate than the open sequence is told what the new one will be', async () => {
  await showDialog('clip.createMulticamSource', ({ items }) => { items.take!.media!.video!.frameRate = { num: 50, den: 1 }; });
  await expect.element(page.getByText(/^The cameras film .* at 50 fps, and the new sequence will be .* at 25 fps, like the open one\./)).toBeVisible();
  await userEvent.keyboard('{Escape}');
  mutate('As the cameras', (_, sequence) => { sequence!.settings.timebase = { num: 50, den: 1 }; });
  await dispatch('clip.createMulticamSource');
  await expect.element(page.getByRole('button', { name: 'OK', exact: true })).toBeVisible();
  await expect.element(page.getByText(/^The cameras film/)).not.toBeInTheDocument();
});

test('cameras that begin a film keep their rate, and whoever began it at another is offered one like them', async () => {
  await showDialog('clip.createMulticamSource', ({ sequences, items }) => {
    const film = Object.values(sequences)[0]!;
    for (const track of [...film.videoTracks, ...film.audioTracks]) Object.assign(track, { clips: [], transitions: [] });
    for (const item of Object.values(items)) if (item.media?.video) item.media.video.frameRate = { num: 50, den: 1 };
  });
  await expect.element(page.getByText(/^The cameras film/)).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => getState().toasts.at(-1)).toMatchObject({
    text: 'Ridge walk.mov Multicam is ready.', detail: 'This clip is 1920 × 1080 at 50 fps, and the sequence 1920 × 1080 at 25 fps.',
  });
  const { commandId, args } = getState().toasts.at(-1)!.offer!;
  await dispatch(commandId, args);
  expect(cut()).toMatchObject({ settings: { timebase: { num: 50 } }, videoTracks: [{ clips: [{ multicam: { angleCount: 2 } }] }, {}, {}] });
});

test('takes of one song, of which two have nothing in common, are lined up by the song, however late in it they begin, and it is heard alone', async () => {
  const song = noise(200).map((sample, i) => (Math.sin(Math.floor(i / 3000) ** 2) > 0.4 ? sample : 0));
  const heard: Record<string, Float32Array> = { '/first.mov': song.slice(5 * 16_000, 15 * 16_000), '/last.mov': song.slice(150 * 16_000, 160 * 16_000), '/song.mp3': song };
  await showDialog('clip.createMulticamSource', ({ items }) => {
    items.song = { ...items.take!, id: 'song', name: 'Song.mp3', media: { ...items.take!.media!, path: '/song.mp3', durationSeconds: 200, video: undefined } };
    items.take!.media!.path = '/first.mov';
    items['second take']!.media!.path = '/last.mov';
  }, { 'sx:media.decodeAudio': ([path]: [string]) => [heard[path]!.slice()] });
  await lineUpBySound(['take', 'second take', 'song']);
  const cameras = Object.values(getState().project.sequences).at(-1)!;
  expect(cameras.audioTracks.map(({ clips, muted }) => [clips[0]!.start, muted])).toEqual([[125, true], [3750, true], [0, false]]);
});

test('the tracks of a mixing desk are listened to once, and all go along', async () => {
  const song = new Float32Array(20 * 16_000);
  for (let at = 0; at < song.length; at += Math.round(16_000 * (0.2 + Math.random()))) song.set(noise(0.1), Math.min(at, song.length - 1600));
  const read: string[] = [];
  await showDialog('clip.synchronize', (film) => {
    const { audioTracks, videoTracks } = activeOf(film);
    Object.assign(film.items.take!.media!, { path: '/camera.mov', durationSeconds: 20 });
    film.items.desk = { ...film.items.take!, id: 'desk', name: 'Desk.wav', media: { ...film.items.take!.media!, path: '/desk.wav', durationSeconds: 10, video: undefined } };
    for (const { clips } of [...videoTracks, ...audioTracks]) clips.length = 0;
    videoTracks[0]!.clips = [createClip({ id: 'camera', itemId: 'take', duration: 500 })];
    for (const [i, track] of audioTracks.entries()) track.clips = [createClip({ id: `desk ${i}`, itemId: 'desk', kind: 'audio', duration: 250 })];
  }, { 'sx:media.decodeAudio': ([path]: [string]) => {
    read.push(path);
    return [path === '/desk.wav' ? song.slice(4 * 16_000, 14 * 16_000) : song.slice()];
  } });
  const desk = cut().audioTracks.map((_, i) => `desk ${i}`);
  expect(desk.length).toBeGreaterThan(1);
  setSelection({ clipIds: ['camera', ...desk] });
  await userEvent.click(page.getByRole('radio', { name: 'Audio' }));
  await confirm();
  await expect.poll(() => cut().audioTracks.map(layout), { timeout: 50_000 }).toEqual(desk.map(() => ['100+250']));
  expect(read).toEqual(['/camera.mov', '/desk.wav']);
});

test('microphones that were broken out of one file are listened to once, and all lie where that does', async () => {
  const song = clatter(20);
  const read: string[] = [];
  await showDialog('clip.createMulticamSource', ({ items }) => {
    Object.assign(items.take!.media!, { path: '/camera.mov', durationSeconds: 20 });
    for (const id of ['host', 'guest']) items[id] = { ...items.take!, id, name: id, media: { ...items.take!.media!, path: '/recorder.wav', durationSeconds: 10, video: undefined } };
  }, { 'sx:media.decodeAudio': ([path]: [string]) => {
    read.push(path);
    return [path === '/recorder.wav' ? song.slice(4 * 16_000, 14 * 16_000) : song.slice()];
  } });
  await lineUpBySound(['take', 'host', 'guest']);
  expect(Object.values(getState().project.sequences).at(-1)!.audioTracks.map(({ clips }) => clips[0]!.start)).toEqual([0, 100, 100]);
  expect(read).toEqual(['/camera.mov', '/recorder.wav']);
});

test('a phone that was started late in a long recording is found there', async () => {
  const whole = noise(660).map((sample, i) => (Math.sin(Math.floor(i / 3000) ** 2) > 0.4 ? sample : 0));
  const heard: Record<string, Float32Array> = { '/camera.mov': whole, '/phone.mov': whole.slice(630 * 16_000, 650 * 16_000) };
  await showDialog('clip.createMulticamSource', ({ items }) => {
    Object.assign(items.take!.media!, { path: '/camera.mov', durationSeconds: 660 });
    // Its pictures go on for longer than its sound.
    Object.assign(items['second take']!.media!, { path: '/phone.mov', durationSeconds: 640 });
  }, { 'sx:media.decodeAudio': ([path, start, seconds]: [string, number, number]) => [heard[path]!.slice(start * 16_000, (start + seconds) * 16_000)] });
  await page.getByLabelText('Synchronize point').selectOptions('Audio');
  await confirm();
  await expect.poll(() => getState().toasts.at(-1)?.text, { timeout: 60_000 }).toMatch(/ Multicam is ready\.$/);
  expect(Object.values(getState().project.sequences).at(-1)!.audioTracks.map(({ clips }) => clips[0]!.start)).toEqual([0, 630 * 25]);
});

test('of the second camera of a long evening, only the beginning is read', async () => {
  const evening = clatter(660);
  const begins: Record<string, number> = { '/first.mov': 0, '/second.mov': 5 };
  const read: Record<string, number[]> = { '/first.mov': [], '/second.mov': [] };
  await showDialog('clip.createMulticamSource', ({ items }) => {
    Object.assign(items.take!.media!, { path: '/first.mov', durationSeconds: 660 });
    Object.assign(items['second take']!.media!, { path: '/second.mov', durationSeconds: 655 });
  }, { 'sx:media.decodeAudio': ([path, start, seconds]: [string, number, number]) => {
    read[path]!.push(start);
    return [evening.slice((begins[path]! + start) * 16_000, (begins[path]! + start + seconds) * 16_000)];
  } });
  await page.getByLabelText('Synchronize point').selectOptions('Audio');
  await confirm();
  await expect.poll(() => getState().toasts.at(-1)?.text, { timeout: 60_000 }).toMatch(/ Multicam is ready\.$/);
  expect(Object.values(getState().project.sequences).at(-1)!.audioTracks.map(({ clips }) => clips[0]!.start)).toEqual([0, 5 * 25]);
  expect(read).toEqual({ '/first.mov': [0, 600], '/second.mov': [0] });
});

test.each([
  [['take', 'spare', 'band'], 0, 4], [['spare', 'take', 'band'], 0, 4], [['spare', 'take', 'band'], 4, 0],
])('the quiet one of a recorder\'s separate tracks lies beside the others, and is told of: %s, begun at %i and %i s', async (itemIds, camera, recorder) => {
  const song = clatter(20);
  const [take, band] = [camera, recorder].map((from) => song.slice(from * 16_000, (from ? from + 10 : 20) * 16_000)) as [Float32Array, Float32Array];
  const heard: Record<string, Float32Array> = { '/camera.mov': take, '/band.wav': band, '/spare.wav': noise(band.length / 16_000) };
  await showDialog('clip.createMulticamSource', ({ items }) => {
    Object.assign(items.take!.media!, { path: '/camera.mov', durationSeconds: take.length / 16_000 });
    for (const name of ['band', 'spare']) {
      items[name] = { ...items.take!, id: name, name, media: { ...items.take!.media!, path: `/${name}.wav`, durationSeconds: band.length / 16_000, video: undefined } };
    }
  }, { 'sx:media.decodeAudio': ([path]: [string]) => [heard[path]!.slice()] });
  await userEvent.keyboard('{Escape}');
  setSelection({ itemIds });
  openDialog('multicam-source');
  await page.getByLabelText('Synchronize point').selectOptions('Audio');
  await confirm();
  await expect.poll(() => getState().toasts.map(({ text }) => text), { timeout: 50_000 }).toContain('The sound of spare matched only weakly; check the angles.');
  await expect.poll(() => Object.values(getState().project.sequences).at(-1)!.audioTracks.map(({ clips }) => clips[0]?.start)).toEqual([camera, recorder, recorder].map((from) => from * 25));
});

/** Makes a multi-camera sequence of recordings by what each hears. */
async function lineUpHeard(heard: Readonly<Record<string, Float32Array>>): Promise<void> {
  await showDialog('clip.createMulticamSource', ({ items }) => {
    for (const [path, sound] of Object.entries(heard)) {
      const video = path.endsWith('mov') ? items.take!.media!.video : undefined;
      items[path] = { ...items.take!, id: path, name: path, media: { ...items.take!.media!, path, durationSeconds: sound.length / 16_000, video } };
    }
  }, { 'sx:media.decodeAudio': ([path]: [string]) => [heard[path]!.slice()] });
  await userEvent.keyboard('{Escape}');
  setSelection({ itemIds: Object.keys(heard) });
  openDialog('multicam-source');
  await page.getByLabelText('Synchronize point').selectOptions('Audio');
  await confirm();
  await expect.poll(() => getState().toasts.at(-1)?.text, { timeout: 50_000 }).toMatch(/ Multicam is ready\.$/);
}

test('two people who wear a recorder each are lined up by the camera that hears both, and tracks of one recorder lie on the same frame', async () => {
  const [her, him] = [clatter(30), clatter(30)];
  const heard: Record<string, Float32Array> = {
    '/her.wav': her, '/him.wav': him.slice(5 * 16_000),
    '/camera.mov': her.map((sample, i) => sample + him[i]!).slice(2 * 16_000, 22 * 16_000),
    // A microphone of his recorder that stood ten metres away.
    '/room.wav': him.slice(5 * 16_000 - 480, -480).map((sample) => sample + (Math.random() - 0.5) / 4),
  };
  await lineUpHeard(heard);
  expect(Object.values(getState().project.sequences).at(-1)!.audioTracks.map(({ clips }) => clips[0]!.start)).toEqual([50, 0, 125, 125]);
});

test('the voices of a talk have a track of one recorder each, and a camera that hears both vouches for both', async () => {
  const [her, him] = [clatter(60), clatter(60)];
  const heard: Record<string, Float32Array> = { '/her.wav': her, '/him.wav': him, '/camera.mov': her.map((sample, i) => sample + him[i]!).slice(2 * 16_000, 52 * 16_000) };
  await lineUpHeard(heard);
  expect(getState().toasts.map(({ text }) => text)).not.toContainEqual(expect.stringContaining('weakly'));
  expect(Object.values(getState().project.sequences).at(-1)!.audioTracks.map(({ clips }) => clips[0]!.start)).toEqual([50, 0, 0]);
});

test('a take that is slowed down, as it was danced to a quicker song, is lined up as it is heard', async () => {
  const song = noise(20).map((sample, i) => (Math.sin(Math.floor(i / 3000) ** 2) > 0.4 ? sample : 0));
  const quick = song.slice(4 * 16_000).filter((_, i) => i % 2 === 0);
  await showDialog('clip.synchronize', (film) => {
    const [first, second] = activeOf(film).videoTracks;
    second!.clips = [{ ...first!.clips.pop()!, itemId: 'second take' }];
    film.items.take!.media!.path = '/song.mov';
    film.items['second take']!.media!.path = '/quick.mov';
    second!.clips[0]!.speed.rate = 0.5;
  }, { 'sx:media.decodeAudio': ([path, , , , , speed]: [string, number, number, number, number, number]) => [
    path === '/song.mov' ? song.slice() : Float32Array.from({ length: quick.length / speed }, (_, i) => quick[Math.floor(i * speed)]!),
  ] });
  setSelection({ clipIds: ['V1 0', 'V1 200'] });
  await userEvent.click(page.getByRole('radio', { name: 'Audio' }));
  await confirm();
  await expect.poll(() => layout(cut().videoTracks[1])).toEqual(['100+100']);
});

test('a sequence, such as of the files into which a camera split its recording, is lined up by its sound', async () => {
  const beeps = [10, 33, 71, 90, 142, 171, 230, 260, 301, 310, 377];
  const heard = new Float32Array(20 * 16_000);
  // The recorder was started two seconds earlier.
  for (const beep of beeps) for (let i = 0; i < 5 * 640; i++) heard[(beep + 50) * 640 + i] = 0.1 * Math.sin(i * Math.PI / 8);
  await showDialog('clip.createMulticamSource', (film) => {
    const context = { project: film, sequence: activeOf(film) };
    const split = createSequence('Split', { ...context.sequence.settings, timebase: { num: 25, den: 1 } });
    film.items.tone = { id: 'tone', kind: 'bars-tone', name: 'Beep', parentId: null, createdAt: 0 };
    split.audioTracks[0]!.clips = beeps.map((start) => createClip({ id: `beep ${start}`, itemId: 'tone', kind: 'audio', start, duration: 5 }));
    film.items.split = { ...addSequence(context, split, 400), id: 'split' };
  }, { 'sx:media.decodeAudio': () => [heard.slice()] });
  await userEvent.keyboard('{Escape}');
  setSelection({ itemIds: ['take', 'split'] });
  openDialog('multicam-source');
  await page.getByLabelText('Synchronize point').selectOptions('Audio');
  await confirm();
  await expect.poll(() => getState().toasts.at(-1)?.text).toMatch(/ Multicam is ready\.$/);
  expect(Object.values(getState().project.sequences).at(-1)!.audioTracks.map(({ clips }) => clips[0]!.start)).toEqual([0, 50]);

  // So is its clip on the timeline, with its sound.
  mutate('Setup', (_, sequence) => {
    for (const [i, id] of ['take', 'split'].entries()) {
      const place = { itemId: id, linkId: id, start: 100, duration: 200, inPoint: 0 };
      sequence!.videoTracks[i]!.clips = [createClip({ ...place, id: `V ${id}`, kind: 'video' })];
      sequence!.audioTracks[i]!.clips = [createClip({ ...place, id: `A ${id}`, kind: 'audio' })];
    }
  });
  setSelection({ clipIds: ['V take', 'A take', 'V split', 'A split'] });
  await dispatch('clip.synchronize');
  await userEvent.click(page.getByRole('radio', { name: 'Audio' }));
  await confirm();
  await expect.poll(() => layout(cut().videoTracks[1])).toEqual(['150+200']);
  expect(layout(cut().audioTracks[1])).toEqual(['150+200']);
});

test('a picture and its sounds become one item', async () => {
  await showDialog('clip.mergeClips', ({ items }) => { delete items.take!.media!.video; });
  await expect.element(page.getByText('1 audio clip(s) will be merged with the video.')).toBeVisible();
  await confirm();
  expect(Object.values(getState().project.items).at(-1)).toMatchObject({ kind: 'merged', mergedFrom: ['second take', 'take'] });
});

test('cameras that are lined up are told of, also where their sequence lies out of sight, with those that have no timecode', async () => {
  await showDialog('clip.createMulticamSource', ({ items, rootBinId }) => {
    Object.assign(items.take!, { interpret: { startTimecode: '10:00:00:00' } });
    items.scene = { id: 'scene', kind: 'bin', name: 'Scene', parentId: rootBinId, children: [], createdAt: 0 };
  });
  set({ currentBinId: 'scene' });
  await expect.element(page.getByText('Without a timecode, these begin with the first clip: Ridge walk.mov')).toBeVisible();
  await confirm();
  await expect.poll(() => getState().toasts.at(-1)).toMatchObject({
    text: expect.stringMatching(/ Multicam is ready\.$/) as string, detail: `It lies in the outermost bin, “${getState().project.name}”.`,
  });
  set({ currentBinId: '' });
  expect(Object.values(getState().project.items).at(-1)!.durationFrames).toBeLessThan(1000);
});

test('whose cameras and recorder all lack a timecode reads once what that does, and of their sound', async () => {
  await showDialog('clip.createMulticamSource');
  await expect.element(page.getByText('None of these clips has a timecode. Their beginnings will meet. “Audio” lines up recordings of one event.')).toBeVisible();
  await expect.element(page.getByText('Without a timecode')).not.toBeInTheDocument();
});

test('bins are no cameras, in the notes neither', async () => {
  await showDialog('clip.createMulticamSource', ({ items }) => { for (const item of [items.take!, items['second take']!]) item.kind = 'bin'; });
  await expect.element(page.getByText('0 clip(s) selected.')).toBeVisible();
  await expect.element(page.getByText(/ a timecode/)).not.toBeInTheDocument();
});

test('a multi-camera clip is switched, and becomes a clip for each switch', async () => {
  await showDialog('clip.multiCamera.enable', (film) => {
    const sequence = activeOf(film);
    const { item } = createMulticamSequence({ project: film, sequence }, ['take', 'second take'], { syncPoint: 'in-points' });
    for (const clip of [sequence.videoTracks[0]!.clips[0]!, sequence.audioTracks[0]!.clips[0]!]) clip.itemId = item.id;
  });
  setSelection({ clipIds: ['V1 0', 'V1 100', 'A1 0'], focusedClipId: 'V1 0' });
  await expect.element(page.getByText('This clip has 2 camera angles. Number keys 1–2 switch angles during playback.')).toBeVisible();
  await confirm();
  const enabled = () => [...cut().videoTracks, ...cut().audioTracks].flatMap(({ clips }) => clips.filter(({ multicam }) => multicam).map(({ id }) => id));
  expect(enabled()).toEqual(['V1 0']);
  // As after a press on its sound, which is linked to it.
  setSelection({ clipIds: ['V1 0', 'A1 0'], focusedClipId: 'A1 0' });
  await dispatch('multicam.selectCamera2');
  const cameras = () => cut().videoTracks[0]!.clips[0]!.multicam!;
  expect(cameras().switches.at(-1)!.angle).toBe(1);
  // A film that doesn't know of a later camera yet keeps its cuts when it gets to know.
  mutate('Setup', (_, sequence) => { sequence!.videoTracks[0]!.clips[0]!.multicam!.angleCount = 1; });
  const { switches } = cameras();
  setSelection({ clipIds: ['V1 0'], focusedClipId: 'V1 0' });
  await dispatch('clip.multiCamera.enable');
  await confirm();
  expect(cameras()).toMatchObject({ angleCount: 2, switches });
  // One that a cut left behind the clip's end.
  mutate('Setup', (_, sequence) => { sequence!.videoTracks[0]!.clips[0]!.multicam!.switches.push({ time: 9999, angle: 0 }); });
  const others = cut().videoTracks[0]!.clips.length - 1;
  await dispatch('clip.multiCamera.flatten');
  const said = page.getByText(/becomes \d+ clip/);
  await expect.element(said).toBeVisible();
  const [count] = /\d+/.exec(said.element().textContent!)!;
  await confirm();
  expect(Number(count)).toBe(cut().videoTracks[0]!.clips.length - others);
  expect(enabled()).toEqual([]);
});

test('items follow each other on the timeline, from the playhead on', async () => {
  await showDialog('clip.synchronize');
  await userEvent.keyboard('{Escape}');
  openDialog('automate-to-sequence');
  await userEvent.click(page.getByLabelText('Clip overlap'));
  await userEvent.keyboard('{Control>}a{/Control}2{Enter}');
  // 20 seconds each, of which the first loses two.
  await expect.poll(() => layout()).toEqual(['0+40', '40+450', '490+500']);
  // The next ones follow those, and lie in the frame as the person prefers.
  const { prefs } = getState();
  set({ prefs: { ...prefs, general: { ...prefs.general, defaultScaleToFrameSize: true } } });
  openDialog('automate-to-sequence');
  await confirm();
  set({ prefs });
  expect(cut().videoTracks[0]!.clips.slice(-3).map(({ frameScaling }) => frameScaling)).toEqual([undefined, 'scale-to-frame', 'scale-to-frame']);
  expect(layout()).toEqual(['0+40', '40+450', '490+500', '990+500', '1490+500']);
});
