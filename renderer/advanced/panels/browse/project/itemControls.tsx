/*
 * Draws the cells of a project row that can be pressed: the stars of an item's rating, and the
 * button that attaches a proxy. Both get the item and whether the keyboard is on its row, and
 * neither keeps state of its own: a press changes the project, and the next drawing shows the
 * outcome.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../../src/core/model/project';
import { EditorIcon } from '../../../../ui';
import { mutate } from '../../../core/store/edits';
import { attachProxy } from '../../../media/ingest/itemFiles';

interface ItemControlProps {
  item: ProjectItem;
  /** Whether Tab leads into the row. */
  isAt: boolean;
}

/** The star of the present rating takes it away. */
function rate(itemId: string, star: number): void {
  mutate(t('Rating'), ({ items }) => {
    const item = items[itemId];
    // The item may have gone since the row was drawn; false reports that nothing was changed.
    if (!item) return false;
    // At a rating of 3, star 3 gives 0 and star 5 gives 5.
    item.rating = item.rating === star ? 0 : star;
    return true;
  });
}

export function Stars({ item: { id, rating = 0 }, isAt }: ItemControlProps) {
  return (
    <span className="project-stars">
      {[1, 2, 3, 4, 5].map((star) => (
        <button
          key={star} type="button" tabIndex={isAt ? 0 : -1} aria-label={t('Rate {star}', { star })} aria-pressed={star <= rating}
          onClick={() => rate(id, star)}
        >
          {star <= rating ? <EditorIcon name="star" size={11} /> : '·'}
        </button>
      ))}
    </span>
  );
}

export function ProxyButton({ item: { id, proxyPath }, isAt }: ItemControlProps) {
  return (
    <button
      type="button" className="project-proxy" tabIndex={isAt ? 0 : -1} aria-label={t('Proxy')} aria-pressed={proxyPath !== undefined}
      data-tip={t('Attach Proxy')} onClick={() => void attachProxy(id)}
    >
      {proxyPath === undefined ? '—' : t('on')}
    </button>
  );
}
