import { useEffect, useState } from 'react';
import type { DirectoryEntry } from '../../../../../src/core/host/directoryEntry';
import { hostErrorMessage } from '../../../../bridge/host';
import { host } from '../../../core/host/hostAdapter';
import { set } from '../../../core/store/store';
import { importableExtensions } from '../../../media/ingest/importFiles';

export interface Folder {
  /** Of the folder that was listed. */
  path?: string | null;
  /** Folders, and files that can be brought in. */
  entries: readonly DirectoryEntry[];
  /** Why it can't be read. */
  error?: string;
  isLoading: boolean;
}

/** The whole name of a file without a point. */
const extensionOf = (name: string): string => name.slice(name.lastIndexOf('.') + 1).toLowerCase();

/** What a folder holds; without a path, the person's home. The last list stays until the next one is there. */
export function useFolder(path: string | null): Folder {
  const [folder, setFolder] = useState<Folder>({ entries: [], isLoading: true });
  useEffect(() => {
    let isWanted = true;
    const load = async () => {
      const wanted = path ?? await host.media.homeDirectory();
      if (!isWanted) return;
      if (path === null) {
        set({ mediaBrowserPath: wanted });
        return;
      }
      const all = await host.media.listDirectory(wanted);
      const entries = all.filter(({ name, directory }) => directory || importableExtensions.has(extensionOf(name)));
      if (isWanted) setFolder({ entries, isLoading: false, path });
    };
    load().catch((error: unknown) => {
      if (isWanted) setFolder(({ entries }) => ({ entries, error: hostErrorMessage(error), isLoading: false, path }));
    });
    return () => { isWanted = false; };
  }, [path]);
  return folder.path === path ? folder : { ...folder, isLoading: true };
}

/** The folder around a path. */
export const folderAround = (path: string): string => path.replace(/[/\\][^/\\]+[/\\]*$/, '') || '/';
