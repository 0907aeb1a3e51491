/*
 * Tries in a real browser how the timeline follows the playhead: snapping, turning pages, smooth
 * scrolling and what is drawn meanwhile. The tests open a made-up cut, put playhead, playback and
 * scroll straight into the store, and read the scroll position or the pixels that result. Store
 * and preferences are shared, so preferences are reset after a test, and tests that start playback
 * stop it themselves.
 */
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { Preferences } from '../../../../src/core/project/preferences';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import { clearPage, drag, mouse } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { getState, set } from '../../core/store/store';
import '../../found';
import { stage } from './stage';
import { at, lanes, openTimeline, testCut } from './testing';

beforeEach(() => page.viewport(1280, 720));
afterEach(() => {
  set({ prefs: defaultPreferences() });
  clearPage();
});

/**
 * Changes some of the timeline's preferences and keeps the others, since the store is handed whole
 * objects.
 */
function prefer(timeline: Partial<Preferences['timeline']>): void {
  const { prefs } = getState();
  set({ prefs: { ...prefs, timeline: { ...prefs.timeline, ...timeline } } });
}

test('the playhead snaps to a cut, where somebody wants that', async () => {
  openTimeline(testCut(100, 60));
  // Ten pixels above the lanes is on the ruler, where a press moves the playhead. Frame 102 is two
  // frames from the cut at 100, near enough to snap.
  const nearCut = { ...at(102, 'V1'), y: lanes().top - 10 };
  await drag(nearCut);
  expect(getState().playhead).toBe(100);
  prefer({ snapPlayheadInTimelineWhenSnapIsOn: false });
  await drag(nearCut);
  expect(getState().playhead).toBe(102);
});

test('while a clip is in the hand, the film that plays doesn\'t turn its page', async () => {
  openTimeline(testCut(100, 5000));
  // Flushed at once, so that the scroll position can be read on the next line.
  const playTo = (playhead: number) => flushSync(() => set({ playhead, playback: { playing: true, rate: 1 } }));
  await mouse('mousePressed', at(50, 'V1'));
  playTo(2000);
  expect(getState().timelineView.scroll).toBe(0);
  // Playback stops while the button is still down. The view must not catch up then either, but
  // only when the film plays again after the release.
  flushSync(() => set({ playback: { playing: false, rate: 0 }, playhead: 2001 }));
  expect(getState().timelineView.scroll).toBe(0);
  await mouse('mouseReleased', at(50, 'V1'));
  playTo(2002);
  expect(getState().timelineView.scroll).toBeGreaterThan(3000);
  set({ playback: { playing: false, rate: 0 } });
});

/** Opens a film that is longer than the timeline, which follows the playhead in that way. */
async function openLongFilm(timelinePlaybackAutoScroll: 'page-scroll' | 'smooth-scroll'): Promise<void> {
  openTimeline(testCut(100, 9000));
  // Following depends on how wide the timeline is, so the tests wait until it has been measured.
  await expect.poll(() => stage.get().width).toBeGreaterThan(200);
  const { prefs } = getState();
  set({ prefs: { ...prefs, general: { ...prefs.general, timelinePlaybackAutoScroll } } });
}

test.each(['page-scroll', 'smooth-scroll'] as const)('who scrolls away from a film that plays stays there until it comes by (%s)', async (timelinePlaybackAutoScroll) => {
  await openLongFilm(timelinePlaybackAutoScroll);
  const playTo = (playhead: number) => {
    flushSync(() => set({ playhead, playback: { playing: true, rate: 1 } }));
    return getState().timelineView.scroll;
  };
  const scroll = playTo(2000);
  expect(scroll).toBeGreaterThan(0);
  const { scale } = getState().timelineView;
  // Three thousand pixels on is more than the page is wide, so the playhead is out of sight at the
  // left.
  set({ timelineView: { ...getState().timelineView, scroll: scroll + 3000 } });
  expect([playTo(2001), playTo(2002)]).toEqual([scroll + 3000, scroll + 3000]);
  // Seen again, it is followed again.
  const seen = (scroll + 3100) * scale;
  // The first frame lies 100 pixels inside the left edge, as (scroll + 3100) less (scroll + 3000),
  // so the view can stay. The second is 3000 pixels further, beyond the right edge, and the view
  // has to go along.
  expect([playTo(seen), playTo(seen + 3000 * scale) > scroll + 3000]).toEqual([scroll + 3000, true]);
  set({ playback: { playing: false, rate: 0 } });
});

test.each(['page-scroll', 'smooth-scroll'] as const)('a film that fits its timeline stays as it is while it plays to its end (%s)', async (timelinePlaybackAutoScroll) => {
  await openLongFilm(timelinePlaybackAutoScroll);
  await dispatch('timeline.zoomToSequence');
  // The film is 100 + 9000 frames long, so 9099 is its last frame.
  for (const playhead of [5000, 8000, 9099]) flushSync(() => set({ playhead, playback: { playing: true, rate: 1 } }));
  expect(getState().timelineView.scroll).toBe(0);
  set({ playback: { playing: false, rate: 0 } });
});

test('times are those of the sound, where somebody wants that', async () => {
  openTimeline(testCut(100));
  const written = () => [...document.querySelectorAll('.tracks-tick')].slice(0, 2).map((tick) => tick.textContent);
  const before = written();
  prefer({ showAudioTimeUnits: true });
  // The ruler is written anew some time after the preference changes, hence the polling.
  await expect.poll(written).not.toEqual(before);
  expect(written()[0]).toBe('00:00:00:0');
});

test('the name of a clip that goes on at the left stands still while the film scrolls on', async () => {
  await openLongFilm('smooth-scroll');
  const [width, height] = [150, 20];
  const { left, top } = lanes();
  // How far the row's upper edge lies below that of the lanes.
  const down = at(0, 'V1', 0).y - top;
  /** What is seen at the left end of the lane, where the clip's name stands. */
  const seenAt = async (scroll: number) => {
    set({ timelineView: { ...getState().timelineView, scroll } });
    // Gives the drawing a few frames to catch up with the new scroll position.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d', { willReadFrequently: true })!;
    // Puts the visible canvases over each other where they stand on the page, so a canvas that is
    // merely shifted while the film plays counts just as one that is drawn anew.
    for (const canvas of document.querySelectorAll<HTMLCanvasElement>('canvas.mv-drawn:not([hidden])')) {
      const box = canvas.getBoundingClientRect();
      context.drawImage(canvas, box.left - left, box.top - top - down, box.width, box.height);
    }
    return context.getImageData(0, 0, width, height).data;
  };
  set({ playhead: 400 });
  // Drawn at rest, as the measure for the pictures that are taken while the film plays.
  const resting = await seenAt(500);
  set({ playback: { playing: true, rate: 1 } });
  for (const scroll of [512, 530, 600, 639, 640]) {
    const now = await seenAt(scroll);
    // Letters that lie over the picture are blended with it once more.
    expect(Math.max(...resting.map((shade, at) => Math.abs(shade - now[at]!))), `scrolled to ${scroll}`).toBeLessThan(12);
  }
  set({ playback: { playing: false, rate: 0 } });
});
