/**
 * The names under which unsaved work is kept. The window asks for a recovery copy by its key, and the main process
 * removes that copy once the project's file is written, so both must name it alike.
 */

const KEPT = 40;

/** FNV-1a, 64 bits, as 16 hexadecimal digits. */
export function hashOfText(text: string): string {
  let hash = 0xcbf29ce484222325n;
  for (const byte of new TextEncoder().encode(text)) hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n);
  return hash.toString(16).padStart(16, '0');
}

function lettersOf(path: string): string {
  const bytes = new TextEncoder().encode(path.toLowerCase());
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')).replace(/[^A-Za-z0-9]/g, '');
}

/** The end of a path as letters and digits. Long paths that end alike share it. */
export function shortJournalKey(path: string): string {
  return lettersOf(path).slice(-KEPT);
}

/** The key of a project that has a file. It names one path only: where the short key is cut, a hash follows. */
export function journalKey(path: string): string {
  const letters = lettersOf(path);
  return letters.length <= KEPT ? letters : `${letters.slice(-KEPT)}-${hashOfText(path)}`;
}

/** The key of a project that was never saved. */
export function unsavedJournalKey(projectId: string): string {
  return `unsaved-${projectId}`;
}
