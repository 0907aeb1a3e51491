import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { firstInstalled, run } from './programs';

/** Opens a file, a folder or an address with the desktop's program for it. */
export async function openWithDesktop(target: string): Promise<void> {
  const program = firstInstalled(['gio', 'xdg-open'], ['libglib2.0-bin', 'xdg-utils']);
  const { code, errors } = await run(program, program === 'gio' ? ['open', '--', target] : [target]);
  if (code !== 0) throw new Error(errors.trim().replace(/^gio: (\S+: )?/, '') || `${target} cannot be opened.`);
}

/** Shows a file chosen in its folder, or the folder alone when the file manager cannot choose. */
export async function showInFileManager(file: string): Promise<void> {
  const program = firstInstalled(['gdbus', 'xdg-open'], ['libglib2.0-bin', 'xdg-utils']);
  if (program === 'gdbus') {
    const { code } = await run('gdbus', [
      'call', '--session', '--timeout', '5', '--dest', 'org.freedesktop.FileManager1', '--object-path', '/org/freedesktop/FileManager1',
      '--method', 'org.freedesktop.FileManager1.ShowItems', `['${pathToFileURL(file).href.replaceAll("'", '%27')}']`, '',
    ]);
    if (code === 0) return;
  }
  await openWithDesktop(path.dirname(file));
}
