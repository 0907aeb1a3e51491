import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Sequence } from '../../../../src/core/model/sequence';
import { baseName } from '../../../bridge/files';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { host } from '../../core/host/hostAdapter';
import { readCaptionFile } from './readCaptionFile';

/** Bytes. A day of captions has fewer. */
const LARGEST = 32 * 2 ** 20;

/** Reads a caption file for a film. The name is for their track: it tells which language, and which lesson of a course. */
export async function openCaptionFile(path: string, film: Sequence): Promise<{ name: string; format: string; cues: CaptionCue[] }> {
  const bytes = await host.media.readFile(path, LARGEST);
  return { name: baseName(path) || t('Captions'), ...readCaptionFile(path, bytes, film.settings.timebase, sequenceDuration(film)) };
}
