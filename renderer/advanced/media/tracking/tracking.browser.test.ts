import { switchCameraAngle } from '../../../model/reshaping/cameraCuts';
import { afterEach, expect, test } from 'vitest';
import type { Clip } from '../../../../src/core/model/clip';
import { createClip } from '../../../../src/core/model/clip';
import type { Graphic } from '../../../../src/core/model/graphics';
import { filmedFrames } from '../../../media/export/filmedFrames';
import { addressOf, filmOf, testCache } from '../../../media/testing/files';
import { addMask } from '../../../model/attributes/addEffects';
import { newEffect } from '../../../model/effects/effects';
import { findClip } from '../../../model/timeline/lookup';
import { enableMulticam } from '../../../model/timeline/multicamAngles';
import { createMulticamSequence } from '../../../model/reshaping/multicamSequence';
import { nestClips } from '../../../model/reshaping/nesting';
import { createGraphic, createLayer } from '../../../model/titles/graphic';
import { createMask } from '../../../render/masks/mask';
import { placeInPicture } from '../../../model/frameGraph/placement';
import { activeSequence, mutate, setPlayhead } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import { analysis, stopAnalysis } from './analysis';
import { lying } from './follow';
import { analyseWarpStabilizer, stabilizerState } from './steadyClip';
import { trackMask } from './trackMask';
import { trackTitle } from './trackTitle';

const [WIDTH, HEIGHT] = [640, 360];

async function open(name: string, change: (clip: Clip) => void = () => undefined): Promise<void> {
  const { project, sequence } = await filmOf(testCache(), { name, duration: 50 });
  Object.assign(sequence.settings, { frameWidth: WIDTH, frameHeight: HEIGHT });
  sequence.audioTracks[0]!.clips = [];
  change(sequence.videoTracks[0]!.clips[0]!);
  set({ toasts: [] });
  openForTest(project, { 'media:url': addressOf });
}
afterEach(stopAnalysis);

const clip = () => activeSequence()!.videoTracks[0]!.clips[0]!;
const toasts = () => getState().toasts.map(({ text }) => text);

/** The film's pictures as an export has them. */
async function pictures(): Promise<Uint8ClampedArray[]> {
  const found: Uint8ClampedArray[] = [];
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true })!;
  const shot = { project: getState().project, sequence: activeSequence()!, width: WIDTH, height: HEIGHT };
  for await (const frame of filmedFrames(shot, { start: 0, end: clip().duration }, testCache())) {
    context.drawImage(frame, 0, 0);
    frame.close();
    found.push(context.getImageData(0, 0, WIDTH, HEIGHT).data);
  }
  return found;
}

/** The middle of all pixels that pass. */
function middle(isIn: (at: number) => boolean): { x: number; y: number; count: number } {
  let [x, y, count] = [0, 0, 0];
  for (let pixel = 0; pixel < WIDTH * HEIGHT; pixel++) {
    if (!isIn(4 * pixel)) continue;
    x += pixel % WIDTH;
    y += Math.floor(pixel / WIDTH);
    count++;
  }
  return { x: x / count, y: y / count, count };
}

/** Only the target has colours. */
const targetIn = (rgba: Uint8ClampedArray) => middle((at) => Math.max(rgba[at]!, rgba[at + 1]!, rgba[at + 2]!) - Math.min(rgba[at]!, rgba[at + 1]!, rgba[at + 2]!) > 90);
const changeIn = (before: Uint8ClampedArray, after: Uint8ClampedArray) =>
  middle((at) => Math.abs(before[at]! - after[at]!) + Math.abs(before[at + 1]! - after[at + 1]!) + Math.abs(before[at + 2]! - after[at + 2]!) > 12);

const turned = (clip: Clip) => clip.effects.push(newEffect('motion', undefined, { position: [0.45, 0.55], scale: 70, rotation: 25 }));

const turning = (clip: Clip) => {
  const keys = [0, 49].map((time) => ({ time, value: time, interpolation: 'linear' as const }));
  clip.effects.push(newEffect('motion', undefined, { rotation: { animated: true, value: 0, keyframes: keys }, scale: 80 }));
};

