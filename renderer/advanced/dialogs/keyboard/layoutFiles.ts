import { t } from '../../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../../bridge/host';
import { host } from '../../core/host/hostAdapter';
import type { KeyboardLayout } from '../../core/keys/keyboardLayout';
import { parseKeyboardLayout, serializeKeyboardLayout } from '../../core/keys/keyboardLayout';
import { tellFailure, toast } from '../../core/store/notices';
import { set } from '../../core/store/store';

const filters = [{ name: t('Movri keyboard layout'), extensions: ['corvelkeys', 'json'] }];

export async function exportLayout(layout: KeyboardLayout): Promise<void> {
  try {
    const path = await host.dialog.save({ title: t('Export Keyboard Layout'), defaultPath: `${layout.name}.corvelkeys`, filters });
    if (!path) return;
    await host.project.write(path, serializeKeyboardLayout(layout));
    toast('success', t('Keyboard layout exported.'));
  } catch (error) {
    tellFailure('keyboard-shortcuts', error);
  }
}

/** A layout out of a file that the person chooses. */
export async function importLayout(): Promise<KeyboardLayout | undefined> {
  try {
    const [path] = await host.dialog.open({ title: t('Import Keyboard Layout'), filters });
    if (!path) return undefined;
    const layout = parseKeyboardLayout(await host.project.read(path));
    toast('success', t('Keyboard layout imported.'));
    return layout;
  } catch (error) {
    toast('error', t('Could not read that layout.'), hostErrorMessage(error));
    return undefined;
  }
}

/** From now on these keys count. They do so tomorrow too, once they are written. */
export async function applyLayout(shortcuts: KeyboardLayout): Promise<void> {
  set({ shortcuts });
  try {
    await host.shortcuts.save(shortcuts);
    toast('success', t('Keyboard layout "{name}" saved.', { name: shortcuts.name }));
  } catch (error) {
    toast('error', t('The keyboard layout holds until you close the program: it could not be saved.'), hostErrorMessage(error));
  }
}
