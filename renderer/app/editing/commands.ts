import { flushSync } from 'react-dom';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { alone } from '../../model/simple/alone';
import { isHeld, runsOf } from '../../model/simple/clips';
import { duplicate } from '../../model/simple/copies';
import { remove, split } from '../../model/simple/cut';
import { freezeFrame } from '../../model/simple/freeze';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { endOnVideo } from '../../model/simple/length';
import { toMain, toOverlay } from '../../model/simple/move';
import { addTitle, defaultTextOf, styleOf } from '../../model/simple/titles/simpleText';
import { removeTransitionAt } from '../../model/simple/transitions';
import { clipEnd, findClip, trackOfClip } from '../../model/timeline/lookup';
import { croppedClip } from '../player/croppedClip';
import { seek, stopPlayback } from '../player/transport';
import { simpleStore } from '../store/simpleStore';
import type { SimpleState } from '../store/state';
import { commitAtCuts, tellLocked } from './addToTimeline';
import { commitOnClip } from './clipSteps';
import { sendEditorEvent } from './events';
import { arrivalOf, frameToAddAt, showAdded, showClip } from './showInPlayer';

/** The title's text field in the inspector. */
export const TEXT_FIELD_ID = 'vyk-text-field';

/** Whether a notice had to tell that the clips at hand can't be changed. */
export function areLocked(ids: readonly string[]): boolean {
  const { project } = simpleStore.get();
  const tracks = project ? ids.flatMap((id) => trackOfClip(seqOf(project), id) ?? []) : [];
  const isLocked = tracks.length > 0 && tracks.every(({ locked }) => locked);
  if (isLocked) tellLocked();
  return isLocked;
}

/** Runs a cut. A notice tells if the sound of these pictures stayed whole, since its lane is locked: it is heard on. */
function cutPictures(ids: readonly string[], cut: () => void): void {
  const { project } = simpleStore.get();
  const leavesSound = project && ids.some((id) => {
    const clip = findClip(seqOf(project), id);
    return clip?.kind === 'video' && !trackOfClip(seqOf(project), id)?.locked && isHeld(seqOf(project), clip);
  });
  cut();
  if (leavesSound) simpleStore.toast('info', t('Only the picture was cut: the lane of its sound is locked.'));
}

/**
 * What a split at the playhead cuts: the selected clips or, where the playhead has moved on from them, the film. Two cuts
 * that take a passage out go through the same clip, though: the second one finds the piece that the first one cut off.
 */
export function clipsToSplit({ playhead, selection, project }: Pick<SimpleState, 'playhead' | 'selection' | 'project'>): readonly string[] {
  if (!project) return [];
  const sequence = seqOf(project);
  const isHere = (clip: Clip | undefined) => clip !== undefined && clip.start < playhead && playhead < clipEnd(clip);
  if (selection.some((id) => isHere(findClip(sequence, id)))) return selection;
  const main = mainTrack(sequence);
  const lanes = new Set(selection.flatMap((id) => trackOfClip(sequence, id) ?? []));
  // There, what is shown is cut anyway.
  lanes.delete(main);
  const chosen = [...lanes].flatMap(({ clips }) => runsOf(clips)).filter((run) => run.some(({ id }) => selection.includes(id)));
  const pieces = chosen.flat().filter(isHere);
  return (pieces.length > 0 ? pieces : main.clips.filter(isHere)).map(({ id }) => id);
}

export function splitAtPlayhead(): void {
  const { playhead } = simpleStore.get();
  const chosen = clipsToSplit(simpleStore.get());
  if (!chosen.length || areLocked(chosen)) return;
  cutPictures(chosen, () => simpleStore.commit(t('Split'), (project) => (
    alone(project, chosen, (film) => split(film, playhead, chosen).length > 0))));
}

export function deleteSelection(closeGap = false): void {
  const { selection, cut } = simpleStore.get();
  if (areLocked(selection)) return;
  if (selection.length) {
    cutPictures(selection, () => simpleStore.commit(
      closeGap ? t('Delete and close the gap') : t('Delete'), (project) => alone(project, [], (film) => remove(film, selection, closeGap)),
    ));
    simpleStore.set({ selection: [] });
  } else if (cut !== null) {
    if (commitAtCuts(t('Remove transition'), (project) => removeTransitionAt(project, cut))) simpleStore.set({ cut: null });
  }
}

