/*
 * Plays several starts of the program against each other over real sockets in temporary folders,
 * and checks who stays, which messages get through and which socket files remain. Calls of
 * becomeOnlyInstance within one process stand for separate starts. Two tests change the working
 * directory of the whole process for a while, so these tests must run one after another.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { becomeOnlyInstance } from './singleInstance';

const folders: string[] = [];
function newFolder(): string {
  // Longer than a socket's address may be.
  const folder = mkdtempSync(path.join(tmpdir(), `instance-${'long '.repeat(20)}`));
  folders.push(folder);
  return folder;
}
afterAll(() => { for (const folder of folders) rmSync(folder, { recursive: true, force: true }); });

const sockets = (folder: string) => readdirSync(folder).filter((name) => name.endsWith('.socket'));

test('the first start stays and receives what later ones were asked to do', async () => {
  const folder = newFolder();
  const received: unknown[] = [];
  // The new length that push returns is above zero, so the callback answers true and the later
  // start hears that its message was received.
  expect(await becomeOnlyInstance(folder, 'first', (message) => received.push(message) > 0)).toBe(true);
  expect(await becomeOnlyInstance(folder, { files: ['/ä b.mp4'] }, () => received.push('wrong one') > 0)).toBe(false);

  // The folder's path is too long for a socket address, so the socket is reached by its bare name
  // from inside.
  process.chdir(folder);
  const stranger = connect(sockets(folder)[0]!);
  process.chdir(import.meta.dirname);
  stranger.write('mine\n');
  // As many digits as a real proof has, so the refusal comes from comparing them and not from
  // their length.
  stranger.once('data', () => stranger.write(`${'00'.repeat(32)} {"files":["/etc/passwd"]}\n`));
  await once(stranger, 'close');
  expect(received).toEqual([{ files: ['/ä b.mp4'] }]);
  expect(['.', 'instance'].map((name) => statSync(path.join(folder, name)).mode & 0o777)).toEqual([0o700, 0o600]);
});

test('after a crash one of several starts takes over, and the others find it', async () => {
  const folder = newFolder();
  const crashed = spawn(process.execPath, ['-e', "net.createServer().listen('instance-3.socket', () => console.log('listening'))"], { cwd: folder });
  await once(crashed.stdout, 'data');
  // A process killed this way cannot remove its socket file, which stays behind with nobody
  // listening.
  crashed.kill('SIGKILL');
  await once(crashed, 'exit');
  expect(sockets(folder)).toEqual(['instance-3.socket']);
  const received: unknown[] = [];
  const starts = Array.from({ length: 8 }, (_, n) => becomeOnlyInstance(folder, n, (message) => received.push(message) > 0));
  expect((await Promise.all(starts)).filter(Boolean)).toHaveLength(1);
  // File 3 answers nobody, so all go for number 4: one start links it and removes 3, and the other
  // seven hand their messages to it.
  expect([received.length, sockets(folder)]).toEqual([7, ['instance-4.socket']]);
});

test('who only pretends to be the program learns nothing', async () => {
  const folder = newFolder();
  let heard = '';
  const impostor = createServer((socket) => {
    socket.on('error', () => {}).on('data', (data) => {
      heard += data.toString();
      socket.write(`${'0'.repeat(32)} ${'0'.repeat(64)}\n`);
    });
  });
  process.chdir(folder);
  await new Promise<void>((listening) => { impostor.listen('instance-1.socket', listening); });
  await expect(becomeOnlyInstance(folder, { files: ['/secret.mp4'] }, () => true)).rejects.toThrow('does not answer');
  // Only the 16 random bytes in hex and a line end: the message follows only after the other
  // side's proof has held.
  expect(heard).toMatch(/^[0-9a-f]{32}\n$/);
  impostor.close();
  process.chdir(import.meta.dirname);
});
