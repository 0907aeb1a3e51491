import { isTextEntry, listenForKeys } from './keys';
import { showTooltips } from './tooltips';

/** What a page needs once, before its first screen: the road for keys, tooltips, and no menu of the browser's own. */
export function startInterface(): void {
  listenForKeys();
  showTooltips();
  document.addEventListener('contextmenu', (event) => {
    if (!isTextEntry(event.target)) event.preventDefault();
  });
}
