/*
 * Checks that the name of a camera's copy follows the stamp of its film, with a pretended main
 * process that finds no copy on disk and answers a transcode with its output path.
 */
import { expect, test } from 'vitest';
import type { MediaInfo } from '../../../../src/core/model/media';
import { rational } from '../../../../src/core/time/rational';
import { setHost } from '../../../bridge/host';
import { pretendMain } from '../../../bridge/testing';
import { createHostAdapter } from '../../core/host/hostAdapter';
import { clearMediaCaches } from '../files';
import { smallFilmAt } from './cameraCopies';

const video = {
  index: 0, codec: 'h264', width: 1920, height: 1080, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive' as const, bitDepth: 8,
  hasAlpha: false, durationSeconds: 20,
};
const media: MediaInfo = { path: '/a.mp4', fileName: 'a.mp4', container: 'mp4', sizeBytes: 1, durationSeconds: 20, audio: [], video };

test('a camera whose film was written anew gets a new copy', async () => {
  let stamp = '0a';
  pretendMain({ 'sx:media.stamp': () => stamp, 'sx:media.exists': () => false, 'sx:media.transcode': ([, output]: string[]) => output, 'sx:media.releaseDecoders': () => null });
  setHost(createHostAdapter());
  // Second 5 lies in the piece from 0, hence "-0" in the name. The first call only asks for the
  // copy and gives undefined, so the path has to be polled.
  const copy = () => smallFilmAt(media, 5)?.path.split('/').at(-1);
  await expect.poll(copy).toBe('0a-0.mp4');
  stamp = '0b';
  // A path known for this film and start is answered without reading the stamp again, so it must
  // be forgotten first.
  await clearMediaCaches();
  await expect.poll(copy).toBe('0b-0.mp4');
});
