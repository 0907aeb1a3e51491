import { expect, test } from 'vitest';
import type { AnimatedParam } from '../../../../src/core/model/animation';
import { createClip } from '../../../../src/core/model/clip';
import type { Sequence } from '../../../../src/core/model/sequence';
import { createSequence, createTrack, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { rational } from '../../../../src/core/time/rational';
import type { TimeDisplayFormat } from '../../../../src/core/time/timecode';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { animated, newEffect } from '../../../model/effects/effects';
import { NAMES } from '../../../model/effects/placeEffect';
import { soundsInside } from '../../../model/timeline/nestedSounds';
import { layout, testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { planMove, tracksTo } from './drags/clipPlans';
import { movedWorkArea } from './drags/useWorkArea';
import { frameAt } from './geometry';
import { addKey } from './keyframes/edits';
import { keyLanesOf } from './keyframes/lanes';
import type { Block, Lane } from './picture/blocks';
import { cameraBlocks } from './picture/blocks';
import { Words } from './picture/words';
import type { Writing } from './picture/writeBlocks';
import { writeBlocks } from './picture/writeBlocks';
import { rowsOf } from './rows';
import type { Scene } from './scene';
import { thingAt } from './things';
import { tickFrames, tickStep } from './tickStep';

// The scale is in frames a pixel, so the step divided by it gives the distance between ticks: 250
// / 2 is 125 pixels, 5 / 0.02 is 250. Steps are round in time, not in frames, which makes them
// fractional at 30000/1001 and calls for a close match instead of an equal one.
test.each([[2, 25, 250], [0.02, 25, 5], [0.5, 25, 50], [600, 25, 90_000], [2, 30_000 / 1001, 10 * 30_000 / 1001], [24, 24, 60 * 24 * 5]])(
  'at %d frames a pixel and %d a second, the ruler has a tick every %d frames', (scale, fps, step) => expect(tickStep(scale, fps)).toBeCloseTo(step),
);

// Ticks follow the written time, so their distance in frames may vary. In drop-frame the labels
// ;00 and ;01 are skipped at the start of minute one: frame 1800 reads 00:01:00;02, and
// 00:01:10;00 is frame 2098, only 298 further on. The first tick may also lie before `from`, as
// 00:00:59;05 is frame 1775 where 1795 was asked for.
test.each<[rate: [number, number], format: TimeDisplayFormat, scale: number, from: number, times: string]>([
  [[30_000, 1001], 'timecode-drop', 2, 1200, '00:00:40;00 00:00:50;00 00:01:00;02 00:01:10;00'],
  [[30_000, 1001], 'timecode-nondrop', 2, 108_000, '01:00:00:00 01:00:10:00 01:00:20:00 01:00:30:00'],
  [[24_000, 1001], 'timecode-nondrop', 2, 720, '00:00:30:00 00:00:40:00 00:00:50:00 00:01:00:00'],
  [[30_000, 1001], 'timecode-drop', 0.2, 1795, '00:00:59;05 00:01:00;02 00:01:00;27 00:01:01;22'],
  [[30, 1], 'timecode-nondrop', 0.4, 0, '00:00:00:00 00:00:02:00 00:00:04:00 00:00:06:00'],
  [[25, 1], 'ms', 2, 250, '00:00:10.000 00:00:20.000 00:00:30.000 00:00:40.000'],
])('at %j frames a second the ruler counts in round %s', ([num, den], format, scale, from, times) => {
  const timebase = { num, den };
  expect(tickFrames(scale, from, from + 2000, timebase, format).slice(0, 4).map((frame) => formatFramesAs(frame, timebase, format)).join(' ')).toBe(times);
});

// The pointer can be dragged out past the left edge, where the sum gives a negative frame; the
// result is held at 0.
test('left of the film is its first frame', () => expect(frameAt({ scale: 2, scroll: 10 }, -40)).toBe(0));

test('the work area keeps a frame, and its place behind frame 0', () => {
  const moved = (part: 'start' | 'end' | 'both', frames: number) => movedWorkArea([10, 30], part, frames);
  // An edge stops one frame short of the other: start 10 + 50 is held at 29, end 30 - 50 at 11.
  // Moving both keeps the length of 20, so -50 gives [0, 20] and not a shortened area.
  expect([moved('start', 50), moved('start', -50), moved('end', -50), moved('both', -50), moved('both', 5)]).toEqual([[29, 30], [0, 30], [10, 11], [0, 20], [15, 35]]);
});

test('a clip goes to the track of its kind under the pointer, whatever the heights', () => {
  // Uneven heights make sure that the track is found by adding up rows, not by dividing y by one
  // height.
  const sequence = createSequence('Cut', defaultSequenceSettings(), 0, 0);
  sequence.videoTracks = [60, 200, 24].map((height, index) => createTrack('video', index, { id: `V${index + 1}`, height }));
  sequence.audioTracks = [30, 90].map((height, index) => createTrack('audio', index, { id: `A${index + 1}`, height }));
  // From the top: V3 to 24, V2 to 224, V1 to 284, A1 to 314, A2 to 404.
  const from = (track: number, kind: 'videoTracks' | 'audioTracks') => [-50, 10, 100, 250, 300, 350, 900].map((y) => tracksTo(rowsOf(sequence), sequence[kind][track]!, y));
  // Results are steps from the clip's own track, upwards positive for video. V1 at y 100 is over
  // V2, hence 1; above all rows it stays at V3, hence 2; over the audio rows it stays at the
  // lowest video track.
  expect(from(0, 'videoTracks')).toEqual([2, 2, 1, 0, 0, 0, 0]);
  expect(from(1, 'videoTracks')).toEqual([1, 1, 0, -1, -1, -1, -1]);
  // Audio counts downwards: y 350 lies in A2, one step from A1. Over the video rows the clip stays
  // on A1, and below the last row on A2.
  expect(from(0, 'audioTracks')).toEqual([0, 0, 0, 0, 0, 1, 1]);
});

test('the cuts between cameras are seen on their clip, and none from a camera to itself', () => {
  // The switch at 50 names the camera already on, so it must not split the part from 30 to 70.
  const switches = [{ time: 0, angle: 0 }, { time: 30, angle: 2 }, { time: 50, angle: 2 }, { time: 70, angle: 1 }];
  const clip = createClip({ duration: 100, multicam: { angle: 0, angleCount: 3, switches } });
  const block = { clip, words: 'Talk [MC 1]', box: { left: 0, right: 100, top: 0, bottom: 9 } } as Block;
  const takes = cameraBlocks({ view: { scale: 1, scroll: 0 }, ratio: 1 } as Lane, block);
  // Angles count from 0 and labels from 1, so angle 2 reads MC 3. The first part keeps the clip's
  // own words.
  expect(takes.map(({ words, box: { left, right } }) => [words, left, right])).toEqual([['Talk [MC 1]', 0, 30], ['MC 3', 30, 70], ['MC 2', 70, 100]]);
});

test('a camera\'s number is read also where its part of the clip is narrow', () => {
  const written: string[] = [];
  // Each character measures 6 pixels, so the widths can be worked out by hand: 'MC 3' takes 24 and
  // '3' takes 6.
  const context = { measureText: ({ length }: string) => ({ width: 6 * length }), fillRect: () => undefined, fillText: (text: string) => written.push(text) };
  const clip = createClip({ duration: 220, multicam: { angle: 0, angleCount: 3, switches: [{ time: 0, angle: 0 }, { time: 100, angle: 2 }, { time: 125, angle: 1 }, { time: 210, angle: 2 }] } });
  const block = { clip, tone: {}, words: 'Talk [MC 1]', box: { left: 0, right: 220, top: 0, bottom: 9 } } as Block;
  const writing = { context, words: new Words(context as unknown as CanvasRenderingContext2D), ratio: 1 } as unknown as Writing;
  writeBlocks(writing, cameraBlocks({ view: { scale: 1, scroll: 0 }, ratio: 1 } as Lane, block), []);
  // The second part is 25 pixels wide, too tight for the 24 of 'MC 3' with room around it, so only
  // the number is written. The last part has 10 pixels and gets nothing, though it is camera 3
  // again.
  expect(written).toEqual(['Talk [MC 1]', '3', 'MC 2']);
});

test('a nested clip sounds as the clips inside it, at its own pace', () => {
  const [around, inside] = [25, 50].map((fps) => createSequence('Cut', { ...defaultSequenceSettings(), timebase: rational(fps) }, 0, 2)) as [Sequence, Sequence];
  inside.audioTracks[0]!.clips = [createClip({ start: 100, duration: 50, inPoint: 20 })];
  // The muted track has a clip too, which must not turn up among the sounds.
  Object.assign(inside.audioTracks[1]!, { muted: true, clips: [createClip({ duration: 50 })] });
  const clip = createClip({ start: 1000, inPoint: 30, duration: 40 });
  clip.speed.rate = 2;
  // Inner times are halved first, from 50 to 25 frames a second: start 50, duration 25, in point
  // 10. The nested clip begins at 30 and runs at double pace, so the sound starts at 1000 + (50 -
  // 30) / 2 = 1010 and lasts 25 / 2 = 12.5.
  expect(soundsInside(clip, around, inside)).toMatchObject([{ start: 1010, duration: 12.5, inPoint: 10, speed: { rate: 2 } }]);
  // Of two cameras, first the other one is heard.
  inside.videoTracks = [0, 1].map((camera) => ({ ...createTrack('video', camera), clips: [createClip({ duration: 200 })] }));
  clip.multicam = { angle: 1, angleCount: 2, switches: [{ time: 0, angle: 1 }, { time: 15, angle: 0 }] };
  // The first audio track is heard only from the switch at 15, so the sound of 1010 to 1022.5
  // loses its first 5 frames. At double pace these use up 10 of the source, which moves the in
  // point from 10 to 20.
  expect(soundsInside(clip, around, inside)).toMatchObject([{ start: 1015, duration: 7.5, inPoint: 20, speed: { rate: 2 } }]);
});

test('a clip that is carried straight up keeps its time, whatever edge is near', () => {
  const context = testTimeline({ V1: [testClip(100, 200, { id: 'a' })], V2: [], V3: [testClip(110, 150)] });
  // The edge at 110 is 10 frames from the clip's start, within the threshold of 16, so snapping
  // would take hold if it were tried.
  const move = { clipIds: ['a'], isAlone: false, lifts: new Set(['a']), deltaTracks: 1, isRearranging: false, snapThreshold: 16 };
  const { edit, snapped } = planMove(context.sequence, { ...move, deltaFrames: 0 });
  edit(context);
  expect([layout(context, 'V2'), snapped]).toEqual([['100-200@0'], undefined]);
  // With any sideways movement snapping is back: the start at 102 is 8 frames from 110.
  expect(planMove(context.sequence, { ...move, deltaFrames: 2 }).snapped).toBe(110);
});

test('a clip is trimmed at the end that is pressed, however narrow it is', () => {
  const { sequence } = testTimeline({ V1: [testClip(100, 110), testClip(200, 300)] });
  const rows = rowsOf(sequence);
  const scene = { sequence, rows, view: { scale: 1, scroll: 0 } } as Scene;
  const nearAt = (x: number) => thingAt(scene, x, rows[0]!.top + 30, false);
  // On the wide clip the grip reaches 7 pixels inwards from each end, so 207 trims and 208 does
  // not. Two such grips would overlap on the 10 pixel clip, so there the middle at 105 decides.
  expect([101, 104, 106, 109, 207, 208, 292, 293].map(nearAt)).toMatchObject(
    ['in', 'in', 'out', 'out', 'in', undefined, undefined, 'out'].map((near) => ({ kind: 'clip', near })),
  );
});

test('the level on the lane is the one that a person sets, not that by which music goes down for speech', () => {
  const clip = testClip(0, 100, { id: 'song', kind: 'audio', effects: [newEffect('volume', NAMES.ducking, { level: animated([0, 0], [50, -18]) })] });
  const { sequence } = testTimeline({ V1: [], A1: [clip] });
  const [track] = sequence.audioTracks;
  track!.keyframeView = 'volume';
  // A function, because the lanes have to be worked out again after the key is added.
  const keys = () => keyLanesOf(sequence, { kind: 'audio', track: track!, top: 0, height: 44 })[0]!.keys.map(({ time, value }) => `${time}: ${String(value)}`);
  expect(keys()).toEqual([]);
  addKey(sequence, { trackId: track!.id, clipId: 'song', view: 'volume' }, { time: 10, value: -6 });
  // The new key is on the lane while the ducking effect still has exactly its two keys, so
  // `addKey` wrote to another level.
  expect([keys(), (clip.effects[0]!.params.level as AnimatedParam).keyframes]).toMatchObject([['10: -6'], [{ time: 0 }, { time: 50 }]]);
});
