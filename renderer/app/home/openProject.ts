import { t } from '../../../packages/app-core/i18n/translator';
import { PROJECT_EXTENSION, projectEnding } from '../../../src/core/project/endings';
import { hostErrorMessage } from '../../bridge/host';
import type { HandedProject } from '../../model/saving/editor';
import { projectInFile } from '../../model/saving/recoveryQuestion';
import { ask } from '../../ui';
import { expectAdvancedEditor, openInEditor } from '../shell/editors';
import { simpleStore } from '../store/simpleStore';

let lastAsked = 0;

/**
 * Opens what is found, in the editor that it remembers. False when there is nothing, when it fails, which is told, and when it
 * comes from a slow disk after the person has turned to another project.
 */
export async function tryToOpen(find: () => Promise<HandedProject | null>): Promise<boolean> {
  const asked = ++lastAsked;
  const { opening } = simpleStore;
  try {
    const handed = await find();
    const isOvertaken = asked !== lastAsked || (simpleStore.opening !== opening && simpleStore.get().screen === 'editor');
    if (!handed || isOvertaken) return false;
    await openInEditor(handed);
    return true;
  } catch (error) {
    simpleStore.toast('error', t('This project could not be opened: {reason}', { reason: hostErrorMessage(error) }));
    return false;
  }
}

/** `makeRoom` follows once the file was read, right before its project takes the place of the open one. */
export function openProject(path: string, makeRoom?: () => Promise<void>): Promise<boolean> {
  if (projectEnding(path) === PROJECT_EXTENSION) expectAdvancedEditor();
  return tryToOpen(async () => {
    const found = await projectInFile(path, ask);
    if (found) await makeRoom?.();
    return found;
  });
}