test.each<[name: string, file: string, change?: (clip: Clip) => void, isUnderMotion?: boolean]>([
  ['at 24 frames a second', 'target24.mp4'],
  ['at the film’s rate', 'target25.mp4'],
  ['at 50 frames a second', 'target50.mp4'],
  ['of a phone, whose frames come unevenly', 'target-phone.mp4'],
  ['backwards', 'target24.mp4', (each) => { each.speed.reverse = true; }],
  ['scaled and turned', 'target25.mp4', turned],
  ['turned while it moves', 'target50.mp4', turning],
  ['turned along with its mask', 'target25.mp4', turning, true],
])('a mask stays on what it lies on, %s', async (_, file, change, isUnderMotion = false) => {
  await open(file, change);
  const targets = (await pictures()).map(targetIn);
  const { x, y } = targets[25]!;
  const points = [[x - 25, y - 25], [x + 25, y + 25]].map(([px, py]): [number, number] => [(px! + 0.5) / WIDTH, (py! + 0.5) / HEIGHT]);
  const mask = { ...createMask('rectangle', points), feather: 0 };
  const effect = newEffect('tint', undefined, { mapBlack: '#ff00ff', mapWhite: '#ff00ff' });
  mutate('Tint', (project, sequence) => {
    const film = findClip(sequence!, clip().id)!;
    film.effects.push(effect);
    if (isUnderMotion) addMask({ project, sequence: sequence! }, film, film.effects.at(-1)!, mask, 25);
    else film.effects.at(-1)!.masks = [mask];
  });
  expect(clip().effects.at(-1)!.id === effect.id).toBe(!isUnderMotion);
  setPlayhead(25);
  await trackMask(clip().id, effect.id, mask.id, 'forward');
  expect(toasts()).toEqual(['Tracked 25 frames.']);
  await trackMask(clip().id, effect.id, mask.id, 'backward');
  // On a slow machine the first one has gone by now.
  expect(toasts().at(-1)).toBe('Tracked 26 frames.');
  const masked = await pictures();
  const errors = masked.map((picture, i) => {
    const seen = middle((at) => picture[at]! > 200 && picture[at + 1]! < 60 && picture[at + 2]! > 200);
    return Math.hypot(seen.x - targets[i]!.x, seen.y - targets[i]!.y);
  });
  expect(Math.max(...errors)).toBeLessThan(2);
});

test('a mask follows to the end of a clip of hours', async () => {
  await open('target25.mp4', (film) => {
    film.speed.rate = 0.00025;
    film.duration = 200_000;
  });
  const mask = createMask('rectangle', [[0, 0], [1, 1]]);
  mutate('Tint', (_, sequence) => findClip(sequence!, clip().id)!.effects.push({ ...newEffect('tint'), id: 'tint', masks: [mask] }));
  await trackMask(clip().id, 'tint', mask.id, 'forward');
  expect(toasts()).toEqual(['Tracked 200,000 frames.']);
});

test('among several cameras, a mask follows the one that is seen, until another is chosen', async () => {
  await open('target25.mp4');
  const effect = { ...newEffect('tint'), masks: [createMask('rectangle')] };
  mutate('Cameras', (project, sequence) => {
    const camera = findClip(sequence!, clip().id)!;
    const { item } = createMulticamSequence({ project, sequence: sequence! }, [camera.itemId!, camera.itemId!], { syncPoint: 'in-points' });
    camera.itemId = item.id;
    camera.effects.push(effect);
    enableMulticam(camera, 2);
    project.sequences[item.sequenceId!]!.videoTracks[1]!.clips[0]!.itemId = 'other';
    switchCameraAngle({ project, sequence: sequence! }, camera.id, 40, 1);
  });
  setPlayhead(25);
  await trackMask(clip().id, effect.id, effect.masks[0]!.id, 'forward');
  expect(toasts()).toEqual(['Tracked 15 frames.']);
});

