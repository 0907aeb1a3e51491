/*
 * Works through keyframes from reading to editing: tables of worked values for
 * `interpolateKeyframes`, random handles and a hard curve for the Bézier path, then the typed
 * readers, and last a parameter that gains and loses keyframes. Reading must leave the stored list
 * in its order, whereas `setKeyframe` and `removeKeyframe` change the parameter they are given and
 * hand it back.
 */
import fc from 'fast-check';
import { freeze } from 'immer';
import { expect, test } from 'vitest';
import type { AnimatedParam, Interpolation, Keyframe, ParamValue } from './animation';
import { staticParam } from './animation';
import {
  adjacentKeyframe, cubicBezierValue, evalBoolParam, evalNumberParam, evalParam, evalPointParam, evalStringParam,
  interpolateKeyframes, removeKeyframe, setKeyframe,
} from './keyframes';

const key = <V extends ParamValue>(time: number, value: V, interpolation: Interpolation = 'linear'): Keyframe<V> =>
  ({ time, value, interpolation });

// At 2.5 of 10 the share is 0.25, which easing in and out turns into 2 × 0.25² = 0.125, hence
// 12.5. Colour channels are rounded one by one: ff to 00 is 127.5 halfway, so 128, or 80 in hex.
test.each<[string, Keyframe[], number, ParamValue | undefined]>([
  ['no keyframes', [], 5, undefined],
  ['linear', [key(0, 0), key(10, 100)], 5, 50],
  ['before the first', [key(0, 0), key(10, 100)], -3, 0],
  ['after the last', [key(0, 0), key(10, 100)], 12, 100],
  ['the right one\'s ease when the left is linear', [key(0, 0), key(10, 100, 'ease-in')], 5, 25],
  ['the left one\'s ease before the right one\'s', [key(0, 0, 'ease-out'), key(10, 100, 'ease-in')], 5, 75],
  ['ease in and out', [key(0, 0, 'ease-in-out'), key(10, 100)], 2.5, 12.5],
  ['hold', [key(0, 0, 'hold'), key(10, 100)], 9.9, 0],
  ['hold ends at the next', [key(0, 0, 'hold'), key(10, 100)], 10, 100],
  ['points', [key(0, [0, 0]), key(10, [10, 20])], 5, [5, 10]],
  ['a shorter list', [key(0, [0, 0, 0]), key(10, [10])], 5, [5, 0, 0]],
  ['a curve that gains a point', [key(0, [0, 0, 1, 1]), key(10, [0, 0, 0.5, 0.7, 1, 1])], 5, [0, 0, 0.5, 0.6, 1, 1]],
  ['a curve that loses its point', [key(0, [0, 0, 0.5, 0.7, 1, 1]), key(10, [0, 0, 1, 1])], 5, [0, 0, 0.5, 0.6, 1, 1]],
  ['a number and a list', [key(0, 0), key(10, [10, 20])], 5, 5],
  ['colours', [key(0, '#ff0010'), key(10, '#0080FF')], 5, '#804088'],
  ['other texts', [key(0, 'left'), key(10, 'right')], 9, 'left'],
  ['switches', [key(0, true), key(10, false)], 9, true],
  ['stored out of order', [key(10, 100), key(0, 0), key(20, 0)], 5, 50],
])('between keyframes: %s', (_name, keyframes, time, value) => {
  const stored = keyframes.map((frame) => frame.time);
  expect(interpolateKeyframes(keyframes, time)).toEqual(value);
  // Immer freezes the array itself, so the unfrozen read has to come first. Only a frozen list has
  // its order remembered in `ordered`.
  expect(interpolateKeyframes(freeze(keyframes, true), time)).toEqual(value);
  expect(keyframes.map((frame) => frame.time)).toEqual(stored);
});

