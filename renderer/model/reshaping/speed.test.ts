import { expect, test } from 'vitest';
import type { AnimatedParam } from '../../../src/core/model/animation';
import type { CaptionTrack } from '../../../src/core/model/captions';
import type { FrameHold } from '../../../src/core/model/clip';
import { createMarker } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { MediaInfo } from '../../../src/core/model/media';
import type { ProjectItem } from '../../../src/core/model/project';
import { rational } from '../../../src/core/time/rational';
import type { ClipSpeedRequest } from '../cutting/clipAtSpeed';
import { splitClipAt, trimTo } from '../cutting/cutting';
import { newEffect } from '../effects/effects';
import { NAMES } from '../effects/placeEffect';
import { clipFrameSource } from '../frameGraph/frameSource';
import { momentOf, sourceFrameAt, sourceMoment } from '../time/sourceMoment';
import type { EditContext } from '../timeline/edit';
import { clipAt, clipEnd } from '../timeline/lookup';
import type { TestClip } from '../timeline/testTimeline';
import { addTestItem, layout, testClip, testTimeline } from '../timeline/testTimeline';
import { applyTransition } from '../timeline/transitions';
import { addFrameHold, insertFrameHoldSegment, insertFrameHoldSegments, removeFrameHold, setFrameHold } from './frameHold';
import { slipClip } from './slipAndSlide';
import { rateStretch, setClipSpeed } from './speed';
import {
  applyTimeRemapDuration, clearTimeRemap, keepSpeedBefore, setSpeedKeyframe, shownSpeed, smoothSpeedKeyframe, speedKeyTime, timeRemapEffect,
} from './timeRemapping';
import { trimClip } from './trim';

const clip = (id: string, start: number, end: number, fields: TestClip = {}) => testClip(start, end, { id, ...fields });

test.each<[string, ClipSpeedRequest, number, string[]]>([
  ['slower, over what follows', { speed: 0.5 }, 0.5, ['0-200@0', '200-250@50']],
  ['slower, moving what follows', { speed: 0.5, rippleTrailing: true }, 0.5, ['0-200@0', '250-350@0']],
  ['faster, with a gap', { speed: 2 }, 2, ['0-50@0', '150-250@0']],
  ['a new length', { durationFrames: 40 }, 2.5, ['0-40@0', '150-250@0']],
  ['no speed at all', { speed: 0, rippleTrailing: true }, 0.01, ['0-10000@0', '10050-10150@0']],
  ['only the direction', { reverse: true }, 1, ['0-100@0', '150-250@0']],
])('a clip gets %s', (_name, request, rate, clips) => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 150, 250)] });
  setClipSpeed(context, ['a'], request);
  expect(layout(context, 'V1')).toEqual(clips);
  expect(context.sequence.videoTracks[0]!.clips[0]!.speed).toMatchObject({ rate, reverse: !!request.reverse, maintainAudioPitch: true });
});

test.each<Partial<ProjectItem>>([
  { graphicId: 'words' }, { media: { still: true } as MediaInfo }, { kind: 'adjustment-layer' },
])('a title, a photo and a layer get another length, and no speed: %o', (fields) => {
  const context = testTimeline({ V1: [clip('a', 0, 100, { itemId: 'seen', sourceDuration: undefined })] });
  addTestItem(context, { id: 'seen', ...fields });
  setClipSpeed(context, ['a'], { durationFrames: 150 });
  expect([layout(context, 'V1'), context.sequence.videoTracks[0]!.clips[0]!.speed.rate]).toEqual([['0-150@0'], 1]);
});

test.each([
  ['picture', 0.8, 10], ['sound', 0.8, 10], ['sound', 1.25, 10], ['sound', 0.8, -10], ['sound', 1.25, -10],
])('no black flashes at J and L cuts when a scene gets another speed by its %s: %s, sound %i frames ahead', (id, speed, early) => {
  const shots = [['before', 100], ['scene', 300], ['after', 500]] as const;
  const row = (kind: 'video' | 'audio', ahead: number) => shots.map(([linkId, start]) => (
    clip(linkId === 'scene' ? { video: 'picture', audio: 'sound' }[kind] : `${kind} ${linkId}`, start - ahead, start + 200 - ahead, { linkId, kind, inPoint: 1000 - ahead, sourceDuration: 5000 })));
  const context = testTimeline({ V1: row('video', 0), A1: row('audio', early) });
  setClipSpeed(context, [id], { speed, rippleTrailing: true });
  const { videoTracks: [film], audioTracks: [voice] } = context.sequence;
  expect(film!.clips.map(({ start, duration }) => [start, duration])).toEqual([[100, 200], [300, 200 / speed], [300 + 200 / speed, 200]]);
  const [picture, sound] = [film!.clips[1]!, voice!.clips[1]!];
  expect(Math.abs(sound.inPoint - picture.inPoint - (sound.start - picture.start) * speed)).toBeLessThan(0.6);
});

