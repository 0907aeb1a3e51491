/*
 * Renders the store's list of open dialogs, looking up each component in the registry by id and
 * falling back to a plain notice for an id that isn't registered.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { EditorDialog } from '../controls';
import { dialogRegistry } from '../core/registry/dialogs';
import { useApp } from '../core/store/useApp';
import { closeDialog } from '../core/store/windows';

/**
 * One object for all dialogs without props, so they get the same reference at each render.
 */
const NO_PROPS = {};

/** The open dialogs, the last one on top. Those below it keep their state. */
export function DialogHost() {
  const dialogs = useApp((state) => state.dialogs);
  // The entry's own key, not its position, ties a dialog to its state when others close.
  return dialogs.map(({ key, id, props = NO_PROPS }) => {
    const Dialog = dialogRegistry.get(id);
    const onClose = () => closeDialog(id);
    return Dialog ? <Dialog key={key} props={props} onClose={onClose} /> : <UnavailableDialog key={key} id={id} onClose={onClose} />;
  });
}

function UnavailableDialog({ id, onClose }: { id: string; onClose: () => void }) {
  return (
    <EditorDialog title={t('Not available')} cancelLabel={t('Close')} onClose={onClose}>
      <p><code>{id}</code> {t('has no dialog in this build.')}</p>
      <p className="mv-hint">{t('This is reported rather than hidden: the command is registered, its options surface is not built yet.')}</p>
    </EditorDialog>
  );
}
