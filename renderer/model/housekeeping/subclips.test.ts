import { expect, test } from 'vitest';
import { rational } from '../../../src/core/time/rational';
import { clipFrameSource } from '../frameGraph/frameSource';
import { duplicateItems } from '../placing/projectItems';
import { overwriteEdit } from '../placing/sourceEdit';
import { createMulticamSequence } from '../reshaping/multicamSequence';
import { addTestItem, testTimeline } from '../timeline/testTimeline';
import { convertToMasterClip, createSubclip } from './subclips';

/** An interview of 10 seconds that two cameras filmed, and the answer in it. */
function interview() {
  const context = testTimeline({ V1: [], A1: [] });
  for (const id of ['a', 'b']) addTestItem(context, { id, durationFrames: 250, frameRate: rational(25) });
  const { item, sequence } = createMulticamSequence(context, ['a', 'b'], { syncPoint: 'in-points' });
  const answer = createSubclip(context.project, item.id, 'Answer', { subclipIn: 50, subclipOut: 120, subclipHardBoundaries: false })!;
  return { ...context, cameras: sequence, answer };
}

test('an answer that several cameras filmed is cut in with all of them, and can be made longer', () => {
  const context = interview();
  const { created } = overwriteEdit(context, { itemId: context.answer.id, takeVideo: true, takeAudio: true });
  const [picture, sound] = created;
  expect(picture).toMatchObject({ duration: 70, inPoint: 50, sourceDuration: 250, multicam: { angleCount: 2 } });
  expect(clipFrameSource(context.project, context.sequence, picture!, 10)).toMatchObject({ itemId: 'a', sourceFrame: 60 });
  expect(sound).toMatchObject({ nestedSequenceId: context.cameras.id, inPoint: 50 });
});

test('copies of an answer are parts of the same interview, and all of it once they are no parts', () => {
  const { project, answer } = interview();
  const count = Object.keys(project.sequences).length;
  const [copy] = duplicateItems(project, [answer.id]);
  expect(Object.keys(project.sequences)).toHaveLength(count);
  convertToMasterClip(project, copy!);
  expect(project.items[copy!]).toMatchObject({ kind: 'sequence', durationFrames: 250 });
});

test('a part of a file has the label that its item was given, and none that every file has', () => {
  const { project, ...context } = testTimeline({ V1: [] });
  const labels = ['mango', undefined].map((label, i) => {
    const item = addTestItem({ project, ...context }, { id: String(i), durationFrames: 250, ...label && { label } });
    return createSubclip(project, item.id, 'Part', { subclipIn: 50, subclipOut: 120, subclipHardBoundaries: false })!.label;
  });
  expect(labels).toEqual(['mango', undefined]);
});
