import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { ProjectItem } from '../../../../src/core/model/project';
import type { SourceRequest } from '../../../model/placing/sourceEdit';
import { squareSize } from '../../../model/frameGraph/frameShape';
import { isBin } from '../../../model/housekeeping/listedItems';
import { trackGaps } from '../../../model/timeline/gaps';
import { allTracks, clipAt, clipEnd, editedTracks, findClip, openClips, trackById } from '../../../model/timeline/lookup';
import { keyframeTime } from '../../../model/titles/responsive';
import { presentLayers } from '../../../model/titles/layerTree';
import { titleMoment } from '../../../model/titles/titleMoment';
import { usualScaling } from '../project/usualScaling';
import type { ActionSubject } from '../registry/actions';
import type { Selection } from '../state/selection';
import type { AppState } from '../store/appState';
import { activeOf, activeSequence } from '../store/edits';
import { marksOfItem } from '../store/monitors';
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

function clipOf({ project }: AppState, id: string): Clip | undefined {
  const sequence = activeOf(project);
  return sequence && id ? findClip(sequence, id) : undefined;
}

/** The clip that commands for a single one take. */
export function focusedClip(state = getState()): Clip | undefined {
  const { focusedClipId, clipIds } = state.selection;
  return clipOf(state, focusedClipId ?? clipIds[0] ?? '');
}

/** The clip that was pressed, while any is selected: after an undo, panels still show one that no command means. */
export const pressedClip = (state = getState()): Clip | undefined => (state.selection.clipIds.length > 0 ? focusedClip(state) : undefined);

/** The multi-camera clip whose cameras are meant: of those under the playhead a selected one, else the first. */
export function cameraClip(): Clip | undefined {
  const { playhead, selection: { clipIds } } = getState();
  const cameras = activeSequence()?.videoTracks.flatMap((track) => clipAt(track, playhead) ?? []).filter(({ multicam }) => multicam);
  return cameras?.find(({ id }) => clipIds.includes(id)) ?? cameras?.[0];
}

/** The selected gap, for as long as the film has it. */
export function selectedGap({ project, selection: { gap } } = getState()): Selection['gap'] {
  const sequence = activeOf(project);
  const track = gap && sequence && trackById(sequence, gap.trackId);
  return track && trackGaps(track).some(([from, to]) => from === gap.range[0] && to === gap.range[1]) ? gap : null;
}

/** The selected items of the project, in the order in which they were selected. Dialogs for a single one take the first. */
export function selectedItems(): ProjectItem[] {
  const { project: { items }, selection } = getState();
  return selection.itemIds.flatMap((id) => items[id] ?? []);
}

/** The selected items that can be put into a sequence, in the order in which they were selected: all but bins. */
export const selectedFootage = (): ProjectItem[] => selectedItems().filter((item) => !isBin(item));

/** The id of the item whose context menu was opened; without one, as in a panel's own menu, that of the first selected. */
export const clickedItem = (subject: ActionSubject): string | undefined => subject.id('itemId') ?? getState().selection.itemIds[0];

/** The selected items while the Project panel has the focus; nothing while a command is for clips. */
export const focusedItems = (): string[] | undefined => (getState().focusedPanel === 'project' ? getState().selection.itemIds : undefined);

/** The ids of the items that were pressed last, opened in the Source Monitor, or pressed as clips of the film. */
function pressedItems(): string[] {
  const { focusedPanel, source, selection: { itemIds } } = getState();
  const opened = focusedPanel === 'source-monitor' && source.itemId !== null ? [source.itemId] : [];
  const shown = [pressedClip(), ...selectedClips()].flatMap((clip) => clip?.itemId ?? []);
  return [focusedItems() ?? opened, shown, itemIds].find(({ length }) => length > 0) ?? [];
}

