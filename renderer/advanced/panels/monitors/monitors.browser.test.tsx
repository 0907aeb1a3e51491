import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { addressOf, filmOf, numberOn, testCache } from '../../../media/testing/files';
import { clearPage, show } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { setPlayhead } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import '../../found';
import { Monitor } from './Monitor';

beforeEach(async () => {
  await page.viewport(800, 600);
  const { project } = await filmOf(testCache(), { name: 'numbered.mp4' }, { name: 'numbered.mp4', inPoint: 10, duration: 20 });
  openForTest(project, { 'media:url': addressOf });
  set({ focusedPanel: 'program-monitor' });
});
afterEach(clearPage);

const picture = () => document.querySelector<HTMLCanvasElement>('canvas.monitor-picture');
const shows = (frame: number) => expect.poll(() => picture() && numberOn(picture()!)).toBe(frame);
const button = (name: string) => page.getByRole('button', { name });

test('the program’s picture follows the playhead and edits, steps, plays, and goes on from wherever it is put', async () => {
  const place = show(<Monitor kind="program" />);
  Object.assign(place.style, { display: 'grid', height: '500px' });
  await shows(0);
  await button('Step forward').click();
  await shows(1);
  setPlayhead(55);
  await shows(15);
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Current time' }), '00:00:01:05');
  await userEvent.keyboard('{Enter}');
  await shows(30);

  await button('Play/Stop').click();
  await expect.poll(() => getState().playhead).toBeGreaterThan(33);
  setPlayhead(5);
  await expect.poll(() => getState().playhead).toBeGreaterThan(8);
  expect([getState().playback.playing, getState().playhead < 30]).toEqual([true, true]);
  setPlayhead(60);
  await expect.poll(() => getState().playback.playing).toBe(false);
  expect(getState().playhead).toBe(70);
});

test('what is marked plays again and again while the monitors loop', async () => {
  const place = show(<Monitor kind="program" />);
  Object.assign(place.style, { display: 'grid', height: '500px' });
  setPlayhead(20);
  await dispatch('markers.markIn');
  setPlayhead(28);
  await dispatch('markers.markOut');
  await dispatch('playback.loop');
  const seen = new Set<number>();
  await dispatch('playback.playInToOut');
  let starts = 0;
  for (let last = 0, end = Date.now() + 10_000; starts < 3 && Date.now() < end; last = getState().playhead) {
    await new Promise(requestAnimationFrame);
    seen.add(getState().playhead);
    if (getState().playhead < last) starts++;
  }
  await dispatch('playback.playStop');
  expect([starts, Math.min(...seen) >= 20, Math.max(...seen) < 28]).toEqual([3, true, true]);
  await dispatch('playback.loop');
});
