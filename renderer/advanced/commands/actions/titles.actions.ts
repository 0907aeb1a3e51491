import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionTrack } from '../../../../src/core/model/captions';
import { deleteCues } from '../../core/commands/deleteCues';
import { deleteLayers } from '../../core/commands/deleteLayers';
import type { ActionSubject, ContextActions } from '../../core/registry/actions';
import { mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { mergeCues, splitCue } from '../../interchange/captions/cueEdits';

/** One step on the clicked caption's track, else on the one that the Captions panel shows, else on the first. */
const onTrack = (label: string, subject: ActionSubject, edit: (track: CaptionTrack, playhead: number) => boolean) => mutate(label, (_, sequence) => {
  const wanted = subject.id('trackId') ?? getState().captionTrackId;
  const track = sequence?.captionTracks.find(({ id }) => id === wanted) ?? sequence?.captionTracks[0];
  return sequence && track ? edit(track, sequence.playhead) : false;
});

const cuesOf = (subject: ActionSubject): string[] => {
  const clicked = subject.id('cueId');
  return clicked === undefined ? getState().selection.cueIds : [clicked];
};

export default {
  'caption-split': {
    run: (subject) => onTrack(t('Split Caption'), subject, (track, playhead) => (
      splitCue(track, subject.id('cueId') ?? '', subject.frame ?? playhead).length === 2
    )),
    isEnabled: (_, subject) => cuesOf(subject).length > 0,
  },
  'caption-merge': {
    run: (subject) => onTrack(t('Merge Captions'), subject, (track) => mergeCues(track, getState().selection.cueIds) !== undefined),
    isEnabled: ({ selection }) => selection.cueIds.length > 1,
  },
  'caption-delete': {
    run: (subject) => deleteCues(cuesOf(subject)),
    isEnabled: (_, subject) => cuesOf(subject).length > 0,
  },
  'layer-delete': {
    run: deleteLayers,
    isEnabled: ({ selection }) => selection.layerIds.length > 0,
  },
} satisfies ContextActions;