/** The items that a command for footage means. That whose menu was opened comes first. */
export function meantItems({ itemId }: Readonly<Record<string, unknown>> = {}): ProjectItem[] {
  const { items } = getState().project;
  const pressed = pressedItems();
  const clicked = typeof itemId === 'string' && items[itemId] ? [itemId] : [];
  const ids = clicked.every((id) => pressed.includes(id)) ? [...clicked, ...pressed] : clicked;
  return [...new Set(ids)].flatMap((id) => items[id] ?? []);
}

/** The item that a command for footage means if it takes only one. */
export const meantItem = (clicked?: Readonly<Record<string, unknown>>): ProjectItem | undefined => meantItems(clicked)[0];

/** Names in a dialog's title what it is for: "Talk.mp4", or of several "Talk.mp4 +2". */
export const namesOf = ([first, ...others]: readonly { name: string }[]): string =>
  [first?.name, ...others.length > 0 ? [`+${others.length}`] : []].join(' ');

/** What the Source Monitor holds, with its marks; nothing when it holds nothing. */
export function openSource(): SourceRequest | undefined {
  const { project, source: { itemId, takeVideo, takeAudio } } = getState();
  if (itemId === null || !project.items[itemId]) return undefined;
  return { itemId, ...marksOfItem(itemId), takeVideo, takeAudio, frameScaling: usualScaling(itemId) };
}

/** The id of the title picked last. One whose clip the open sequence doesn't have is let go: what is done to it would be seen nowhere. */
function pickedTitle(state: AppState): string {
  const { clipId, documentId } = state.graphicsTarget ?? { clipId: '', documentId: '' };
  return documentId in state.project.graphics && (clipId === '' || clipOf(state, clipId)) ? documentId : '';
}

/** The id of the title that Essential Graphics edits: the focused clip's, else the one picked last. Empty without one. */
export function editedTitle(state = getState()): string {
  const { project: { items, graphics }, graphicsTarget, selection } = state;
  const picked = pickedTitle(state);
  if (graphicsTarget?.overClips === selection.clipIds && picked) return picked;
  const focused = items[focusedClip(state)?.itemId ?? '']?.graphicId ?? '';
  return focused in graphics ? focused : picked;
}

/** The ids of the selected layers that this title still has. */
export const selectedLayers = (state = getState()): string[] =>
  presentLayers(state.project.graphics[editedTitle(state)]?.layers ?? [], state.selection.layerIds);

/** The clip that shows the title that Essential Graphics edits. */
export function editedTitleClip(state = getState()): Clip | undefined {
  const { project: { items }, graphicsTarget } = state;
  const graphicId = editedTitle(state);
  return [focusedClip(state), clipOf(state, graphicsTarget?.clipId ?? '')].find((clip) => clip && items[clip.itemId ?? '']?.graphicId === graphicId);
}

/** The size of the frame in which a clip shows the title that Essential Graphics edits; nothing for one that no clip shows. */
export const titleFrame = (): { width: number; height: number } | undefined =>
  (editedTitleClip() ? squareSize(activeSequence()!.settings) : undefined);

/** Whether the title that Essential Graphics edits stays as it is, since its clip lies on a locked track. */
export function isTitleLocked(): boolean {
  const [clip, sequence] = [editedTitleClip(), activeSequence()];
  return clip !== undefined && sequence !== null && openClips(sequence, [clip.id]).length === 0;
}

/** The time by which a title's keyframes are read at the playhead, or at the end of its clip that is nearer. 0 for one that no clip shows. */
export function titleTime(state = getState()): number {
  const { project, playhead } = state;
  const clip = editedTitleClip(state);
  const item = project.items[clip?.itemId ?? ''];
  const graphic = project.graphics[item?.graphicId ?? ''];
  if (!clip || !item || !graphic) return 0;
  const at = Math.max(clip.start, Math.min(clipEnd(clip) - 1, playhead));
  const { frame, duration, madeFor } = titleMoment(project, item, clip, at, activeOf(project)!.settings.timebase);
  return keyframeTime(graphic, frame, duration, madeFor);
}
