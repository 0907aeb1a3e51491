import { expect, test } from 'vitest';
import { SoundLevels } from '../../media/strips/soundLevels';
import { barsPath } from '../../media/strips/Waveform';
import { newEffect } from '../../model/effects/effects';
import { addItem } from '../../model/simple/addItem';
import { setFx } from '../../model/simple/fx';
import { mainTrack, newTextLane, seqOf } from '../../model/simple/lanes';
import { toOverlay } from '../../model/simple/move';
import { addText } from '../../model/simple/titles/simpleText';
import { testFilm, testItem } from '../../model/simple/testFilm';
import { testClip, testTimeline } from '../../model/timeline/testTimeline';
import { createMask } from '../../render/masks/mask';
import { commitOnClip } from '../editing/clipSteps';
import { simpleStore } from '../store/simpleStore';
import type { Side } from './clipPlans';
import { planTrim } from './clipPlans';
import { planDrop } from './drops';
import { lanesOf } from './lanes';
import { carryOut } from './plan';
import { lanesWidth, rulerStep, scrollToShow } from './scale';
import { snapPoint } from './snapping';

test.each([[2, 60], [60, 2], [80, 1], [600, 1], [16, 5], [0.01, 600]])('at %i pixels a second the ruler counts %i seconds', (zoom, seconds) => {
  expect(rulerStep(zoom)).toBe(seconds);
});

test('the lanes reach beyond the film and fill the room', () => {
  expect([lanesWidth(40, 60, 900), lanesWidth(0, 2, 900)]).toEqual([3600, 900]);
});

test.each([
  ['in sight', 1100, 1300, undefined], ['half in sight', 1900, 2300, undefined], ['ahead', 1950, 2300, 1340], ['behind', 300, 500, 260],
  ['behind, at the start', 10, 500, 0], ['longer than the room', 2500, 9000, 2460],
])('what is added %s', (_, start, end, left) => {
  expect(scrollToShow(start, end, 1000, 1000)).toBe(left);
});

test('an edge is drawn to what is nearest within reach', () => {
  const sequence = seqOf(testFilm(100, 50));
  const near = (frame: number, playhead = 0, reach = 4) => snapPoint({ sequence, playhead, reach }, frame);
  expect([near(97), near(103), near(96), near(60), near(147)]).toEqual([100, 100, undefined, undefined, 150]);
  // At the same distance the playhead comes before clips.
  expect([near(98, 96), near(98, 97), near(3), near(97, 0, 0)]).toEqual([96, 97, 0, undefined]);
});

test('the edge of a main clip is drawn to the playhead and to what stays, not to where the clips that it moves were', () => {
  const project = testFilm(100, 50, 50);
  addItem(project, testItem(project, 'song', { length: 40, picture: false }), { frame: 130 });
  addText(project, 'lower-simple', 155, 30, 'Goes along');
  simpleStore.open(project, null);
  const trimmed = (distance: number, side: 'start' | 'end' = 'end', at = 0) => {
    const sequence = seqOf(simpleStore.get().project!);
    return planTrim({ sequence, playhead: 197, reach: 8 }, mainTrack(sequence).clips[at]!, side, distance).key;
  };
  expect([trimmed(-5), trimmed(33), trimmed(52), trimmed(99)]).toEqual(['-5', '30', '52', '97']);
  expect([trimmed(5, 'start'), trimmed(5, 'start', 1), trimmed(33, 'start', 1)]).toEqual(['5', '5', '30']);
  simpleStore.close();
});

test('whoever brings the edge of a title back to the cut where it was finds that again', () => {
  const project = testFilm(100, 50);
  const title = addText(project, 'title-clean', 100, 40, 'With the second shot');
  expect([-3, 20].map((distance) => planTrim({ sequence: seqOf(project), playhead: 0, reach: 8 }, title, 'start', distance).key)).toEqual(['0', '20']);
});

