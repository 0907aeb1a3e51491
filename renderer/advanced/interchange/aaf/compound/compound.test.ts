/*
 * Tests the writer and reader of compound files against each other and against the library `cfb`.
 * Trees are flattened into listings of path and hex text, so that results of different origin can
 * be compared. Broken files are made by overwriting single words of a small written file, whose
 * sector layout the offsets rely on.
 */
import * as CFB from 'cfb';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { CompoundNode, StorageNode } from './compoundFile';
import { compareEntryNames, storageNode, streamNode } from './compoundFile';
import { readCompoundFile } from './readCompoundFile';
import { writeCompoundFile } from './writeCompoundFile';

/**
 * A repeatable pattern, so failures can be reproduced: `bytes(3)` is 1, 32, 63. Another seed gives
 * other contents.
 */
const bytes = (length: number, seed = 1) => Uint8Array.from({ length }, (_, i) => (i * 31 + seed) & 0xff);

/** Streams by path, folders as "folder". */
type Listing = Record<string, string>;

/**
 * A folder "a" with a stream "b" of the one byte 1 gives `{ a: 'folder', 'a/b': '01' }`. Being an
 * object, it compares equal whatever order the children are in.
 */
function listing({ children }: StorageNode, path = ''): Listing {
  return Object.assign({}, ...children.map((node) => (node.kind === 'stream'
    ? { [path + node.name]: Buffer.from(node.data).toString('hex') }
    : { [path + node.name]: 'folder', ...listing(node, `${path + node.name}/`) }))) as Listing;
}

/** What another program reads in a compound file. */
function foreignListing(file: Uint8Array): Listing {
  // `FullPaths` and `FileIndex` run in parallel, so one index serves both.
  const { FullPaths, FileIndex } = CFB.read(file, { type: 'buffer' });
  return Object.fromEntries(FullPaths.flatMap((path, i) => {
    const { type, content } = FileIndex[i]!;
    // Entries of other types, such as the root, give undefined and are dropped.
    const value = { 1: 'folder', 2: Buffer.from(content ?? []).toString('hex') }[type];
    return value === undefined ? [] : [[path.replace('Root Entry/', '').replace(/\/$/, ''), value]];
  }));
}

/**
 * Sizes lie around the limits: 64 fills one mini sector exactly, and 4096 is the first size that
 * gets sectors of its own. Names must differ in upper case, because a folder can't hold both "a"
 * and "A".
 */
const { tree } = fc.letrec<{ tree: CompoundNode[] }>((tie) => ({
  tree: fc.uniqueArray(fc.oneof(
    { depthSize: 'small', withCrossShrink: true },
    fc.tuple(fc.stringMatching(/^[a-z0-9{}]{1,20}$/), fc.constantFrom(0, 1, 64, 4095, 4096, 4097, 9000))
      .map(([name, size]) => streamNode(name, bytes(size, name.length))),
    fc.tuple(fc.stringMatching(/^[A-Z-]{1,31}$/), tie('tree')).map(([name, children]) => storageNode(name, children)),
  ), { selector: ({ name }) => name.toUpperCase(), maxLength: 40 }),
}));

test('another program finds every folder and stream of a written file, and so do we', () => {
  fc.assert(fc.property(tree, (children) => {
    const root = storageNode('', children);
    const file = writeCompoundFile(root);
    expect(foreignListing(file)).toEqual(listing(root));
    const read = readCompoundFile(file);
    expect(listing(read)).toEqual(listing(root));
    const names = read.children.map(({ name }) => name);
    // The reader walks each folder's search tree from left to right, so sorted names show that the
    // writer linked the entries correctly.
    expect(names).toEqual(names.toSorted(compareEntryNames));
  }), { numRuns: 60 });
});

test('files with small sectors of another program are read', () => {
  const foreign = CFB.utils.cfb_new();
  // 70 bytes need two mini sectors. 200,000 bytes need 391 sectors of 512 bytes, more than the 128
  // that one table sector can describe.
  const content = { '/short': bytes(70), '/folder/long': bytes(200_000), '/folder/empty': bytes(0) };
  for (const [path, data] of Object.entries(content)) CFB.utils.cfb_add(foreign, path, Buffer.from(data));
  const read = readCompoundFile(Uint8Array.from(CFB.write(foreign, { type: 'buffer' }) as Buffer));
  const hex = (data: Uint8Array) => Buffer.from(data).toString('hex');
  // `toMatchObject` tolerates further entries that the library adds by itself.
  expect(listing(read)).toMatchObject({
    short: hex(content['/short']), folder: 'folder', 'folder/long': hex(content['/folder/long']), 'folder/empty': '',
  });
});

test('identifiers come back, and an empty tree takes three sectors', () => {
  const [kind, clsid] = [bytes(16, 3), bytes(16, 9)];
  // The name "x" is not kept: a root reads back as "Root Entry".
  const { headerClsid, children, ...root } = readCompoundFile(writeCompoundFile(storageNode('x', [storageNode('a', [], clsid)], kind), clsid));
  expect([headerClsid, root.clsid, (children[0] as StorageNode).clsid, root.name]).toEqual([clsid, kind, clsid, 'Root Entry']);
  // Header, directory and allocation table take one sector each.
  expect(writeCompoundFile(storageNode('')).length).toBe(3 * 4096);
});

