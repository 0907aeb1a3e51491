import { createDraft, finishDraft } from 'immer';
import { expect, test } from 'vitest';
import { deepCopy } from './copy';

test('a copy of a draft, and of a record that holds one, outlives the edit and may be changed', () => {
  const draft = createDraft({ clips: [{ id: 'a', effects: [{ value: 1 }] }] });
  draft.clips[0]!.effects[0]!.value = 2;
  const copy = deepCopy(draft.clips[0]!);
  const holder = deepCopy({ clip: draft.clips[0]! });
  finishDraft(draft);
  copy.effects[0]!.value = 3;
  expect([copy.effects[0]!.value, holder.clip.effects[0]!.value]).toEqual([3, 2]);
});
