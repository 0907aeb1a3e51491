import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { chmodSync, closeSync, existsSync, linkSync, mkdirSync, openSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import type { Server, Socket } from 'node:net';
import path from 'node:path';

const PATIENCE_MS = 5000;
/** For a program that is ending: it writes the last work to disks that may be slow. */
const ENDING_MS = 60_000;
const LONGEST_MESSAGE = 1 << 20;

/** A secret that only this user can read, made by the first start with this folder. */
function secretOf(folder: string): string {
  const file = path.join(folder, 'instance');
  if (!existsSync(file)) {
    const own = `${file}.${process.pid}.tmp`;
    try {
      writeFileSync(own, randomBytes(32).toString('hex'), { mode: 0o600 });
      // Appears whole or not at all, and only once, also when two starts race.
      linkSync(own, file);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    } finally {
      rmSync(own, { force: true });
    }
  }
  return readFileSync(file, 'utf8');
}

/** What proves to one side that the other knows the secret too. Each side signs what the other one made up. */
const sign = (secret: string, side: 'first' | 'second', nonce: string, message = '') =>
  createHmac('sha256', secret).update(`${side}\n${nonce}\n${message}`).digest('hex');

function isProof(given: string, expected: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(expected)];
  return one.length === other.length && timingSafeEqual(one, other);
}

/** The lines of a socket, each an empty text once it has ended. */
function linesOf(socket: Socket): () => Promise<string> {
  let text = '';
  let ended = false;
  let look = () => {};
  const end = () => {
    ended = true;
    look();
  };
  socket.setEncoding('utf8').on('data', (chunk: string) => {
    text += chunk;
    if (text.length > LONGEST_MESSAGE) socket.destroy();
    look();
  });
  socket.once('end', end).on('error', end).once('close', end).setTimeout(PATIENCE_MS, () => socket.destroy());
  return () => new Promise((resolve) => {
    look = () => {
      const at = text.indexOf('\n');
      if (at < 0 && !ended) return;
      look = () => {};
      resolve(text.slice(0, Math.max(0, at)));
      text = text.slice(at + 1);
    };
    look();
  });
}

/** Takes what another start was asked to do. False: this one is about to end, and the other is to take its place then. */
type OnSecond = (message: unknown) => boolean;

/** The first start answers another one: proves itself, then takes the message of who proves itself too. */
async function receive(socket: Socket, secret: string, onSecond: OnSecond): Promise<void> {
  const nextLine = linesOf(socket);
  const nonce = randomBytes(16).toString('hex');
  socket.write(`${nonce} ${sign(secret, 'first', await nextLine())}\n`);
  const [proof = '', message = ''] = (await nextLine()).split(/ (.*)/s);
  if (isProof(proof, sign(secret, 'second', nonce, message))) {
    if (onSecond(JSON.parse(message))) socket.end('received\n');
    // The socket closes when this process has ended.
    else socket.setTimeout(0).write('ending\n');
  } else {
    socket.destroy();
  }
}

type Handed = 'received' | 'nobody there' | 'no answer' | 'ended';

/** Hands a message to whoever listens, once that side has proved itself. */
async function hand(address: string, secret: string, message: string): Promise<Handed> {
  const socket = connect(address);
  const isThere = await new Promise<boolean>((resolve) => {
    socket.once('connect', () => resolve(true)).once('error', () => resolve(false));
  });
  if (!isThere) return 'nobody there';
  const nextLine = linesOf(socket);
  const ours = randomBytes(16).toString('hex');
  socket.write(`${ours}\n`);
  const [theirs = '', proof = ''] = (await nextLine()).split(' ');
  if (isProof(proof, sign(secret, 'first', ours))) {
    socket.write(`${sign(secret, 'second', theirs, message)} ${message}\n`);
    const answer = await nextLine();
    if (answer === 'received') return 'received';
    if (answer === 'ending') {
      let isLate = false;
      socket.setTimeout(ENDING_MS, () => { isLate = true; });
      await nextLine();
      return isLate ? 'no answer' : 'ended';
    }
  }
  socket.destroy();
  return 'no answer';
}

const SOCKET = /^instance-(\d+)\.socket$/;

const numbersIn = (folder: string): number[] =>
  readdirSync(folder).flatMap((name) => SOCKET.exec(name)?.[1] ?? []).map(Number).sort((a, b) => b - a);

const listen = (server: Server, address: string) => new Promise<void>((resolve, reject) => {
  server.once('error', reject).listen(address, resolve);
});

/**
 * Whether this process is the only one with the folder. If not, `message` went to the one that runs, whose `onSecond`
 * receives it.
 *
 * Whoever holds the socket file with the highest number is the first. A file outlives a process that was killed, and the
 * next start takes the next number: no two can take the same one, and nobody has to judge whether a file may go.
 */
export async function becomeOnlyInstance(folder: string, message: unknown, onSecond: OnSecond): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  try {
    // Also one that something else made: what lies in here is for its owner alone.
    chmodSync(folder, 0o700);
  } catch {
    // Some disks know no rights. Both sides prove themselves all the same.
  }
  const secret = secretOf(folder);
  const server = createServer((socket) => {
    receive(socket, secret, onSecond).catch(() => socket.destroy());
  });
  server.unref();
  // The system takes short addresses only, and this is one for a folder of any length.
  const opened = openSync(folder, 'r');
  const addressOf = (name: string) => `/proc/self/fd/${opened}/${name}`;
  const own = `instance.${randomBytes(8).toString('hex')}.tmp`;
  try {
    await listen(server, addressOf(own));
    for (;;) {
      const [highest = 0, ...older] = numbersIn(folder);
      const handed = highest > 0 ? await hand(addressOf(`instance-${highest}.socket`), secret, JSON.stringify(message)) : 'nobody there';
      if (handed === 'ended') continue;
      if (handed !== 'nobody there') {
        server.close();
        if (handed === 'no answer') throw new Error('The program is running already, but does not answer.');
        return false;
      }
      try {
        // It listens already, so nobody ever finds it silent.
        linkSync(path.join(folder, own), path.join(folder, `instance-${highest + 1}.socket`));
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
        throw error;
      }
      // The numbers seen above may have been long gone: then somebody else is the first.
      const isFirst = numbersIn(folder)[0] === highest + 1;
      for (const number of isFirst ? [highest, ...older] : [highest + 1]) rmSync(path.join(folder, `instance-${number}.socket`), { force: true });
      if (isFirst) return true;
    }
  } finally {
    rmSync(path.join(folder, own), { force: true });
    closeSync(opened);
  }
}
