import { t } from '../../../../packages/app-core/i18n/translator';
import { centred, createLayer } from '../../../model/titles/graphic';
import type { GraphicTemplate } from '../../../model/titles/templates';
import { addGraphicsTemplate, addTitle, titleOf, typeInto } from '../../core/commands/addTitle';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';

/** The track that edits go to. */
function targetedTrack(): string | undefined {
  const tracks = activeSequence()?.videoTracks ?? [];
  return (tracks.find(({ targeted }) => targeted) ?? tracks[0])?.id;
}

/** Adds a title at the playhead, one of those to begin with or a line of text. Answers whether it was added. */
export function addGraphicAtPlayhead(template?: GraphicTemplate): boolean {
  const trackId = targetedTrack();
  if (template) return addGraphicsTemplate(template.id, getState().playhead, trackId) !== null;
  const layer = centred(createLayer('text', { text: t('New Text') }));
  const clipId = addTitle(t('New Graphic'), titleOf(layer), { trackId });
  if (clipId) typeInto(layer.id);
  return clipId !== null;
}
