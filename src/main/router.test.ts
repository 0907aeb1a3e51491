/*
 * Provokes real file system errors and checks the messages that readable makes of them. A helper
 * runs a failing write or read and passes what it throws to readable; an ordinary error must keep
 * its message. The paths suit Linux, where /dev/full refuses writes for lack of room.
 */
import { mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { readable } from './router';

test('disks and names say what to do, and other errors keep their words', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'reasons-'));
  const reason = (write: () => void) => {
    try {
      write();
    } catch (error) {
      return readable(error);
    }
    // A call that doesn't fail ends here, and toMatchObject then fails on undefined.
    return undefined;
  };
  expect(reason(() => writeFileSync('/dev/full', 'x'))).toMatchObject({ message: 'The disk is full. Make room on it and try again.' });
  expect(reason(() => writeFileSync('/media/unplugged/film', 'x'))).toMatchObject({ message: expect.stringContaining('still connected') as string });
  expect(reason(() => writeFileSync(`/tmp/${'a'.repeat(300)}`, 'x'))).toMatchObject({ message: expect.stringContaining('too long') as string });
  // It takes no room on the disk.
  const huge = path.join(folder, 'huge.aaf');
  writeFileSync(huge, '');
  // 2 ** 31 is 2147483648 bytes, one more than readFileSync accepts.
  truncateSync(huge, 2 ** 31);
  expect(reason(() => readFileSync(huge))).toMatchObject({ message: expect.stringContaining('larger than 2 GB') as string });
  rmSync(folder, { recursive: true });
  expect(reason(() => { throw new Error('not a project file'); })).toMatchObject({ message: 'not a project file' });
});
