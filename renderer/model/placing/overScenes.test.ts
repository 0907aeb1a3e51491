import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { Clip } from '../../../src/core/model/clip';
import type { Sequence } from '../../../src/core/model/sequence';
import { allClips, clipAt, clipEnd, findClip } from '../timeline/lookup';
import { layout, testClip, testTimeline } from '../timeline/testTimeline';
import { moveClips } from './moveClips';

const clip = (id: string, start: number, end: number, fields = {}) => testClip(start, end, { id, ...fields });
const scenes = () => ['a', 'b', 'c', 'd'].map((id, i) => clip(id, 100 * i, 100 * (i + 1)));

test.each<[name: string, over: Clip[], id: string, delta: number, after: string[]]>([
  ['cutaways', [clip('one', 20, 50), clip('two', 110, 150), clip('three', 210, 250)], 'b', 100, ['20-50@0', '110-150@0', '210-250@0']],
  ['one that hides a cut', [clip('one', 90, 130)], 'b', 100, ['190-230@0']],
  ['one that hides the cut where the scene is put', [clip('one', 180, 210)], 'a', 100, ['80-110@0']],
  ['one that would begin before the film', [clip('one', 90, 130)], 'b', -100, ['0-30@10']],
  ['a title over three scenes, of which the middle one goes', [clip('one', 30, 270)], 'b', 200, ['30-270@0']],
  ['a logo over all of the film', [clip('one', 0, 400)], 'a', 300, ['0-400@0']],
  ['a logo over nearly all of it', [clip('one', 5, 390)], 'd', -300, ['5-390@0']],
])('what lies over scenes goes with them when they change places: %s', (_name, over, id, deltaFrames, after) => {
  const context = testTimeline({ V1: scenes(), V2: over });
  moveClips(context, { clipIds: [id], deltaFrames, mode: 'rearrange' });
  expect(layout(context, 'V2')).toEqual(after);
});

test('music, and what lies on tracks that don’t follow, stays where it is when scenes change places', () => {
  const context = testTimeline({ V1: scenes(), V2: [clip('locked', 110, 150)], V3: [clip('free', 110, 150)], A1: [clip('song', 0, 150), clip('next song', 150, 400)] });
  context.sequence.videoTracks[1]!.locked = true;
  context.sequence.videoTracks[2]!.syncLock = false;
  moveClips(context, { clipIds: ['b'], deltaFrames: 200, mode: 'rearrange' });
  expect(['V2', 'V3', 'A1'].map((name) => layout(context, name))).toEqual([['110-150@0'], ['110-150@0'], ['0-150@0', '150-400@0']]);
});

/** What the film shows below a clip, frame by frame. */
const below = ({ videoTracks: [film] }: Sequence, { start, duration }: Clip): string[] => Array.from({ length: duration }, (_, i) => {
  const scene = clipAt(film!, start + i);
  return scene ? `${scene.itemId} ${scene.inPoint + start + i - scene.start}` : 'black';
});

const scene = fc.record({
  length: fc.integer({ min: 40, max: 90 }), lead: fc.integer({ min: -6, max: 6 }),
  /** Of the cutaway over it, whose sound may have been put on the track of what is said. */
  from: fc.nat(20), duration: fc.integer({ min: 5, max: 20 }), sound: fc.constantFrom('none', 'A1', 'A2'),
});

test('wherever a scene of an interview is put, each cutaway lies over the same pictures as before, in step with its sound', () => {
  fc.assert(fc.property(fc.array(scene, { minLength: 2, maxLength: 6 }), fc.nat(), fc.nat(), (list, one, other) => {
    const tracks: Record<'V1' | 'V2' | 'A1' | 'A2', Clip[]> = { V1: [], V2: [], A1: [], A2: [] };
    const cuts = [0];
    for (const [i, { length, from, duration, sound, lead }] of list.entries()) {
      const [start, end] = [cuts[i]!, cuts[i]! + length];
      cuts.push(end);
      const [first, last] = [i ? start - lead : 0, end - (list[i + 1]?.lead ?? 0)];
      const talk = { itemId: `talk ${i}`, linkId: `talk ${i}`, sourceDuration: 500 };
      const words = (id: string, a: number, b: number) => clip(`${id} ${i}`, a, b, { ...talk, kind: 'audio', inPoint: 100 + a - start });
      const cutaway = { itemId: 'cutaway', inPoint: 50, sourceDuration: 500, ...sound !== 'none' && { linkId: `over ${i}` } };
      const [at, to] = [start + 10 + from, start + 10 + from + duration];
      const isAmongWords = sound === 'A1' && to < last;
      tracks.V1.push(clip(`scene ${i}`, start, end, { ...talk, kind: 'video', inPoint: 100 }));
      tracks.V2.push(clip(`over ${i}`, at, Math.min(to, end), { ...cutaway, kind: 'video' }));
      tracks.A1.push(...isAmongWords ? [words('words', first, at), words('later words', to, last)] : [words('words', first, last)]);
      if (sound !== 'none') tracks[isAmongWords ? 'A1' : 'A2'].push(clip(`sound ${i}`, at, Math.min(to, end), { ...cutaway, kind: 'audio' }));
    }
    tracks.A1.sort((a, b) => a.start - b.start);
    const context = testTimeline(tracks);
    const { sequence } = context;
    const before = tracks.V2.map((over) => below(sequence, over));
    const moved = one % list.length;
    const others = list.filter((_, i) => i !== moved);
    const place = others.slice(0, other % list.length).reduce((sum, { length }) => sum + length, 0);
    moveClips(context, { clipIds: [`scene ${moved}`], deltaFrames: place - cuts[moved]!, mode: 'rearrange' });
    expect(tracks.V2.map(({ id }) => below(sequence, findClip(sequence, id)!))).toEqual(before);
    for (const sound of allClips(sequence).filter(({ id }) => id.startsWith('sound'))) {
      expect([sound.start, clipEnd(sound)]).toEqual([findClip(sequence, sound.id.replace('sound', 'over'))!].flatMap((picture) => [picture.start, clipEnd(picture)]));
    }
  }), { seed: 1, numRuns: 300 });
});
