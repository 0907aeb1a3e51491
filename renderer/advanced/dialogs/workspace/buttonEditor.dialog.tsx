/*
 * Lets the user pick the buttons of the monitor transport and their order. The component works on
 * a draft list of ids: ticks, moves and the reset change just this draft, and confirming writes a
 * copy of it to the monitor settings. The rows keep the fixed order of the labels, so a button's
 * place shows as a number beside it.
 */
import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { EditorIconName } from '../../../ui';
import { Button, Checkbox, EditorIcon } from '../../../ui';
import { EditorDialog } from '../../controls';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { initialMonitor } from '../../core/state/monitors';
import { changeMonitor } from '../../core/store/monitors';
import { getState } from '../../core/store/store';
import './buttonEditor.css';

/** By the ids that the monitors' settings list. */
const transportButtonLabels = Object.entries({
  'mark-in': t('Mark In'),
  'mark-out': t('Mark Out'),
  'go-to-in': t('Go to In'),
  'go-to-out': t('Go to Out'),
  'step-back': t('Step Back'),
  play: t('Play/Stop'),
  'step-forward': t('Step Forward'),
  'play-in-to-out': t('Play In to Out'),
  loop: t('Loop'),
  'add-marker': t('Add Marker'),
  insert: t('Insert'),
  overwrite: t('Overwrite'),
  'export-frame': t('Export Frame'),
  'safe-margins': t('Safe Margins'),
  multicam: t('Toggle Multi-Camera View'),
  comparison: t('Comparison View'),
});

/** The list with the entry at another place; the same one where there is no such place. */
function moved(list: readonly string[], from: number, to: number): readonly string[] {
  // An index outside the list, such as -1, reads as undefined.
  const entry = list[from];
  // `to` counts in the list without the entry, so the entry ends up exactly there: moving 0 to 1
  // in a, b, c leaves b, c and then gives b, a, c. Returning the same list leaves React's state
  // unchanged.
  return entry === undefined || list[to] === undefined ? list : list.toSpliced(from, 1).toSpliced(to, 0, entry);
}

const ButtonEditorDialog: DialogView = ({ onClose }) => {
  // Read once when the dialog opens; later changes in the store don't reach the draft.
  const [ids, setIds] = useState<readonly string[]>(getState().monitor.transportButtons);
  // Needs no check for the first and last button, because `moved` ignores a target outside the
  // list.
  const drawMove = (icon: EditorIconName, label: string, from: number, to: number) => (
    <Button variant="ghost" size="sm" className="mv-btn--icon" aria-label={label} tip={label} onClick={() => setIds(moved(ids, from, to))}>
      <EditorIcon name={icon} size={12} />
    </Button>
  );
  return (
    <EditorDialog
      title={t('Button Editor')} onClose={onClose}
      onConfirm={() => changeMonitor({ transportButtons: [...ids] })}
      extraFooter={<Button variant="ghost" onClick={() => setIds(initialMonitor().transportButtons)}>{t('Reset Layout')}</Button>}
    >
      <p>{t('Pick the buttons the monitor transport shows, and their order.')}</p>
      <ul className="button-editor">
        {transportButtonLabels.map(([id, label]) => {
          // -1 means hidden: no number and no arrows. Ticking appends the id, so a button that is
          // unticked and ticked again goes to the end.
          const at = ids.indexOf(id);
          return (
            <li key={id}>
              <Checkbox label={label} checked={at >= 0} onChange={(isShown) => setIds(isShown ? [...ids, id] : ids.filter((other) => other !== id))} />
              {at >= 0 && <><span>{at + 1}</span>{drawMove('arrow-up', t('Move up'), at, at - 1)}{drawMove('arrow-down', t('Move down'), at, at + 1)}</>}
            </li>
          );
        })}
      </ul>
    </EditorDialog>
  );
};

export default { 'button-editor': ButtonEditorDialog } satisfies DialogViews;
