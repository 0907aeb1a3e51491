import type { Project } from '../../../src/core/model/project';
import { setHost } from '../../bridge/host';
import type { Answers, PretendedMain } from '../../bridge/testing';
import { pretendMain } from '../../bridge/testing';
import { createHostAdapter } from './host/hostAdapter';
import { replaceProject } from './store/edits';

/** What the editor tells and asks by itself. */
const USUAL: Answers = {
  'sx:window.setTitle': () => null, 'sx:window.setDocumentEdited': () => null, 'sx:project.setRecents': () => null, 'project:autosave': () => true,
  'project:discardAutosave': () => true,
};

/** A film for tests of panels, dialogs and commands, over a main process that answers what is given. */
export function openForTest(project: Project, answers: Answers = {}): PretendedMain {
  const main = pretendMain({ ...USUAL, ...answers });
  setHost(createHostAdapter());
  replaceProject(project);
  return main;
}
