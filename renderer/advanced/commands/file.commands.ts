import { t } from '../../../packages/app-core/i18n/translator';
import { copyProjectAs } from '../../../src/core/project/copyProjectAs';
import { isProjectFile, PROJECT_EXTENSION, projectNameOf } from '../../../src/core/project/endings';
import { projectFileText } from '../../model/saving/projectFileText';
import { discardRecoveryCopy } from '../../model/saving/recoveryCopies';
import { host } from '../core/host/hostAdapter';
import { actionGuard } from '../core/project/actionGuard';
import { emptyProject } from '../core/project/emptyProject';
import { makeRoom, openProjectFile, saveProject, saveProjectAs } from '../core/project/projectFiles';
import { projectFileFilters, saver } from '../core/project/saver';
import { updateWindowTitle } from '../core/project/windowTitle';
import type { Commands } from '../core/registry/commands';
import { opensDialog } from '../core/registry/commands';
import { currentProject, replaceProject } from '../core/store/edits';
import { toast } from '../core/store/notices';
import { getState } from '../core/store/store';
import { closeDialog, openDialog } from '../core/store/windows';
import { dockPanels } from '../core/workspace/dockPanels';
import { withoutPanel } from '../core/workspace/layout';
import { revealPanel } from '../core/workspace/revealPanel';
import { importFiles } from '../media/ingest/importFiles';

async function openProject(): Promise<void> {
  const guard = await makeRoom();
  if (!guard) return;
  const [path] = await host.dialog.open({ title: t('Open Project'), filters: projectFileFilters() });
  if (path && guard.unchanged()) await openProjectFile(path, guard);
}

/** The editor stays open, on an empty project. */
async function closeProject(): Promise<void> {
  if (!await makeRoom()) return;
  replaceProject(emptyProject());
  updateWindowTitle();
}

/** What lies in front: a dialog, else the panel in use. */
function close(): void {
  const { dialogs, focusedPanel } = getState();
  if (dialogs.length > 0) closeDialog();
  else dockPanels((layout) => withoutPanel(layout, focusedPanel));
}

/** Writes the project as it is into another file. What is open stays what and where it is. */
async function saveCopy(): Promise<void> {
  const { name } = getState().project;
  const chosen = await host.dialog.save({
    title: t('Save a Copy'), defaultPath: t('{name} Copy', { name }) + PROJECT_EXTENSION, filters: projectFileFilters(),
  });
  if (!chosen) return;
  const path = isProjectFile(chosen) ? chosen : chosen + PROJECT_EXTENSION;
  const copy = copyProjectAs(currentProject(), projectNameOf(path));
  await host.project.write(path, await projectFileText(copy, getState().info?.version ?? '1.0.0'));
  toast('success', t('Copy saved.'));
}

/** Opens the project's file again, without what was changed since. */
async function revert(): Promise<void> {
  const { project: { path }, recoveryKey } = getState();
  if (path === null) {
    toast('warning', t('This project has not been saved yet.'));
    return;
  }
  const guard = actionGuard();
  const answer = await host.dialog.message({
    type: 'question', message: t('Revert to the last saved version?'), detail: t('Unsaved changes will be lost.'), buttons: [t('Revert'), t('Cancel')],
  });
  if (answer !== 0 || !guard.unchanged()) return;
  // Else it would be offered instead of the file.
  await discardRecoveryCopy(recoveryKey);
  if (!await openProjectFile(path, guard)) saver.changed();
}

export default {
  'file.openProject': { run: openProject },
  'file.closeProject': { run: closeProject },
  'file.close': { run: close },
  'file.closeAllProjects': { run: closeProject },
  'file.closeAllOtherProjects': { run: () => toast('info', t('Movri Video Editor keeps one project open at a time.')) },
  'file.save': { run: () => saveProject() },
  'file.saveAs': { run: saveProjectAs },
  'file.saveCopy': { run: saveCopy },
  'file.saveAll': { run: () => saveProject() },
  'file.revert': { run: revert },
  'file.linkMedia': opensDialog('link-media'),
  'file.makeOffline': opensDialog('make-offline'),
  'file.importFromMediaBrowser': { run: () => revealPanel('media-browser'), panel: 'media-browser' },
  'file.import': { run: (paths) => importFiles(Array.isArray(paths) ? paths.map(String) : undefined) },
  'file.properties.file': opensDialog('properties', { scope: 'file' }),
  'file.properties.selection': opensDialog('properties', { scope: 'selection' }),
  'file.projectSettings.general': opensDialog('project-settings', { pane: 'general' }),
  'file.projectSettings.scratchDisks': opensDialog('project-settings', { pane: 'scratch-disks' }),
  'file.projectSettings.ingest': opensDialog('project-settings', { pane: 'ingest' }),
  'file.projectManager': opensDialog('project-manager'),
  'edit.preferences': { dialog: 'preferences', run: (pane) => openDialog('preferences', { pane: typeof pane === 'string' ? pane : 'General' }) },
  'edit.keyboardShortcuts': opensDialog('keyboard-shortcuts'),
  'file.exit': { run: () => host.window.close() },
} satisfies Commands;
