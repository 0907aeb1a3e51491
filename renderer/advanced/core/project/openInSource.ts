import type { ProjectItem } from '../../../../src/core/model/project';
import type { Marks } from '../../../model/timeline/marks';
import { marksOf } from '../../../model/timeline/marks';
import type { SourceMonitorState } from '../state/monitors';
import { set } from '../store/store';
import { goToPanel } from '../workspace/walkToFrame';

const MOST_OPEN = 12;

/** The clips that are open in the source monitor, with one in front. */
const openedFirst = ({ openItemIds }: SourceMonitorState, itemId: string): string[] =>
  [itemId, ...openItemIds.filter((id) => id !== itemId)].slice(0, MOST_OPEN);

/** Whether the source monitor can show an item. */
export const opensInSource = (item: ProjectItem | undefined): boolean => !['bin', 'search-bin', 'captions', undefined].includes(item?.kind);

/** Shows an item in the source monitor, from its In on. `clipMarks`: what a clip of the film plays of it, in the item's own frames. */
export function openInSource(itemId: string, clipMarks: Marks | null = null): void {
  set(({ source, playback, project }) => ({
    source: { ...source, itemId, playhead: (clipMarks ?? marksOf(project.items[itemId])).inPoint ?? 0, clipMarks, openItemIds: openedFirst(source, itemId) },
    ...playback.target === 'source' && { playback: { ...playback, playing: false, rate: 0 } },
  }));
  goToPanel('source-monitor');
}
