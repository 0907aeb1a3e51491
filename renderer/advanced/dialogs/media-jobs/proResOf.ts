import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { MediaInfo } from '../../../../src/core/model/media';

/** ProRes for the copy of a file, of which transparent parts stay so. */
export const proResOf = (media: MediaInfo | undefined, profile: string): Partial<ExportSettings> =>
  ({ format: 'prores', ...media?.video?.hasAlpha ? { profile: '4', pixelFormat: 'yuva444p10le' } : { profile, pixelFormat: 'yuv422p10le' } });
