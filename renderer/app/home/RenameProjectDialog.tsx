/*
 * Asks for a project's new name and has the main process rename it. The outer component decides
 * whether there is a dialog at all, and the inner one holds the typed text and runs the request.
 * After a success the recent list is refreshed before the dialog closes.
 */
import { useRef, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { RecentProject } from '../../../src/core/model/settings';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { Button, Dialog, TextField } from '../../ui';
import { useApp } from '../shell/appInfo';
import { simpleStore } from '../store/simpleStore';
import { refreshRecent } from './duplicateProject';

interface RenameProjectDialogProps {
  /** The project to rename, or null while the dialog is closed. */
  row: RecentProject | null;
  onClose(): void;
}

export function RenameProjectDialog({ row, onClose }: RenameProjectDialogProps) {
  // The path as key gives another project a fresh dialog, so the field starts with that project's
  // name and not with text typed for the last one.
  return row && <OpenDialog key={row.path} row={row} onClose={onClose} />;
}

function OpenDialog({ row, onClose }: RenameProjectDialogProps & { row: RecentProject }) {
  const app = useApp();
  const [typed, setTyped] = useState(row.name);
  // A ref changes at once, while state would wait for the next render and let a quick second Enter
  // through.
  const isAtWork = useRef(false);
  const rename = async () => {
    const name = typed.trim();
    // A second press would find the new name taken.
    if (!name || isAtWork.current) return;
    isAtWork.current = true;
    try {
      await invokeMain('project:rename', { path: row.path, name });
      await refreshRecent(app);
      onClose();
    } catch (error) {
      // The dialog stays open with the typed text, so another name can be tried.
      simpleStore.toast('error', hostErrorMessage(error));
    } finally {
      // Released after a failure too, or no further attempt would get through.
      isAtWork.current = false;
    }
  };
  return (
    <Dialog
      open title={t('Rename project')} onClose={onClose}
      actions={(
        <>
          <Button variant="ghost" onClick={onClose}>{t('Cancel')}</Button>
          <Button variant="primary" onClick={() => void rename()}>{t('Rename')}</Button>
        </>
      )}
    >
      <TextField
        label={t('Name')} value={typed} onChange={(event) => setTyped(event.target.value)}
        onKeyDown={(event) => { if (event.key === 'Enter') void rename(); }}
      />
    </Dialog>
  );
}
