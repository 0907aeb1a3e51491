import { expect, test } from 'vitest';
import type { Clip } from '../../../src/core/model/clip';
import { createMarker } from '../../../src/core/model/clip';
import type { TestClip } from '../timeline/testTimeline';
import { layout, testClip, testTimeline } from '../timeline/testTimeline';
import { applyTransition } from '../timeline/transitions';
import { moveClips, wayOf } from './moveClips';

const clip = (id: string, start: number, end: number, fields: TestClip = {}) => testClip(start, end, { id, ...fields });

test('clips stop together at the sequence’s start, and snap together', () => {
  const context = testTimeline({ V1: [clip('a', 4, 10), clip('b', 30, 40)], A1: [clip('far', 100, 110)] });
  moveClips(context, { clipIds: ['a', 'b'], deltaFrames: -10 });
  expect(layout(context, 'V1')).toEqual(['0-6@0', '26-36@0']);
  moveClips(context, { clipIds: ['a', 'b'], deltaFrames: 95, snapThreshold: 16 });
  expect(layout(context, 'V1')).toEqual(['100-106@0', '126-136@0']);
});

test.each<[delta: number, start: number, snapped: number]>([[57, 160, 200], [66, 160, 200], [-45, 50, 50], [30, 130, NaN]])(
  'a clip moved by %i snaps by whichever of its ends is nearer to an edge', (deltaFrames, start, snapped) => {
    const context = testTimeline({ V1: [clip('a', 0, 50), clip('moved', 100, 140), clip('b', 200, 300)] });
    const move = { clipIds: ['moved'], deltaFrames, snapThreshold: 8 };
    expect(wayOf(context.sequence, new Set(['moved']), move).snapped ?? NaN).toBe(snapped);
    moveClips(context, move);
    expect(layout(context, 'V1')).toEqual(['0-50@0', `${start}-${start + 40}@0`, '200-300@0']);
  },
);

test('a clip that snaps back to its place keeps its transitions', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200)] });
  const [track] = context.sequence.videoTracks;
  applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: track!.id, cutAt: 100, durationFrames: 10 });
  expect(moveClips(context, { clipIds: ['b'], deltaFrames: 6, snapThreshold: 8 }).created.map(({ id }) => id)).toEqual(['b']);
  expect([layout(context, 'V1'), track!.transitions.length]).toEqual([['0-100@0', '100-200@0'], 1]);
});

test('clips keep their order of tracks: they go as far as all can, or stay where one would meet a lock', () => {
  const timeline = () => testTimeline({ V1: [clip('a', 0, 10)], V2: [clip('b', 0, 10)], V3: [] });
  const move = (context: ReturnType<typeof timeline>, deltaTracks: number) => {
    moveClips(context, { clipIds: ['a', 'b'], deltaFrames: 5, deltaTracks });
    return ['V1', 'V2', 'V3'].map((name) => layout(context, name));
  };
  expect(move(timeline(), 2)).toEqual([[], ['5-15@0'], ['5-15@0']]);
  const locked = timeline();
  locked.sequence.videoTracks[2]!.locked = true;
  expect(move(locked, 1)).toEqual([['5-15@0'], ['5-15@0'], []]);
});

test('rearranging closes the hole, makes room at the new place, and every transition stays with its clips', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 150), clip('c', 150, 400), clip('d', 400, 500), clip('e', 500, 550)], V2: [] });
  const { sequence } = context;
  for (const cutAt of [400, 500]) {
    applyTransition(sequence, { effectId: 'cross-dissolve', trackId: sequence.videoTracks[0]!.id, cutAt, durationFrames: 10 });
  }
  moveClips(context, { clipIds: ['b'], deltaFrames: 200, mode: 'rearrange' });
  expect(layout(context, 'V1')).toEqual(['0-100@0', '100-300@0', '300-350@0', '350-400@200', '400-500@0', '500-550@0']);
  expect(sequence.videoTracks[0]!.transitions.map(({ cutAt }) => cutAt)).toEqual([400, 500]);
  moveClips(context, { clipIds: ['d', 'e'], deltaFrames: 7, deltaTracks: 1 });
  expect(sequence.videoTracks[1]!.transitions).toMatchObject([{ cutAt: 507, start: 502, trackId: sequence.videoTracks[1]!.id }]);
});

