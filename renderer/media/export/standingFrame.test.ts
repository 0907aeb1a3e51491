/*
 * Builds the frame graph of a film with a single clip at two of its frames, and checks for several
 * generated kinds whether both give equal standing parts.
 */
import { expect, test } from 'vitest';
import type { ItemKind } from '../../../src/core/model/project';
import { buildFrameGraph } from '../../model/frameGraph/buildFrameGraph';
import { addTestItem, testClip, testTimeline } from '../../model/timeline/testTimeline';
import { isSameFrame, standingParts } from './standingFrame';

test.each<[ItemKind, boolean]>([
  ['color-matte', true], ['black-video', true], ['bars-tone', true], ['counting-leader', false],
])('of what the program makes itself, only the countdown is drawn anew for each frame: %s', (kind, stands) => {
  const context = testTimeline({ V1: [testClip(0, 200, { itemId: 'made' })] });
  addTestItem(context, { id: 'made', kind });
  // `frameFor` finds no picture, so standing kinds give equal lists with the same clip id. The
  // countdown gives undefined twice, which `isSameFrame` doesn't count as equal.
  const [first, later] = [10, 60].map((frame) => standingParts(buildFrameGraph(context.project, context.sequence, frame), { frameFor: () => undefined }));
  expect(isSameFrame(first, later)).toBe(stands);
});
