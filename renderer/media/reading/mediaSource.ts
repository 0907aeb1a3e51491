import { openMediaUrl } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import type { MediaFacts, MediaSource } from '../../model/media/media';
import { MediaReader } from './mediaReader';

async function readFacts(path: string): Promise<MediaFacts> {
  const reader = await MediaReader.open(await openMediaUrl(path));
  reader.dispose();
  return reader.facts;
}

/** How imports look into files. */
export const mediaSource: MediaSource = {
  readFacts,
  fingerprints: (paths) => invokeMain('media:fingerprint', paths),
};