test.each<[name: string, start: number, change: (title: Clip, film: Clip, graphic: Graphic) => void]>([
  ['that begins with it', 0, () => undefined],
  ['that begins later, over a turned picture', 10, (_, film) => turned(film)],
  ['that is itself scaled and turned', 5, ({ effects }) => effects.push(newEffect('motion', undefined, { scale: 90, rotation: -10 }))],
  ['that is shorter than it was, with an intro', 0, (_title, _film, { responsiveTime }) => { responsiveTime.introDuration = 10; }],
])('a title %s follows the film below it', async (_, start, change) => {
  await open('target25.mp4');
  const plainFilm = clip().id;
  const graphic = createGraphic('Label', WIDTH, HEIGHT);
  mutate('Title', (project, sequence) => {
    const below = findClip(sequence!, plainFilm)!;
    const title = createClip({ id: 'title', kind: 'video', start, duration: 50 - start, itemId: 'label' });
    change(title, below, graphic);
    project.graphics[graphic.id] = graphic;
    project.items.label = { id: 'label', kind: 'graphic', name: 'Label', parentId: project.rootBinId, graphicId: graphic.id, createdAt: 0 };
    sequence!.videoTracks[1]!.clips.push(title);
  });
  const plain = await pictures();
  const targets = plain.map(targetIn);
  const first = targets[start]!;
  // The title's own place for that of the target in the frame.
  const place = placeInPicture(lying({ project: getState().project, sequence: activeSequence()!, clip: findClip(activeSequence()!, 'title')! }, 0), [first.x / WIDTH, first.y / HEIGHT]);
  mutate('Layers', (project) => {
    const [front, back] = [0, 0.02].map((by) => createLayer('rectangle', { position: [place[0], place[1] + by], size: [0.08, 0.12] }));
    project.graphics[graphic.id]!.layers = [front!, createLayer('group', { children: [back!] })];
  });
  setPlayhead(start);
  await trackTitle('title');
  expect(toasts()).toEqual([`The title follows ${50 - start} frames.`]);
  const titled = await pictures();
  const seen = titled.slice(start).map((picture, i) => changeIn(plain[start + i]!, picture));
  const errors = seen.map(({ x, y }, i) => Math.hypot(x - seen[0]!.x - targets[start + i]!.x + first.x, y - seen[0]!.y - targets[start + i]!.y + first.y));
  expect(Math.max(...errors)).toBeLessThan(2);
});

test.each(['graphic', 'adjustment-layer'] as const)('a title follows the film that is seen through a clip of the kind %s', async (kind) => {
  await open('target25.mp4');
  const [label, score] = ['Label', 'Score'].map((name) => createGraphic(name, WIDTH, HEIGHT));
  label!.layers = [createLayer('rectangle', { position: [0.5, 0.5], size: [0.1, 0.1] })];
  mutate('Titles', ({ graphics, items, rootBinId }, sequence) => {
    Object.assign(graphics, { [label!.id]: label, [score!.id]: score });
    const between = { id: 'between', kind, name: 'Between', parentId: rootBinId, createdAt: 0 };
    items.label = { ...between, id: 'label', kind: 'graphic', graphicId: label!.id };
    items.between = kind === 'graphic' ? { ...between, graphicId: score!.id } : between;
    ['between', 'label'].forEach((itemId, i) => sequence!.videoTracks[i + 1]!.clips.push(createClip({ id: itemId, kind: 'video', duration: 20, itemId })));
  });
  setPlayhead(0);
  await trackTitle('label');
  expect(toasts()).toEqual([expect.stringMatching(/^(The title follows|The tracker lost)/)]);
  expect(getState().project.graphics[label!.id]!.layers[0]!.keyframes?.position?.length).toBeGreaterThan(0);
});

test('a title follows the picture that it sits on, not a small one that lies above that elsewhere', async () => {
  await open('target25.mp4');
  const graphic = createGraphic('Label', WIDTH, HEIGHT);
  graphic.layers = [createLayer('rectangle', { position: [0.7, 0.5], size: [0.1, 0.1] })];
  mutate('Titles', ({ graphics, items, rootBinId }, sequence) => {
    graphics[graphic.id] = graphic;
    items.label = { id: 'label', kind: 'graphic', name: 'Label', parentId: rootBinId, graphicId: graphic.id, createdAt: 0 };
    const small = createClip({ id: 'small', kind: 'video', duration: 5, itemId: findClip(sequence!, clip().id)!.itemId });
    small.effects.push(newEffect('motion', undefined, { scale: 20, position: [0.1, 0.1] }));
    sequence!.videoTracks[1]!.clips.push(small);
    sequence!.videoTracks[2]!.clips.push(createClip({ id: 'title', kind: 'video', duration: 20, itemId: 'label' }));
  });
  setPlayhead(0);
  await trackTitle('title');
  // As long as the small picture lasts, it would have followed that.
  expect(getState().project.graphics[graphic.id]!.layers[0]!.keyframes?.position?.length).toBeGreaterThan(5);
});

