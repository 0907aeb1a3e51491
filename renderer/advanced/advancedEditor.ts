import { isUnfinished } from '../../src/core/export/exportJob';
import type { ProjectModeInfo } from '../../src/core/model/project';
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
import { projectCheckpoint, replaceProject } from './core/store/edits';
import { getState } from './core/store/store';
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

/** How the open project came in. */
let arrived: { movri?: ProjectModeInfo; at: ProjectCheckpoint } | undefined;

function open(handed: HandedProject): void {
  installProject(handed);
  arrived = { movri: handed.project.movri, at: projectCheckpoint() };
}

/** One that was only looked at goes back as it came: its main track stays magnetic in the simple editor. */
function takeProject(): HandedProject | null {
  const taken = takeOpenProject();
  const { session, edits } = projectCheckpoint();
  const isUntouched = arrived?.at.session === session && arrived.at.edits === edits;
  return taken && isUntouched ? { ...taken, project: { ...taken.project, movri: arrived?.movri } } : taken;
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