test.each([1.1, 0.9])('a picture that shows all of its source leaves no black frame at speed %s, whose sound was selected first', (speed) => {
  const nested = { linkId: 'scene', sourceDuration: 2262 };
  const context = testTimeline({
    V1: [clip('picture', 3000, 5250, { ...nested, inPoint: 12 }), clip('next', 5250, 5300)],
    A1: [clip('sound', 2988, 5238, { ...nested, kind: 'audio' })],
  });
  setClipSpeed(context, ['sound', 'picture'], { speed, rippleTrailing: true });
  const [picture, next] = context.sequence.videoTracks[0]!.clips;
  expect([picture!.start, clipEnd(picture!)]).toEqual([3000, next!.start]);
});

test.each([[2, 50], [0.5, 200]])('at speed %d a picture shows all that it did, and no more, also when its shorter sound was selected first', (speed, length) => {
  const scene = { linkId: 'scene', inPoint: 300, sourceDuration: 900 };
  const context = testTimeline({ V1: [clip('picture', 0, 100, scene), clip('next', 100, 200)], A1: [clip('sound', 0, 60, { ...scene, kind: 'audio' })] });
  setClipSpeed(context, ['sound', 'picture'], { speed, rippleTrailing: true });
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([[`0-${length}@300`, `${length}-${length + 100}@0`], [`0-${0.6 * length}@300`]]);
});

test.each([['picture', 10], ['sound', 10], ['sound', -10]])('a scene that is turned round by its %s fills its place, with sound %i frames ahead', (id, early) => {
  const context = testTimeline({
    V1: [clip('picture', 100, 200, { linkId: 'scene', inPoint: 300, sourceDuration: 900 }), clip('next', 200, 300)],
    A1: [clip('sound', 100 - early, 200 - early, { kind: 'audio', linkId: 'scene', inPoint: 300 - early, sourceDuration: 900 })],
  });
  setClipSpeed(context, [id], { reverse: true });
  expect(layout(context, 'V1')).toEqual(['100-200@300', '200-300@0']);
});

const withSpeed = (request: ClipSpeedRequest) => (context: EditContext) => setClipSpeed(context, ['a'], request);

test.each<[string, (context: EditContext) => unknown, number[]]>([
  ['slower', withSpeed({ speed: 0.5 }), [160, 200]], ['faster', withSpeed({ speed: 2 }), [40, 50]],
  ['at another speed and its old length', withSpeed({ speed: 2, keepsLength: true }), [80, 100]], ['backwards', withSpeed({ reverse: true }), [80, 100]],
  ['stretched', (context) => rateStretch(context, 'a', 50), [40, 50]],
  ['as long as its speed ramp', (context) => {
    setSpeedKeyframe(context.sequence.videoTracks[0]!.clips[0]!, 0, 50);
    applyTimeRemapDuration(context, 'a');
  }, [160, 200]],
])('a fade-out still ends with its clip: %s', (_name, change, times) => {
  const fade = [[80, 100], [100, 0]].map(([time, value]) => ({ time: time!, value: value!, interpolation: 'linear' as const }));
  const levels = (name: string) => ({ ...newEffect('opacity', name), params: { opacity: { animated: true, value: 100, keyframes: fade } } });
  const context = testTimeline({ V1: [clip('a', 0, 100, { sourceDuration: 400, effects: [levels('Opacity'), levels(NAMES.ducking)] })] });
  change(context);
  const timesOf = ({ params: { opacity } }: EffectInstance) => (opacity as AnimatedParam).keyframes.map(({ time }) => time);
  // What makes room for speech does so whenever that is heard.
  expect(context.sequence.videoTracks[0]!.clips[0]!.effects.slice(0, 2).map(timesOf)).toEqual([times, [80, 100]]);
  expect(fade.map(({ time }) => time)).toEqual([80, 100]);
});

test('linked clips change speed together, once, unless told otherwise or locked', () => {
  const timeline = () => testTimeline({ V1: [clip('a', 0, 100, { linkId: 'l' })], A1: [clip('b', 0, 100, { linkId: 'l' })] });
  const both = timeline();
  setClipSpeed(both, ['a', 'b'], { speed: 2 });
  expect([layout(both, 'V1'), layout(both, 'A1')]).toEqual([['0-50@0'], ['0-50@0']]);
  const one = timeline();
  setClipSpeed(one, ['a'], { speed: 2, linkedChange: false });
  one.sequence.videoTracks[0]!.locked = true;
  setClipSpeed(one, ['b'], { speed: 0.5 });
  expect([layout(one, 'V1'), layout(one, 'A1')]).toEqual([['0-50@0'], ['0-200@0']]);
});

