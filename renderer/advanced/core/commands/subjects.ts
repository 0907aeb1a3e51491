import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { ProjectItem } from '../../../../src/core/model/project';
import { allTracks, editedTracks, findClip } from '../../../model/timeline/lookup';
import { activeSequence } from '../store/edits';
import { toast } from '../store/notices';
import { getState } from '../store/store';

/** What commands work on, as it is now. */

/** Whether a sequence is open. Tells the person when none is. */
export function requireSequence(): boolean {
  const isOpen = activeSequence() !== null;
  if (!isOpen) toast('warning', t('Open a sequence first.'));
  return isOpen;
}

/** Whether clips are selected. Tells the person when none are. */
export function requireSelection(): boolean {
  const isThere = getState().selection.clipIds.length > 0;
  if (!isThere) toast('warning', t('Select a clip first.'));
  return isThere;
}

/** Frames per second of the active sequence. */
export function sequenceFps(): number {
  const timebase = activeSequence()?.settings.timebase;
  return timebase ? timebase.num / timebase.den : 25;
}

/** The tracks that edits go to: targeted and not locked. Video first. */
export function targetedTrackIds(): string[] {
  const sequence = activeSequence();
  return sequence ? editedTracks(sequence).map(({ id }) => id) : [];
}

/** The selected clips in the order of their tracks, video first. */
export function selectedClips(): Clip[] {
  const sequence = activeSequence();
  const ids = new Set(getState().selection.clipIds);
  return sequence && ids.size > 0 ? allTracks(sequence).flatMap(({ clips }) => clips.filter(({ id }) => ids.has(id))) : [];
}

/** The clip that commands for a single one take. */
export function focusedClip(): Clip | undefined {
  const sequence = activeSequence();
  const { focusedClipId, clipIds } = getState().selection;
  return sequence ? findClip(sequence, focusedClipId ?? clipIds[0] ?? '') : undefined;
}

/** The selected items of the project, in the order in which they were selected. Dialogs for a single one take the first. */
export function selectedItems(): ProjectItem[] {
  const { project: { items }, selection } = getState();
  return selection.itemIds.flatMap((id) => items[id] ?? []);
}

/** The id of the title that Essential Graphics edits: the focused clip's, else the one picked last. */
export function editedTitle(): string {
  const { project: { items, graphics }, graphicsTarget } = getState();
  const focused = items[focusedClip()?.itemId ?? '']?.graphicId ?? '';
  return focused in graphics ? focused : graphicsTarget?.documentId ?? '';
}
