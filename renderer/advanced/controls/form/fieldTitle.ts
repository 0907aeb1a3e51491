/*
 * Gives field names a readable title: known ones from a translated table, all others by splitting
 * the name at its capitals, which stays untranslated. The table is filled once, when the module
 * loads.
 */
import { t } from '../../../../packages/app-core/i18n/translator';

/**
 * A field that is missing here still gets a title: "frameCount" becomes "Frame Count". Each
 * capital is split off by itself, so "videoURL" would read "Video U R L" and needs an entry.
 */
const TITLES: Readonly<Record<string, string>> = {
  motion: t('Motion'), opacity: t('Opacity'), timeRemapping: t('Time Remapping'), volume: t('Volume'), effects: t('Effects'), pan: t('Pan'),
  speed: t('Speed'), blendMode: t('Blend Mode'), gain: t('Gain'), scaleAttributeTimes: t('Scale Attribute Times'), video: t('Video'), audio: t('Audio'),
  name: t('Name'), path: t('Path'), type: t('Type'), fileSize: t('File Size'), imageSize: t('Image Size'), frameRate: t('Frame Rate'),
  sourceAudio: t('Source Audio'), pixelAspectRatio: t('Pixel Aspect Ratio'), alphaChannel: t('Alpha Channel'), totalDuration: t('Total Duration'),
  averageDataRate: t('Average Data Rate'),
  videoPreviews: t('Video Previews'), audioPreviews: t('Audio Previews'), capturedVideo: t('Captured Video'), capturedAudio: t('Captured Audio'),
  projectAutoSave: t('Project Auto Save'), libraries: t('Libraries'), motionGraphicsTemplates: t('Motion Graphics Templates'),
};

/** "scaleAttributeTimes" is "Scale Attribute Times". For tables of facts and options whose fields say it all, also of unknown ones. */
export const fieldTitle = (field: string): string =>
  TITLES[field] ?? field.replace(/^./, (first) => first.toUpperCase()).replace(/(?!^)([A-Z])/g, ' $1');
