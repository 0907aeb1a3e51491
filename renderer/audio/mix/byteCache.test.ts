/*
 * Follows one cache through sharing, eviction and failure, judged by the order in which values had
 * to be made.
 */
import { expect, test } from 'vitest';
import { ByteCache } from './byteCache';

test('the cache keeps what was used last within its bytes, and no failures', async () => {
  const cache = new ByteCache<string>(10, (text) => text.length);
  const made: string[] = [];
  const get = (key: string) => cache.get(key, async () => {
    made.push(key);
    if (key === 'bad') throw new Error('bad');
    return key;
  });
  expect(await Promise.all([get('aaaa'), get('aaaa'), get('bbbb')])).toEqual(['aaaa', 'aaaa', 'bbbb']);
  await get('aaaa');
  // Twelve bytes exceed the ten allowed, so bbbb goes: aaaa was used after it.
  await get('cccc');
  await expect(get('bad')).rejects.toThrow('bad');
  // The rejected entry was dropped, so bad is made a second time.
  await expect(get('bad')).rejects.toThrow('bad');
  await get('aaaa');
  await get('bbbb');
  expect(made).toEqual(['aaaa', 'bbbb', 'cccc', 'bad', 'bad', 'bbbb']);
});
