import type { ChildProcess } from 'node:child_process';
import { startProgram } from '../../../packages/app-core/media/programs';
import { t } from '../../../packages/app-core/i18n/translator';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';

/** Keeps the computer from falling asleep while the page wants it. A page alone can do so only as long as its window is seen. */
export function awakeService({ name, editor }: Pick<MainContext, 'name' | 'editor'>): RequestHandlers {
  let lock: ChildProcess | undefined;
  const rest = () => {
    lock?.stdin?.end();
    lock = undefined;
  };
  editor.onPageLeft(rest);
  return {
    'app:awake': (isWanted) => {
      rest();
      if (isWanted !== true) return;
      // The system holds its lock until "cat" has read all that we write: until we end it, or are gone.
      lock = startProgram('systemd-inhibit', ['--what=idle:sleep', `--who=${name}`, `--why=${t('Export Media')}`, 'cat'], ['pipe', 'ignore', 'ignore']);
      // Not every system has such a thing, and all of them make films.
      for (const end of [lock, lock.stdin!]) end.on('error', () => undefined);
    },
  };
}
