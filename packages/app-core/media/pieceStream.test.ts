import { spawn } from 'node:child_process';
import { expect, test } from 'vitest';
import { PieceStream } from './pieceStream';

/** Milliseconds without work after which nobody waits any more. */
const PATIENCE = 400;

/** Gives one piece, "done", after it has done something for so many milliseconds. */
const streamAfter = (milliseconds: number, how: string) => new PieceStream(() => spawn(process.execPath, ['-e', `
  const end = Date.now() + ${milliseconds};
  const write = () => process.stdout.write('done');
  ${how};
`], { stdio: ['ignore', 'pipe', 'ignore'] }), 4, 0);

test('a program that works is waited for, one that stands still is not', async () => {
  const [working, still] = [streamAfter(5 * PATIENCE, 'while (Date.now() < end); write()'), streamAfter(60_000, 'setTimeout(write, end - Date.now())')];
  const [piece, failure] = await Promise.allSettled([working, still].map((stream) => stream.ask(0, PATIENCE, 'too late')));
  expect([piece, failure]).toMatchObject([{ value: Buffer.from('done') }, { reason: { message: 'too late', code: 'ETIMEDOUT' } }]);
  still.end();
});
