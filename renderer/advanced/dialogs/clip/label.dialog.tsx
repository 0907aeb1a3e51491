import { t } from '../../../../packages/app-core/i18n/translator';
import { Button } from '../../../ui';
import { EditorDialog } from '../../controls';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { changeSelectedClips } from './selectedClips';
import './label.css';

/** Gives the selected clips and items a label. */
const applyLabel = (id: string) => mutate(t('Label'), ({ items }, sequence) => {
  changeSelectedClips(sequence, (clip) => { clip.label = id; });
  for (const itemId of getState().selection.itemIds) if (items[itemId]) items[itemId].label = id;
});

const LabelDialog: DialogView = ({ onClose }) => {
  const labels = useApp(({ project }) => project.settings.labels);
  return (
    <EditorDialog title={t('Label')} cancelLabel={t('Close')} onClose={onClose}>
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
