import { fromText } from '../../model/saving/projectText';
import { simpleStore } from '../store/simpleStore';

/** A recovery copy as the main process lists it. */
export interface RecoveryCopy {
  key: string;
  text: string;
  /** Milliseconds since the epoch. */
  at: number;
}

interface JournalEntry {
  name: string;
  path: string | null;
  project: string;
}

/** The entry in a recovery copy's text. Fails when the text is none. */
export function readJournalEntry(text: string): JournalEntry {
  const entry = JSON.parse(text) as Partial<JournalEntry> | null;
  if (typeof entry?.project !== 'string') throw new Error('not a recovery copy');
  return { name: String(entry.name ?? ''), path: typeof entry.path === 'string' ? entry.path : null, project: entry.project };
}

/** Opens a recovery copy as unsaved work, under its own key and with the file that it belongs to. */
export function openRecoveryCopy({ key, text }: RecoveryCopy): void {
  const entry = readJournalEntry(text);
  simpleStore.open(fromText(entry.project), entry.path, { key, dirty: true });
}
