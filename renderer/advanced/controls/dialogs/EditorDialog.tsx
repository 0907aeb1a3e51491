import type { ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, Dialog } from '../../../ui';
import { tellFailure } from '../../core/store/notices';
import './dialogs.css';

export interface EditorDialogProps {
  title: string;
  children?: ReactNode;
  /** Takes the dialog off the stack, as its view was given it. */
  onClose(): void;
  /** Runs first when the person cancels. */
  onCancel?(): void;
  /** Without it there is nothing to confirm, and the one button closes. What it throws is told, and the dialog stays. */
  onConfirm?(): void;
  confirmLabel?: string;
  cancelLabel?: string;
  confirmDisabled?: boolean;
  /** False leaves Enter to the focused control. */
  enterConfirms?: boolean;
  /** False: the dialog stays after the confirm and closes itself, once the work that it waits for is done. */
  closeOnConfirm?: boolean;
  /** False: a press beside the dialog doesn't cancel it. */
  closesBeside?: boolean;
  /** Pixels. */
  width?: number;
  /** At the left end of the buttons. */
  extraFooter?: ReactNode;
}

/** The frame of a dialog, with its buttons. Enter confirms wherever the focus is, Escape cancels. */
export function EditorDialog({
  title, children, onClose, onCancel, onConfirm, confirmLabel = t('OK'), cancelLabel = t('Cancel'), confirmDisabled = false,
  enterConfirms = true, closeOnConfirm = true, closesBeside, width = 440, extraFooter,
}: EditorDialogProps) {
  const cancel = () => {
    onCancel?.();
    onClose();
  };
  const confirm = () => {
    try {
      onConfirm?.();
    } catch (error) {
      tellFailure(title, error);
      return;
    }
    if (closeOnConfirm) onClose();
  };
  return (
    <Dialog
      open title={title} width={width} closesBeside={closesBeside} onClose={cancel}
      onConfirm={onConfirm && enterConfirms && !confirmDisabled ? confirm : undefined}
      actions={(
        <>
          {extraFooter && <div className="dialog__extra">{extraFooter}</div>}
          <Button variant={onConfirm ? 'ghost' : 'secondary'} onClick={cancel}>{cancelLabel}</Button>
          {onConfirm && <Button variant="primary" disabled={confirmDisabled} onClick={confirm}>{confirmLabel}</Button>}
        </>
      )}
    >
      {children}
    </Dialog>
  );
}
