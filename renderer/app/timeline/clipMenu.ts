/*
 * Builds the entries of a clip's menu from the store's state at the moment of the call. The clip's
 * lane, role and kind decide which entries appear and which are disabled, while the selection only
 * decides whether closing the gap is offered. Choosing an entry hands over to the editing
 * commands, some for the given clip, others without naming one.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { isMain, linked, roleOf, trackOf } from '../../model/simple/clips';
import { mainTrack, overlayTrack, seqOf } from '../../model/simple/lanes';
import { detachAudio } from '../../model/simple/volume';
import { clipEnd } from '../../model/timeline/lookup';
import type { MenuEntries } from '../../ui';
import { commitOnClip } from '../editing/clipSteps';
import { deleteSelection, duplicateSelection, freezeAtPlayhead, putIntoMain, putOnTop, splitAtPlayhead } from '../editing/commands';
import { simpleStore } from '../store/simpleStore';

/** What can be done with a clip. It is selected; what works on several clips works on the whole selection. */
export function clipMenu(clip: Clip): MenuEntries {
  const { project, playhead, selection } = simpleStore.get();
  if (!project) return [];
  const sequence = seqOf(project);
  const role = roleOf(project, sequence, clip);
  const onMain = isMain(sequence, clip);
  // The main lane closes up by itself. What is cut out of other lanes along with its clips would leave some.
  const leavesGaps = selection.some((chosen) => trackOf(sequence, chosen) !== mainTrack(sequence));
  const { id, start, kind } = clip;
  const end = clipEnd(clip);
  // Both lanes that a move between main and overlay touches count: the main lane, and the overlay
  // lane for a main clip or the clip's own lane for any other. One lock is enough to disable the
  // move.
  const isLocked = [mainTrack(sequence), onMain ? overlayTrack(sequence) : trackOf(sequence, id)].some((track) => track?.locked);
  // A split needs a frame strictly inside the clip: from 30 to 90, playheads 31 to 89 allow it, 30
  // and 90 don't.
  return [
    { label: t('Split at the playhead'), icon: 'scissors', keys: 'S', disabled: playhead <= start || playhead >= end, run: splitAtPlayhead },
    { label: t('Duplicate'), icon: 'copy', keys: t('Ctrl+D'), run: duplicateSelection },
    { label: t('Freeze this frame for 3 s'), icon: 'clock', disabled: !onMain, run: () => freezeAtPlayhead(clip) },
    onMain && kind === 'video' && role === 'video' && {
      label: t('Put on top of the video'), icon: 'layers', disabled: isLocked, run: () => putOnTop(clip),
    },
    role === 'overlay' && { label: t('Back into the main video'), icon: 'film', disabled: isLocked, run: () => putIntoMain(clip) },
    {
      label: t('Detach audio'), icon: 'split-clip', disabled: kind !== 'video' || linked(sequence, clip).length === 0,
      run: () => commitOnClip(id, t('Detach audio'), (present, film) => detachAudio(seqOf(film), present)),
    },
    null,
    { label: t('Delete'), icon: 'trash', keys: t('Del'), run: () => deleteSelection() },
    { label: t('Delete and close the gap'), icon: 'trash', keys: t('Shift+Del'), disabled: !leavesGaps, run: () => deleteSelection(true) },
  ];
}