test.each<[string, ClipSpeedRequest | number, string[], string[]]>([
  ['faster', { speed: 2, rippleTrailing: true }, ['100-150@50', '150-250@50'], ['0-90@0', '95-155@40', '160-250@60']],
  ['slower', { speed: 0.5, rippleTrailing: true }, ['100-300@50', '300-400@50'], ['0-90@0', '90-310@45', '310-400@60']],
  ['slower, over what follows', { speed: 0.5 }, ['100-300@50'], ['0-90@0', '90-310@45']],
  ['backwards', { reverse: true }, ['100-200@50', '200-300@50'], ['0-90@0', '90-210@40', '210-300@60']],
  ['stretched', 50, ['100-150@50', '200-300@50'], ['0-90@0', '95-155@40', '210-300@60']],
])('sound that leads and trails its picture goes on with it: %s', (_name, change, pictures, sounds) => {
  const context = testTimeline({
    V1: [clip('a', 100, 200, { inPoint: 50, linkId: 'l' }), clip('b', 200, 300, { inPoint: 50, linkId: 'm' })],
    A1: [clip('x', 0, 90), clip('c', 90, 210, { inPoint: 40, linkId: 'l' }), clip('d', 210, 300, { inPoint: 60, linkId: 'm' })],
  });
  if (typeof change === 'number') rateStretch(context, 'a', change);
  else setClipSpeed(context, ['a', 'c'], change);
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([pictures, sounds]);
});

test('titles stay over the pictures that follow a clip of another length, also when several clips change', () => {
  const timeline = () => testTimeline({
    V1: [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 300)], V2: [clip('inset', 10, 60), clip('x', 100, 120)],
    V3: [clip('over a', 0, 50), clip('over c', 210, 220)],
  });
  const slowed = (...ids: string[]) => {
    const context = timeline();
    setClipSpeed(context, ids, { speed: 0.5, rippleTrailing: true });
    return ['V1', 'V2', 'V3'].map((name) => layout(context, name).at(-1));
  };
  expect(slowed('a')).toEqual(['300-400@0', '200-220@0', '310-320@0']);
  expect(slowed('b')).toEqual(['300-400@0', '100-120@0', '310-320@0']);
  expect(slowed('a', 'b')).toEqual(['400-500@0', '200-220@0', '410-420@0']);
  expect(slowed('inset', 'a')).toEqual(['300-400@0', '200-220@0', '310-320@0']);
});

test.each([
  [2, [['0-50@0', '50-100@0', '100-200@0'], ['20-35@0', '35-40@0', '75-85@0', '110-120@0'], ['0-45@0', '45-105@0', '110-200@0'], ['0-100@0', '100-200@0']], [10, 60, 110]],
  [0.5, [['0-200@0', '200-400@0', '400-500@0'], ['80-140@0', '140-160@0', '300-340@0', '410-420@0'], ['0-180@0', '180-410@0', '410-500@0'], ['0-400@0', '400-500@0']], [40, 240, 410]],
] as const)('scenes that get another speed (%d) together with their titles and music keep these, and what follows keeps its own', (speed, tracks, captions) => {
  const shot = (id: string, start: number, end: number) => clip(id, start, end, { linkId: id[0]! });
  const context = testTimeline({
    V1: [shot('a', 0, 100), shot('b', 100, 200), shot('c', 200, 300)], V2: [clip('title', 40, 70), clip('next', 70, 80), clip('other', 150, 170), clip('later', 210, 220)],
    A1: [shot('a sound', 0, 90), shot('b sound', 90, 210), shot('c sound', 210, 300)], A2: [clip('music', 0, 200), clip('more', 200, 300)],
  });
  const cues = [20, 120, 210].map((start) => ({ id: `${start}`, start, duration: 20, text: '' }));
  context.sequence.captionTracks = [{ id: 'said', cues } as unknown as CaptionTrack];
  setClipSpeed(context, ['a', 'a sound', 'b', 'b sound', 'title', 'next', 'other', 'music'], { speed, rippleTrailing: true });
  expect(['V1', 'V2', 'A1', 'A2'].map((name) => layout(context, name))).toEqual(tracks);
  expect(context.sequence.captionTracks[0]!.cues.map(({ start }) => start)).toEqual(captions);
});

test('a film that is made faster as a whole closes up where a title late in one shot is followed by one early in the next', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200)], V2: [clip('late', 60, 90), clip('early', 104, 140)] });
  expect(setClipSpeed(context, ['a', 'b', 'late', 'early'], { speed: 2, rippleTrailing: true }).warnings).toBeUndefined();
  expect(['V1', 'V2'].map((name) => layout(context, name))).toEqual([['0-50@0', '50-100@0'], ['30-45@0', '52-70@0']]);
});