test.each<[string, Record<string, Clip[]>, Record<string, string[]>]>([
  ['sound begins before its picture', { A1: [clip('a2', 0, 80), clip('b2', 80, 200, { inPoint: 30 }), clip('c2', 200, 300), clip('d2', 300, 400)] },
    { A1: ['0-80@0', '100-180@0', '180-300@30', '300-400@0'] }],
  ['sound is the shorter one', { A1: [clip('b2', 110, 190, { inPoint: 10 }), clip('c2', 200, 300), clip('d2', 300, 400)] },
    { A1: ['100-200@0', '210-290@10', '300-400@0'] }],
  ['title goes with it', { V2: [clip('b2', 110, 150), clip('d2', 305, 350)] }, { V2: ['210-250@0', '305-350@0'] }],
])('a rearranged scene takes the room of its picture, also where its %s', (_name, others, expected) => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 300), clip('d', 300, 400)], ...others });
  moveClips(context, { clipIds: ['b', 'b2'], deltaFrames: 100, mode: 'rearrange' });
  expect(layout(context, 'V1')).toEqual(['0-100@0', '100-200@0', '200-300@0', '300-400@0']);
  for (const [name, clips] of Object.entries(expected)) expect(layout(context, name)).toEqual(clips);
});

test.each<[string, early: number]>([['begins before', 10], ['ends after', -10]])('scenes keep the sound that %s their pictures when one is put between them', (_name, early) => {
  const scenes = [0, 100, 200, 300].map((start) => ({ id: `${start}`, start, linkId: `link ${start}` }));
  const context = testTimeline({
    V1: scenes.map(({ start, ...fields }) => clip(fields.id, start, start + 100, fields)),
    A1: scenes.map(({ start, id, linkId }) => clip(`sound ${id}`, Math.max(0, start - early), start + 100 - early, { kind: 'audio', linkId })),
  });
  moveClips(context, { clipIds: ['100'], deltaFrames: 100, mode: 'rearrange' });
  const [first, ...cuts] = context.sequence.audioTracks[0]!.clips.map(({ id, start, duration }) => `${id} ${start + duration}`);
  expect([first, ...cuts]).toEqual(['0', '200', '100', '300'].map((id, at) => `sound ${id} ${100 * at + 100 - early}`));
});

test('where a scene leaves whose sound reached over both its cuts, no silence stays between the others', () => {
  const pair = (id: string, [from, to]: number[], [first, last]: number[]) =>
    [clip(id, from!, to!, { linkId: id, inPoint: 50 }), clip(`${id} A`, first!, last!, { linkId: id, inPoint: 50 + first! - from!, kind: 'audio' })] as const;
  const pairs = [pair('a', [0, 100], [0, 94]), pair('b', [100, 200], [94, 205]), pair('c', [200, 300], [205, 300])];
  const context = testTimeline({ V1: pairs.map(([picture]) => picture), A1: pairs.map(([, sound]) => sound) });
  moveClips(context, { clipIds: ['b'], deltaFrames: 100, mode: 'rearrange' });
  expect(layout(context, 'A1')).toEqual(['0-100@50', '100-194@50', '194-305@44']);
});

test('a scene whose sound begins early snaps by its picture when it is rearranged, and can be the film’s first', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200)], A1: [clip('b2', 90, 200, { kind: 'audio', inPoint: 40 })] });
  moveClips(context, { clipIds: ['b', 'b2'], deltaFrames: -95, mode: 'rearrange', snapThreshold: 8 });
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['0-100@0', '100-200@0'], ['0-100@50']]);
  expect(context.sequence.videoTracks[0]!.clips.map(({ id }) => id)).toEqual(['b', 'a']);
});

