import { beforeEach, expect, test } from 'vitest';
import type { MediaInfo } from '../../../../src/core/model/media';
import { rational } from '../../../../src/core/time/rational';
import { overwriteEdit } from '../../../model/editing/sourceEdit';
import { addTestItem, testTimeline } from '../../../model/timeline/testTimeline';
import { editSequence } from '../commands/editSequence';
import { undo } from '../store/edits';
import { getState, set } from '../store/store';
import { openForTest } from '../testing';
import { watchFirstClips } from './clipMismatch';

const film = (width: number, height: number, rate = rational(25), rotation = 0) => ({
  path: '/a.mp4', fileName: 'a.mp4', durationSeconds: 4, audio: [], video: { width, height, frameRate: rate, rotation },
}) as unknown as MediaInfo;

beforeEach(() => set({ toasts: [] }));

test.each([
  [film(3840, 2160, rational(50)), 'This clip is 3840 × 2160 at 50 fps, and the sequence 1920 × 1080 at 25 fps.'],
  [film(1080, 1920, rational(30_000, 1001), 90), 'This clip is 1920 × 1080 at 29.97 fps, and the sequence 1920 × 1080 at 25 fps.'],
  [film(1920, 1080), undefined],
])('the first film of a sequence is compared with it', (media, warning) => {
  const context = testTimeline({ V1: [], A1: [] });
  addTestItem(context, { id: 'film', media });
  openForTest(context.project);
  const end = watchFirstClips();
  const put = (at: number) => editSequence('Put', (film) => overwriteEdit(film, { itemId: 'film', takeVideo: true, takeAudio: false }, { at }));
  put(0);
  put(200);
  undo();
  end();
  expect(getState().toasts.map(({ text }) => text)).toEqual(warning ? [warning] : []);
});
