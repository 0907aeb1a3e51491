import type { MediaInfo, VideoStreamInfo } from '../../../src/core/model/media';
import { openMediaUrl } from '../../bridge/files';
import { callHelper } from '../../bridge/helper';
import { invokeMain } from '../../bridge/invoke';
import type { MediaFacts, MediaSource } from '../../model/media/media';
import { kindOf } from '../../model/media/media';
import { MediaReader } from './mediaReader';

async function openBriefly(path: string): Promise<MediaReader> {
  const reader = await MediaReader.open(await openMediaUrl(path));
  reader.dispose();
  return reader;
}

/** The size at which a picture is seen: old camcorders film with oblong pixels, phones on their side. */
function shownSize({ width, height, pixelAspect, rotation = 0 }: VideoStreamInfo): [width: number, height: number] {
  const shown = Math.round(width * pixelAspect.num / pixelAspect.den);
  return rotation % 180 ? [height, shown] : [shown, height];
}

/** The helper knows more formats than the window. */
async function factsFromHelper(path: string): Promise<MediaFacts> {
  const { video, audio: [sound], durationSeconds } = await callHelper<MediaInfo>('media.probe', { path });
  const [width, height] = video ? shownSize(video) : [0, 0];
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

/**
 * What a file holds. Where the window overlooks tracks, a film would come in as a song, or silent: the helper is asked
 * whether picture or sound are really missing.
 */
async function readFacts(path: string): Promise<MediaFacts> {
  const reader = await openBriefly(path).catch(() => null);
  if (!reader) return factsFromHelper(path);
  const found = reader.facts;
  if (reader.knowsAllTracks || kindOf(path) !== 'video' || (found.hasVideo && found.hasAudio)) return found;
  const whole = await factsFromHelper(path).catch((error: unknown) => {
    if (!found.hasVideo) throw error;
    return found;
  });
  return whole.hasVideo === found.hasVideo && whole.hasAudio === found.hasAudio ? found : whole;
}

/** How imports look into files. */
export const mediaSource: MediaSource = {
  readFacts,
  fingerprints: (paths) => invokeMain('media:fingerprint', paths),
};
