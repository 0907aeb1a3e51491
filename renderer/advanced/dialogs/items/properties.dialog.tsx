/*
 * Shows the facts about one project item as a table, or a hint when there are none. The item is
 * the one meantItem derives from the dialog's props, and itemProperties supplies the pairs of
 * field and value that become rows.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { itemProperties } from '../../../model/housekeeping/itemProperties';
import { EditorDialog, fieldTitle } from '../../controls';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { meantItem } from '../../core/commands/subjects';
import { useApp } from '../../core/store/useApp';
import './items.css';

/**
 * Numbers are grouped as the locale does it, so 1920 reads 1,920 in English. Only a missing value
 * becomes a dash: zero and an empty text are shown as they are.
 */
const valueText = (value: string | number | undefined): string => (typeof value === 'number' ? value.toLocaleString() : value ?? '—');

const PropertiesDialog: DialogView = ({ props, onClose }) => {
  const project = useApp((state) => state.project);
  // The selector returns an id and not an object, so a store change redraws the table through it
  // only when another item is meant.
  const facts = itemProperties(project, useApp(() => meantItem(props)?.id) ?? '');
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
