import { keepScreenOn } from '../../media/frames/keepScreenOn';
import { simpleStore } from '../store/simpleStore';

/** Keeps the computer from going to sleep while films are made, which people leave it alone with. Answers the end of that. */
export function stayAwakeForExports(): () => void {
  let rest: (() => void) | undefined;
  const look = () => {
    const isAtWork = simpleStore.get().exports.some(({ state }) => state === 'running');
    if (isAtWork) {
      rest ??= keepScreenOn();
    } else {
      rest?.();
      rest = undefined;
    }
  };
  const end = simpleStore.subscribe(look);
  return () => {
    end();
    rest?.();
  };
}
