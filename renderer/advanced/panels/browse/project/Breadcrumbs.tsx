import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Project, ProjectItem } from '../../../../../src/core/model/project';
import { set } from '../../../core/store/store';
import { binPath } from './listedItems';

/** The way to the shown bin. The outermost one is the project itself. */
export function Breadcrumbs({ project, bin }: { project: Project; bin: ProjectItem | undefined }) {
  const path = binPath(project, bin);
  return (
    <nav className="project-path" aria-label={t('Bins')}>
      {path.map(({ id, name }, index) => (
        <span key={id} className="mv-cut">
          {index > 0 && <i aria-hidden>›</i>}
          <button
            type="button" className="mv-cut" dir="auto" aria-current={index === path.length - 1 ? 'location' : undefined}
            onClick={() => set({ currentBinId: id })}
          >
            {id === project.rootBinId ? project.name : name}
          </button>
        </span>
      ))}
    </nav>
  );
}
