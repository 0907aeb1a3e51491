import { t } from '../../packages/app-core/i18n/translator';
import type { Bridge } from './bridge';
import { invokeMain } from './invoke';

/** The address under which the window reads a file of the person's, by its absolute path. */
export async function openMediaUrl(path: string): Promise<string> {
  const url = await invokeMain<string | null>('media:url', path);
  if (!url) throw new Error(t('File not found: {file}', { file: path }));
  return url;
}

/** The full path of a file that was dropped on the window or chosen in it, or an empty text when it has none. */
export const pathForFile = (file: File): string => (globalThis as unknown as { movri: Bridge }).movri.pathForFile(file);

/** The last component of a path with slashes or backslashes. */
export const baseName = (path: string): string => path.split(/[/\\]/).at(-1) ?? '';

/** Ends with its slash. */
export const folderOf = (path: string): string => path.slice(0, path.length - baseName(path).length);
