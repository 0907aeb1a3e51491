import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { existsSync, linkSync, mkdirSync, readFileSync, unlinkSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import type { Socket } from 'node:net';
import path from 'node:path';

const PATIENCE_MS = 5000;
const LONGEST_MESSAGE = 1 << 20;

/** A secret that only this user can read, made by the first start with this folder. */
function secretOf(folder: string): string {
  const file = path.join(folder, 'instance');
  if (!existsSync(file)) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const own = `${file}.${process.pid}`;
    writeFileSync(own, randomBytes(32).toString('hex'), { mode: 0o600 });
    try {
      // Appears whole or not at all, and only once, also when two starts race.
      linkSync(own, file);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    } finally {
      unlinkSync(own);
    }
  }
  return readFileSync(file, 'utf8');
}

const sign = (secret: string, nonce: string, message: string) => createHmac('sha256', secret).update(`${nonce}\n${message}`).digest();

/** One line of a socket, or an empty text when it ends before. */
function readLine(socket: Socket): Promise<string> {
  return new Promise((resolve) => {
    let text = '';
    const end = () => resolve('');
    socket.setEncoding('utf8').on('data', function take(chunk: string) {
      text += chunk;
      const at = text.indexOf('\n');
      if (at < 0 && text.length < LONGEST_MESSAGE) return;
      socket.off('data', take);
      resolve(at < 0 ? '' : text.slice(0, at));
    });
    socket.once('end', end).once('error', end).setTimeout(PATIENCE_MS, () => socket.destroy()).once('close', end);
  });
}

async function receive(socket: Socket, secret: string, onSecond: (message: unknown) => void): Promise<void> {
  const nonce = randomBytes(16).toString('hex');
  socket.write(`${nonce}\n`);
  const [proof = '', message = ''] = (await readLine(socket)).split(/ (.*)/s);
  const expected = sign(secret, nonce, message);
  const given = Buffer.from(proof, 'hex');
  if (given.length === expected.length && timingSafeEqual(given, expected)) {
    onSecond(JSON.parse(message));
    socket.end('received\n');
  } else {
    socket.destroy();
  }
}

async function hand(address: string, secret: string, message: string): Promise<void> {
  const socket = connect(address);
  const nonce = await readLine(socket);
  if (nonce) socket.write(`${sign(secret, nonce, message).toString('hex')} ${message}\n`);
  await readLine(socket);
  socket.destroy();
}

/**
 * Whether this process is the only one with the folder. If not, `message` went to the one that runs, whose `onSecond`
 * receives it. The system itself frees the name when a process ends, however it ends.
 */
export async function becomeOnlyInstance(folder: string, message: unknown, onSecond: (message: unknown) => void): Promise<boolean> {
  const secret = secretOf(folder);
  const address = `\0${createHash('sha256').update(secret).digest('hex')}`;
  const server = createServer((socket) => {
    socket.on('error', () => undefined);
    receive(socket, secret, onSecond).catch(() => socket.destroy());
  });
  const listening = await new Promise<boolean>((resolve, reject) => {
    server.once('listening', () => resolve(true)).once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    }).listen(address);
  });
  server.unref();
  if (!listening) await hand(address, secret, JSON.stringify(message));
  return listening;
}
