import { t } from '../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../src/core/model/project';
import { addItem } from '../../model/simple/addItem';
import { simpleStore } from '../store/simpleStore';

/** Adds items to the end of the film, as one step. */
export function addToTimeline(items: readonly ProjectItem[], label = t('Add to timeline')): boolean {
  if (items.length === 0) return false;
  return simpleStore.commit(label, (project) => {
    for (const { id } of items) {
      const item = project.items[id];
      if (item) addItem(project, item);
    }
  });
}