test.each([[0.5, '190-230@0'], [2, '48-58@0']])('a title over a cut keeps its place when it gets another speed (%d) together with the shot where it begins', (speed, title) => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200)], V2: [clip('title', 95, 115)] });
  setClipSpeed(context, ['a', 'title'], { speed, rippleTrailing: true });
  expect(layout(context, 'V2')).toEqual([title]);
});

test.each([
  [2, ['0-52@0', '94-148@0'], ['48-98@0', '144-194@0']], [0.5, ['0-208@0', '400-616@0'], ['204-404@0', '612-812@0']],
])('shots that follow each other on two tracks, and overlap a little, still do when all get another speed: %d', (speed, lower, upper) => {
  const context = testTimeline({ V1: [clip('a', 0, 104), clip('c', 196, 304)], V2: [clip('b', 100, 200), clip('d', 300, 400)] });
  setClipSpeed(context, ['a', 'b', 'c', 'd'], { speed, rippleTrailing: true });
  expect([layout(context, 'V1'), layout(context, 'V2')]).toEqual([lower, upper]);
});

test('a beep over a word of a shot stays where it is when the shot is slowed down and moves what follows: two clips lay on one place', () => {
  const shot = { linkId: 'shot', sourceDuration: 200 };
  const context = testTimeline({
    V1: [clip('picture', 0, 40, shot), clip('next', 40, 80)],
    A1: [clip('before', 0, 10, shot), clip('beep', 10, 30), clip('behind', 30, 40, { ...shot, inPoint: 30 }), clip('next sound', 40, 80)],
  });
  setClipSpeed(context, ['picture'], { speed: 0.5, rippleTrailing: true });
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['0-80@0', '80-120@0'], ['0-10@0', '10-30@0', '60-80@30', '80-120@0']]);
});

test('picture and sound that are both chosen move what follows once, whether linked ones change along or not', () => {
  const slowed = (linkedChange: boolean) => {
    const pairs = (kind: string) => [clip(`${kind} 1`, 0, 100, { linkId: '1' }), clip(`${kind} 2`, 100, 200, { linkId: '2' })];
    const context = testTimeline({ V1: pairs('picture'), V2: [clip('title', 150, 180)], A1: pairs('sound') });
    setClipSpeed(context, ['picture 1', 'sound 1'], { speed: 0.5, rippleTrailing: true, linkedChange });
    return ['V1', 'V2', 'A1'].map((name) => layout(context, name).join(' '));
  };
  expect(slowed(true)).toEqual(['0-200@0 200-300@0', '250-280@0', '0-200@0 200-300@0']);
  expect(slowed(false)).toEqual(slowed(true));
});

test.each<[string, (context: EditContext) => unknown, number, number]>([
  ['is slowed down', (context) => setClipSpeed(context, ['a', 'sound'], { speed: 0.5, rippleTrailing: true }), 20, 220],
  ['takes the length of its speed ramp', (context) => {
    setSpeedKeyframe(context.sequence.videoTracks[0]!.clips[0]!, 0, 200);
    applyTimeRemapDuration(context, 'a');
  }, 5, 70],
  ['is held', (context) => insertFrameHoldSegment(context, 'a', 30), 10, 150],
])('markers that ripple stay with their pictures when a clip %s', (_, edit, inside, after) => {
  const context = testTimeline({ V1: [clip('a', 0, 100, { linkId: 'l' }), clip('b', 100, 200)], A1: [clip('sound', 0, 100, { linkId: 'l' })] });
  const markers = [10, 120].map((start) => createMarker({ start, duration: 10 }));
  Object.assign(context.sequence, { markers, playhead: 50, rippleMarkers: true });
  edit(context);
  expect(context.sequence.markers.map(({ start, duration }) => [start, duration])).toEqual([[inside, inside], [after, 10]]);
});

test.each([['by itself', (i: number) => `${i}`], ['with all others', () => 'film']])('neighbours that are slowed down together each keep their beginning or their end, each linked %s', (_, linkId) => {
  const pairs = (kind: string) => [1, 2, 3].map((i) => clip(`${kind} ${i}`, 100 * i, 100 * i + 100, { linkId: linkId(i) }));
  const context = testTimeline({ V1: pairs('picture'), A1: pairs('sound') });
  setClipSpeed(context, ['sound 1', 'picture 1', 'picture 2', 'sound 2', 'sound 3', 'picture 3'], { speed: 0.5 });
  const slowed = ['100-300@0', '300-400@50', '400-500@50'];
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([slowed, slowed]);
});

