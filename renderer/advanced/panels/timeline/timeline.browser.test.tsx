import axe from 'axe-core';
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { Project } from '../../../../src/core/model/project';
import { layoutFaults } from '../../../ui/layoutFaults';
import type { Point } from '../../../ui/testing';
import { clearPage, drag, HELD, mouse, pointOn, show } from '../../../ui/testing';
import { activeSequence } from '../../core/store/edits';
import { clearSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import '../../found';
import { testFilm } from './testFilm';
import { TimelinePanel } from './TimelinePanel';

/** Half a frame on each pixel: the clips are twice as wide as they are long. */
const SCALE = 0.5;

function open(project: Project, height = 420): void {
  openForTest(project);
  show(<main data-density="compact" style={{ display: 'grid', height }}><TimelinePanel /></main>);
  flushSync(() => set({ tool: 'selection', timelineView: { scale: SCALE, scroll: 0, snapIndicator: null } }));
}

const lanes = () => document.querySelector('.tracks-lanes')!.getBoundingClientRect();
/** A point at a frame, in the middle of a track's row. */
function at(frame: number, track: string): Point {
  const row = pointOn(document.querySelector(`[role="group"][aria-label="${track}"]`));
  return { x: lanes().left + frame / getState().timelineView.scale - getState().timelineView.scroll, y: row.y };
}
const selected = () => getState().selection.clipIds.join();

beforeEach(async () => {
  await page.viewport(1280, 720);
  clearSelection();
});
afterEach(clearPage);

test.each(['dark', 'light'])('everyone can use it, in the %s theme', async (theme) => {
  document.documentElement.dataset.theme = theme;
  open(testFilm(100, 60));
  await expect.poll(() => document.querySelector('[data-thing]')).toBeTruthy();
  const { violations } = await axe.run(document.body);
  expect(violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html}`))).toEqual([]);
  expect(layoutFaults()).toEqual([]);
});

test('a press selects a picture with its sound; a rectangle selects what it crosses, a click beside everything nothing', async () => {
  open(testFilm(100, 60, 40));
  await drag(at(50, 'V1'));
  expect(selected()).toBe('a video,a audio');
  await mouse('mousePressed', at(130, 'A1'), HELD.shift);
  await mouse('mouseReleased', at(130, 'A1'), HELD.shift);
  expect(selected()).toBe('a video,a audio,b audio,b video');
  // The others stay until it is clear that nothing is dragged.
  await mouse('mousePressed', at(50, 'V1'));
  expect(getState().selection.clipIds.length).toBe(4);
  await mouse('mouseReleased', at(50, 'V1'));
  expect(selected()).toBe('a video,a audio');
  await drag(at(220, 'A2'), at(150, 'A1'));
  expect(selected()).toBe('b audio,c audio,b video,c video');
  await drag(at(50, 'V2'));
  expect(selected()).toBe('');
});

test('the wheel scrolls along the film or the tracks, and zooms with Ctrl', async () => {
  open(testFilm(100), 200);
  const turn = (deltaY: number, keys: WheelEventInit = {}) => flushSync(() => {
    document.querySelector('.tracks-lanes')!.dispatchEvent(new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true, ...keys }));
  });
  turn(120);
  turn(-50);
  expect(getState().timelineView.scroll).toBe(70);
  turn(1, { ctrlKey: true });
  expect(getState().timelineView).toMatchObject({ scale: SCALE * 1.15, scroll: 70 });
  for (let i = 0; i < 80; i++) turn(-1, { ctrlKey: true });
  expect(getState().timelineView.scale).toBe(0.02);
  const { prefs } = getState();
  set({ prefs: { ...prefs, general: { ...prefs.general, timelineMouseScrolling: 'vertical' } } });
  turn(30);
  expect([getState().timelineView.scroll, document.querySelector('.tracks-rows')!.scrollTop]).toEqual([70, 30]);
  turn(30, { shiftKey: true });
  expect(getState().timelineView.scroll).toBe(100);
  set({ prefs });
});

test('the playhead follows the pointer on the ruler, and stops at the film\'s beginning', async () => {
  open(testFilm(100));
  const onRuler = (frame: number): Point => ({ ...at(frame, 'V1'), y: lanes().top - 10 });
  await mouse('mousePressed', onRuler(30));
  expect(getState().playhead).toBe(30);
  await mouse('mouseMoved', onRuler(77));
  expect(getState().playhead).toBe(77);
  await mouse('mouseMoved', { ...onRuler(0), x: 5 });
  await mouse('mouseReleased', { ...onRuler(0), x: 5 });
  expect(getState().playhead).toBe(0);
  expect(activeSequence()!.videoTracks[0]!.clips.length).toBe(1);
});
