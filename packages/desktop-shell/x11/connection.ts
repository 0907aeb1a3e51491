/*
 * Talks to an X server over a socket to read and replace window properties and to pass messages to
 * the window manager. Opening a connection sends a greeting with the cookie from the authority
 * file and waits until the server's setup answer has been read. After that, requests go out
 * through one method that numbers them, and a single reader cuts the incoming bytes into messages
 * and hands each reply to whoever waits under its number. When the socket ends, the open requests
 * settle with null.
 */
import { readFileSync } from 'node:fs';
import { connect } from 'node:net';
import type { Socket } from 'node:net';
import { homedir, hostname } from 'node:os';
import path from 'node:path';

/** As much of the X Window protocol (version 11) as it takes to read and change what windows say about themselves. */

const padded = (length: number) => Math.ceil(length / 4) * 4;

const OPCODES = { internAtom: 16, changeProperty: 18, getProperty: 20, sendEvent: 25 } as const;
const REPLACE = 0;
const ANY_TYPE = 0;
const LONGEST_PROPERTY = 1 << 16;
const CLIENT_MESSAGE = 33;
/** Window managers listen for these on the root window. */
const SUBSTRUCTURE_NOTIFY_AND_REDIRECT = 0x180000;
const COOKIE_NAME = 'MIT-MAGIC-COOKIE-1';

interface Display {
  host: string;
  number: number;
}

/** Reads texts like ":0", ":0.0" and "localhost:10.0". */
function parseDisplay(display: string): Display | null {
  // The screen suffix is matched but dropped: "localhost:10.0" gives host "localhost" and number
  // 10. Both ":0" and "unix:0" leave the host empty, which means the local socket.
  const parts = /^(.*):(\d+)(\.\d+)?$/.exec(display);
  return parts ? { host: parts[1]!.replace(/^unix\/?/, ''), number: Number(parts[2]) } : null;
}

/** The secret for a display in an authority file, or an empty one when the display asks for none. */
function cookieFor({ number }: Display, authority: Buffer, machine: string): Buffer {
  let at = 0;
  const field = () => {
    const length = authority.readUInt16BE(at);
    at += 2 + length;
    return authority.subarray(at - length, at);
  };
  let fallback: Buffer = Buffer.alloc(0);
  while (at + 2 <= authority.length) {
    // Skips the address family. The four fields after it must be read in this order, since each
    // call moves the position on.
    at += 2;
    const [address, display, name, data] = [field(), field().toString(), field().toString(), field()];
    if (name !== COOKIE_NAME || (display !== '' && display !== String(number))) continue;
    if (address.toString() === machine) return data;
    fallback = data;
  }
  return fallback;
}

function readAuthority(display: Display): Buffer {
  try {
    return cookieFor(display, readFileSync(process.env.XAUTHORITY || path.join(homedir(), '.Xauthority')), hostname());
  } catch {
    // A missing or cut-off file is no error here: the greeting then goes out without a cookie and
    // the server decides.
    return Buffer.alloc(0);
  }
}

function greeting(cookie: Buffer): Buffer {
  const name = cookie.length > 0 ? COOKIE_NAME : '';
  // Twelve fixed bytes, then name and cookie, each filled up to a multiple of 4. With the
  // 18-letter name and a 16-byte cookie that is 12 + 20 + 16 = 48.
  const message = Buffer.alloc(12 + padded(name.length) + padded(cookie.length));
  // Announces little-endian numbers, on which every later read and write on this connection
  // relies.
  message.write('l');
  message.writeUInt16LE(11, 2);
  message.writeUInt16LE(name.length, 6);
  message.writeUInt16LE(cookie.length, 8);
  message.write(name, 12);
  cookie.copy(message, 12 + padded(name.length));
  return message;
}

/** The first screen's root window, from the server's answer to the greeting. */
function rootOf(setup: Buffer): number {
  // The fixed part takes 40 bytes, then come the vendor's name with its padding and 8 bytes for
  // each pixel format; the first screen starts right there with its root window. A vendor of 20
  // letters and 7 formats put it at 40 + 20 + 56 = 116.
  const vendorLength = setup.readUInt16LE(24);
  const formats = setup.readUInt8(29);
  return setup.readUInt32LE(40 + padded(vendorLength) + formats * 8);
}

export class X11Connection {
  root = 0;
  private received: Buffer = Buffer.alloc(0);
  private sequence = 0;
  private readonly replies = new Map<number, (reply: Buffer | null) => void>();
  /**
   * Holds promises rather than numbers, so that callers asking at the same time share one request.
   */
  private readonly atoms = new Map<string, Promise<number>>();
  /**
   * Set only until the greeting is answered; while it is, the reader takes the first bytes for the
   * setup answer.
   */
  private ready?: (error?: Error) => void;

  private constructor(private readonly socket: Socket) {
    socket.on('data', (chunk) => {
      this.received = Buffer.concat([this.received, chunk]);
      this.read();
    });
    socket.on('error', () => this.end()).on('close', () => this.end());
  }

