import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readable } from './router';

test('disks and names say what to do, and other errors keep their words', () => {
  const reason = (write: () => void) => {
    try {
      write();
    } catch (error) {
      return readable(error);
    }
    return undefined;
  };
  expect(reason(() => writeFileSync('/dev/full', 'x'))).toMatchObject({ message: 'The disk is full. Make room on it and try again.' });
  expect(reason(() => writeFileSync('/media/unplugged/film', 'x'))).toMatchObject({ message: expect.stringContaining('still connected') as string });
  expect(reason(() => writeFileSync(`/tmp/${'a'.repeat(300)}`, 'x'))).toMatchObject({ message: expect.stringContaining('too long') as string });
  expect(reason(() => { throw new Error('not a project file'); })).toMatchObject({ message: 'not a project file' });
});