test('of pictures that were linked in a row, each is slowed down by itself, and a gap that stays is told', () => {
  const row = testTimeline({ V1: [clip('a', 0, 40, { linkId: 'l' }), clip('b', 40, 80, { linkId: 'l' }), clip('c', 80, 200)] });
  expect(setClipSpeed(row, ['a'], { speed: 0.5, rippleTrailing: true }).warnings).toBeUndefined();
  expect(layout(row, 'V1')).toEqual(['0-80@0', '80-120@0', '120-240@0']);
  const held = testTimeline({
    V1: [clip('a', 0, 40), clip('b', 40, 80, { linkId: 'l' })], A1: [clip('music', 0, 30), clip('d', 40, 80, { linkId: 'l' })],
  });
  expect(setClipSpeed(held, ['a'], { speed: 2, rippleTrailing: true }).warnings).toHaveLength(1);
  expect([layout(held, 'V1'), layout(held, 'A1')]).toEqual([['0-20@0', '30-70@0'], ['0-30@0', '30-70@0']]);
});

test('a shot that is gone as the one before it got longer is told', () => {
  const warned = (speed: number, rippleTrailing = false) =>
    setClipSpeed(testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 150), clip('c', 150, 300)] }), ['a'], { speed, rippleTrailing }).warnings ?? [];
  expect(warned(0.5)).toEqual([expect.stringContaining('left the film')]);
  expect([warned(0.8), warned(2), warned(0.5, true)]).toEqual([[], [], []]);
});

test('a short piece of slow motion that gets the speed that it has, as among several, covers nothing of the next clip', () => {
  const context = testTimeline({ V1: [clip('a', 0, 5, { rate: 0.3 }), clip('b', 5, 12)] });
  for (const reverse of [true, false]) {
    setClipSpeed(context, ['a'], { speed: 0.3, reverse });
    expect(layout(context, 'V1').map((text) => text.split('@')[0])).toEqual(['0-5', '5-12']);
  }
});

test('a clip sped up and back again ends with its source', () => {
  const context = testTimeline({ V1: [clip('a', 0, 105, { sourceDuration: 105 })] });
  setClipSpeed(context, ['a'], { speed: 10 });
  setClipSpeed(context, ['a'], { speed: 1 });
  expect(layout(context, 'V1')).toEqual(['0-105@0']);
});

test('a held frame may be played for longer than its source lasts', () => {
  const frameHold = { reference: 'playhead', frame: 95, holdFilters: false, deinterlace: false } as const;
  const context = testTimeline({ V1: [clip('a', 0, 50, { inPoint: 95, sourceDuration: 100, frameHold })] });
  setClipSpeed(context, ['a'], { speed: 0.5 });
  expect(layout(context, 'V1')).toEqual(['0-100@95']);
});

test('rate stretching keeps the other end and stops at the neighbour', () => {
  const stretched = (frames: number, side?: 'in' | 'out') => {
    const context = testTimeline({ V1: [clip('x', 0, 20), clip('a', 100, 200), clip('y', 230, 240)] });
    rateStretch(context, 'a', frames, side);
    const [, { start, duration, speed }] = context.sequence.videoTracks[0]!.clips as [unknown, ReturnType<typeof clip>];
    return [start, start + duration, Number(speed.rate.toFixed(4))];
  };
  expect([stretched(50, 'in'), stretched(50), stretched(500), stretched(500, 'in')])
    .toEqual([[150, 200, 2], [100, 150, 2], [100, 230, 0.7692], [20, 200, 0.5556]]);
});

test('a clip takes its speed ramp\'s length, the same the second time, and its transition stays at the cut', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200)] });
  const [track] = context.sequence.videoTracks;
  const [a] = track!.clips;
  applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: track!.id, cutAt: 100, durationFrames: 10 });
  applyTimeRemapDuration(context, 'a');
  expect([layout(context, 'V1')[0], a!.effects]).toEqual(['0-100@0', []]);
  setSpeedKeyframe(a!, 0, 200);
  for (let i = 0; i < 2; i++) applyTimeRemapDuration(context, 'a');
  expect(layout(context, 'V1')).toEqual(['0-50@0', '50-150@0']);
  expect(track!.transitions).toMatchObject([{ cutAt: 50, start: 45 }]);
  expect(sourceFrameAt(a!, 49)).toBe(98);
  expect(timeRemapEffect(a!)).toMatchObject({ effectId: 'time-remapping', fixed: true, enabled: true });
  clearTimeRemap(a!);
  expect([a!.effects.length, sourceFrameAt(a!, 49)]).toEqual([1, 49]);
});