  static async open(name: string | undefined = process.env.DISPLAY): Promise<X11Connection> {
    const display = parseDisplay(name ?? '');
    if (!display) throw new Error('No X display is set.');
    const socket = display.host === ''
      ? connect(`/tmp/.X11-unix/X${display.number}`)
      : connect({ host: display.host, port: 6000 + display.number });
    const connection = new X11Connection(socket);
    await new Promise<void>((resolve, reject) => {
      connection.ready = (error) => (error ? reject(error) : resolve());
      socket.write(greeting(readAuthority(display)));
    });
    // From here on an open connection alone does not keep the process running.
    socket.unref();
    return connection;
  }

  close(): void {
    this.socket.destroy();
  }

  atom(name: string): Promise<number> {
    let atom = this.atoms.get(name);
    if (!atom) {
      const request = Buffer.alloc(8 + padded(name.length));
      request.writeUInt8(OPCODES.internAtom);
      request.writeUInt16LE(name.length, 4);
      request.write(name, 8);
      atom = this.ask(request).then((reply) => reply?.readUInt32LE(8) ?? 0);
      this.atoms.set(name, atom);
    }
    return atom;
  }

  /** The numbers of a property with 32 bits each; none when the window has none or is gone. */
  async numbers(window: number, property: string): Promise<number[]> {
    const request = Buffer.alloc(24);
    request.writeUInt8(OPCODES.getProperty);
    request.writeUInt32LE(window, 4);
    request.writeUInt32LE(await this.atom(property), 8);
    request.writeUInt32LE(ANY_TYPE, 12);
    request.writeUInt32LE(LONGEST_PROPERTY, 20);
    const reply = await this.ask(request);
    if (!reply || reply.readUInt8(1) !== 32) return [];
    return Array.from({ length: reply.readUInt32LE(16) }, (_, index) => reply.readUInt32LE(32 + index * 4));
  }

  async setNumbers(window: number, property: string, type: string, values: readonly number[]): Promise<void> {
    const request = Buffer.alloc(24 + values.length * 4);
    request.writeUInt8(OPCODES.changeProperty);
    request.writeUInt8(REPLACE, 1);
    request.writeUInt32LE(window, 4);
    request.writeUInt32LE(await this.atom(property), 8);
    request.writeUInt32LE(await this.atom(type), 12);
    request.writeUInt8(32, 16);
    request.writeUInt32LE(values.length, 20);
    values.forEach((value, index) => request.writeUInt32LE(value, 24 + index * 4));
    this.tell(request);
  }

  /** Asks the window manager something about a window. */
  async askManager(window: number, message: string, values: readonly number[]): Promise<void> {
    // A header of 12 bytes and an event of 32. The event has room for five values; a sixth would
    // not fit the buffer and would throw.
    const request = Buffer.alloc(44);
    request.writeUInt8(OPCODES.sendEvent);
    request.writeUInt32LE(this.root, 4);
    request.writeUInt32LE(SUBSTRUCTURE_NOTIFY_AND_REDIRECT, 8);
    request.writeUInt8(CLIENT_MESSAGE, 12);
    request.writeUInt8(32, 13);
    request.writeUInt32LE(window, 16);
    request.writeUInt32LE(await this.atom(message), 20);
    values.forEach((value, index) => request.writeUInt32LE(value, 24 + index * 4));
    this.tell(request);
  }

  private tell(request: Buffer): number {
    request.writeUInt16LE(request.length / 4, 2);
    this.socket.write(request);
    // The server numbers requests by itself and answers with the low 16 bits, so each request has
    // to be counted here, also those without a reply. After 65535 comes 0.
    this.sequence = (this.sequence + 1) & 0xffff;
    return this.sequence;
  }

  /** The reply, or null when the server refuses or is gone. */
  private ask(request: Buffer): Promise<Buffer | null> {
    if (this.socket.destroyed) return Promise.resolve(null);
    return new Promise((resolve) => { this.replies.set(this.tell(request), resolve); });
  }

  private read(): void {
    if (this.ready) {
      if (this.received.length < 8 || this.received.length < 8 + this.received.readUInt16LE(6) * 4) return;
      const setup = this.received.subarray(0, 8 + this.received.readUInt16LE(6) * 4);
      this.received = this.received.subarray(setup.length);
      const accepted = setup.readUInt8(0) === 1;
      if (accepted) this.root = rootOf(setup);
      this.ready(accepted ? undefined : new Error('The X display refused the connection.'));
      this.ready = undefined;
    }
    while (this.received.length >= 32) {
      const kind = this.received.readUInt8(0);
      // Replies tell their length beyond 32 bytes in units of 4: 2 means 40 bytes in all. What is
      // incomplete stays in the buffer for the next chunk.
      const length = kind === 1 ? 32 + this.received.readUInt32LE(4) * 4 : 32;
      if (this.received.length < length) return;
      const message = this.received.subarray(0, length);
      this.received = this.received.subarray(length);
      // Errors are 0, replies 1; anything else is an event, which nobody here asked for.
      if (kind > 1) continue;
      const sequence = message.readUInt16LE(2);
      this.replies.get(sequence)?.(kind === 1 ? message : null);
      this.replies.delete(sequence);
    }
  }

  private end(): void {
    this.ready?.(new Error('The X display is not there.'));
    this.ready = undefined;
    for (const resolve of this.replies.values()) resolve(null);
    this.replies.clear();
  }
}
