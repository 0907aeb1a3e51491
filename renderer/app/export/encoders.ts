import type { VideoCodec } from './destinations';

/** What the platform is asked for, by codec. */
export const CODEC_STRINGS: Readonly<Record<VideoCodec, string>> = {
  avc: 'avc1.640033', vp9: 'vp09.00.41.08', av1: 'av01.0.09M.08', hevc: 'hev1.1.6.L120.90',
};

export const VIDEO_CODECS = Object.keys(CODEC_STRINGS) as VideoCodec[];

/** Whether this computer encodes pictures of that size. */
export async function canEncode(codec: VideoCodec, width: number, height: number): Promise<boolean> {
  try {
    const asked = { codec: CODEC_STRINGS[codec], width, height, bitrate: 8_000_000, framerate: 30 };
    return (await VideoEncoder.isConfigSupported(asked)).supported === true;
  } catch {
    return false;
  }
}
