import type { CSSProperties } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../../src/core/model/project';
import { ListBox, useElementSize } from '../../../../ui';
import { setSelection } from '../../../core/store/selection';
import { useApp } from '../../../core/store/useApp';
import { openContextMenu } from '../../../core/store/windows';
import { openItem } from './openItem';
import { ProjectIconTile } from './ProjectIconTile';

/** Pixels from one tile to the next. */
const STEP = 176;
const GAP = 8;

/** The items of a bin by their pictures. */
export function ItemTiles({ items }: { items: readonly ProjectItem[] }) {
  const selected = new Set(useApp((state) => state.selection.itemIds));
  const [ref, { width }] = useElementSize();
  const columns = Math.max(1, Math.floor((width + GAP) / STEP));
  const choose = (id: string) => setSelection({ itemIds: [id] });
  return (
    <div ref={ref} className="project-tiles" style={{ '--columns': columns } as CSSProperties}>
      <ListBox
        label={t('Project items')} className="mv-list--tiles" columns={columns} items={items} keyOf={({ id }) => id}
        isSelected={({ id }) => selected.has(id)} onPress={({ id }) => choose(id)} onOpen={openItem}
        onMenu={({ id }, clientX, clientY) => {
          if (!selected.has(id)) choose(id);
          openContextMenu('project-item', { clientX, clientY, preventDefault: () => undefined }, { itemId: id });
        }}
      >
        {(item) => <ProjectIconTile item={item} />}
      </ListBox>
    </div>
  );
}
