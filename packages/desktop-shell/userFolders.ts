import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';

export interface UserFolders {
  home: string;
  documents: string;
  videos: string;
  temporary: string;
}

/** A person's folder as the desktop's list of user folders names it, such as `XDG_VIDEOS_DIR="$HOME/Videos"`. */
function listedFolder(list: string, name: string, home: string): string | null {
  const value = new RegExp(`^\\s*XDG_${name}_DIR="(.*)"`, 'm').exec(list)?.[1]?.replace(/\\(.)/g, '$1');
  const folder = value?.replace(/^\$HOME(?=\/|$)/, () => home);
  // A folder that someone switched off points at the home folder itself.
  return folder && path.isAbsolute(folder) && path.resolve(folder) !== home ? path.resolve(folder) : null;
}

export function userFolders(): UserFolders {
  const home = homedir();
  let list = '';
  try {
    list = readFileSync(path.join(process.env.XDG_CONFIG_HOME || path.join(home, '.config'), 'user-dirs.dirs'), 'utf8');
  } catch {
    // Desktops without the list use the English names.
  }
  return {
    home,
    documents: listedFolder(list, 'DOCUMENTS', home) ?? path.join(home, 'Documents'),
    videos: listedFolder(list, 'VIDEOS', home) ?? path.join(home, 'Videos'),
    temporary: tmpdir(),
  };
}