test.each([false, true])('a clip goes on in its speed ramp when it is cut or trimmed; reversed: %s', (reverse) => {
  const context = testTimeline({ V1: [clip('a', 0, 200, { inPoint: 10, reverse })] });
  const track = context.sequence.videoTracks[0]!;
  const [a] = track.clips;
  for (const [time, percent] of [[0, 100], [50, 400], [150, 50]] as const) setSpeedKeyframe(a!, time, percent);
  smoothSpeedKeyframe(a!, 50, 20);
  applyTimeRemapDuration(context, 'a');
  const end = clipEnd(a!);
  const shown = () => Array.from({ length: end }, (_, frame) => Number(sourceMoment(clipAt(track, frame)!, momentOf(frame)).at.toFixed(6)));
  const whole = shown();
  for (const cut of [60, 20, 120, 67]) splitClipAt(track, clipAt(track, cut)!, cut);
  expect([track.clips.length, shown()]).toEqual([5, whole]);
  const last = track.clips.at(-1)!;
  trimTo(last, 130, 150);
  trimTo(last, 120, end);
  expect(shown()).toEqual(whole);
  clearTimeRemap(last);
  // In step with the sound, which ran on at one speed.
  expect(sourceMoment(last, momentOf(120)).at).toBeCloseTo(reverse ? 210 - 120 : 10 + 120);
});

test('a clip with a speed ramp is trimmed and slipped as far as its source goes', () => {
  const context = testTimeline({ V1: [clip('a', 20, 120, { inPoint: 20, sourceDuration: 200 })] });
  const [a] = context.sequence.videoTracks[0]!.clips;
  const trimmed = (side: 'in' | 'out', delta: number) => {
    trimClip(context, { clipId: 'a', side, delta, kind: 'normal' });
    return layout(context, 'V1')[0];
  };
  setSpeedKeyframe(a!, 0, 200);
  applyTimeRemapDuration(context, 'a');
  expect([trimmed('out', -30), trimmed('out', 30), trimmed('in', 15), trimmed('in', -15)]).toEqual(['20-40@20', '20-70@20', '35-70@50', '20-70@20']);
  expect([trimmed('out', 500), trimmed('in', -500)]).toEqual(['20-110@20', '10-110@0']);
  trimmed('out', -50);
  const slipped = [500, -500].map((delta) => { slipClip(context, 'a', delta); return a!.inPoint; });
  expect(slipped).toEqual([100, 0]);
});

test.each([false, true])('what was marked and measured stays with its picture when a clip with a speed ramp is slipped; reversed: %s', (reverse) => {
  const steadied = { ...newEffect('warp-stabilizer'), params: { offsetX: { animated: true, value: 0, keyframes: [{ time: 40, value: 1, interpolation: 'linear' as const }] } } };
  const context = testTimeline({ V1: [clip('a', 0, 60, { inPoint: 40, sourceDuration: 300, reverse, effects: [steadied], markers: [createMarker({ start: 40 })] })] });
  const [a] = context.sequence.videoTracks[0]!.clips;
  for (const [time, percent] of [[0, 50], [15, 200]] as const) setSpeedKeyframe(a!, time, percent);
  const places = () => [a!.markers![0]!.start, (a!.effects[0]!.params.offsetX as AnimatedParam).keyframes[0]!.time];
  const seen = () => places().map((time) => sourceFrameAt(a!, time));
  const before = seen();
  slipClip(context, 'a', 10);
  expect([seen(), places()]).toEqual([before, reverse ? [45, 45] : [35, 35]]);
});

test('a speed counts from its frame on, and its keyframe is seen there, also in a clip that was bent or sped up before', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100, { rate: 2, sourceDuration: 1000 })] });
  const [a] = context.sequence.videoTracks[0]!.clips;
  const setSpeed = (frame: number, percent: number) => {
    const time = speedKeyTime(a!, frame);
    keepSpeedBefore(a!);
    setSpeedKeyframe(a!, time, percent);
  };
  const shown = () => [20, 40, 50, 60, 70].map((frame) => sourceFrameAt(a!, frame));
  setSpeed(40, 50);
  expect(shown()).toEqual([40, 80, 85, 90, 95]);
  setSpeed(60, 300);
  expect(shown()).toEqual([40, 80, 85, 90, 120]);
  setSpeed(40, 100);
  expect(shownSpeed(a!)?.keyframes.map(({ time, value }) => [time, value])).toEqual([[0, 200], [40, 100], [50, 300]]);
});

test('an eased speed keyframe is seen where it was set, and another one beside it there, too', () => {
  const a = testClip(0, 300);
  const setSpeed = (frame: number, percent: number) => setSpeedKeyframe(a, speedKeyTime(a, frame), percent);
  setSpeed(0, 100);
  setSpeed(60, 25);
  smoothSpeedKeyframe(a, speedKeyTime(a, 60), 30);
  const keys = () => shownSpeed(a)?.keyframes.map(({ time, value }) => [time, value]);
  expect([keys(), speedKeyTime(a, 60)]).toEqual([[[0, 100], [60, 25]], 60]);
  setSpeed(70, 100);
  expect(keys()).toEqual([[0, 100], [60, 25], [70, 100]]);
});

