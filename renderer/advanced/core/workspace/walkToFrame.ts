import { flushSync } from 'react-dom';
import { isWalking, walkTo } from '../../../ui';
import { getState } from '../store/store';
import { allFrames, findFrame } from './layout';
import type { PanelId } from './panels';
import { revealPanel } from './revealPanel';

/** Leads a person who works by keyboard to the panel in use, or to the one beside it, round and round. */
export function walkToFrame(step: 1 | 0 | -1): void {
  const { layout, focusedPanel } = getState();
  const frames = allFrames(layout);
  const at = frames.findIndex(({ id }) => id === findFrame(layout, focusedPanel)?.id);
  const next = frames[(at + step + frames.length) % frames.length];
  if (!next) return;
  // What a maximised frame covered can't take the focus before it is seen.
  flushSync(() => revealPanel(next.active));
  // Tab goes on from there.
  walkTo(document.querySelector<HTMLElement>(`[data-frame="${next.id}"]`));
}

/** Brings a panel to the front, in which whoever works by keyboard then goes on. */
export function goToPanel(panel: PanelId): void {
  revealPanel(panel);
  if (isWalking()) walkToFrame(0);
}
