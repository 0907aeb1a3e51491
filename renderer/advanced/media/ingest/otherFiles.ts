import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import { areHeard, outlastFiles } from '../../../model/editing/setItemMedia';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';

/** Tells the person that items were given other files, and what the film has lost by that since `before`. */
export function tellOtherFiles(text: string, before: Project): void {
  const { project } = getState();
  const others = Object.values(project.items).filter(({ id, media }) => media !== before.items[id]?.media);
  const silenced = others.filter(({ id, media }) => before.items[id]?.media?.audio.length && media?.audio.length === 0);
  const idsOf = (items: typeof others) => new Set(items.map(({ id }) => id));
  const losses = [
    ...(outlastFiles(project, idsOf(others)) ? [t('The new file is shorter: some clips go on after its end.')] : []),
    ...(areHeard(project, idsOf(silenced)) ? [t('The new file has no sound: the film is silent where the old one was heard.')] : []),
  ];
  toast(losses.length > 0 ? 'warning' : 'success', text, losses.join(' ') || undefined);
}