/** Holds the picture of a clip at the playhead, or the nearest that the clip has, and shows it. */
export function freezeAtPlayhead({ id, start, duration }: Clip): void {
  const { playhead } = simpleStore.get();
  const frame = Math.max(start, Math.min(playhead, start + duration - 1));
  const isFrozen = commitOnClip(id, t('Freeze frame'), (_, project) => freezeFrame(project, id, frame) !== null);
  if (isFrozen && frame !== playhead) seek(frame);
}

/** Moves a clip between the main lane and those above it, and shows it there. `move` answers false for a locked lane. */
function changeLevel({ id }: Clip, label: string, move: (project: Project, id: string) => boolean): void {
  if (simpleStore.commit(label, (project) => alone(project, [id], (film) => move(film, id)))) showClip(id);
  else tellLocked();
}

export const putOnTop = (clip: Clip): void => changeLevel(clip, t('Put on top of the video'), toOverlay);
export const putIntoMain = (clip: Clip): void => changeLevel(clip, t('Back into the main video'), toMain);

/** Commits an edit that answers new clips, and selects them. False when there are none. */
export function commitAndSelect(label: string, edit: (project: Project) => string[]): boolean {
  let made: string[] = [];
  const isMade = simpleStore.commit(label, (project) => (made = edit(project)).length > 0);
  if (isMade) simpleStore.set({ selection: made, cut: null });
  return isMade;
}

export function duplicateSelection(): void {
  const { selection } = simpleStore.get();
  if (selection.length && !areLocked(selection)) commitAndSelect(t('Duplicate'), (project) => duplicate(project, selection));
}

/** Adds a title or a sticker at the playhead, and selects it. A film that stands still moves on to where it has come in. */
export function addGraphicAtPlayhead(label: string, add: (project: Project, frame: number) => Clip, start = frameToAddAt()): void {
  let shown = start;
  commitAndSelect(label, (project) => {
    const clip = add(project, start);
    endOnVideo(project, clip);
    shown = arrivalOf(project, clip);
    return [clip.id];
  });
  if (!simpleStore.get().playing) showAdded(start, shown);
}

/** Lets the words of the selected title be typed. */
export function editWords(): void {
  sendEditorEvent('vyk:tab', 'text');
  // The inspector is drawn before the next key, which would cut the film.
  flushSync(() => undefined);
  document.getElementById(TEXT_FIELD_ID)?.focus();
}

/** Films as they were right after a title was added, with that. */
const withNewTitle = new WeakMap<Project, Clip>();

/** Lets the words of the selected title be typed, which was just added, or another style take its place. */
export function finishNewTitle(): void {
  const { project, selection: [added = ''] } = simpleStore.get();
  withNewTitle.set(project!, findClip(seqOf(project!), added)!);
  editWords();
}

/**
 * Adds a title in a style. Whoever tries one style after another, and looks at each, sees it in place of the last of its kind, as long as
 * nothing else was done.
 */
export function addTitleAtPlayhead(styleId = 'title-clean'): void {
  simpleStore.applyPendingEdits();
  const frame = frameToAddAt();
  const last = withNewTitle.get(simpleStore.get().project!);
  const isTried = last?.name === defaultTextOf(styleOf(styleId)) && last.start <= frame && frame < clipEnd(last);
  if (isTried) simpleStore.undo();
  addGraphicAtPlayhead(t('Add text'), (project, start) => addTitle(project, styleId, start), isTried ? last.start : frame);
  finishNewTitle();
}

/** Begins or ends to crop the selected clip on the picture. */
export function setCropping(crop: boolean): void {
  const clip = croppedClip({ ...simpleStore.get(), crop });
  if (clip) {
    stopPlayback();
    showClip(clip.id);
  }
  simpleStore.set({ crop: clip !== undefined });
}

/** The key and the tool. */
export function toggleCropping(): void {
  setCropping(!simpleStore.get().crop);
  sendEditorEvent('vyk:tab', 'edit');
}
