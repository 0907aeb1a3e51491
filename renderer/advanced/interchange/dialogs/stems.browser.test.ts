import { expect, test } from 'vitest';
import { pretendMain } from '../../../bridge/testing';
import { filmOf, testCache } from '../../../media/testing/files';
import { exportStems } from './stems';

test('a cancelled export keeps the finished sounds and leaves nothing of the one at work', async () => {
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4' });
  const main = pretendMain({ 'export:open': (path) => path, 'export:write': () => null, 'export:close': ({ id }: { id: string }) => ({ path: id, bytes: 1 }) });
  const [, second] = film.sequence.audioTracks;
  let reached = '';
  await expect(exportStems(film, '/stems', {
    frames: cache, isCancelled: () => reached === second!.id, onProgress: ({ trackId }) => { reached = trackId; },
  })).rejects.toThrow('cancelled');
  const closed = main.payloads('export:close') as { ok: boolean; replace?: boolean }[];
  expect(closed.map(({ ok, replace }) => [ok, replace])).toEqual([[true, undefined], [false, undefined]]);
  expect(main.payloads('export:open')).toHaveLength(2);
});
