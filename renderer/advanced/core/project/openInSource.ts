import type { ProjectItem } from '../../../../src/core/model/project';
import type { SourceMonitorState } from '../state/monitors';
import { set } from '../store/store';
import { goToPanel } from '../workspace/walkToFrame';

const MOST_OPEN = 12;

/** The clips that are open in the source monitor, with one in front. */
const openedFirst = ({ openItemIds }: SourceMonitorState, itemId: string): string[] =>
  [itemId, ...openItemIds.filter((id) => id !== itemId)].slice(0, MOST_OPEN);

/** Whether the source monitor can show an item. */
export const opensInSource = (item: ProjectItem | undefined): boolean => !['bin', 'search-bin', 'captions', undefined].includes(item?.kind);

const UNMARKED = { inPoint: null, outPoint: null };

/** Shows an item in the source monitor: from its first frame, or between marks in its own frames. */
export function openInSource(itemId: string, marks: Pick<SourceMonitorState, 'inPoint' | 'outPoint'> = UNMARKED): void {
  set(({ source, playback }) => ({
    source: { ...source, itemId, playhead: marks.inPoint ?? 0, ...marks, openItemIds: openedFirst(source, itemId) },
    ...playback.target === 'source' && { playback: { ...playback, playing: false, rate: 0 } },
  }));
  goToPanel('source-monitor');
}
