/*
 * Opens the dialog for rendering previews on a sample film whose range is rendered already,
 * confirms it, and checks the notice and the playback that follow. It runs once with the
 * preference for playing afterwards and once without.
 */
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import { clearPage, show } from '../../../ui/testing';
import { register } from '../../core/registry/register';
import { touchProject } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { stop } from '../../media/transport';
import { openSampleFilm } from '../../sampleFilm';
import { DialogHost } from '../../shell/DialogHost';

register(import.meta.glob('./renderPreviews.dialog.tsx', { eager: true, import: 'default' }));

// Playback, preferences and page are shared by both runs, so each run leaves them as the next one
// expects them.
afterEach(() => {
  stop();
  set({ prefs: defaultPreferences() });
  clearPage();
});

test.each([false, true])('what was rendered plays: %s', async (playAfterRenderingPreviews) => {
  const prefs = defaultPreferences();
  set({ prefs: { ...prefs, timeline: { ...prefs.timeline, playAfterRenderingPreviews } } });
  openSampleFilm({ 'sx:media.exists': () => true });
  // Covers the whole range that the dialog offers, so that confirming finds no gap to render.
  touchProject((_, sequence) => { sequence!.renderedRanges = [{ start: 0, end: 300, file: '/scratch/Previews/0.mov' }]; });
  show(<main data-density="compact"><DialogHost /></main>);
  openDialog('render-previews');
  await userEvent.click(page.getByRole('button', { name: 'Render', exact: true }));
  // Rendering goes on after the click has returned, so the notice is waited for. Playback is
  // settled after it.
  await expect.poll(() => getState().toasts.map(({ text }) => text)).toEqual(['That range was already rendered.']);
  // Playing begins at the start of the range, frame 20; without the preference the playhead is at
  // 40.
  expect([getState().playback.playing, getState().playhead]).toEqual(playAfterRenderingPreviews ? [true, 20] : [false, 40]);
});
