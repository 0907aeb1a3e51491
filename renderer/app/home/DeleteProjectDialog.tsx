/*
 * Asks before a project goes to the bin, then has the main process move it and refreshes the
 * recent list. The parent opens the dialog by passing a row and closes it by passing null; the
 * platform decides the wording.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import type { RecentProject } from '../../../src/core/model/settings';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { Button, Dialog } from '../../ui';
import { useApp } from '../shell/appInfo';
import { simpleStore } from '../store/simpleStore';
import { refreshRecent } from './duplicateProject';

/** Each desktop calls it by its own name. */
const wordsFor = (platform: string, name: string) => (platform === 'win32' ? {
  title: t('Move to the Recycle Bin?'),
  text: t('"{name}" goes to the Recycle Bin. Its versions stay in Backups, and your videos are not touched.', { name }),
  move: t('Move to Recycle Bin'),
} : {
  title: t('Move to the trash?'),
  text: t('"{name}" goes to the trash. Its versions stay in Backups, and your videos are not touched.', { name }),
  move: t('Move to trash'),
});

interface DeleteProjectDialogProps {
  /** The project to move to the bin, or null while the dialog is closed. */
  row: RecentProject | null;
  onClose(): void;
}

export function DeleteProjectDialog({ row, onClose }: DeleteProjectDialogProps) {
  const app = useApp();
  // This return has to stay below useApp, because hooks must run in the same order on every
  // render.
  if (!row) return null;
  const { title, text, move } = wordsFor(app.info.platform, row.name);
  const moveToBin = async () => {
    // Closing first takes the button away before the request starts, so it can't be pressed twice.
    // The row is still at hand here, as this function keeps the one it was rendered with.
    onClose();
    try {
      await invokeMain('project:trash', row.path);
      // Another film may have come into the list meanwhile.
      await refreshRecent(app);
    } catch (error) {
      // The dialog is closed by now, so a toast tells of the failure.
      simpleStore.toast('error', hostErrorMessage(error));
    }
  };
  return (
    <Dialog
      open tone="danger" title={title} onClose={onClose}
      actions={(
        <>
          <Button variant="ghost" onClick={onClose}>{t('Cancel')}</Button>
          <Button variant="danger" onClick={() => void moveToBin()}>{move}</Button>
        </>
      )}
    >
      {text}
    </Dialog>
  );
}
