import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import { isProjectFile, PROJECT_EXTENSION } from '../../../../src/core/project/endings';
import { underName } from '../../../../src/core/project/underName';
import { hostErrorMessage } from '../../../bridge/host';
import type { Editor } from '../../../model/saving/editor';
import { journalEntryText, projectFileText } from '../../../model/saving/projectFileText';
import type { OpenProject, SavedEditor } from '../../../model/saving/projectSaver';
import { ProjectSaver } from '../../../model/saving/projectSaver';
import { applyHeldEdits } from '../../../model/store/heldEdits';
import { ask } from '../../../ui';
import { host } from '../host/hostAdapter';
import { currentProject, projectCheckpoint } from '../store/edits';
import { endToast, setStatus, toast } from '../store/notices';
import { getState, set, subscribe } from '../store/store';
import { addRecent } from './recents';
import { updateWindowTitle } from './windowTitle';

interface TakenProject extends OpenProject {
  /** How often projects had been changed by then. */
  edits: number;
}

/** For dialogs. A name without an ending gets the first. */
export const projectFileFilters = () => [{ name: t('Movri Video Editor project'), extensions: ['corvel', 'movrivid'] }];

async function chooseFile({ path, saveDirectory, name }: Project): Promise<string | null> {
  const chosen = await host.dialog.save({
    title: t('Save Project As'),
    filters: projectFileFilters(),
    defaultPath: path ?? (saveDirectory ? `${saveDirectory.replace(/[/\\]+$/, '')}/` : '') + name + PROJECT_EXTENSION,
  });
  return chosen && !isProjectFile(chosen) ? chosen + PROJECT_EXTENSION : chosen;
}

/** What is open now, with everything that controls still hold. */
export function takeProject(): TakenProject | null {
  applyHeldEdits();
  const { dirty, recoveryKey } = getState();
  if (!recoveryKey) return null;
  const project = currentProject();
  const { session, edits } = projectCheckpoint();
  return { project, path: project.path, key: recoveryKey, dirty, opening: session, edits };
}

function tellSaved(taken: TakenProject, path: string, key: string, name: string): void {
  const now = projectCheckpoint();
  if (now.session !== taken.opening) return;
  const { project } = getState();
  const isNewer = now.edits !== taken.edits;
  const wasRenamed = isNewer && project.name !== taken.project.name;
  set({ project: { ...(wasRenamed ? project : underName(project, name)), path }, dirty: isNewer, recoveryKey: key });
  updateWindowTitle();
  setStatus(isNewer ? t('Saved {target}; newer changes remain unsaved', { target: path }) : t('Saved {target}', { target: path }));
}

let takeThumbnail: () => string | null = () => null;

/** Says where the small picture comes from that the list of projects shows. */
export const setThumbnailSource = (take: () => string | null): void => { takeThumbnail = take; };

/** What became of a project that was left while it was being stored. */
let left = { reason: '', isCopied: false };

/** Whether the person was told that something beside the save now under way failed: the list of recent files has the same disk. */
let wasWarned = false;

/** The notice of a save that failed, until one has succeeded. */
let complaint: string | undefined;

const editor: SavedEditor<TakenProject> = {
  // People by trade decide themselves when their file is written.
  savesInPauses: false,
  takeProject,
  chooseFile,
  projectSaved(taken, { path, key, name }) {
    tellSaved(taken, path, key, name);
    if (complaint) {
      endToast(complaint);
      complaint = undefined;
      toast('success', t('Saved {target}', { target: name }));
    }
    const isTold = wasWarned;
    wasWarned = false;
    addRecent(path, name, Object.keys(taken.project.sequences).length).catch((error: unknown) => {
      if (!isTold) toast('warning', t('Project saved, but recent files could not be updated.'), hostErrorMessage(error));
    });
  },
  copyKept: () => { left.isCopied = true; },
  thumbnail: async () => takeThumbnail(),
  complain(reason) {
    left.reason = reason;
    if (complaint) endToast(complaint);
    toast('error', t('Could not save the project.'), reason);
    complaint = getState().toasts.at(-1)?.id;
  },
  warn(message) {
    wasWarned = true;
    toast('warning', message);
  },
  ask,
};

/** Saves the open project with the workspace that it was edited in, and keeps recovery copies of it. */
export const saver = new ProjectSaver(editor, {
  journalEntryText,
  projectFileText(project, version) {
    const { workspace: id, layout } = getState();
    return projectFileText(project, version, { id, layout });
  },
});

/** Stores unsaved work of a project that is being left. Its notices go with it, so the answer says what didn't reach its file. */
export async function storeLeftProject(): ReturnType<Editor['autosave']> {
  const taken = takeProject();
  left = { reason: '', isCopied: false };
  await saver.autosave();
  const { reason, isCopied } = left;
  const kind = reason ? 'error' : 'info';
  if (!taken || (!reason && !isCopied)) return null;
  const { path, project: { name } } = taken;
  if (!isCopied) return { kind, text: `${t('Could not save the project.')} ${reason}` };
  if (path === null) return { kind, text: t('{name} has no file yet. You find it under Backups.', { name }) };
  return { kind, text: `${reason} ${t('Your changes to {name} are under Backups, and offered when you open it again.', { name })}`.trim() };
}

let last = projectCheckpoint();
subscribe(() => {
  const now = projectCheckpoint();
  const { session, edits } = last;
  last = now;
  if (now.session !== session) saver.rest();
  if (now.edits !== edits && getState().dirty) saver.changed();
});
