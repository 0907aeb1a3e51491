import { firstInstalled, run } from './programs';

/** Moves a file or folder to the desktop's trash, from where its owner can bring it back. */
export async function moveToTrash(path: string): Promise<void> {
  const { code, errors } = await run(firstInstalled(['gio'], ['libglib2.0-bin']), ['trash', '--', path]);
  if (code !== 0) throw new Error(errors.trim().replace(/^gio: /, ''));
}
