import { isWalking, keepFocus, walkTo } from '../../ui';
import { walkToFrame } from '../core/workspace/walkToFrame';

const isInMenus = () => document.activeElement?.closest('.advanced-menus') !== null;

let giveBack: (() => void) | undefined;

/** Leads a person who works by keyboard to the menus. */
export function walkToMenus(): void {
  if (!isInMenus()) giveBack = keepFocus();
  walkTo(document.querySelector<HTMLElement>('.advanced-menus button'));
}

/** Leads them back to where they were, such as a clip, or to the panel in use. The next keys are meant for that. */
export function leaveMenus(): void {
  if (!isWalking() || !isInMenus()) return;
  giveBack?.();
  giveBack = undefined;
  if (isInMenus()) walkToFrame(0);
}
