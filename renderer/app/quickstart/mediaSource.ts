import { openMediaUrl } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { MediaReader } from '../../media/reading/mediaReader';
import type { MediaSource } from '../../model/simple/media';
export const mediaSource: MediaSource = {
  readFacts: async (path) => {
    const reader = await MediaReader.open(await openMediaUrl(path));
    reader.dispose();
    return reader.facts;
  },
  fingerprints: (paths) => invokeMain('media:fingerprint', paths),
};
