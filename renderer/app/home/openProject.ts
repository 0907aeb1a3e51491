import { t } from '../../../packages/app-core/i18n/translator';
import { PROJECT_EXTENSION, projectEnding } from '../../../src/core/project/endings';
import { hostErrorMessage } from '../../bridge/host';
import type { HandedProject } from '../../model/saving/editor';
import { projectInFile } from '../../model/saving/recoveryQuestion';
import { ask } from '../../ui';
import { expectAdvancedEditor, openInEditor } from '../shell/editors';
import { simpleStore } from '../store/simpleStore';

/** Opens what is found, in the editor that it remembers. False when there is nothing, or when it fails, which is told. */
export async function tryToOpen(find: () => Promise<HandedProject | null>): Promise<boolean> {
  try {
    const handed = await find();
    if (handed) await openInEditor(handed);
    return handed !== null;
  } catch (error) {
    simpleStore.toast('error', t('This project could not be opened: {reason}', { reason: hostErrorMessage(error) }));
    return false;
  }
}

export function openProject(path: string): Promise<boolean> {
  if (projectEnding(path) === PROJECT_EXTENSION) expectAdvancedEditor();
  return tryToOpen(() => projectInFile(path, ask));
}
