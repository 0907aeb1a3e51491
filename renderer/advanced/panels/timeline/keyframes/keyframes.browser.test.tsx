/*
 * Tries the keyframe lanes with real presses and drags: setting, moving and removing keyframes on
 * clips and tracks, and how they are drawn. A test opens a cut whose audio track shows a chosen
 * lane, moves the mouse to a frame and a share of the row's height, and compares the keyframes,
 * written as text, with what the film then holds. The undo history tells whether a gesture made
 * one step.
 */
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Keyframe } from '../../../../../src/core/model/animation';
import { isAnimatedParam } from '../../../../../src/core/model/keyframes';
import { clearPage, drag, HELD, mouse } from '../../../../ui/testing';
import { shownProject, touchProject, undo } from '../../../core/store/edits';
import { getState, set } from '../../../core/store/store';
import '../../../found';
import { LanesPicture } from '../picture/lanesPicture';
import { at, film, lanes, openTimeline, testCut } from '../testing';
import { presentView } from '../useLanesPicture';

beforeEach(() => page.viewport(1280, 720));
afterEach(clearPage);

/**
 * Writes keyframes as "30: -5 linear". Values are rounded, times are not, so 29.6 stays visible.
 */
const told = (keys: readonly Keyframe[] = []) => keys.map(({ time, value, interpolation }) => `${time}: ${Math.round(Number(value))} ${interpolation}`).join(', ');
/**
 * Reads the stored film unless another sequence is handed in, such as the one shown during a drag.
 * Empty where the level isn't animated.
 */
const levels = (sequence = film()) => {
  const param = sequence.audioTracks[0]!.clips[0]!.effects.find(({ effectId }) => effectId === 'volume')?.params.level;
  return told(isAnimatedParam(param) && param.animated ? param.keyframes : []);
};

/**
 * Keys go to the track's pan in any case, and also to the clip's volume effect when that lane is
 * shown. Without keys no effect is made, so a test can see the first press make it.
 */
function openWith(keyframeView: string, keys: Keyframe[] = []): void {
  const opened = testCut(100);
  const [track] = opened.sequence.audioTracks;
  Object.assign(track!, { keyframeView, height: 100, keyframes: { pan: keys } });
  if (keys.length && keyframeView === 'volume') track!.clips[0]!.effects.push({
    id: 'level', effectId: 'volume', name: 'Volume', enabled: true, fixed: true, params: { level: { animated: true, value: 0, keyframes: keys } },
  });
  openTimeline(opened, 600);
}

test('a press on a clip\'s lane sets a keyframe, Alt or the menu removes it, and the clip\'s end can still be trimmed', async () => {
  openWith('volume');
  // The lane spans 30 dB, from 6 down to -24: 0.375 of the way down is 6 - 11.25, about -5 dB.
  await drag(at(30, 'A1', 0.375));
  expect([levels(), getState().history.undoLabel]).toEqual(['30: -5 linear', 'Add Keyframe']);
  // The end goes from 98 to 80, which takes 18 of the 100 frames, from the linked picture as well.
  await drag(at(98, 'A1'), at(80, 'A1'));
  expect([film().audioTracks[0]!.clips[0]!.duration, film().videoTracks[0]!.clips[0]!.duration]).toEqual([82, 82]);
  await mouse('mousePressed', at(30, 'A1', 0.375), HELD.alt);
  await mouse('mouseReleased', at(30, 'A1', 0.375), HELD.alt);
  expect([levels(), getState().history.undoLabel]).toEqual(['', 'Remove Keyframe']);
  set({ tool: 'slip' });
  // With another tool the press selects the clip and its linked partner instead of setting a
  // keyframe.
  await drag(at(30, 'A1', 0.2));
  expect([levels(), getState().selection.clipIds.length]).toEqual(['', 2]);
  // A locked track keeps its keyframes.
  set({ tool: 'selection' });
  touchProject((_, sequence) => { sequence!.audioTracks[0]!.locked = true; });
  await drag(at(30, 'A1', 0.2));
  expect(levels()).toBe('');
});

test('a press at the frame of a keyframe that a speed left between two frames changes that one', async () => {
  openWith('volume', [{ time: 29.6, value: 0, interpolation: 'linear' }]);
  // The pointer gives whole frames, and 29.6 rounds to 30. The keyframe keeps its time and takes
  // the new value: 6 - 0.8 * 30 = -18.
  await drag(at(30, 'A1', 0.8));
  expect(levels()).toBe('29.6: -18 linear');
});

test('a track offers the keyframes that it can have', async () => {
  openWith('none');
  const offered = (name: string) => page.getByRole('group', { name, exact: true }).getByRole('combobox', { name: 'Show keyframes' }).element().textContent;
  await expect.poll(() => offered('V1')).toMatch(/Opacity/);
  expect(offered('V1')).not.toMatch(/Panner|Mute/);
  expect(offered('A1')).toMatch(/^—+Volume: Level.*Mute$/);
});

test('the press that sets a keyframe can drag it on: music is pulled down in one movement', async () => {
  openWith('volume');
  await mouse('mousePressed', at(30, 'A1', 0.2));
  // Beyond the time within which alike steps become one.
  await new Promise((resolve) => { setTimeout(resolve, 500); });
  for (const [frame, share] of [[35, 0.5], [40, 0.8]] as const) await mouse('mouseMoved', at(frame, 'A1', share));
  await mouse('mouseReleased', at(40, 'A1', 0.8));
  expect([levels(), getState().history.undoLabel]).toEqual(['40: -18 linear', 'Add Keyframe']);
  // A single undo takes back the press and the drag together.
  undo();
  expect(levels()).toBe('');
});

