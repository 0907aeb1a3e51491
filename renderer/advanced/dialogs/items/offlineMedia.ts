import type { MediaInfo } from '../../../../src/core/model/media';
import { rational } from '../../../../src/core/time/rational';

/** A file that somebody expects, as they describe it. */
export interface OfflineFile {
  name: string;
  /** Empty: after the name. */
  fileName: string;
  tapeName: string;
  timecode: string;
  seconds: number;
  contents: 'audio-video' | 'video' | 'audio';
  width: number;
  height: number;
}

/** Frames per second until the file is there. */
export const OFFLINE_RATE = rational(30_000, 1001);

/** Stands in for the facts of a file that is missing. */
export function offlineMedia({ name, fileName, timecode, seconds: durationSeconds, contents, width, height }: OfflineFile): MediaInfo {
  const path = fileName || `${name}.offline`;
  const stream = { codec: 'offline', durationSeconds };
  return {
    path, fileName: path, container: 'offline', sizeBytes: 0, durationSeconds, startTimecode: timecode,
    ...contents !== 'audio' && {
      video: {
        ...stream, index: 0, width, height, frameRate: { ...OFFLINE_RATE }, pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false,
      },
    },
    audio: contents === 'video' ? [] : [{ ...stream, index: 1, channels: 2, sampleRate: 48_000, layout: 'stereo' }],
  };
}
