import { expect, test } from 'vitest';
import { addTestItem, layout, testClip, testTimeline } from '../timeline/testTimeline';
import type { CutTrim } from './trimCut';
import { clampTrimDelta, trimCut, trimRange, trimReach, trimSourceFrames } from './trimCut';

/** Two takes that meet at frame 50, with 10 frames of source after the first and 20 before the second, and their sound. */
function film() {
  const clips = (kind: 'video' | 'audio') => [
    testClip(0, 50, { id: `${kind} a`, kind, itemId: 'take', linkId: 'a', inPoint: 30, sourceDuration: 90 }),
    testClip(50, 80, { id: `${kind} b`, kind, itemId: 'take', linkId: 'b', inPoint: 20, sourceDuration: 90 }),
  ];
  const context = testTimeline({ V1: clips('video'), A1: clips('audio') });
  addTestItem(context, { id: 'take', frameRate: { num: 25, den: 1 }, durationFrames: 90 });
  return context;
}

const cut = (side: CutTrim['side'], kind: CutTrim['kind'], delta = 0): CutTrim => ({ outgoingId: 'video a', incomingId: 'video b', side, kind, delta });

test.each<[CutTrim['side'], CutTrim['kind'], number, number]>([
  ['out', 'ripple', -49, 10], ['in', 'ripple', -20, 29], ['both', 'ripple', -20, 10],
  ['out', 'rolling', -20, 10], ['in', 'rolling', -20, 10],
  // A regular trim can't push the clip that it touches.
  ['out', 'normal', -49, 0], ['in', 'normal', 0, 29],
])('an edge on side "%s" trimmed as "%s" goes from %i to %i', (side, kind, min, max) => {
  const { sequence } = film();
  expect(trimRange(sequence, cut(side, kind))).toEqual({ min, max });
  expect([clampTrimDelta(sequence, cut(side, kind, -100)), clampTrimDelta(sequence, cut(side, kind, 100))]).toEqual([min, max]);
});

test('sound is trimmed along, and the answer says how far it went', () => {
  const after = (trim: CutTrim) => {
    const context = film();
    const moved = trimCut(context, trim);
    return [moved, layout(context, 'V1').join(' '), layout(context, 'A1').join(' ')];
  };
  expect(after(cut('out', 'ripple', 25))).toEqual([10, '0-60@30 60-90@20', '0-60@30 60-90@20']);
  expect(after(cut('in', 'ripple', 5))).toEqual([5, '0-50@30 50-75@25', '0-50@30 50-75@25']);
  expect(after(cut('out', 'rolling', -5))).toEqual([-5, '0-45@30 45-80@15', '0-45@30 45-80@15']);
  expect(after(cut('out', 'normal', 5))[0]).toBe(0);
});

test('the frames at the cut are those that the trim would leave', () => {
  const { project, sequence } = film();
  const seen = (trim: CutTrim) => {
    const { outgoing, incoming, moved } = trimSourceFrames(project, sequence, trim);
    return [outgoing?.frame, incoming?.frame, moved];
  };
  expect(seen(cut('out', 'ripple'))).toEqual([79, 20, 0]);
  expect(seen(cut('out', 'ripple', 4))).toEqual([83, 20, 4]);
  expect(seen(cut('in', 'ripple', 4))).toEqual([79, 24, 4]);
  expect(seen(cut('both', 'rolling', 4))).toEqual([83, 24, 4]);
  expect(trimSourceFrames(project, sequence, { ...cut('out', 'ripple', 4), outgoingId: undefined, incomingId: 'gone' })).toEqual({ moved: 0 });
});

test('photos have no end, and can\'t be lengthened by feel', () => {
  const { sequence } = testTimeline({ V1: [testClip(0, 50, { id: 'photo' })] });
  expect(trimRange(sequence, { outgoingId: 'photo', side: 'out', kind: 'ripple', delta: 0 })).toEqual({ min: -49, max: 0 });
});

test('what follows on a track that stays in step can be held back there, and with it the trim', () => {
  const { project, sequence } = testTimeline({ V1: [testClip(0, 50, { id: 'a' }), testClip(50, 80)], A1: [testClip(0, 47), testClip(50, 80)] });
  const trim: CutTrim = { outgoingId: 'a', side: 'out', kind: 'ripple', delta: 0 };
  expect([trimRange(sequence, trim).min, trimReach(project, sequence, trim)]).toEqual([-49, { min: -3, max: 0 }]);
  expect(trimReach(project, sequence, { ...trim, kind: 'normal' }).min).toBe(-49);
});

test('an edge that is held back can go 0 frames, not "-0", which people would read', () => {
  const { project, sequence } = testTimeline({ V1: [testClip(0, 50, { id: 'a' }), testClip(50, 80)], A1: [testClip(0, 50), testClip(50, 80)] });
  expect(trimReach(project, sequence, { incomingId: 'a', side: 'in', kind: 'ripple', delta: 0 })).toEqual({ min: 0, max: 0 });
});
