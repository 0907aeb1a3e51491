import { t } from '../../../../packages/app-core/i18n/translator';
import { CAPTION_ENDINGS } from '../../../../src/core/export/mediaExtensions';
import type { CaptionTrack } from '../../../../src/core/model/captions';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { trackStyle } from '../../../model/captions/captionStyle';
import { host } from '../../core/host/hostAdapter';
import { toast } from '../../core/store/notices';
import { captionFormat, captionFormatNote, writeCaptions } from './captionFormats';

/** A track that came from a file is called like that. */
const ENDING = new RegExp(`\\.(?:${CAPTION_ENDINGS.join('|')})$`, 'i');

/** Asks where the captions of a track go, and writes them there. */
export async function exportCaptionTrack(project: Project, sequence: Sequence, track: CaptionTrack, formatId: string): Promise<void> {
  const { id, extension } = captionFormat(formatId);
  const path = await host.dialog.save({
    title: t('Export Captions'), defaultPath: `${track.name.replace(ENDING, '')}${extension}`, filters: [{ name: id.toUpperCase(), extensions: [extension.slice(1)] }],
  });
  if (path === null) return;
  await host.media.writeFile(path, writeCaptions(track.cues, id, sequence.settings.timebase, trackStyle(project, track)) ?? '');
  toast('success', t('Exported {count} captions.', { count: track.cues.length }), captionFormatNote(id, track.cues));
}
