import { webcrypto } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';

/** A project's file as the window last read or wrote it. */
interface KnownState {
  /** Milliseconds since the epoch, when the file was changed. */
  time: number;
  /** Bytes. */
  size: number;
  digest: Promise<string>;
}

const states = new Map<string, KnownState>();

/** Worked out in another thread: whoever waits for a film of 40 MB needn't wait for this too. */
const digestOf = async (text: string) => Buffer.from(await webcrypto.subtle.digest('SHA-256', Buffer.from(text))).toString('base64');

/** To be called with the text of every project file that the window reads or writes. */
export async function rememberFile(file: string, text: string): Promise<void> {
  const facts = await stat(file).catch(() => null);
  if (!facts) return;
  // Somebody may have written over it since. Then its text is compared.
  const isOurs = facts.size === Buffer.byteLength(text);
  states.set(file, { time: isOurs ? facts.mtimeMs : Number.NaN, size: facts.size, digest: digestOf(text) });
}

/** What stands in a file that the window has not seen there; `expected` says whether it knows the file at all. */
export interface ForeignText {
  text: string;
  expected: boolean;
}

/**
 * The text of a file that somebody else wrote: another computer, a synced folder, an earlier run. Null when there is
 * nothing but what the window knows.
 */
export async function foreignText(file: string): Promise<ForeignText | null> {
  const facts = await stat(file).catch(() => null);
  const known = states.get(file);
  if (!facts || (known && facts.mtimeMs === known.time && facts.size === known.size)) return null;
  const text = await readFile(file, 'utf8');
  // Programs that sync a folder may touch a file and leave its text alone.
  return known && await digestOf(text) === await known.digest ? null : { text, expected: known !== undefined };
}
