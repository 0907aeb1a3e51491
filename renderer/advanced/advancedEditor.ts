import { isUnfinished } from '../../src/core/export/exportJob';
import type { Project } from '../../src/core/model/project';
import { setHost } from '../bridge/host';
import type { Editor, HandedProject } from '../model/saving/editor';
import { applyHeldEdits } from '../model/store/heldEdits';
import { AdvancedScreen } from './AdvancedScreen';
import { createHostAdapter } from './core/host/hostAdapter';
import { confirmSaveChanges, installProject } from './core/project/projectFiles';
import { saver, storeLeftProject, takeProject as takeOpenProject } from './core/project/saver';
import { updateWindowTitle } from './core/project/windowTitle';
import { dispatch } from './core/registry/commands';
import { placeholderProject } from './core/store/appState';
import type { ProjectCheckpoint } from './core/store/edits';
import { currentProject, projectCheckpoint, replaceProject } from './core/store/edits';
import { getState, subscribe } from './core/store/store';
import './found';
import { followExports } from './media/export/frameServer';
import { followPreferences } from './media/followPreferences';
import { followCopies } from './media/ingest/editingCopies';
import { importFiles } from './media/ingest/importFiles';
import { ToastStack } from './shell/ToastStack';

setHost(createHostAdapter());
followExports();
followPreferences();
followCopies();

/** How the open project came in, and what was made of it here before anybody touched it. */
let arrived: { movri: Project['movri']; project: Project; at: ProjectCheckpoint } | undefined;

function open(handed: HandedProject): void {
  installProject(handed);
  arrived = { movri: handed.project.movri, project: currentProject(), at: projectCheckpoint() };
}

// What is learnt about its files before the first edit is no change of the film.
subscribe(() => {
  const { session, edits } = projectCheckpoint();
  if (arrived?.at.session === session && arrived.at.edits === edits) arrived.project = currentProject();
});

/** Whether two records hold the very same values, apart from one. */
function isSameBut(name: string, one: object = {}, other: object = {}): boolean {
  const [left, right] = [one, other].map((record): Readonly<Record<string, unknown>> => ({ ...record, [name]: null }));
  return Object.keys({ ...left, ...right }).every((key) => left![key] === right![key]);
}

/** Whether every step was taken back, which gives back the records that there were. The playhead may have moved. */
const isSameFilm = (one: Project, other: Project) => isSameBut('sequences', one, other)
  && Object.keys({ ...one.sequences, ...other.sequences }).every((id) => isSameBut('playhead', one.sequences[id], other.sequences[id]));

/** One that was only looked at, or put back as it was, goes back as it came: its main track stays magnetic in the simple editor. */
function takeProject(): HandedProject | null {
  const taken = takeOpenProject();
  const { session, edits } = projectCheckpoint();
  const isUntouched = taken && arrived?.at.session === session && (arrived.at.edits === edits || isSameFilm(taken.project, arrived.project));
  return isUntouched ? { ...taken, project: { ...taken.project, movri: arrived?.movri } } : taken;
}

/** The advanced editor, as the window around it sees it. */
export const advancedEditor = {
  Screen: AdvancedScreen,
  Notices: ToastStack,
  open,
  takeProject,
  unfinishedWork() {
    applyHeldEdits();
    const { dirty, exportJobs } = getState();
    return { unsaved: dirty, exports: exportJobs.filter(isUnfinished).length };
  },
  mayLeave: () => confirmSaveChanges(),
  autosave: storeLeftProject,
  journalNow: () => saver.copyNow(),
  takeMedia: async (paths: readonly string[]) => { await importFiles(paths); },
  askForExport: () => void dispatch('file.export.media'),
  close() {
    replaceProject(placeholderProject(), { recoveryKey: '' });
    updateWindowTitle();
  },
} satisfies Editor & Record<string, unknown>;
