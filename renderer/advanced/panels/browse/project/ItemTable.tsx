import { useMemo } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../../src/core/model/project';
import { setDragData } from '../../../core/dragData';
import { setSelection } from '../../../core/store/selection';
import { set } from '../../../core/store/store';
import { useApp } from '../../../core/store/useApp';
import { openContextMenu } from '../../../core/store/windows';
import type { TableColumn } from '../table/DataTable';
import { DataTable } from '../table/DataTable';
import type { ItemFacts } from './columns';
import { projectListColumns } from './columns';
import { dropOnBin } from './dropOnBin';
import { openItem } from './openItem';

/** Narrow panels keep room for the columns beside the name. Wide ones show more of it: versions often differ at its end. */
const widthOf = (id: string, width: number) => (id === 'name' ? `clamp(150px, 52cqi, max(${width}px, 40cqi))` : `${width}px`);

/** The items of a bin with their facts. */
export function ItemTable({ items, facts }: { items: readonly ProjectItem[]; facts: ItemFacts }) {
  const selected = useApp((state) => state.selection.itemIds);
  const sort = useApp((state) => state.projectSort);
  const columns = useMemo(() => projectListColumns.map(({ id, heading, width, text, cell }): TableColumn<ProjectItem> => ({
    id, heading, width: widthOf(id, width), cell: cell ? (item, isAt) => cell(item, facts, isAt) : (item) => text(item, facts) || '—',
  })), [facts]);
  return (
    <DataTable
      label={t('Project items')} panel="project" columns={columns} rows={items} keyOf={({ id }) => id}
      selected={selected} onSelect={(itemIds) => setSelection({ itemIds })} onOpen={openItem}
      onMenu={({ id }, place) => openContextMenu('project-item', place, { itemId: id })}
      onDrag={({ id }, event) => setDragData(event, 'item', id)}
      dropOn={({ id }, event) => dropOnBin(id, event)}
      sort={sort} onSort={(projectSort) => set({ projectSort })}
    />
  );
}
