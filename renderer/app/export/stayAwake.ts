import { invokeMain } from '../../bridge/invoke';
import { keepScreenOn } from '../../media/frames/keepScreenOn';
import { simpleStore } from '../store/simpleStore';

/** Keeps the computer from going to sleep while films are made, which people leave it alone with. Answers the end of that. */
export function stayAwakeForExports(): () => void {
  let rest: (() => void) | undefined;
  // The screen alone would do, but not behind other windows. Films are made without either, too.
  const tell = (isAtWork: boolean) => void invokeMain('app:awake', isAtWork).catch(() => undefined);
  const look = () => {
    const isAtWork = simpleStore.get().exports.some(({ state }) => state === 'running');
    if (isAtWork === Boolean(rest)) return;
    rest?.();
    rest = isAtWork ? keepScreenOn() : undefined;
    tell(isAtWork);
  };
  const end = simpleStore.subscribe(look);
  return () => {
    end();
    rest?.();
  };
}
