/*
 * Finds missing media again, either by one file that the person picks or by a search through a
 * folder. Both ways build a map from old paths to new ones and pass it to relink, which changes
 * the project in one commit and then shortens the store's list of missing files. The dialog draws
 * that list, so found files leave it by themselves. Each search notes the store's opening before
 * its first wait, so that its result can't be linked into a film opened later.
 */
import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { baseName, folderOf } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { invokeMain } from '../../../bridge/invoke';
import { lossesByFiles } from '../../../media/reading/lossesByFiles';
import { forgetOldPictures, linkingFound } from '../../../media/reading/replacedFiles';
import { noteFound } from '../../../model/saving/filesBeside';
import { relinkPictures } from '../../../model/titles/pictures';
import { Button, Dialog, Icon } from '../../../ui';
import { simpleStore } from '../../store/simpleStore';
import { useStore } from '../../store/useStore';

/** Lets the film play files that were found, by the paths where they were, and tells `text` and what it lost by other files than those. */
async function relink(found: ReadonlyMap<string, string>, opening: number, text?: string): Promise<void> {
  // All waiting is done before the commit. The project is read again afterwards, since it may have
  // changed or been closed meanwhile.
  const linkFound = await linkingFound(Object.values(simpleStore.get().project?.items ?? {}), found);
  const { project: before } = simpleStore.get();
  if (simpleStore.opening !== opening || !before) return;
  simpleStore.commit(t('Find missing files'), (project) => {
    for (const { media } of Object.values(project.items)) {
      const path = found.get(media?.path ?? '');
      if (path) Object.assign(media!, { path, fileName: baseName(path) });
    }
    relinkPictures(Object.values(project.graphics), found);
    linkFound(project);
    forgetOldPictures(project, before);
  });
  // Only what was found now leaves the list; the other paths stay for a further search.
  simpleStore.set({ missing: simpleStore.get().missing.filter((path) => !found.has(path)) });
  const project = simpleStore.get().project!;
  noteFound(before, project);
  // One toast carries the caller's sentence and the losses together. With neither, as for a single
  // picked file that costs nothing, none is shown.
  const told = [...(text === undefined ? [] : [text]), ...lossesByFiles(before, project)];
  if (told.length > 0) simpleStore.toast('info', told.join(' '));
}

/**
 * Undefined if no item has this path or its media has no fingerprint. A missing file from another
 * folder than the picked one can't be matched then.
 */
const fingerprintOf = (path: string): string | undefined =>
  Object.values(simpleStore.get().project?.items ?? {}).find(({ media }) => media?.path === path)?.media?.fingerprint;

/** Asks for one file and looks for the others beside it. */
async function findFile(path: string): Promise<void> {
  const { opening } = simpleStore;
  const chosen = await invokeMain<string | null>('dialog:locate', path);
  if (!chosen) return;
  const others = simpleStore.get().missing.filter((other) => other !== path);
  // If /new/a.mp4 was picked for /old/a.mp4, a missing /old/b.mp4 is looked for at /new/b.mp4. The
  // places keep the order of the other paths, because places and fingerprints are both looked up
  // by that index below.
  const places = others.map((other) => folderOf(chosen) + baseName(other));
  const fingerprints = await invokeMain<(string | null)[]>('media:fingerprint', places);
  // Cameras count alike: of what lay elsewhere, only the very same file is meant.
  const isMeant = (other: string, i: number) => fingerprints[i] != null && (folderOf(other) === folderOf(path) || fingerprints[i] === fingerprintOf(other));
  // A null fingerprint rules a place out. Otherwise, a file that lay in the picked one's old
  // folder is taken by its name alone, and one from elsewhere only if the fingerprints are equal.
  const beside = others.flatMap((other, i) => (isMeant(other, i) ? [[other, places[i]!] as const] : []));
  // The picked file is linked whatever its fingerprint. With it alone the map has one entry, and
  // no count is told.
  const found = new Map([...beside, [path, chosen]]);
  await relink(found, opening, found.size > 1 ? t('{n} files were found in the same folder.', { n: found.size }) : undefined);
}

async function searchFolder(): Promise<void> {
  const { opening } = simpleStore;
  const folder = await invokeMain<string | null>('dialog:folder', null);
  if (!folder || simpleStore.opening !== opening) return;
  const wanted = simpleStore.get().missing.map((path) => ({ path, fingerprint: fingerprintOf(path) ?? null }));
  const found = new Map(Object.entries(await invokeMain<Record<string, string>>('media:search', { folder, wanted })));
  // Looked at a second time because the search takes a while too: not even the message that
  // nothing was found may appear over another film.
  if (simpleStore.opening !== opening) return;
  if (found.size === 0) simpleStore.toast('info', t('None of the missing files are in that folder.'));
  else await relink(found, opening, t('{n, plural, one {# file found} other {# files found}}.', { n: found.size }));
}

export function FindMissingDialog({ open, onClose }: { open: boolean; onClose(): void }) {
  const missing = useStore((state) => state.missing);
  const [searching, setSearching] = useState(false);
  // One flag serves both ways of searching: it makes the folder button busy and disables the
  // button of each file. A failure ends as a toast, and the flag is cleared either way.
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
          <p>{t('Choose the folder where they are now, or each file by itself.')}</p>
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
