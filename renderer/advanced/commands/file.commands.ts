import { t } from '../../../packages/app-core/i18n/translator';
import { createProject } from '../../../src/core/model/project';
import { host } from '../core/host/hostAdapter';
import { actionGuard } from '../core/project/actionGuard';
import { importFiles } from '../core/project/importFiles';
import { confirmSaveChanges, openProjectFile, saveProject, saveProjectAs, startNewProject } from '../core/project/projectFiles';
import { projectFileFilters } from '../core/project/saver';
import { DEFAULT_SEQUENCE_PRESET } from '../core/project/sequencePresets';
import { updateWindowTitle } from '../core/project/windowTitle';
import type { Commands } from '../core/registry/commands';
import { replaceProject } from '../core/store/edits';
import { getState } from '../core/store/store';

async function openProject(): Promise<void> {
  const guard = actionGuard();
  if (!await confirmSaveChanges(guard.current) || !guard.unchanged()) return;
  const [path] = await host.dialog.open({ title: t('Open Project'), filters: projectFileFilters() });
  if (path && guard.unchanged()) await openProjectFile(path, guard);
}

/** The editor stays open, on an empty project. */
async function closeProject(): Promise<void> {
  const guard = actionGuard();
  if (!await confirmSaveChanges(guard.current) || !guard.unchanged()) return;
  replaceProject(createProject(t('Untitled Project'), getState().info?.paths.scratch ?? '.'));
  updateWindowTitle();
}

export default {
  'file.new.project': { run: () => startNewProject(undefined, DEFAULT_SEQUENCE_PRESET) },
  'file.openProject': { run: openProject },
  'file.closeProject': { run: closeProject },
  'file.save': { run: () => saveProject() },
  'file.saveAs': { run: saveProjectAs },
  'file.import': { run: (paths) => importFiles(Array.isArray(paths) ? paths.map(String) : undefined) },
  'file.exit': { run: () => host.window.close() },
} satisfies Commands;
