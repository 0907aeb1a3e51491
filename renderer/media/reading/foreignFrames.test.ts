/*
 * Runs ForeignFrames against a stubbed fetch. The first test follows a refused frame through to
 * the error that callers get, the second compares the pixel format asked for in the address with
 * the one the frame is built with. Both replace globals and put them back as their last step.
 */
import { expect, test, vi } from 'vitest';
import { rational } from '../../../src/core/time/rational';
import { isDamage } from './damage';
import { ForeignFrames } from './foreignFrames';

test.each([
  // The frame before stands in for it, also in exported films.
  ['that FFmpeg can\'t decode', 422, true],
  ['that a busy computer could not decode', 503, false],
])('a frame %s: %s', async (_, status, isDamaged) => {
  // HEAD gets an empty 200, so the file counts as present and a 422 turns into an EncodingError
  // with the same message. A 503 is thrown on as Undecided before any HEAD is sent.
  vi.stubGlobal('fetch', (_url: string, init?: RequestInit) => Promise.resolve(init?.method === 'HEAD' ? new Response() : new Response('reason', { status })));
  const frames = new ForeignFrames('media://film', {
    index: 0, codec: 'prores', width: 64, height: 36, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 10, hasAlpha: false, durationSeconds: 9,
  });
  const failure: unknown = await frames.at(1).catch((error: unknown) => error);
  expect([(failure as Error).message, isDamage(failure)]).toEqual(['reason', isDamaged]);
  vi.unstubAllGlobals();
});

// Without a detail the full size is asked for, and hasAlpha is false, so odd lengths alone decide:
// 501 % 2 and 377 % 2 are 1, which gives RGBA.
test.each([
  [64, 36, 'I420'], [501, 36, 'RGBA'], [64, 377, 'RGBA'],
])('a film of %d × %d pixels comes as %s: pairs of pixels that aren\'t whole would get a coloured edge', async (width, height, format) => {
  const asked: string[] = [];
  // push returns the new length, at least 1, so the response always follows.
  vi.stubGlobal('fetch', (url: string) => Promise.resolve(asked.push(url) && new Response(new Uint8Array(4))));
  vi.stubGlobal('VideoFrame', class { constructor(_: ArrayBuffer, readonly init: VideoFrameBufferInit) {} });
  const frames = new ForeignFrames('media://film', {
    index: 0, codec: 'rawvideo', width, height, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 9,
  });
  const frame = await frames.at(1) as unknown as { init: VideoFrameBufferInit };
  expect([frame.init.format, asked[0]!.includes('alpha')]).toEqual([format, format === 'RGBA']);
  vi.unstubAllGlobals();
});
