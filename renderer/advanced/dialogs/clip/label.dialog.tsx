import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import { Button, Icon } from '../../../ui';
import { EditorDialog, titleFor } from '../../controls';
import { focusedItems, namesOf, selectedClips, selectedItems } from '../../core/commands/subjects';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { changeSelectedClips } from './selectedClips';
import './label.css';

/** Gives the selected items a label, or the selected clips. */
const applyLabel = (id: string) => mutate(t('Label'), ({ items }, sequence) => {
  const itemIds = focusedItems();
  if (!itemIds?.length) changeSelectedClips(sequence, (clip) => { clip.label = id; });
  else for (const itemId of itemIds) if (items[itemId]) items[itemId].label = id;
});

/** The label that all of them have, if it is one. A clip without its own has that of its item. */
function presentLabel(): string | undefined {
  const { items } = getState().project;
  const labels = focusedItems()?.length ? selectedItems().map(({ label }) => label) : selectedClips().map(({ label, itemId }) => label ?? items[itemId ?? '']?.label);
  return labels.every((label) => label === labels[0]) ? labels[0] : undefined;
}

/** Pictures have the names of their sounds. */
const differingNames = (clips: readonly Clip[]): Clip[] => [...new Map(clips.map((clip) => [clip.name, clip])).values()];

const LabelDialog: DialogView = ({ onClose }) => {
  const [subject] = useState(() => namesOf(focusedItems()?.length ? selectedItems() : differingNames(selectedClips())));
  const labels = useApp(({ project }) => project.settings.labels);
  const present = useApp(presentLabel);
  return (
    <EditorDialog title={titleFor(t('Label'), subject)} cancelLabel={t('Close')} onClose={onClose}>
      <div className="label-choices">
        {labels.map(({ id, name, color }) => (
          <Button key={id} size="sm" pressed={id === present} style={{ borderColor: color }} onClick={() => applyLabel(id)}>
            <i style={{ background: color }} />{name}{id === present && <Icon name="check" size={14} />}
          </Button>
        ))}
      </div>
    </EditorDialog>
  );
};

export default { label: LabelDialog } satisfies DialogViews;
