/*
 * Makes a project with the given or the translated default name, the scratch paths if `info` is
 * there, and the person's own labels; it is returned, not opened.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import { createProject } from '../../../../src/core/model/project';
import { withOwnLabels } from '../../../model/housekeeping/ownLabels';
import { getState } from '../store/store';

export function emptyProject(name = t('Untitled Project')): Project {
  const { info, prefs } = getState();
  const project = createProject(name, info?.paths.scratch);
  return { ...project, settings: withOwnLabels(project.settings, prefs) };
}