test('a scene snaps to cuts, not to sounds that reach over them, also when it is moved with a cutaway that begins before it', () => {
  const pair = (id: string, [from, to]: number[], [first, last]: number[]) => [clip(id, from!, to!, { linkId: id }), clip(`${id} A`, first!, last!, { linkId: id, kind: 'audio' })] as const;
  const [[a, a2], [b, b2], [c, c2]] = [pair('a', [0, 100], [0, 94]), pair('b', [100, 200], [94, 200]), pair('c', [200, 300], [200, 300])];
  const context = testTimeline({ V1: [a, b, c], V2: [clip('over', 190, 230)], A1: [a2, b2, c2] });
  moveClips(context, { clipIds: ['c', 'over'], deltaFrames: -105, mode: 'rearrange', snapThreshold: 8 });
  expect(context.sequence.videoTracks.map(({ clips }) => clips.map(({ id, start }) => `${id} ${start}`))).toEqual([['a 0', 'c 100', 'b 200'], ['over 90']]);
});

test('a scene that is rearranged to later snaps to the cuts of the film without it', () => {
  const context = testTimeline({ V1: [clip('a', 0, 70), clip('b', 70, 200), clip('c', 200, 300)] });
  const move = { clipIds: ['a'], deltaFrames: 127, mode: 'rearrange', snapThreshold: 8 } as const;
  expect(wayOf(context.sequence, new Set(['a']), move).snapped).toBe(130);
  moveClips(context, move);
  expect(context.sequence.videoTracks[0]!.clips.map(({ id, start }) => `${id} ${start}`)).toEqual(['b 0', 'a 130', 'c 200']);
});

test('one dissolve is left at the cut from which a clip with one at each end was rearranged', () => {
  const context = testTimeline({ V1: [clip('first', 0, 100), clip('a', 100, 200), clip('moved', 200, 300), clip('b', 300, 400)] });
  const [track] = context.sequence.videoTracks;
  for (const cutAt of [200, 300]) applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: track!.id, cutAt, durationFrames: 10 });
  moveClips(context, { clipIds: ['moved'], deltaFrames: -200, mode: 'rearrange' });
  expect(track!.transitions).toMatchObject([{ cutAt: 300, start: 295, duration: 10 }]);
});

test.each<[string, Clip[], string, number[]]>([
  ['a scene', [], 'b', [10, 130, 210]],
  ['a title over it', [clip('title', 100, 180)], 'title', [30, 110, 210]],
])('markers that ripple go with the film when somebody rearranges %s', (_name, above, id, starts) => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 300)], V2: above });
  Object.assign(context.sequence, { rippleMarkers: true, markers: [30, 110, 210].map((start) => createMarker({ start })) });
  moveClips(context, { clipIds: [id], deltaFrames: -100, mode: 'rearrange' });
  expect(context.sequence.markers.map(({ start }) => start)).toEqual(starts);
});

test.each([['begins before', 10], ['ends after', -10]])('a film rearranged around a scene whose neighbour’s sound %s its picture has no black', (_name, early) => {
  const scenes = [0, 100, 200].map((start) => ({ start, linkId: `link ${start}` }));
  const context = testTimeline({
    V1: scenes.map(({ start, linkId }) => clip(`${start}`, start, start + 100, { linkId })),
    A1: scenes.map(({ start, linkId }) => clip(`sound ${start}`, Math.max(0, start - (start === 100 ? early : 0)), start + 100 - (start === 0 ? early : 0), { kind: 'audio', linkId })),
  });
  moveClips(context, { clipIds: ['0'], deltaFrames: 100, mode: 'rearrange' });
  expect(context.sequence.videoTracks[0]!.clips.map(({ id, start, duration }) => [id, start, duration])).toEqual([['100', 0, 100], ['0', 100, 100], ['200', 200, 100]]);
});

