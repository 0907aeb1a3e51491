import type { CSSProperties } from 'react';
import { flushSync } from 'react-dom';
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../../src/core/model/project';
import { entryAfter, ListBox, useElementSize, useKeys } from '../../../../ui';
import { setSelection } from '../../../core/store/selection';
import { useApp } from '../../../core/store/useApp';
import { openContextMenu } from '../../../core/store/windows';
import { usePlace } from '../table/usePlace';
import { openItem } from './openItem';
import { ProjectIconTile } from './ProjectIconTile';

/** Pixels from one tile to the next. */
const STEP = 176;
const GAP = 8;

/** The items of a bin by their pictures. */
export function ItemTiles({ items }: { items: readonly ProjectItem[] }) {
  const itemIds = useApp((state) => state.selection.itemIds);
  const hasKeys = useApp((state) => state.focusedPanel === 'project');
  const selected = new Set(itemIds);
  const [ref, { width }] = useElementSize();
  const columns = Math.max(1, Math.floor((width + GAP) / STEP));
  const choose = (id: string) => setSelection({ itemIds: [id] });
  const at = items.findIndex(({ id }) => id === itemIds.at(-1));
  const placeFor = usePlace(items, ({ id }) => id, at);
  useKeys('panel', ({ key, ctrlKey, metaKey, altKey }) => {
    const item = items[at];
    const target = ctrlKey || metaKey || altKey ? undefined : items[entryAfter(key, placeFor(key), items.length, columns) ?? -1];
    if (target) {
      flushSync(() => choose(target.id));
      document.querySelector('.project-tiles [aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
    } else if (item && key === 'Enter') openItem(item);
    else return false;
    return true;
  }, hasKeys);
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
