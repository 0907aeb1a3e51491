/*
 * Lists the entries of SHORTCUTS, each with its action and its keys, translated while the dialog
 * is drawn. The keys also tell React the rows apart, so each entry needs keys of its own.
 */
import { t, translateValue } from '../../../../packages/app-core/i18n/translator';
import { Button, Dialog } from '../../../ui';
import { SHORTCUTS } from '../../editing/shortcuts';

export function ShortcutsDialog({ open, onClose }: { open: boolean; onClose(): void }) {
  return (
    <Dialog
      open={open} title={t('Keyboard shortcuts')} width={720} onClose={onClose}
      actions={<Button variant="primary" onClick={onClose}>{t('Close')}</Button>}
    >
      <dl className="editor-shortcuts">
        {SHORTCUTS.map(({ keys, action }) => (
          <div key={keys}>
            <dt>{translateValue(action)}</dt>
            <dd><kbd className="mv-kbd">{translateValue(keys)}</kbd></dd>
          </div>
        ))}
      </dl>
    </Dialog>
  );
}
