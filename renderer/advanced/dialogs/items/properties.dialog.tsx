import { t } from '../../../../packages/app-core/i18n/translator';
import { itemProperties } from '../../../model/housekeeping/itemProperties';
import { findClip } from '../../../model/timeline/lookup';
import { EditorDialog, fieldTitle } from '../../controls';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { meantItem } from '../../core/commands/subjects';
import { activeOf } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import './items.css';

const valueText = (value: string | number | undefined): string => (typeof value === 'number' ? value.toLocaleString() : value ?? '—');

/** `clipId`: the clip whose item is shown. Without it the selected item is that is meant. */
const PropertiesDialog: DialogView = ({ props, onClose }) => {
  const { clipId } = props;
  const project = useApp((state) => state.project);
  const selected = useApp(() => meantItem(props));
  const sequence = activeOf(project);
  const clip = typeof clipId === 'string' && sequence ? findClip(sequence, clipId) : undefined;
  const facts = itemProperties(project, (clip ? clip.itemId : selected?.id) ?? '');
  return (
    <EditorDialog title={t('Properties')} cancelLabel={t('Close')} onClose={onClose}>
      {facts ? (
        <table className="item-facts">
          <tbody>
            {Object.entries(facts).map(([field, value]) => <tr key={field}><th scope="row">{fieldTitle(field)}</th><td dir="auto">{valueText(value)}</td></tr>)}
          </tbody>
        </table>
      ) : t('Select a project item.')}
    </EditorDialog>
  );
};

export default { properties: PropertiesDialog } satisfies DialogViews;