test('the halves of a clip with a speed ramp each have their own part of it', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100)] });
  const [track] = context.sequence.videoTracks;
  const [a] = track!.clips;
  setSpeedKeyframe(a!, 0, 200);
  applyTimeRemapDuration(context, 'a');
  const [, right] = splitClipAt(track!, a!, 20)!;
  for (const id of ['a', right.id]) applyTimeRemapDuration(context, id);
  expect(layout(context, 'V1')).toEqual(['0-20@0', '20-50@40']);
  setSpeedKeyframe(a!, 0, 100);
  applyTimeRemapDuration(context, 'a');
  expect(layout(context, 'V1')).toEqual(['0-40@0', '40-70@40']);
  setSpeedKeyframe(right, 10, 100);
  applyTimeRemapDuration(context, right.id);
  expect([sourceFrameAt(right, 45), sourceFrameAt(right, 46), clipEnd(right)]).toEqual([50, 51, 95]);
});

test('a clip without its speed ramp ends with its source', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100, { sourceDuration: 100 })] });
  const [a] = context.sequence.videoTracks[0]!.clips;
  setSpeedKeyframe(a!, 0, 50);
  applyTimeRemapDuration(context, 'a');
  expect(layout(context, 'V1')).toEqual(['0-200@0']);
  clearTimeRemap(a!);
  expect(layout(context, 'V1')).toEqual(['0-100@0']);
});

const RAMP: EffectInstance = { ...newEffect('time-remapping'), params: { speed: { animated: true, value: 100, keyframes: [{ time: 0, value: 200, interpolation: 'hold' }] } } };

test.each<[TestClip, FrameHold['reference'], number]>([
  [{}, 'in-point', 10], [{}, 'sequence-timecode', 10], [{}, 'out-point', 59], [{}, 'playhead', 30],
  [{ reverse: true }, 'in-point', 59], [{ reverse: true }, 'out-point', 10], [{ reverse: true }, 'playhead', 39],
  // A part of a ramp, and a clip that begins between two of its sequence's frames, as those of faster items can.
  [{ effects: [RAMP], rampPart: { from: 0, to: 100, end: 100 } }, 'out-point', 109], [{ inPoint: 11, inFraction: -0.5 }, 'in-point', 10.5],
])('a clip %o holds its frame at the %s: %i', (fields, reference, frame) => {
  const context = testTimeline({ V1: [clip('a', 0, 50, { inPoint: 10, ...fields })] });
  const held = () => context.sequence.videoTracks[0]!.clips[0]!.frameHold;
  context.sequence.playhead = 20;
  const request = { reference, holdFilters: false, deinterlace: false };
  setFrameHold(context, ['a', 'gone'], { ...request, frame: 3 });
  setFrameHold(context, ['a'], request);
  expect(held()).toEqual({ ...request, frame });
  removeFrameHold(context, ['a']);
  expect(held()).toBeUndefined();
});

test.each([[0.5, 21], [0.5, 22], [1.5, 21], [1, 21]])('a picture of a faster item stays as it is seen when it is held: at speed %d, frame %i', (rate, playhead) => {
  const context = testTimeline({ V1: [clip('a', 0, 50, { itemId: 'fast', inPoint: 10, rate })] });
  const { project, sequence } = context;
  addTestItem(context, { id: 'fast', interpret: { frameRate: rational(50) } });
  const seenAt = (frame: number) => clipFrameSource(project, sequence, clipAt(sequence.videoTracks[0]!, frame)!, frame)!.sourceFrame;
  const seen = seenAt(playhead);
  sequence.playhead = playhead;
  const { created: [held] } = insertFrameHoldSegment(context, 'a', 10);
  expect([held!.start, seenAt(playhead), seenAt(playhead + 9), seenAt(playhead + 10)]).toEqual([playhead, seen, seen, seen]);
});

test.each([false, true])('marks stay with their pictures in a clip that began earlier while it was held; reversed: %s', (reverse) => {
  const context = testTimeline({ V1: [clip('a', 100, 160, { inPoint: 10, sourceDuration: 80, reverse, markers: [createMarker({ start: 20 })] })] });
  const [a] = context.sequence.videoTracks[0]!.clips;
  const marked = () => sourceFrameAt(a!, a!.start + a!.markers![0]!.start);
  const before = marked();
  setFrameHold(context, ['a'], { reference: 'in-point', holdFilters: false, deinterlace: false });
  trimClip(context, { clipId: 'a', side: 'in', delta: -40, kind: 'normal' });
  removeFrameHold(context, ['a']);
  expect([marked(), a!.start]).toEqual([before, 90]);
});

