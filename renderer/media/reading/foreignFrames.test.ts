import { expect, test, vi } from 'vitest';
import { rational } from '../../../src/core/time/rational';
import { isDamage } from './damage';
import { ForeignFrames } from './foreignFrames';

test.each([
  // The frame before stands in for it, also in exported films.
  ['that FFmpeg can\'t decode', 422, true],
  ['that a busy computer could not decode', 503, false],
])('a frame %s: %s', async (_, status, isDamaged) => {
  vi.stubGlobal('fetch', (_url: string, init?: RequestInit) => Promise.resolve(init?.method === 'HEAD' ? new Response() : new Response('reason', { status })));
  const frames = new ForeignFrames('media://film', {
    index: 0, codec: 'prores', width: 64, height: 36, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 10, hasAlpha: false, durationSeconds: 9,
  });
  const failure: unknown = await frames.at(1).catch((error: unknown) => error);
  expect([(failure as Error).message, isDamage(failure)]).toEqual(['reason', isDamaged]);
  vi.unstubAllGlobals();
});
