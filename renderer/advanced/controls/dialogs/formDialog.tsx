import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { EditResult } from '../../../model/timeline/edit';
import type { DialogView } from '../../core/registry/dialogs';
import type { DialogEntry } from '../../core/state/notices';
import { mutate } from '../../core/store/edits';
import { setStatus, toast } from '../../core/store/notices';
import { Form } from '../form/Form';
import type { FormRows } from '../form/rows';
import { useFormValues } from '../form/useFormValues';
import type { EditorDialogProps } from './EditorDialog';
import { EditorDialog } from './EditorDialog';

type Props = NonNullable<DialogEntry['props']>;
type Of<Values, Result> = Result | ((values: Values) => Result);

interface FormDialogBase<Values> extends Pick<EditorDialogProps, 'confirmLabel' | 'width'> {
  title: Of<Values, string>;
  /** What is edited: it stands behind the title. */
  subject?(values: Values): string;
  /** The first values, from the state and from what the opener gave; or the sentence that says why there is nothing to edit. */
  values(props: Props): Values | string;
  /** Rows that depend on what the dialog was opened with are made by a function, once. */
  rows: FormRows<Values> | ((first: Values, props: Props) => FormRows<Values>);
  /** What turns OK off. */
  confirmDisabled?(values: Values): boolean;
}

/** OK is one step that can be undone. */
interface Editing<Values> extends FormDialogBase<Values> {
  /** Names the step. */
  undo: Of<Values, string>;
  /** As for `mutate`: false leaves no trace. The first warning of an `EditResult` is told. */
  edit(project: Project, sequence: Sequence | null, values: Values, props: Props): unknown;
  /** What a notice says once it is done. */
  done?(values: Values): string;
}

/** OK does something else. */
interface Confirming<Values> extends FormDialogBase<Values> {
  confirm(values: Values, props: Props): void;
}

export type FormDialog<Values> = Editing<Values> | Confirming<Values>;

const resolve = <Values, Result extends string>(of: Of<Values, Result>, values: Values) => (typeof of === 'function' ? of(values) : of);

/** "Timecode — Talk.mp4" */
export const titleFor = (title: string, subject?: string): string => (subject ? t('{title} — {subject}', { title, subject }) : title);

/** A dialog made of rows over a record. */
export function formDialog<Values extends object>(dialog: FormDialog<Values>): DialogView {
  function Filled({ first, props, onClose }: { first: Values; props: Props; onClose: () => void }) {
    const [rows] = useState(() => (typeof dialog.rows === 'function' ? dialog.rows(first, props) : dialog.rows));
    const form = useFormValues(first);
    const { values } = form;
    const confirm = () => {
      if ('confirm' in dialog) {
        dialog.confirm(values, props);
        return;
      }
      let warning: string | undefined;
      const isStep = mutate(resolve(dialog.undo, values), (project, sequence) => {
        const result = dialog.edit(project, sequence, values, props);
        [warning] = ((result || {}) as Partial<EditResult>).warnings ?? [];
        return result;
      });
      if (warning !== undefined) toast('warning', warning);
      else if (!isStep) setStatus(t('Nothing was changed.'));
      else if (dialog.done) toast('success', dialog.done(values));
    };
    return (
      <EditorDialog
        title={titleFor(resolve(dialog.title, values), dialog.subject?.(values))} onClose={onClose} onConfirm={confirm} confirmDisabled={dialog.confirmDisabled?.(values)}
        confirmLabel={dialog.confirmLabel} width={dialog.width}
      >
        <Form rows={rows} {...form} />
      </EditorDialog>
    );
  }

  return function FormDialogView({ props, onClose }) {
    const [first] = useState(() => dialog.values(props));
    if (typeof first !== 'string') return <Filled first={first} props={props} onClose={onClose} />;
    return <EditorDialog title={typeof dialog.title === 'string' ? dialog.title : ''} cancelLabel={t('Close')} onClose={onClose}>{first}</EditorDialog>;
  };
}