test.each([
  [50, ['0-100@0', '100-200@0'], ['20-40@0', '40-90@20', '90-130@20', '150-160@0']],
  // Without room above it, all moves.
  [80, ['0-100@0', '180-280@0'], ['20-40@0', '40-120@20', '120-160@20', '230-240@0']],
])('the film goes on below a cutaway in which %i frames are held', (frames, film, above) => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200)], V2: [clip('cutaway', 20, 80), clip('title', 150, 160)] });
  context.sequence.playhead = 40;
  insertFrameHoldSegment(context, 'cutaway', frames);
  expect([layout(context, 'V1'), layout(context, 'V2')]).toEqual([film, above]);
});

test('a frame can be held, and a speed ramp take its length, on a locked track', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200)], V2: [clip('cutaway', 20, 80), clip('title', 150, 160)] });
  const [film, above] = context.sequence.videoTracks;
  Object.assign(context.sequence, { playhead: 40 });
  above!.locked = true;
  insertFrameHoldSegment(context, 'cutaway', 50);
  expect([layout(context, 'V1'), layout(context, 'V2')]).toEqual([['0-100@0', '100-200@0'], ['20-40@0', '40-90@20', '90-130@20', '150-160@0']]);
  film!.locked = true;
  setSpeedKeyframe(film!.clips[1]!, 0, 200);
  applyTimeRemapDuration(context, 'b');
  expect(layout(context, 'V1')).toEqual(['0-100@0', '100-150@0']);
});

test('a frame held over the film takes along the sound that begins there', () => {
  const context = testTimeline({
    V1: [clip('a', 0, 100), clip('b', 100, 200)], V2: [clip('cutaway', 20, 60, { linkId: 'cutaway' })], A1: [clip('sound', 30, 60, { linkId: 'cutaway', kind: 'audio' })],
  });
  context.sequence.playhead = 30;
  insertFrameHoldSegment(context, 'cutaway', 10);
  expect([layout(context, 'V1'), layout(context, 'V2'), layout(context, 'A1')]).toEqual([['0-100@0', '100-200@0'], ['20-30@0', '30-40@10', '40-70@10'], ['40-70@0']]);
});

test('a hold is added for the rest of a clip, or inserted', () => {
  const timeline = (playhead: number, fields: TestClip = {}) => {
    const context = testTimeline({ V1: [clip('a', 0, 100, fields), clip('b', 100, 120)] });
    context.sequence.playhead = playhead;
    return context;
  };
  const rest = timeline(40);
  expect(addFrameHold(rest, 'a').created).toMatchObject([{ start: 40, duration: 60, frameHold: { frame: 40 } }]);
  expect(addFrameHold(timeline(0), 'a').created).toEqual([]);
  const inserted = timeline(40);
  expect(insertFrameHoldSegment(inserted, 'a').created).toMatchObject([{ start: 40, frameHold: { frame: 40 } }, { start: 90 }]);
  expect(layout(inserted, 'V1')).toEqual(['0-40@0', '40-90@40', '90-150@40', '150-170@0']);
  const stacked = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 120)], V2: [clip('c', 20, 80)], V3: [clip('title', 100, 110)] });
  stacked.sequence.playhead = 40;
  insertFrameHoldSegments(stacked, ['a', 'c']);
  expect(['V1', 'V2', 'V3'].map((name) => layout(stacked, name).at(-1))).toEqual(['150-170@0', '90-130@20', '150-160@0']);
  const reversed = timeline(40, { reverse: true });
  insertFrameHoldSegment(reversed, 'a', 10);
  const shown = [39, 40, 49, 50].map((frame) => sourceFrameAt(reversed.sequence.videoTracks[0]!.clips.findLast(({ start }) => start <= frame)!, frame));
  expect(shown).toEqual([60, 59, 59, 59]);
});

test.each([['slowed', { rate: 0.4 }], ['backwards', { rate: 0.4, reverse: true }], ['in a ramp', {}], ['in a ramp backwards', { reverse: true }]])(
  'a frame hold in a clip %s shows the picture at the playhead, whatever the frame rates', (name, fields: TestClip) => {
    for (const fps of [24, 25, 30, 50, 120]) for (const playhead of [20, 33, 47]) {
      const context = testTimeline({ V1: [clip('a', 0, 100, { itemId: 'take', inPoint: 40, ...fields })] });
      const { project, sequence } = context;
      addTestItem(context, { id: 'take', interpret: { frameRate: rational(fps) } });
      if (name.includes('ramp')) for (const [time, percent] of [[0, 100], [10, 40]] as const) setSpeedKeyframe(sequence.videoTracks[0]!.clips[0]!, time, percent);
      const shownAt = (frame: number) => clipFrameSource(project, sequence, clipAt(sequence.videoTracks[0]!, frame)!, frame)!.sourceFrame;
      const seen = shownAt(playhead);
      sequence.playhead = playhead;
      addFrameHold(context, 'a');
      expect([fps, playhead, shownAt(playhead), shownAt(90)]).toEqual([fps, playhead, seen, seen]);
    }
  });
