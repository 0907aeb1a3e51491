import type { SourceMonitorState } from '../state/monitors';
import { set } from '../store/store';
import { revealPanel } from '../workspace/revealPanel';

const MOST_OPEN = 12;

/** The clips that are open in the source monitor, with one in front. */
export const openedFirst = ({ openItemIds }: SourceMonitorState, itemId: string): string[] =>
  [itemId, ...openItemIds.filter((id) => id !== itemId)].slice(0, MOST_OPEN);

/** Shows an item in the source monitor from its first frame, without marks. */
export function openInSource(itemId: string): void {
  set(({ source, playback }) => ({
    source: { ...source, itemId, playhead: 0, inPoint: null, outPoint: null, openItemIds: openedFirst(source, itemId) },
    ...playback.target === 'source' && { playback: { ...playback, playing: false, rate: 0 } },
  }));
  revealPanel('source-monitor');
}
