import { expect, test } from 'vitest';
import { openForTest } from '../testing';
import { createProject } from '../../../../src/core/model/project';
import { takeOnly } from './monitors';
import { getState } from './store';

test('who asks for the picture of a source alone gets that, who then asks for its sound gets this, and who asks once more gets both', () => {
  openForTest(createProject('Film'));
  const taken = (['takeVideo', 'takeAudio', 'takeAudio'] as const).map((part) => {
    takeOnly(part);
    const { takeVideo, takeAudio } = getState().source;
    return [takeVideo, takeAudio];
  });
  expect(taken).toEqual([[true, false], [false, true], [true, true]]);
});
