import { expect, test } from 'vitest';
import { newEffect, setParams } from './effects';

test('a parameter that an effect lacks is refused, and the simple editor’s own notes are kept', () => {
  const motion = newEffect('motion');
  expect(() => setParams(motion, { rotaton: 90 })).toThrow('motion has no parameter "rotaton"');
  expect(() => newEffect('motion', 'Turned', { rotaton: 90 })).toThrow('rotaton');
  setParams(motion, { rotation: 90, movriPip: 'br' });
  expect(motion.params).toMatchObject({ rotation: 90, movriPip: 'br' });
});
