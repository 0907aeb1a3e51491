import { useEffect, useMemo } from 'react';
import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import { copiesOf } from '../../media/reading/lostCopies';
import { watchFiles } from '../../media/reading/watchFiles';
import { isForeignPhoto } from '../../model/media/media';
import { createStore } from '../../model/store/store';
import { titlePictures } from '../../model/titles/pictures';
import { forgetFilmMedia } from '../player/filmMedia';
import { getPreview, unreadFiles } from '../player/preview';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { followCopies, followReplacedFiles, measurePhotos } from './lostCopies';

/** Files that are there, but give the picture nothing. */
export const damagedFiles = createStore<{ paths: readonly string[] }>({ paths: [] });

/** The files that people brought into the open project, without copies that were made of them. */
function originalFiles(): string[] {
  const { project } = simpleStore.get();
  return project ? [...new Set([...Object.values(project.items).flatMap(({ media }) => media?.path ?? []), ...titlePictures(project)])] : [];
}

/**
 * Looks for the project's files, pictures in titles included, and their editing copies, and for those that others have taken the place
 * of: whenever their paths change, whenever the window comes forward, when the picture lacks one, and when a disk or a folder of theirs
 * has gone or is back.
 */
export function useMissingFiles(): void {
  const items = useStore((state) => state.project?.items);
  const graphics = useStore((state) => state.project?.graphics);
  const list = useMemo(() => {
    const media = Object.values(items ?? {}).flatMap((item) => [item.media?.path ?? [], copiesOf(item)].flat());
    return [...new Set([...media, ...titlePictures({ items: items ?? {}, graphics: graphics ?? {} })])].sort().join('\n');
  }, [items, graphics]);
  useEffect(() => {
    let shown = true;
    const look = async () => {
      const absent = list ? await invokeMain<string[]>('media:missing', list.split('\n')) : [];
      if (!shown) return;
      const originals = originalFiles();
      const missing = absent.filter((path) => originals.includes(path));
      if (missing.join('|') !== simpleStore.get().missing.join('|')) simpleStore.set({ missing });
      const changed = list ? await invokeMain<string[]>('media:changed', list.split('\n')) : [];
      // That is told only once: also when the list is another one by now.
      if (changed.length > 0) {
        forgetFilmMedia();
        getPreview()?.lookAgain();
      }
      await followReplacedFiles(changed);
      await measurePhotos();
      if (!shown) return;
      // Photos that only a copy can show wait for it. The picture may still lack a file at the place from which it was moved.
      const known = list.split('\n');
      damagedFiles.set({ paths: unreadFiles.get().paths.filter((path) => known.includes(path) && !absent.includes(path) && !isForeignPhoto(path)) });
      await followCopies(new Set(absent));
    };
    const lookQuietly = () => void look().catch(faultIn('Looking for missing files'));
    lookQuietly();
    const end = unreadFiles.subscribe(lookQuietly);
    const endWatching = watchFiles(originalFiles, () => simpleStore.get().missing, lookQuietly);
    window.addEventListener('focus', lookQuietly);
    return () => {
      shown = false;
      end();
      endWatching();
      window.removeEventListener('focus', lookQuietly);
    };
  }, [list]);
}
