import { t } from '../../../packages/app-core/i18n/translator';
import type { IconName } from '../../ui';

export type VideoCodec = 'avc' | 'vp9' | 'av1' | 'hevc';
export type Container = 'mp4' | 'webm';
export type Quality = 'high' | 'good' | 'small';

/** Where a film may go, with the settings that suit it best. */
export interface ExportDestination {
  id: 'youtube' | 'social' | 'instagram' | '4k' | 'small' | 'web' | 'sound';
  name: string;
  /** What the film becomes there; `size` such as "1920 × 1080". */
  text: (size: string) => string;
  icon: IconName;
  /** Lines of the picture's smaller side; 0 for sound. */
  height: number;
  quality: Quality;
  container: Container;
  codec: VideoCodec;
}

const MP4 = { quality: 'high', container: 'mp4', codec: 'avc' } as const;
const asMp4 = (size: string) => t('{size}, MP4', { size });

export const EXPORT_DESTINATIONS: readonly ExportDestination[] = [
  { id: 'youtube', name: t('YouTube and computer'), text: asMp4, icon: 'monitor', height: 1080, ...MP4 },
  { id: 'social', name: t('Shorts, TikTok, Reels'), text: asMp4, icon: 'phone', height: 1080, ...MP4 },
  { id: 'instagram', name: t('Instagram post'), text: asMp4, icon: 'image', height: 1080, ...MP4 },
  { id: '4k', name: t('TV and archive'), text: asMp4, icon: 'film', height: 2160, ...MP4 },
  { id: 'small', name: t('Small file'), text: (size) => t('{size}, for email and chat apps', { size }), icon: 'compress', height: 720, ...MP4, quality: 'small' },
  { id: 'web', name: t('Web page'), text: (size) => t('{size}, WebM', { size }), icon: 'globe', height: 1080, quality: 'good', container: 'webm', codec: 'vp9' },
  { id: 'sound', name: t('Sound only'), text: () => t('MP3, for podcasts and music'), icon: 'music', height: 0, ...MP4 },
];

/** Bits for each pixel of each frame. */
export const QUALITY_BITS: Readonly<Record<Quality, number>> = { high: 0.14, good: 0.09, small: 0.05 };

export const QUALITIES: readonly { value: Quality; label: string }[] = [
  { value: 'high', label: t('High') },
  { value: 'good', label: t('Good, smaller file') },
  { value: 'small', label: t('Smallest file') },
];

export interface ExportFormat {
  value: 'mp4-avc' | 'webm-vp9' | 'mp4-av1' | 'mp4-hevc' | 'gif';
  container: Container;
  codec: VideoCodec;
  text: string;
}

/** A GIF is made from a WebM. */
export const EXPORT_FORMATS: readonly ExportFormat[] = [
  { value: 'mp4-avc', container: 'mp4', codec: 'avc', text: t('MP4 (H.264), plays everywhere') },
  { value: 'webm-vp9', container: 'webm', codec: 'vp9', text: t('WebM (VP9), for web pages') },
  { value: 'mp4-av1', container: 'mp4', codec: 'av1', text: t('MP4 (AV1), smallest, newer devices') },
  { value: 'mp4-hevc', container: 'mp4', codec: 'hevc', text: t('MP4 (HEVC), small, phones and TVs') },
  { value: 'gif', container: 'webm', codec: 'vp9', text: t('Animated GIF, no sound') },
];