test('sounds stay whole beside a scene that is rearranged where another one keeps its neighbours apart', () => {
  const pair = (kind: 'video' | 'audio') => (id: string, start: number, end: number) => clip(`${id} ${kind}`, start, end, { kind, linkId: id });
  const [picture, sound] = [pair('video'), pair('audio')];
  const context = testTimeline({
    V1: [picture('a', 0, 50), picture('b', 50, 100), picture('c', 100, 200)],
    A1: [sound('a', 0, 55), sound('b', 55, 100), sound('c', 100, 200)], A2: [clip('music', 60, 98, { kind: 'audio' }), clip('noise', 100, 200, { kind: 'audio', linkId: 'c' })],
  });
  moveClips(context, { clipIds: ['b video'], deltaFrames: 100, mode: 'rearrange' });
  expect(layout(context, 'A1').slice(0, 2)).toEqual(['0-55@0', '98-150@0']);
});

test('what is rearranged over a speaker, with a sound on the same track as theirs, leaves the rest in step', () => {
  const pair = (id: string, start: number, end: number) => [clip(`${id} V`, start, end, { linkId: id }), clip(`${id} A`, start, end, { linkId: id, kind: 'audio' })] as const;
  const [[over, noise], [talk, words]] = [pair('over', 0, 20), pair('talk', 20, 110)];
  const context = testTimeline({ V1: [talk], V2: [over], A1: [noise, words] });
  moveClips(context, { clipIds: ['over V'], deltaFrames: 60, mode: 'rearrange' });
  expect(['V1', 'V2', 'A1'].map((name) => layout(context, name))).toEqual([['0-90@0'], ['60-80@0'], ['0-60@0', '60-80@0', '80-90@80']]);
});

test.each<[string[], number, string[], string[]]>([
  [['piece'], 300, ['40-60@0', '60-100@60', '300-340@0'], ['40-100@40', '300-340@0']],
  [['later piece'], 300, ['0-40@0', '40-60@0', '360-400@60'], ['0-60@0', '360-400@60']],
  [['piece', 'later piece'], 300, ['40-60@0', '300-340@0', '360-400@60'], ['300-400@0']],
  [['over'], 300, ['0-40@0', '60-100@60', '340-360@0'], ['0-100@0']],
  [['later piece'], 0, ['0-40@0', '40-60@0', '60-100@60'], ['0-100@0']],
])('of a shot that a cutaway parts, %s moved by %i goes with its own words, and leaves the others theirs', (clipIds, deltaFrames, pictures, sounds) => {
  const take = (id: string, start: number, end: number, linkId: string) => clip(id, start, end, { itemId: 'talk', inPoint: start, linkId });
  const context = testTimeline({
    V1: [take('piece', 0, 40, 'l'), clip('over', 40, 60), take('later piece', 60, 100, 'l')], A1: [{ ...take('sound', 0, 100, 'l'), kind: 'audio' }],
  });
  expect(moveClips(context, { clipIds, deltaFrames }).warnings).toBeUndefined();
  expect(['V1', 'A1'].map((name) => layout(context, name))).toEqual([pictures, sounds]);
});

test('a piece of an interview that is grouped with its sound leaves the other piece its words, too', () => {
  const take = (id: string, start: number, end: number, fields: Partial<Clip> = {}) => clip(id, start, end, { itemId: 'talk', inPoint: start, linkId: 'l', ...fields });
  const context = testTimeline({
    V1: [take('piece', 0, 40, { groupId: 'group' }), clip('over', 40, 60), take('later piece', 60, 100)], A1: [take('sound', 0, 100, { kind: 'audio', groupId: 'group' })],
  });
  moveClips(context, { clipIds: ['piece'], deltaFrames: 300 });
  expect(layout(context, 'A1')).toEqual(['40-100@40', '300-340@0']);
});

test('where a razor cut the sound of an interview a little later than its picture, all that is heard with the picture moves with it', () => {
  const take = (id: string, start: number, end: number, kind: Clip['kind'] = 'video') => clip(id, start, end, { itemId: 'talk', inPoint: start, linkId: 'l', kind });
  const context = testTimeline({ V1: [take('a', 0, 40), take('b', 40, 100)], A1: [take('c', 0, 45, 'audio'), take('d', 45, 100, 'audio')] });
  moveClips(context, { clipIds: ['b'], deltaFrames: 300 });
  expect(layout(context, 'A1')).toEqual(['0-40@0', '340-345@40', '345-400@45']);
});
