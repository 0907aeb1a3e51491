import { connect } from 'node:net';
import { createHash } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { becomeOnlyInstance } from './singleInstance';

const folder = mkdtempSync(path.join(tmpdir(), 'instance-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('the first start stays and receives what later ones were asked to do, from those who know the secret', async () => {
  const received: unknown[] = [];
  expect(await becomeOnlyInstance(folder, 'first', (message) => received.push(message))).toBe(true);
  expect(await becomeOnlyInstance(folder, { files: ['/ä b.mp4'] }, () => received.push('wrong one'))).toBe(false);

  const secret = readFileSync(path.join(folder, 'instance'), 'utf8');
  const stranger = connect(`\0${createHash('sha256').update(secret).digest('hex')}`);
  stranger.once('data', () => stranger.write(`${'00'.repeat(32)} {"files":["/etc/passwd"]}\n`));
  await new Promise((closed) => { stranger.once('close', closed); });

  expect(received).toEqual([{ files: ['/ä b.mp4'] }]);
  expect(statSync(path.join(folder, 'instance')).mode & 0o777).toBe(0o600);
});
