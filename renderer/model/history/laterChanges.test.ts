import { expect, test } from 'vitest';
import { withLaterChanges } from './laterChanges';

const list = (...ids: string[]) => ids.map((id) => ({ id }));

/** What a step made of a value, what it has become since, and what the step began with. */
test.each<[what: string, left: unknown, now: unknown, before: unknown, restored: unknown]>([
  ['an entry that was added since stays behind its neighbour', list('a', 'b'), list('a', 'new', 'b'), list('a', 'c', 'b'), list('a', 'new', 'c', 'b')],
  ['an entry that was removed since stays away', list('a', 'b'), list('b'), list('a', 'c', 'b'), list('c', 'b')],
  ['an entry that the step had removed comes back', list('a'), list('a', 'new'), list('a', 'b'), list('a', 'new', 'b')],
  ['an entry that the step had added goes, whatever became of it', [{ id: 'a', gain: 0 }], [{ id: 'a', gain: 5 }], [], []],
  ['texts are entries too', ['a', 'b'], ['a', 'b', 'new'], ['a'], ['a', 'new']],
  ['other lists are one value', [0, 1], [0, 2], [5], [0, 2]],
  ['a field that was removed since stays away', { in: 1, name: 'b' }, { name: 'b' }, { in: 1, name: 'a' }, { name: 'a' }],
  [
    'an item whose file the step exchanged takes nothing of the other one', { media: { path: '/new' } }, { media: { path: '/new', decodable: true }, proxyPath: '/copy of new' },
    { media: { path: '/old' } }, { media: { path: '/old' } },
  ],
  ['a record by key goes with its step', { a: { gain: 0 } }, { a: { gain: 5 } }, {}, {}],
])('%s', (_, left, now, before, restored) => {
  expect(withLaterChanges(left, now, before)).toEqual(restored);
});

test('what nothing was changed in keeps its identity', () => {
  const before = { tracks: list('a', 'b'), name: 'old' };
  const left = { tracks: [...before.tracks], name: 'new' };
  expect(withLaterChanges(left, { ...left }, before)).toBe(before);
  expect(withLaterChanges(left, { ...left, tracks: [...left.tracks] }, before)).toBe(before);
});
