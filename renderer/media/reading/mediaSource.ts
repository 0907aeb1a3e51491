import { invokeMain } from '../../bridge/invoke';
import type { MediaFacts, MediaSource } from '../../model/media/media';
import { openReader } from './mediaReaders';

async function readFacts(path: string): Promise<MediaFacts> {
  const reader = await openReader(path);
  reader.dispose();
  return reader.facts;
}

/** How imports look into files. */
export const mediaSource: MediaSource = {
  readFacts,
  fingerprints: (paths) => invokeMain('media:fingerprint', paths),
};
