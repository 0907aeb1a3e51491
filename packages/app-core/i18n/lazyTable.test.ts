/*
 * Checks that a lazy table runs its maker only once, at the first read, and passes for a real
 * array in common uses.
 */
import { expect, test } from 'vitest';
import { lazyTable } from './lazyTable';

test('a table is made at its first reading and reads like an array', () => {
  let made = 0;
  const table = lazyTable(() => { made++; return [{ id: 'a' }, { id: 'b' }]; });
  expect(made).toBe(0);
  expect([table.length, table.map((row) => row.id), [...table], Array.isArray(table), table.at(-1)])
    .toEqual([2, ['a', 'b'], [{ id: 'a' }, { id: 'b' }], true, { id: 'b' }]);
  expect(made).toBe(1);
});