test('a Bézier segment runs evenly, whatever its handles', () => {
  // Reaches past the span of 10: a handle of 20 gives 20 / 10 = 2, which is clamped to 1.
  const handle = fc.tuple(fc.integer({ min: 0, max: 20 }), fc.integer({ min: -50, max: 50 }));
  fc.assert(fc.property(handle, handle, fc.double({ min: 0.01, max: 9.99, noNaN: true }), (out, [dt, dv], time) => {
    // A handle's time counts from its own keyframe, so the incoming one is negated to point back.
    // One 'bezier' end is enough to make the segment a curve.
    const keyframes: Keyframe<number>[] = [{ ...key(0, 0), outHandle: out }, { ...key(10, 1, 'bezier'), inHandle: [-dt, dv] }];
    // `segmentShare` passes each clamped x as the y too, so the height found equals the time's
    // share.
    expect(interpolateKeyframes(keyframes, time)).toBeCloseTo(time / 10, 6);
  }), { seed: 1 });
});

test('a curve is found where it is flat', () => {
  // x(p) = 4p³ - 6p² + 3p: its slope vanishes at a half, where Newton's method can't go on.
  for (const p of [0.1, 0.49, 0.5, 0.51, 0.9]) {
    // Near a half, x strays from its middle value by only 4(p - ½)³, so the least rounding of x
    // shifts the place found much further. Two decimals allow for that.
    expect(cubicBezierValue(1, 0, 0, 1, 4 * p ** 3 - 6 * p ** 2 + 3 * p)).toBeCloseTo(3 * p ** 2 - 2 * p ** 3, 2);
  }
});

test('readers answer the type they are named after', () => {
  const animated: AnimatedParam = { animated: true, value: 7, keyframes: [key(0, 0), key(10, 100)] };
  expect([evalParam(animated, 5), evalParam({ ...animated, animated: false }, 5), evalParam(staticParam([1, 2]))]).toEqual([50, 7, [1, 2]]);
  expect([evalNumberParam([0.3, 0.7]), evalNumberParam([], 0, 4), evalNumberParam('3', 0, 4), evalNumberParam(undefined, 0, 4)])
    .toEqual([0.3, 4, 4, 4]);
  expect([evalPointParam(3), evalPointParam([1, 2, 3]), evalPointParam('x'), evalPointParam(undefined, 0, [1, 1])])
    .toEqual([[3], [1, 2, 3], [0, 0], [1, 1]]);
  // Only undefined calls for the fallback: a given false stays false although the fallback is
  // true.
  expect([evalBoolParam(0), evalBoolParam(''), evalBoolParam('x'), evalBoolParam(false, 0, true), evalBoolParam(undefined, 0, true)])
    .toEqual([false, false, true, false, true]);
  expect([evalStringParam('a'), evalStringParam(3, 0, 'b'), evalStringParam(undefined)]).toEqual(['a', 'b', '']);
});

test('keyframes are added, replaced, found and removed at their exact time', () => {
  const param = staticParam(1);
  setKeyframe(setKeyframe(setKeyframe(param, 20, 5), 10, 3), 0, 9);
  // The list is sorted by now, so index 1 is the keyframe at 10, though it was added second of
  // three.
  param.keyframes[1]!.outHandle = [2, 0];
  setKeyframe(param, 10, 4, 'hold');
  expect(param.keyframes).toEqual([key(0, 9), { ...key(10, 4, 'hold'), outHandle: [2, 0] }, key(20, 5)]);
  expect([adjacentKeyframe(param, 10, 'next')?.time, adjacentKeyframe(param, 10, 'previous')?.time]).toEqual([20, 0]);
  expect([adjacentKeyframe(param, 20, 'next'), adjacentKeyframe(param, 0, 'previous')]).toEqual([undefined, undefined]);
  // Removing the last one also switches the animation off. The still value 1 was never touched, so
  // the result equals a fresh parameter.
  for (const time of [0, 10, 20]) removeKeyframe(param, time);
  expect(param).toEqual(staticParam(1));
});