test('the entries of a folder form a balanced red and black tree', () => {
  const shape = (count: number) => {
    const names = Array.from({ length: count }, (_, i) => streamNode(`${i}`, bytes(0)));
    // The view starts behind the header, at the directory.
    const view = new DataView(writeCompoundFile(storageNode('', names)).buffer, 4096);
    return Array.from({ length: count }, (_, i) => {
      // Entry 0 is the root, so the children start at 1.
      const at = 128 * (i + 1);
      // Read as signed numbers, so a missing link shows as -1.
      const [left, right] = [68, 72].map((link) => view.getInt32(at + link, true));
      return `${left}${view.getUint8(at + 67) ? 'b' : 'r'}${right}`;
    });
  };
  expect(shape(2)).toEqual(['-1b2', '-1r-1']);
  expect(shape(3)).toEqual(['-1b-1', '1b3', '-1b-1']);
  // Entry 2 is on top with 1 and 3 below it, and 4 hangs to the right of 3. Entry 4 is red, so
  // each path down still meets two black entries.
  expect(shape(4)).toEqual(['-1b-1', '1b3', '-1b4', '-1r-1']);
});

test.each([
  ['name longer than 31 characters: ' + 'x'.repeat(32), [streamNode('x'.repeat(32), bytes(0))]],
  ['two entries named A', [streamNode('a', bytes(0)), storageNode('A')]],
])('%s', (message, children) => expect(() => writeCompoundFile(storageNode('', children))).toThrow(message));

/** A file with changed words. Its sectors: directory, table of the short streams, these, the long stream in two, table. */
function damaged(words: Record<number, number>, length = Infinity): Uint8Array {
  // One stream on each side of the cutoff: 8192 bytes fill two sectors, 100 bytes go among the
  // short streams.
  const file = writeCompoundFile(storageNode('', [streamNode('long', bytes(8192)), streamNode('short', bytes(100))]));
  const view = new DataView(file.buffer);
  // The keys are byte offsets, and each write replaces four bytes, neighbouring fields included.
  for (const [at, word] of Object.entries(words)) view.setUint32(Number(at), word, true);
  return file.slice(0, length);
}
/**
 * Sector n starts at 4096 * (n + 1), because the header takes the first 4096 bytes. The directory
 * is sector 0 and the table is sector 5.
 */
const DIRECTORY = 4096;
const TABLE = 4096 * 6;

// The file cut to three sectors still has its directory, but the short streams' sector lies behind
// the end. Zeroing the word at 64 of the root entry clears its type along with its name length. In
// the last case the right link of entry 1 leads back to entry 1.
test.each<[string, Uint8Array]>([
  ['Not a compound file', bytes(4096)],
  ['Not a compound file', damaged({}, 511)],
  ['Unsupported sector size 2^10.', damaged({ 30: 10 })],
  ['The file is cut short.', damaged({}, 4096 * 3)],
  ['The compound file has no root entry.', damaged({ [DIRECTORY + 64]: 0 })],
  // The directory's sector follows itself.
  ['A sector chain loops.', damaged({ [TABLE]: 0 })],
  ['The directory loops.', damaged({ [DIRECTORY + 128 + 72]: 1 })],
])('%s', (message, file) => expect(() => readCompoundFile(file)).toThrow(message));

test('a small file that claims billions of sectors takes no memory for them', () => {
  const before = process.memoryUsage().arrayBuffers;
  // The word at 44 is the claimed number of table sectors. The reader caps it at the sectors the
  // file really has, here 6.
  const file = damaged({ 44: 0x7fffffff, 68: 1, 72: 0x7fffffff });
  try {
    readCompoundFile(file);
  } catch { /* Whether it can be read is another matter. */ }
  expect(process.memoryUsage().arrayBuffers - before).toBeLessThan(10e6);
});

test('streams that share their sectors are no more than the file', () => {
  const many = Array.from({ length: 500 }, (_, i) => streamNode(`s${i}`, bytes(4096)));
  const file = writeCompoundFile(storageNode('', many));
  const view = new DataView(file.buffer);
  for (let i = 1; i <= many.length; i++) {
    // Each stream now starts at sector 20 and claims 1,000,000 bytes.
    view.setUint32(DIRECTORY + 128 * i + 116, 20, true);
    view.setUint32(DIRECTORY + 128 * i + 120, 1e6, true);
  }
  // One chain through all the file.
  const table = 4096 * (1 + new DataView(file.buffer).getUint32(76, true));
  // The chain from 20 on visits no sector twice, so the loop count alone wouldn't stop it. The
  // reader's running total does: the file has about 2.1 million bytes, and the third stream
  // exceeds them.
  for (let i = 20; i < 500; i++) view.setUint32(table + 4 * i, i + 1, true);
  expect(() => readCompoundFile(file)).toThrow('A sector chain loops.');
});
