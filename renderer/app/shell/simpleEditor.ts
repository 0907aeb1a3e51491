import { t } from '../../../packages/app-core/i18n/translator';
import type { Editor, HandedProject } from '../../model/saving/editor';
import { seqOf } from '../../model/simple/lanes';
import { newProject } from '../../model/simple/project';
import { addToTimeline, putDownLate } from '../editing/addToTimeline';
import { sendEditorEvent } from '../editing/events';
import { itemsForFilm } from '../editing/importPaths';
import { hasUnkeptVoice, keepVoice } from '../editor/voiceRecorder';
import { simpleStore } from '../store/simpleStore';

type Ask = () => Promise<boolean>;
let askAboutChanges: Ask | undefined;

/** The simple editor's screen says how a person is asked about unsaved changes. Answers the end of that. */
export function setLeavingQuestion(question: Ask): () => void {
  askAboutChanges = question;
  return () => { if (askAboutChanges === question) askAboutChanges = undefined; };
}

/** The other editor goes on where the person is in the film. */
function atPlayhead(handed: HandedProject): HandedProject {
  const { project } = handed;
  const sequence = seqOf(project);
  const { playhead } = simpleStore.get();
  return { ...handed, project: { ...project, sequences: { ...project.sequences, [sequence.id]: { ...sequence, playhead } } } };
}

/** The simple editor, as the window around it sees it. */
export const simpleEditor: Editor = {
  open: ({ project, path, key, dirty }) => simpleStore.open(project, path, { key, dirty }),
  takeProject: () => {
    const taken = simpleStore.takeProject();
    return taken && atPlayhead(taken);
  },
  unfinishedWork: () => {
    simpleStore.applyPendingEdits();
    return { unsaved: simpleStore.get().dirty || hasUnkeptVoice(), exports: 0 };
  },
  mayLeave: async () => !simpleEditor.unfinishedWork().unsaved || !askAboutChanges || askAboutChanges(),
  // It tells by itself what goes wrong.
  autosave: () => simpleStore.autosave().then(() => null),
  journalNow: () => {
    simpleStore.journalNow();
    // The window stays as long as the person is asked.
    if (hasUnkeptVoice()) void keepVoice().then(simpleStore.journalNow);
  },
  takeMedia: async (paths, step) => {
    const { project, startShape } = simpleStore.get();
    if (!project) simpleStore.open(newProject(t('Untitled project'), startShape ?? '16:9'), null);
    const { opening } = simpleStore;
    const items = await itemsForFilm(paths);
    if (simpleStore.opening === opening) putDownLate(() => addToTimeline(items, step));
  },
  askForExport: () => sendEditorEvent('vyk:export'),
};