test('it is told when a clip grows out of the mask that followed it, and only then', () => {
  simpleStore.open(testFilm(200, 50), null);
  const hidden = () => mainTrack(seqOf(simpleStore.get().project!)).clips[0]!;
  const told = (side: Side, distance: number) => {
    simpleStore.set({ toast: null });
    carryOut(planTrim({ sequence: seqOf(simpleStore.get().project!), playhead: 0, reach: 0 }, hidden(), side, distance));
    return simpleStore.get().toast !== null;
  };
  expect([told('start', 50), told('end', -50)]).toEqual([false, false]);
  const offset = Array.from({ length: 100 }, (_, time) => ({ time, value: [time / 100, 0], interpolation: 'linear' as const }));
  const masks = [{ ...createMask('ellipse'), tracked: true, keyframes: { offset } }];
  simpleStore.commit('Hide', (film) => { mainTrack(seqOf(film)).clips[0]!.effects.push({ ...newEffect('mosaic'), masks }); });
  expect([told('end', -20), told('end', 20), told('end', 30), told('end', 5), told('start', 10), told('start', -10), told('start', -10)])
    .toEqual([false, false, true, false, false, false, true]);
  expect(hidden()).toMatchObject({ inPoint: 40, duration: 145 });
  simpleStore.close();
});

test('an effect that is dropped on a clip hides the same face there as one that is pressed', () => {
  const film = testFilm(100);
  Object.assign(film.items.a!.media!.video!, { width: 1080, height: 1920 });
  const [clip] = mainTrack(seqOf(film)).clips;
  Object.assign(clip!, { frameScaling: 'fill-frame', effects: [{ ...newEffect('mosaic'), masks: [createMask('ellipse')] }] });
  const hidden = (blur: () => void) => {
    simpleStore.open(film, null);
    blur();
    return mainTrack(seqOf(simpleStore.get().project!)).clips[0]!.effects[0]!.masks;
  };
  const [lane] = lanesOf(seqOf(film)).filter(({ kind }) => kind === 'main');
  const dropped = hidden(() => carryOut(planDrop(film, { sequence: seqOf(film), playhead: 0, reach: 0 }, { kind: 'look', value: 'fx:blur-bg' }, { lane: lane!, frame: 50 })!));
  expect(dropped).not.toEqual(clip!.effects[0]!.masks);
  expect(dropped).toEqual(hidden(() => commitOnClip(clip!.id, 'Apply effect', (each) => setFx(each, 'blur-bg', true))));
  simpleStore.close();
});

test('the lanes stand from titles to sounds, and empty ones that few films need are hidden', () => {
  const project = testFilm(100, 50);
  const sequence = seqOf(project);
  const rows = () => lanesOf(sequence).map(({ name, top, height }) => `${name} ${top}+${height}`);
  expect(rows()).toEqual(['Text 0+36', 'Video 40+58', 'Voice 102+44', 'Music 150+44']);
  const overlay = sequence.videoTracks[1]!;
  overlay.locked = true;
  expect(rows()).toContain('Overlay 40+44');
  overlay.locked = false;
  newTextLane(sequence);
  toOverlay(project, sequence.videoTracks[0]!.clips[0]!.id);
  expect(lanesOf(sequence).map(({ name }) => name)).toEqual(['Text 2', 'Text 1', 'Overlay', 'Video', 'Voice', 'Music', 'Sound']);
});

test('lanes of the advanced editor are called as those of this one, unless somebody has named them', () => {
  const film = testFilm(100);
  const { sequence } = testTimeline({ V1: [], V2: [], V3: [], A1: [], A2: [], A3: [testClip(0, 10)], A4: [testClip(0, 10)], A5: [testClip(0, 10)] });
  sequence.audioTracks[4]!.name = 'Foley';
  expect([seqOf(film), sequence].map((cut) => lanesOf(cut).map(({ name }) => name).slice(1))).toEqual([
    ['Video', 'Voice', 'Music'], ['Video', 'Voice', 'Music', 'Sound', 'Voice 2', 'Foley'],
  ]);
});

test('a bar is as tall as the loudest moment that it stands for', () => {
  const levels = new SoundLevels(Float32Array.from([0, 0.5, 1, 0.2]));
  // Two bars for four values, and one beyond the sound's end.
  expect(barsPath(levels, { start: 0, end: 6, bars: 3 }, 0, 3)).toBe('M1 27.0v46.0M4 4.0v92.0M7 49.0v2.0');
});
