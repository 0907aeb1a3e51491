/*
 * Checks the notice for a first clip whose size or rate differs from its sequence. Each case opens
 * a project with an empty sequence, watches it, and edits, undoes and redoes through the real
 * store, so the toasts left at the end are the result.
 */
import { beforeEach, expect, test } from 'vitest';
import type { MediaInfo } from '../../../../src/core/model/media';
import { createSequence } from '../../../../src/core/model/sequence';
import { rational } from '../../../../src/core/time/rational';
import { overwriteEdit } from '../../../model/placing/sourceEdit';
import { addTestItem, testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { editSequence } from '../commands/editSequence';
import { redo, undo } from '../store/edits';
import { getState, set } from '../store/store';
import { openForTest } from '../testing';
import { watchFirstClips } from './clipMismatch';

/**
 * Holds only what the comparison and the edit need, hence the cast.
 */
const film = (width: number, height: number, rate = rational(25), rotation = 0) => ({
  path: '/a.mp4', fileName: 'a.mp4', durationSeconds: 4, audio: [], video: { width, height, frameRate: rate, rotation },
}) as unknown as MediaInfo;

// The store outlives a case, and so would its toasts.
beforeEach(() => set({ toasts: [] }));

// The second film is stored as 1080 × 1920 and turned by 90 degrees, so its sides are swapped;
// 30000 / 1001 is told as 29.97.
test.each([
  [film(3840, 2160, rational(50)), 'This clip is 3840 × 2160 at 50 fps, and the sequence 1920 × 1080 at 25 fps.'],
  [film(1080, 1920, rational(30_000, 1001), 90), 'This clip is 1920 × 1080 at 29.97 fps, and the sequence 1920 × 1080 at 25 fps.'],
  [film(1920, 1080), undefined],
  // A sequence, such as that of several cameras.
  [rational(50), 'This clip is 1920 × 1080 at 50 fps, and the sequence 1920 × 1080 at 25 fps.'],
])('the first film of a sequence is compared with it', (source, warning) => {
  const context = testTimeline({ V1: [], A1: [] });
  // Only a rate has `num`: it stands for a nested sequence of that rate, other sources for a film.
  if ('num' in source) {
    const cameras = createSequence('Cameras', { ...context.sequence.settings, timebase: source });
    cameras.videoTracks[0]!.clips = [testClip(0, 50)];
    context.project.sequences[cameras.id] = cameras;
    addTestItem(context, { id: 'film', kind: 'sequence', sequenceId: cameras.id, durationFrames: 50 });
  } else addTestItem(context, { id: 'film', media: source });
  openForTest(context.project);
  const end = watchFirstClips();
  const put = (at: number) => editSequence('Put', (film) => overwriteEdit(film, { itemId: 'film', takeVideo: true, takeAudio: false }, { at }));
  put(0);
  put(200);
  // The first undo takes the clip at 200 and the second empties the sequence, where the watcher
  // notes the ids it lost. Redo brings back a noted id, so one warning is all that is expected.
  undo();
  // It isn't told again when the first one comes back.
  undo();
  redo();
  // Ends the subscription, or this watcher would also answer to the next case.
  end();
  const offer = { commandId: 'file.new.sequenceFromClip', args: { itemId: 'film' } };
  expect(getState().toasts.map((notice) => [notice.text, notice.offer])).toEqual(warning ? [[warning, offer]] : []);
});
