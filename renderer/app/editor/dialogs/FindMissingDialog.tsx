import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { baseName, folderOf } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { invokeMain } from '../../../bridge/invoke';
import { Button, Dialog, Icon } from '../../../ui';
import { simpleStore } from '../../store/simpleStore';
import { useStore } from '../../store/useStore';

/** Old path → new path. */
type FoundFiles = Record<string, string>;

function relink(found: FoundFiles): void {
  simpleStore.commit(t('Find missing files'), (project) => {
    for (const { media } of Object.values(project.items)) {
      const path = media && Object.hasOwn(found, media.path) ? found[media.path] : undefined;
      if (path) Object.assign(media!, { path, fileName: baseName(path) });
    }
  });
  simpleStore.set({ missing: simpleStore.get().missing.filter((path) => !Object.hasOwn(found, path)) });
}

/** Asks for one file and looks for the others beside it. */
async function findFile(path: string): Promise<void> {
  const { opening } = simpleStore;
  const chosen = await invokeMain<string | null>('dialog:locate', path);
  if (!chosen) return;
  const { missing } = simpleStore.get();
  // Cameras count alike: of several files with one name, only those that lay together are meant.
  const others = missing.filter((other) => other !== path
    && (folderOf(other) === folderOf(path) || missing.every((third) => third === other || baseName(third) !== baseName(other))));
  const candidates = new Map(others.map((other) => [folderOf(chosen) + baseName(other), other]));
  const absent = new Set(await invokeMain<string[]>('media:missing', [...candidates.keys()]));
  if (simpleStore.opening !== opening) return;
  const beside = [...candidates].filter(([candidate]) => !absent.has(candidate)).map(([candidate, other]) => [other, candidate]);
  const found: FoundFiles = { [path]: chosen, ...Object.fromEntries(beside) as FoundFiles };
  relink(found);
  const n = Object.keys(found).length;
  if (n > 1) simpleStore.toast('info', t('{n} files were found in the same folder.', { n }));
}

async function searchFolder(): Promise<void> {
  const { opening } = simpleStore;
  const folder = await invokeMain<string | null>('dialog:folder', null);
  const { project, missing } = simpleStore.get();
  if (!folder || !project) return;
  const items = Object.values(project.items);
  const wanted = missing.map((path) => ({
    path, fingerprint: items.find(({ media }) => media?.path === path)?.media?.fingerprint ?? null,
  }));
  const found = await invokeMain<FoundFiles>('media:search', { folder, wanted });
  if (simpleStore.opening !== opening) return;
  const n = Object.keys(found).length;
  if (n === 0) {
    simpleStore.toast('info', t('None of the missing files are in that folder.'));
    return;
  }
  relink(found);
  simpleStore.toast('info', t('{n, plural, one {# file found} other {# files found}}.', { n }));
}

export function FindMissingDialog({ open, onClose }: { open: boolean; onClose(): void }) {
  const missing = useStore((state) => state.missing);
  const [searching, setSearching] = useState(false);
  const run = async (search: () => Promise<void>) => {
    setSearching(true);
    try {
      await search();
    } catch (error) {
      simpleStore.toast('error', hostErrorMessage(error));
    }
    setSearching(false);
  };
  return (
    <Dialog
      open={open} title={t('Find missing files')} width={620} onClose={onClose}
      actions={(
        <>
          <Button variant={missing.length > 0 ? 'ghost' : 'primary'} onClick={onClose}>{t('Close')}</Button>
          {missing.length > 0 && (
            <Button variant="primary" icon="search" busy={searching} onClick={() => void run(searchFolder)}>{t('Search in a folder…')}</Button>
          )}
        </>
      )}
    >
      {missing.length === 0 ? t('All files are found.') : (
        <>
          <p>{t('They were moved or renamed, or their drive is not connected. Choose the folder where they are now, or each file by itself.')}</p>
          <ul className="editor-missing">
            {missing.map((path) => (
              <li key={path}>
                <Icon name="offline" size={16} />
                <span className="mv-cut" dir="auto" data-tip={path}>{baseName(path)}</span>
                <Button size="sm" disabled={searching} onClick={() => void run(() => findFile(path))}>{t('Find…')}</Button>
              </li>
            ))}
          </ul>
        </>
      )}
    </Dialog>
  );
}
