import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Project, ProjectItem } from '../../../../../src/core/model/project';
import { binPath } from '../../../../model/housekeeping/listedItems';
import { classes } from '../../../../ui';
import { set } from '../../../core/store/store';
import { useDropTarget } from '../table/useDropTarget';
import { dropOnBin } from './dropOnBin';

/** The way to the shown bin. The outermost one is the project itself. */
export function Breadcrumbs({ project, bin }: { project: Project; bin: ProjectItem | undefined }) {
  const path = binPath(project, bin);
  const [taking, dropHandlers] = useDropTarget((event) => {
    const { value: key = '' } = event.target instanceof Element ? event.target.closest('button') ?? {} : {};
    const drop = dropOnBin(key, event);
    return drop && { key, drop };
  });
  return (
    <nav className="project-path" aria-label={t('Bins')} {...dropHandlers}>
      {path.map(({ id, name }, index) => (
        <span key={id} className="mv-cut">
          {index > 0 && <i aria-hidden>›</i>}
          <button
            type="button" value={id} className={classes('mv-cut', id === taking && 'is-taking')} dir="auto" aria-current={index === path.length - 1 ? 'location' : undefined}
            onClick={() => set({ currentBinId: id })}
          >
            {id === project.rootBinId ? project.name : name}
          </button>
        </span>
      ))}
    </nav>
  );
}
