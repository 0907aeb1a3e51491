import { invokeMain } from '../../bridge/invoke';
import { inOwnOrder, writesEnded } from './writes';

/** A recovery copy as the main process lists it. */
export interface RecoveryCopy {
  key: string;
  /** See {@link readJournalEntry}. */
  text: string;
  /** Milliseconds since the epoch. */
  at: number;
}

export interface JournalEntry {
  name: string;
  /** The file that the work belongs to; null while it has none. */
  path: string | null;
  /** The text of the project's file. */
  project: string;
}

/** The entry in a recovery copy's text. Fails when the text is none. */
export function readJournalEntry(text: string): JournalEntry {
  const entry = JSON.parse(text) as Partial<JournalEntry> | null;
  if (typeof entry?.project !== 'string') throw new Error('not a recovery copy');
  return { name: String(entry.name ?? ''), path: typeof entry.path === 'string' ? entry.path : null, project: entry.project };
}

/** Every recovery copy, or those of one project's file. */
export const recoveryCopies = (path?: string): Promise<RecoveryCopy[]> => writesEnded().then(() => invokeMain('project:recoverable', path));

/** Removes a recovery copy that the person needs no more, after any that is still being written. */
export const discardRecoveryCopy = (key: string): Promise<unknown> => inOwnOrder(() => invokeMain('project:discardAutosave', key));
