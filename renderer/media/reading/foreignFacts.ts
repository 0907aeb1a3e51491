import type { MediaInfo, VideoStreamInfo } from '../../../src/core/model/media';
import type { MediaFacts } from '../../model/media/media';

/** FFmpeg tries a file anew that failed at an earlier attempt; else it waits until that changes. */
let attempt = 0;

export function forgiveForeign(): void {
  attempt += 1;
}

/** FFmpeg could not do its work: that tells nothing about the file. */
export class Undecided extends Error {}

/** Asks the main process about the file at an address, which FFmpeg reads there. Fails with the reason. */
export async function askForeign(url: string, question: Readonly<Record<string, string | number>>): Promise<Response> {
  const response = await fetch(`${url}?${new URLSearchParams(Object.entries({ ...question, attempt }).map(([name, value]) => [name, String(value)]))}`);
  if (response.status === 503) throw new Undecided(await response.text());
  if (!response.ok) throw new Error(response.status === 422 ? await response.text() : `${response.status} ${response.statusText}`.trim());
  return response;
}

/** What FFmpeg finds in a file. */
export async function foreignInfo(url: string): Promise<MediaInfo> {
  return await (await askForeign(url, { facts: '' })).json() as MediaInfo;
}

/** The size at which a picture is seen: old camcorders film with oblong pixels, phones on their side. */
export function shownSize({ width, height, pixelAspect, rotation = 0 }: VideoStreamInfo): { width: number; height: number } {
  const shown = Math.round(width * pixelAspect.num / pixelAspect.den);
  return rotation % 180 ? { width: height, height: shown } : { width: shown, height };
}

export function foreignFacts({ video, audio: sounds, durationSeconds }: MediaInfo): MediaFacts {
  const [sound] = sounds;
  return {
    duration: durationSeconds,
    hasVideo: video !== undefined,
    hasAudio: sound !== undefined,
    ...video ? shownSize(video) : { width: 0, height: 0 },
    frameRate: video ? video.frameRate.num / video.frameRate.den : 0,
    videoCodec: video?.codec ?? null,
    audioCodec: sound?.codec ?? null,
    sampleRate: sound?.sampleRate ?? 0,
    channels: sound?.channels ?? 0,
    sounds: sounds.map(({ codec, channels, sampleRate }) => ({ codec, channels, sampleRate })),
    decodable: false,
  };
}
