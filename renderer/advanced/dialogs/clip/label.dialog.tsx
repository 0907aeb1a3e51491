import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import { Button } from '../../../ui';
import { EditorDialog, titleFor } from '../../controls';
import { focusedItems, namesOf, selectedClips, selectedItems } from '../../core/commands/subjects';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { mutate } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { changeSelectedClips } from './selectedClips';
import './label.css';

/** Gives the selected items a label, or the selected clips. */
const applyLabel = (id: string) => mutate(t('Label'), ({ items }, sequence) => {
  const itemIds = focusedItems();
  if (!itemIds?.length) changeSelectedClips(sequence, (clip) => { clip.label = id; });
  else for (const itemId of itemIds) if (items[itemId]) items[itemId].label = id;
});

/** Pictures have the names of their sounds. */
const differingNames = (clips: readonly Clip[]): Clip[] => [...new Map(clips.map((clip) => [clip.name, clip])).values()];

const LabelDialog: DialogView = ({ onClose }) => {
  const [subject] = useState(() => namesOf(focusedItems()?.length ? selectedItems() : differingNames(selectedClips())));
  const labels = useApp(({ project }) => project.settings.labels);
  return (
    <EditorDialog title={titleFor(t('Label'), subject)} cancelLabel={t('Close')} onClose={onClose}>
      <div className="label-choices">
        {labels.map(({ id, name, color }) => (
          <Button key={id} size="sm" style={{ borderColor: color }} onClick={() => applyLabel(id)}>
            <i style={{ background: color }} />{name}
          </Button>
        ))}
      </div>
    </EditorDialog>
  );
};

export default { label: LabelDialog } satisfies DialogViews;
