import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../../src/core/model/project';
import { listOfflineItems } from '../../../../model/housekeeping/offlineItems';
import { showsFile } from '../../../../model/housekeeping/sourceItem';
import { classes, Toolbar } from '../../../../ui';
import { commandExists, dispatch } from '../../../core/registry/commands';
import { useApp } from '../../../core/store/useApp';
import { relinkItem } from '../../../media/ingest/itemFiles';
import { wordTool } from '../wordTool';

const command = (id: string, label: string) => (commandExists(id) ? [wordTool(label, () => void dispatch(id))] : []);

interface StatusLineProps {
  project: Project;
  /** How many items are listed. */
  children: number;
  /** The one that is selected, if it is one. */
  itemId?: string;
}

/** How much there is, and what can be done to a selected item. */
export function StatusLine({ project, children, itemId }: StatusLineProps) {
  const lost = useApp((state) => state.lostFiles);
  const count = listOfflineItems(project, lost).length;
  const item = project.items[itemId ?? ''];
  return (
    <Toolbar
      label={t('Selected item')} className="browse-foot" items={[
        { key: 'items', control: <span>{t('{children} item(s)', { children })}</span>, keep: true },
        { key: 'offline', control: <span className={classes(count > 0 && 'is-offline')}>{t('{count} offline', { count })}</span>, keep: true },
        'space',
        ...itemId === undefined ? [] : [
          // Bins, sequences and merged clips have no file that another could take the place of.
          ...item && showsFile(item) ? [wordTool(t('Link Media…'), () => void relinkItem(itemId))] : [],
          ...command('clip.modify.interpretFootage', t('Interpret Footage…')),
          ...command('file.properties.selection', t('Properties…')),
        ],
      ]}
    />
  );
}