test('a title that was moved while it was tracked is left as it is, and that is told', async () => {
  await open('target25.mp4');
  const graphic = createGraphic('Label', WIDTH, HEIGHT);
  graphic.layers = [createLayer('rectangle', { position: [0.5, 0.5], size: [0.1, 0.1] })];
  mutate('Title', (project, sequence) => {
    project.graphics[graphic.id] = graphic;
    project.items.label = { id: 'label', kind: 'graphic', name: 'Label', parentId: project.rootBinId, graphicId: graphic.id, createdAt: 0 };
    sequence!.videoTracks[1]!.clips.push(createClip({ id: 'title', kind: 'video', duration: 20, itemId: 'label' }));
  });
  setPlayhead(0);
  const work = trackTitle('title');
  mutate('Move', (_, sequence) => { findClip(sequence!, 'title')!.start = 10; });
  await work;
  expect([toasts(), getState().project.graphics[graphic.id]!.layers[0]!.keyframes?.position]).toEqual([['The clip was changed or removed meanwhile. Please try again.'], undefined]);
});

test('a target that is lost leaves the keyframes up to where it was sure', async () => {
  const mask = createMask('rectangle', [[0, 0.1], [1, 0.9]]);
  const effect = { ...newEffect('gaussian-blur'), masks: [mask] };
  // Its blocks change from frame to frame.
  await open('numbered.mp4', ({ effects }) => effects.push(effect));
  setPlayhead(1);
  await trackMask(clip().id, effect.id, mask.id, 'forward');
  const [told] = getState().toasts;
  const keys = clip().effects[0]!.masks![0]!.keyframes!.offset!.length;
  expect([told!.kind, told!.detail, keys < 40]).toEqual(['warning', `${keys} of 49 frames tracked`, true]);
});

test('a clip that was split meanwhile keeps what it has, and what is stopped changes nothing', async () => {
  await open('target25.mp4', ({ effects }) => effects.push(newEffect('warp-stabilizer')));
  const { id } = clip();
  const shorten = () => mutate('Trim', (_, sequence) => { findClip(sequence!, id)!.duration = 30; });
  const work = analyseWarpStabilizer(id);
  shorten();
  await work;
  expect([toasts(), stabilizerState(clip())]).toEqual([['The clip was changed or removed meanwhile. Please try again.'], 'needs-analysis']);
  const stopped = analyseWarpStabilizer(id);
  stopAnalysis();
  await stopped;
  expect([stabilizerState(clip()), getState().statusText, getState().busy]).toEqual(['needs-analysis', 'Ready', false]);
  await analyseWarpStabilizer(id);
  expect([stabilizerState(clip()), getState().statusText]).toEqual(['analysed', expect.stringContaining('Warp Stabilizer: 30 frames')]);
  set({ toasts: [] });
  await analyseWarpStabilizer(id);
  expect(toasts(), 'with the same result').toEqual([]);
});

test('what is analysed ends with its clip, whose Stop button is gone: another one can begin', async () => {
  await open('target25.mp4', ({ effects }) => effects.push(newEffect('warp-stabilizer')));
  const work = analyseWarpStabilizer(clip().id);
  mutate('Delete', (_, sequence) => { sequence!.videoTracks[0]!.clips = []; });
  await work;
  expect([toasts(), analysis.get().running, getState().statusText]).toEqual([[], null, 'Ready']);
});

test('whoever nests a clip while it is analysed is told to do that again', async () => {
  await open('target25.mp4', ({ effects }) => effects.push(newEffect('warp-stabilizer')));
  const work = analyseWarpStabilizer(clip().id);
  mutate('Nest', (project, sequence) => void nestClips({ project, sequence: sequence! }, [clip().id]));
  await work;
  expect(toasts()).toEqual(['The clip was changed or removed meanwhile. Please try again.']);
});
