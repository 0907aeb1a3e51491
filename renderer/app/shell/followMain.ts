import { t } from '../../../packages/app-core/i18n/translator';
import { faultIn } from '../../bridge/faults';
import { invokeMain, listenMain } from '../../bridge/invoke';
import { allCome } from '../../model/saving/comingIntoFilm';
import { allEnded, isUnderWay } from '../../model/saving/underWay';
import { soon } from '../../model/saving/writes';
import { enterTyped, setTheme } from '../../ui';
import { followAdvancedExports } from '../export/advancedExports';
import { stayAwakeForExports } from '../export/stayAwake';
import { simpleStore } from '../store/simpleStore';
import { editorInFront, unfinishedWork } from './editors';
import { openFiles } from './openFiles';

/** Milliseconds that a window which is closed waits for what is still being written. */
const WRITING_MS = 4000;

/** Does what the main process tells, and objects to a close that would lose something, until the answer is called. */
export function followMain(): () => void {
  // The main process asks for a close that it can use for an update.
  let updateWaits = false;
  const ends = [
    listenMain<{ phase: string; preferences: { automatic: boolean } }>('update:state', ({ phase, preferences }) => {
      updateWaits = phase === 'ready' && preferences.automatic;
    }),
    followAdvancedExports(),
    stayAwakeForExports(),
    listenMain<'dark' | 'light'>('settings:theme', setTheme),
    listenMain<string[]>('notify:files', (paths) => void openFiles(paths)),
    listenMain<string[]>('notify:missing', (paths) => simpleStore.toast('error', t('File not found: {file}', { file: paths.join(', ') }))),
    listenMain<{ output?: string; later?: string[] }>('notify:recorded', ({ output, later = [] }) => {
      if (output) void editorInFront().takeMedia([output, ...later], t('Add screen recording')).catch(faultIn('Adding a recording'));
    }),
    listenMain<{ id: unknown }>('update:safety', ({ id }) => {
      void invokeMain('update:safety', { id, safe: unfinishedWork() === null }).catch(faultIn('update:safety'));
    }),
  ];
  const tellWork = async () => {
    await Promise.all([soon(allEnded('write'), WRITING_MS), allCome('import', 'tool')]);
    const work = unfinishedWork();
    if (work) editorInFront().journalNow();
    // Once this is heard, the copy has arrived as well.
    await invokeMain('app:closing', work);
  };
  const guard = (event: BeforeUnloadEvent) => {
    enterTyped();
    if (!unfinishedWork() && !isUnderWay('write') && !updateWaits) return;
    event.preventDefault();
    // Nobody listens before the close was refused.
    setTimeout(() => void tellWork().catch(faultIn('app:closing')));
  };
  window.addEventListener('beforeunload', guard);
  return () => {
    for (const end of ends) end();
    window.removeEventListener('beforeunload', guard);
  };
}
