import type { MediaInfo } from '../../../src/core/model/media';
import { openMediaUrl } from '../../bridge/files';
import { callHelper } from '../../bridge/helper';
import { invokeMain } from '../../bridge/invoke';
import type { MediaFacts, MediaSource } from '../../model/media/media';
import { MediaReader } from './mediaReader';

async function factsInWindow(path: string): Promise<MediaFacts> {
  const reader = await MediaReader.open(await openMediaUrl(path));
  reader.dispose();
  return reader.facts;
}

/** What the helper finds in a file that the window can't open. */
function foreignFacts({ video, audio: [sound], durationSeconds }: MediaInfo): MediaFacts {
  const size = [video?.width ?? 0, video?.height ?? 0] as const;
  const [width, height] = (video?.rotation ?? 0) % 180 ? [size[1], size[0]] : size;
  return {
    duration: durationSeconds,
    hasVideo: video !== undefined,
    hasAudio: sound !== undefined,
    width,
    height,
    frameRate: video ? video.frameRate.num / video.frameRate.den : 0,
    videoCodec: video?.codec ?? null,
    audioCodec: sound?.codec ?? null,
    sampleRate: sound?.sampleRate ?? 0,
    channels: sound?.channels ?? 0,
    decodable: false,
  };
}

/** How imports look into files: by the window itself, else by the helper, which knows more formats. */
export const mediaSource: MediaSource = {
  readFacts: (path) => factsInWindow(path).catch(async () => foreignFacts(await callHelper<MediaInfo>('media.probe', { path }))),
  fingerprints: (paths) => invokeMain('media:fingerprint', paths),
};
