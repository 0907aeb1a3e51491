import { t } from '../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../src/core/model/project';
import { addItem, isSoundOnly, replaceClip } from '../../model/simple/addItem';
import { alone } from '../../model/simple/alone';
import { clipById, isMain } from '../../model/simple/clips';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { removeItem } from '../../model/simple/removeItem';
import { takeRate } from '../../model/simple/takeRate';
import { addAndSelect } from '../editing/addToTimeline';
import { simpleStore } from '../store/simpleStore';

export const addToEnd = (item: ProjectItem): void => addAndSelect(t('Add to timeline'), (project) => {
  takeRate(project, [item]);
  return addItem(project, item);
});

/** Whether the first selected clip is one of the main lane's, in whose place a picture can go. */
export function canReplaceWith(item: ProjectItem): boolean {
  const { project, selection: [chosen = ''] } = simpleStore.get();
  if (!project || isSoundOnly(item)) return false;
  const sequence = seqOf(project);
  const clip = clipById(sequence, chosen);
  return clip !== undefined && isMain(sequence, clip) && !mainTrack(sequence).locked;
}

/** Puts an item in the first selected clip's place in the film. */
export function replaceSelected(item: ProjectItem): void {
  const { selection: [chosen = ''] } = simpleStore.get();
  if (!canReplaceWith(item)) return;
  simpleStore.commit(t('Replace in timeline'), (project) => alone(project, [chosen], (film) => replaceClip(film, chosen, item)));
  simpleStore.set({ selection: [chosen] });
}

/** Removes an item with its clips, unless something that must stay uses it. */
export function removeFromProject({ id, name }: ProjectItem): void {
  if (!simpleStore.commit(t('Remove from project'), (project) => removeItem(project, id))) {
    simpleStore.toast('info', t('“{name}” stays in the project: a locked lane or another sequence uses it.', { name }));
    return;
  }
  const { project, selection } = simpleStore.get();
  if (project) simpleStore.set({ selection: selection.filter((clip) => clipById(seqOf(project), clip)) });
}
