import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { simpleStore } from '../store/simpleStore';

/** Lets the desktop open a file, or show it in its folder. What stands in the way is told. */
export function askDesktop(request: 'shell:open' | 'shell:show' | 'shell:notices', path?: string): void {
  void invokeMain(request, path).catch((error: unknown) => simpleStore.toast('error', hostErrorMessage(error)));
}
