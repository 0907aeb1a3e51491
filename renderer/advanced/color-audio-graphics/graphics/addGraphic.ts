import { t } from '../../../../packages/app-core/i18n/translator';
import { centred, createLayer, isTextKind } from '../../../model/titles/graphic';
import type { GraphicTemplate } from '../../../model/titles/templates';
import { addGraphicsTemplate, addTitle, titleOf, typeInto } from '../../core/commands/addTitle';
import { editedTitle } from '../../core/commands/subjects';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';

/** The track that edits go to. */
function targetedTrack(): string | undefined {
  const tracks = activeSequence()?.videoTracks ?? [];
  return (tracks.find(({ targeted }) => targeted) ?? tracks[0])?.id;
}

/** Adds a title at the playhead, one of those to begin with or a line of text. Its words wait to be replaced. Answers whether it was added. */
export function addGraphicAtPlayhead(template?: GraphicTemplate): boolean {
  const trackId = targetedTrack();
  const clipId = template
    ? addGraphicsTemplate(template.id, getState().playhead, trackId)
    : addTitle(t('New Graphic'), titleOf(centred(createLayer('text', { text: t('New Text') }))), { trackId });
  if (clipId === null) return false;
  const [first] = getState().project.graphics[editedTitle()]!.layers;
  if (first && isTextKind(first.kind)) typeInto(first.id);
  return true;
}
