import { expect, test } from 'vitest';
import { TRANSITIONS } from '../../model/simple/transitions';
import { TRANSITION_LOOKS } from './transitionLooks';

test('every transition of the library shows what it does', () => {
  expect(TRANSITIONS.map(({ id }) => id).filter((id) => !TRANSITION_LOOKS[id])).toEqual([]);
});