test('Delete takes the keyframe that was set or moved last, and not the selected clip', async () => {
  openWith('volume');
  await drag(at(30, 'A1', 0.2));
  // Set at 60 and dragged on to 70, this is the latest keyframe, so Delete leaves the one at 30.
  await drag(at(60, 'A1', 0.2), at(65, 'A1', 0.5), at(70, 'A1', 0.8));
  // Dispatching returns false when a listener has prevented the default, so true here means that
  // the key was used.
  const isTaken = () => !document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete', bubbles: true, cancelable: true }));
  expect([isTaken(), levels(), getState().history.undoLabel]).toEqual([true, '30: 0 linear', 'Remove Keyframe']);
  await expect.poll(isTaken).toBe(false);
  await drag(at(50, 'A1', 0.2));
  undo();
  const { depth } = getState().history;
  // The latest keyframe is gone through undo. The key is still used up, but changes nothing and
  // adds no step.
  expect([isTaken(), levels(), getState().history.depth]).toEqual([true, '30: 0 linear', depth]);
  await drag(at(50, 'A1', 0.2));
  // A press on another clip ends the keyframe's claim to the Delete key.
  await drag(at(50, 'V1'));
  expect(isTaken()).toBe(false);
});

test('a keyframe that is dragged across another leaves it alone, shows meanwhile, and makes one step', async () => {
  // 24 dB below the highest level is four fifths of the way down.
  openWith('volume', [{ time: 10, value: 0, interpolation: 'ease-in' }, { time: 20, value: -18, interpolation: 'linear' }]);
  const start = at(10, 'A1', 0.2);
  await mouse('mousePressed', start);
  for (const frame of [15, 20, 25]) await mouse('mouseMoved', at(frame, 'A1', 0.2));
  expect(levels()).toBe('10: 0 ease-in, 20: -18 linear');
  // While the button is down the film itself is unchanged, and only the shown project has the
  // move. Passing 20 would have replaced the keyframe there, but it is back at 25, because the
  // trial doesn't build on the one before.
  expect(levels(Object.values(shownProject(getState()).sequences)[0])).toBe('20: -18 linear, 25: 0 ease-in');
  await mouse('mouseReleased', at(25, 'A1', 0.2));
  expect([levels(), getState().history.depth]).toEqual(['20: -18 linear, 25: 0 ease-in', 1]);
  await mouse('mousePressed', at(25, 'A1', 0.2));
  await mouse('mouseMoved', at(60, 'A1', 0.9));
  // Escape drops the trial, and the release that follows must not bring it back.
  await userEvent.keyboard('{Escape}');
  await mouse('mouseReleased', at(60, 'A1', 0.9));
  expect([levels(), getState().tried]).toEqual(['20: -18 linear, 25: 0 ease-in', null]);
  undo();
  expect(levels()).toBe('10: 0 ease-in, 20: -18 linear');
});

test('a track\'s keyframes lie beside each other where they meet, and beyond its last clip', async () => {
  openWith('track:pan', [{ time: 10, value: 0, interpolation: 'linear' }, { time: 50, value: 0, interpolation: 'hold' }]);
  const pans = () => told(film().audioTracks[0]!.keyframes?.pan);
  await drag(at(10, 'A1'), at(30, 'A1'), at(50, 'A1'));
  // Sorting keeps the order of equal times, so the moved keyframe, which is added last, stands
  // second.
  expect(pans()).toBe('50: 0 hold, 50: 0 linear');
  // Of two keyframes at 50 the first is taken, the one that holds. Its new time is past the clip's
  // end at 100, since the lane belongs to the track.
  await drag(at(50, 'A1'), at(90, 'A1'), at(140, 'A1'));
  expect(pans()).toBe('50: 0 linear, 140: 0 hold');
  flushSync(() => set({ tool: 'razor' }));
  // The razor cuts the clip under the lane and sets no keyframe.
  await drag(at(70, 'A1'));
  expect(film().audioTracks[0]!.clips.length).toBe(2);
});

test('the line of music that stays down under speech until it ends stays down, too', async () => {
  openWith('volume', [{ time: 0, value: 0, interpolation: 'linear' }]);
  await expect.poll(() => presentView()?.width).toBeGreaterThan(300);
  /** The picture down the middle of the clip. */
  const middle = (...levels: [time: number, value: number][]) => {
    touchProject((_, sequence) => {
      const { level } = sequence!.audioTracks[0]!.clips[0]!.effects.at(-1)!.params;
      if (isAnimatedParam(level)) level.keyframes = levels.map(([time, value]) => ({ time, value, interpolation: 'linear' }));
    });
    const canvas = document.querySelector('main')!.appendChild(document.createElement('canvas'));
    // Draws on a canvas of its own, at once, with the present view and the changed film.
    new LanesPicture(canvas, () => {}).draw({ ...presentView()!, sequence: film() });
    const { x, y } = at(50, 'A1', 0);
    // Canvas pixels are device pixels, so the places on the page are multiplied by the ratio.
    const [left, top, height] = [x - lanes().left, y - lanes().top, 100].map((pixels) => Math.round(pixels * devicePixelRatio));
    return canvas.getContext('2d')!.getImageData(left!, top!, 1, height!).data.join();
  };
  const down = middle([0, -18], [100, -18]);
  // Shows first that the column of pixels does change with the level; otherwise the next
  // comparison would prove nothing.
  expect(middle([0, 0], [100, 0])).not.toBe(down);
  // Two keyframes share each end, so the level drops at 0 and rises at 100. At frame 50 it has to
  // look like a line that is down throughout.
  expect(middle([0, 0], [0, -18], [100, -18], [100, 0])).toBe(down);
});
