import { t } from '../../../../packages/app-core/i18n/translator';
import type { ProjectSettings } from '../../../../src/core/model/project';
import { hostErrorMessage } from '../../../bridge/host';
import type { HandedProject } from '../../../model/saving/editor';
import { projectFileText } from '../../../model/saving/projectFileText';
import { mayStopComing } from '../../../model/saving/comingIntoFilm';
import { discardRecoveryCopy } from '../../../model/saving/recoveryCopies';
import { projectInFile } from '../../../model/saving/recoveryQuestion';
import { applyHeldEdits } from '../../../model/store/heldEdits';
import { ask } from '../../../ui';
import { host } from '../host/hostAdapter';
import { addSequence, currentProject, projectCheckpoint, replaceProject } from '../store/edits';
import { setStatus, toast } from '../store/notices';
import { getState } from '../store/store';
import type { ActionGuard } from './actionGuard';
import { actionGuard } from './actionGuard';
import { emptyProject } from './emptyProject';
import { tellLostFiles } from './lostFiles';
import { addRecent } from './recents';
import { saver } from './saver';
import { findSequencePreset } from './sequencePresets';
import { updateWindowTitle } from './windowTitle';

/** Shows a project that was handed over or found in a file. */
export function installProject({ project, path, key, dirty }: HandedProject): void {
  replaceProject({ ...project, path }, { dirty, recoveryKey: key });
  updateWindowTitle();
  tellLostFiles();
}

/** Keeps a copy beside the project's file: of the given text, else of what the file holds. */
async function backUp(text?: string): Promise<void> {
  const { project: { path }, prefs: { autoSave } } = getState();
  if (path === null) return;
  await host.project.backup(path, autoSave.maximumVersions, text).catch((error: unknown) => {
    toast('warning', t('No backup could be written beside the project.'), hostErrorMessage(error));
  });
}

/** Writes the project into its file, or into one that the person chooses. True when it is written. */
export async function saveProject(saveAs = false): Promise<boolean> {
  const { session } = projectCheckpoint();
  const isSaved = await saver.save(saveAs);
  if (!isSaved && projectCheckpoint().session !== session) {
    setStatus(t('Project changed while choosing the save location; save the current project again.'));
  }
  if (isSaved && getState().prefs.autoSave.saveBackupOnSave) void backUp();
  return isSaved;
}

export const saveProjectAs = (): Promise<boolean> => saveProject(true);

let question: { session: number; answer: Promise<number> } | undefined;

/** What becomes of the open project's changes, by the number of its button. Who is impatient is asked once. */
function askAboutChanges(session: number, name: string): Promise<number> {
  if (question?.session === session) return question.answer;
  const own = question = {
    session,
    answer: host.dialog.message({
      type: 'question',
      message: t('Save changes to {name}?', { name }),
      detail: t('Your changes will be lost if you do not save them.'),
      buttons: [t('Save'), t('Don\'t Save'), t('Cancel')],
      defaultId: 0,
    }).finally(() => { if (question === own) question = undefined; }),
  };
  return own.answer;
}

/** Asks about unsaved changes. True when the caller may go on: there are none, or they were saved or given up. */
export async function confirmSaveChanges(isCurrent = () => true): Promise<boolean> {
  applyHeldEdits();
  const { project: { name }, dirty, recoveryKey } = getState();
  if (!isCurrent() || !dirty) return isCurrent();
  const before = projectCheckpoint();
  const answer = await askAboutChanges(before.session, name);
  const isSame = () => isCurrent() && projectCheckpoint().session === before.session;
  if (!isSame()) return false;
  if (answer === 0) return await saveProject() && isSame() && !getState().dirty;
  if (answer !== 1 || projectCheckpoint().edits !== before.edits) return false;
  await discardRecoveryCopy(recoveryKey);
  // Should the project stay open after all, its changes are kept again in a while.
  saver.changed();
  return isSame();
}

/** Keeps a copy of unsaved work beside the earlier ones. The project stays unsaved. Answers the copy's path. */
export async function autoSaveProject(): Promise<string | null> {
  const { dirty, info, prefs: { autoSave } } = getState();
  if (!dirty || !autoSave.enabled) return null;
  try {
    const project = currentProject();
    const text = await projectFileText(project, info?.version ?? '1.0.0');
    const path = await host.project.autosave(project.name, text, Math.max(1, autoSave.maximumVersions));
    setStatus(t('Auto-saved {path}', { path }));
    if (autoSave.saveNextToProject) await backUp(text);
    return path;
  } catch (error) {
    toast('warning', t('Auto Save failed.'), hostErrorMessage(error));
    return null;
  }
}

/** Makes sure that another project may take this one's place: nothing comes into it any more, and its changes were saved or given up. Else null. */
export async function makeRoom(isCurrent?: () => boolean): Promise<ActionGuard | null> {
  // First of all: whatever comes changes the project.
  if (!await mayStopComing(ask, 'import', 'tool')) return null;
  const guard = actionGuard(isCurrent);
  return await confirmSaveChanges(guard.current) && guard.unchanged() ? guard : null;
}

/** Opens a file in place of the project, for whoever has asked about unsaved changes and holds a guard. */
export async function openProjectFile(path: string, guard: ActionGuard): Promise<boolean> {
  try {
    const found = await projectInFile(path, ask);
    if (!found || !guard.unchanged()) return false;
    installProject(found);
  } catch (error) {
    if (guard.unchanged()) toast('error', t('Could not open that project.'), hostErrorMessage(error));
    return false;
  }
  const { name } = getState().project;
  setStatus(t('Opened {name}', { name }));
  await addRecent(path, name).catch((error: unknown) => {
    toast('warning', t('Project opened, but recent files could not be updated.'), hostErrorMessage(error));
  });
  return true;
}

/** Asks about unsaved changes, then opens a file. */
export async function openProjectChecked(path: string): Promise<boolean> {
  const guard = await makeRoom();
  return guard !== null && openProjectFile(path, guard);
}

export interface NewProjectOptions {
  /** The folder that its first save proposes. */
  directory?: string;
  renderer?: ProjectSettings['rendererOverride'];
  /** Whether the project is still wanted. */
  isCurrent?: () => boolean;
}

/** Begins a project, with a first sequence where a preset says what it is like. */
export async function startNewProject(
  name?: string, sequencePresetId?: string, { directory, renderer, isCurrent }: NewProjectOptions = {},
): Promise<boolean> {
  if (!await makeRoom(isCurrent)) return false;
  const project = emptyProject(name);
  if (directory) project.saveDirectory = directory;
  if (renderer) project.settings.rendererOverride = renderer;
  replaceProject(project);
  const preset = sequencePresetId === undefined ? undefined : findSequencePreset(sequencePresetId);
  if (preset) addSequence(t('Sequence 01'), preset.settings);
  updateWindowTitle();
  return true;
}
