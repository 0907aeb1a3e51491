/** What compound files are made of: a small tree of folders and streams inside one file. */

/** A stream: a file within the file. */
export interface StreamNode {
  kind: 'stream';
  /** At most 31 UTF-16 code units. */
  name: string;
  data: Uint8Array;
}

/** A folder. Look children up by name: a file keeps them in an order of its own. */
export interface StorageNode {
  kind: 'storage';
  name: string;
  children: CompoundNode[];
  /** 16 bytes; absent or all zero: none. */
  clsid?: Uint8Array;
}

export type CompoundNode = StorageNode | StreamNode;

export const storageNode = (name: string, children: CompoundNode[] = [], clsid?: Uint8Array): StorageNode =>
  ({ kind: 'storage', name, children, clsid });

export const streamNode = (name: string, data: Uint8Array): StreamNode => ({ kind: 'stream', name, data });

/** A file that can't be read, or a tree that no file can hold. */
export class CompoundFileError extends Error {
  override name = 'CompoundFileError';
}

export const compoundFileSignature: readonly number[] = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1];

/** Special sector numbers of the allocation tables. */
export const FREESECT = 0xffffffff;
export const ENDOFCHAIN = 0xfffffffe;
export const FATSECT = 0xfffffffd;
export const DIFSECT = 0xfffffffc;
/** A missing link of a directory entry. */
export const NOSTREAM = 0xffffffff;

/** Streams shorter than {@link miniStreamCutoff} share sectors, in pieces of this size. */
export const miniSectorSize = 64;
export const miniStreamCutoff = 4096;

/** Of the numbers of allocation sectors, so many stand in the header. */
export const headerDifatEntries = 109;
export const directoryEntrySize = 128;

/** Types of directory entries. */
export const entryTypes = { storage: 1, stream: 2, root: 5 } as const;

/** The order of a folder's entries: shorter names first, then by their upper-case code units. */
export function compareEntryNames(a: string, b: string): number {
  if (a.length !== b.length) return a.length - b.length;
  const [first, second] = [a.toUpperCase(), b.toUpperCase()];
  return first < second ? -1 : first > second ? 1 : 0;
}
