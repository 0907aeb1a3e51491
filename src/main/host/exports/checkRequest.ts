import path from 'node:path';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { ExportJobRequest } from '../../../core/export/exportJob';
import { hasPicture, hasSound } from '../../../core/export/exportFormats';
import type { ExportSettings } from '../../../core/export/exportSettings';
import { identityOf } from '../../services/checks';
import { absolutePath } from '../hostRequests';
import { captionCodecOf } from './exportArgs';
import { isPictureOf, tryPlace } from './filmFile';

/** "01:00:00:00", with ";" before the frames where two frame numbers are dropped each minute. */
const TIMECODE = /^\d\d:[0-5]\d:[0-5]\d[:;]\d\d$/;

function checkTimecode({ setStartTimecode: text, frameRate: { num, den } }: ExportSettings): void {
  if (!text) return;
  const fps = Math.round(num / den);
  const isDropping = text.includes(';');
  const isTime = TIMECODE.test(text) && Number(text.slice(-2)) < fps && (!isDropping || (den === 1001 && fps % 30 === 0));
  if (!isTime) throw new Error(t('“{text}” is no start timecode for this frame rate. Write it like 01:00:00:00.', { text }));
}

function checkCrop({ crop }: ExportSettings, { renderWidth, renderHeight }: ExportJobRequest): void {
  if (crop && (crop.left + crop.right >= renderWidth || crop.top + crop.bottom >= renderHeight)) {
    throw new Error(t('The crop leaves nothing of the picture.'));
  }
}

/** Pixels that DNxHR pictures have at least. */
const LEAST_DNXHR = { width: 256, height: 120 };

function checkPicture(settings: ExportSettings): void {
  const { format, width, height } = settings;
  if (format === 'mxf-op1a' && !hasPicture(settings)) throw new Error(t('An MXF film needs a picture. Export the sound alone as WAV.'));
  if ((format === 'dnxhr' || format === 'mxf-op1a') && (width < LEAST_DNXHR.width || height < LEAST_DNXHR.height)) {
    throw new Error(t('DNxHR pictures have at least {width} × {height} pixels. Choose a larger frame size.', LEAST_DNXHR));
  }
}

/** No film takes the place of what the project is made of. */
async function checkTarget({ settings: { outputPath, format }, reads }: ExportJobRequest): Promise<void> {
  const target = await identityOf(outputPath);
  const folder = await identityOf(path.dirname(outputPath));
  for (const file of reads) {
    const isReplaced = (target !== undefined && target === await identityOf(file))
      || (isPictureOf(outputPath, format, file) && folder === await identityOf(path.dirname(file)));
    if (isReplaced) throw new Error(t('{name} is part of this project. Choose another name for the film.', { name: path.basename(file) }));
  }
}

/** Refuses, with the reason, what could never become a film. */
export async function checkRequest(request: ExportJobRequest): Promise<void> {
  const { id, settings, startFrame, endFrame } = request;
  if (!/^\w+$/.test(id)) throw new Error('no such export');
  absolutePath(settings.outputPath);
  if (endFrame <= startFrame) throw new Error(t('That range holds no frames. Choose another one.'));
  if (!hasPicture(settings) && !hasSound(settings)) throw new Error(t('This export has neither picture nor sound. Switch one of them on.'));
  checkPicture(settings);
  checkTimecode(settings);
  checkCrop(settings, request);
  // Of a sound nobody expects any: such as a podcast that follows its film.
  if (settings.captions.mode === 'embed' && hasPicture(settings) && !captionCodecOf(settings)) {
    throw new Error(t('This format can’t hold captions. Create a sidecar file, or choose MP4, QuickTime or WebM.'));
  }
  await checkTarget(request);
  // Its turn may come hours later, when nobody is there to choose another folder.
  await tryPlace(settings.outputPath);
}
