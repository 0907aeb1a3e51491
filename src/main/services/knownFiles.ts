import { createHash, webcrypto } from 'node:crypto';
import { open, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { inTurn } from '../../../packages/app-core/files/turns';
import { TextBytes } from '../../../packages/desktop-shell/wire';
import { diskOf } from '../../../packages/app-core/media/mediaDisks';
import { StoredJson } from '../host/storedJson';
import { fieldsOf } from './checks';

const PIECE_BYTES = 1 << 20;
const [SPACE, LINE_END] = [0x20, 0x0a];

/** A project's file as the window last read or wrote it. */
interface KnownState {
  /** Milliseconds since the epoch, when the file was changed. */
  time: number;
  /** Bytes. */
  size: number;
  /** By its name. */
  disk: string;
  digest: Promise<string>;
  /** The window has read the file and not written it yet. */
  isOnlyRead: boolean;
}

const states = new Map<string, KnownState>();

/** The last digests, by the files' paths: unsaved work that a crash leaves goes on from what they tell. */
let digests: StoredJson | undefined;
/** Files whose digests are kept. */
const MOST_KEPT = 100;
let areKept = true;

/** Keeps the digests in this folder from now on. */
export function keepDigestsIn(folder: string): void {
  digests = new StoredJson(path.join(folder, 'known-files.json'));
}

/** To be called with every recovery copy. */
export const keepDigests = (): Promise<void> => inTurn('known files', async () => {
  if (areKept) return;
  areKept = true;
  const known = await Promise.all(Array.from(states, async ([file, { digest }]) => [file, await digest] as const));
  const earlier = Object.entries(fieldsOf(await digests?.read())).filter(([file]) => !states.has(file));
  await digests?.write(Object.fromEntries([...known, ...earlier].slice(0, MOST_KEPT)));
});

/** Worked out in another thread: whoever waits for a film of 40 MB needn't wait for this too. */
const digestOf = async (text: string) => Buffer.from(await webcrypto.subtle.digest('SHA-256', Buffer.from(text))).toString('base64');

async function remember(file: string, size: number, digest: () => Promise<string>, isOnlyRead = false): Promise<void> {
  const facts = await stat(file).catch(() => null);
  if (!facts) return;
  // Somebody may have written over it since. Then its text is compared.
  states.set(file, { time: facts.size === size ? facts.mtimeMs : Number.NaN, size: facts.size, disk: diskOf(file), digest: digest(), isOnlyRead });
  areKept = false;
}

/** Whether the disk of a file that the window knows is gone. The folder in which the system had it may still be there, and empty. */
export function hasLostDisk(file: string): boolean {
  const known = states.get(file);
  return known !== undefined && known.disk !== diskOf(file);
}

/** To be called with the text of every project file that the window writes. */
export const rememberFile = (file: string, text: string): Promise<void> => remember(file, Buffer.byteLength(text), () => digestOf(text));

/**
 * The text of a project's file for the window, without the spaces that its lines begin with: they are two thirds of a long film.
 * Piece by piece, since memory for 40 MB at once costs more time than the reading.
 */
export async function readKnownFile(file: string): Promise<TextBytes> {
  const hash = createHash('sha256');
  const from = await open(file);
  try {
    let text = Buffer.allocUnsafeSlow((await from.stat()).size);
    const piece = Buffer.allocUnsafeSlow(Math.min(text.length + 1, PIECE_BYTES));
    let size = 0;
    let end = 0;
    let isIndent = false;
    for (;;) {
      const { bytesRead } = await from.read(piece, 0, piece.length);
      if (bytesRead === 0) break;
      hash.update(piece.subarray(0, bytesRead));
      size += bytesRead;
      // Somebody goes on writing it.
      if (end + bytesRead > text.length) text = Buffer.concat([text.subarray(0, end)], 2 * (end + bytesRead));
      for (let at = 0; at < bytesRead; at++) {
        const byte = piece[at]!;
        if (isIndent && byte === SPACE) continue;
        isIndent = byte === LINE_END;
        text[end++] = byte;
      }
    }
    await remember(file, size, () => Promise.resolve(hash.digest('base64')), true);
    return new TextBytes(text.subarray(0, end));
  } finally {
    await from.close();
  }
}

/** What stands in a file, and since when, in milliseconds since the epoch. */
export interface StandingText {
  text: string;
  time: number;
}

/** What the window has not seen there; `expected` says whether it knows another text of the file, also from an earlier run. */
export interface ForeignText extends StandingText {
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
  const before = await known?.digest ?? fieldsOf(await digests?.read())[file];
  const isOther = before !== undefined && await digestOf(text) !== before;
  // Programs that sync a folder may touch a file and leave its text alone.
  return known && !isOther ? null : { text, time: facts.mtimeMs, expected: isOther };
}

export const standingText = async (file: string): Promise<StandingText> => ({ text: await readFile(file, 'utf8'), time: (await stat(file)).mtimeMs });

/** The text of a file as the window opened it, until the window writes it. */
export const openedText = async (file: string): Promise<StandingText | null> => (states.get(file)?.isOnlyRead ? standingText(file) : null);
