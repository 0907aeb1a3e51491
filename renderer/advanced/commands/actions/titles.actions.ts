import { t } from '../../../../packages/app-core/i18n/translator';
import { deleteCues } from '../../core/commands/deleteCues';
import { deleteLayers } from '../../core/commands/deleteLayers';
import { selectedLayers } from '../../core/commands/subjects';
import type { ActionSubject, ContextActions } from '../../core/registry/actions';
import { mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { mergeCues } from '../../interchange/captions/cueEdits';
import { splitCaption } from '../../interchange/captions/splitCaption';

/** Joins the selected captions of the clicked one's track, else of the one that the Captions panel shows, else of the first. */
const mergeSelected = (subject: ActionSubject) => mutate(t('Merge Captions'), (_, sequence) => {
  const { captionTrackId, selection } = getState();
  const wanted = subject.id('trackId') ?? captionTrackId;
  const track = sequence?.captionTracks.find(({ id }) => id === wanted) ?? sequence?.captionTracks[0];
  return track !== undefined && mergeCues(track, selection.cueIds) !== undefined;
});

const cuesOf = (subject: ActionSubject): string[] => {
  const clicked = subject.id('cueId');
  return clicked === undefined ? getState().selection.cueIds : [clicked];
};

export default {
  'caption-split': {
    run: (subject) => splitCaption(subject.id('cueId') ?? '', subject.frame ?? getState().playhead),
    isEnabled: (_, subject) => cuesOf(subject).length > 0,
  },
  'caption-merge': {
    run: mergeSelected,
    isEnabled: ({ selection }) => selection.cueIds.length > 1,
  },
  'caption-delete': {
    run: (subject) => deleteCues(cuesOf(subject)),
    isEnabled: (_, subject) => cuesOf(subject).length > 0,
  },
  'layer-delete': {
    run: deleteLayers,
    isEnabled: (state) => selectedLayers(state).length > 0,
  },
} satisfies ContextActions;
