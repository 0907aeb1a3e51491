/*
 * Sends JSON-RPC requests down a duplex stream and settles each call's promise when the reply with
 * its id comes back. Received text gathers in a buffer until a line is whole; each parsed line
 * then either settles an entry of the pending map or goes out as a notification event. Once the
 * stream closes, calls still waiting are rejected and later ones fail at once.
 */
import { EventEmitter } from 'node:events';
import type { Duplex } from 'node:stream';
import { t, translateValue } from '../i18n/translator';
import type { HelperNotification, HelperReply, HelperRequest, Params } from './messages';
import { readMessage, takeLines } from './messages';

/** A failure with a message fit to show. -1: not connected; -2: it did not start or went away; else the helper's own. */
export class HelperError extends Error {
  override readonly name = 'HelperError';

  constructor(readonly code: number, message: string) {
    super(message);
  }
}

interface Waiting {
  resolve(result: unknown): void;
  reject(error: HelperError): void;
}

/**
 * Puts the code from `data` before the text unless the message already has it: "ENOENT" and
 * "cannot open" give "ENOENT: cannot open".
 */
function errorOf({ code, message, data }: NonNullable<HelperReply['error']>): HelperError {
  const detail = typeof data?.code === 'string' && !message.includes(data.code) ? `${data.code}: ` : '';
  return new HelperError(code, detail + translateValue(message, data?.values));
}

/** The connection to one started helper. Calls may overlap; replies are matched by id. */
export class HelperClient extends EventEmitter<{ notification: [method: string, params: unknown]; close: [] }> {
  private connection: Duplex | null;
  private nextId = 1;
  private buffer = '';
  private readonly pending = new Map<number, Waiting>();

  constructor(connection: Duplex) {
    super();
    this.connection = connection;
    // Decoding in the stream keeps a character whole when its bytes arrive in two chunks. An error
    // event without a listener would throw; the close after it rejects the calls.
    connection.setEncoding('utf8').on('data', (text: string) => this.onData(text)).on('error', () => {}).on('close', () => this.onClose());
  }

  /** Ends with the helper's reply or with the connection: there is no time-out. */
  call(method: string, params: Params = {}): Promise<unknown> {
    const { connection } = this;
    if (!connection) return Promise.reject(new HelperError(-1, t('not connected')));
    return new Promise((resolve, reject) => {
      const request: HelperRequest = { jsonrpc: '2.0', id: this.nextId++, method, params };
      // Entered before the write, so that a reply always finds its entry.
      this.pending.set(request.id, { resolve, reject });
      connection.write(`${JSON.stringify(request)}\n`);
    });
  }

  /** Drops the connection at once. */
  destroy(): void {
    this.connection?.destroy();
    // New calls now fail with -1, while pending ones wait for the close event and get -2.
    this.connection = null;
  }

  private onData(text: string): void {
    const { lines, rest } = takeLines(this.buffer + text);
    this.buffer = rest;
    for (const line of lines) {
      const message = readMessage(line) as HelperReply | HelperNotification | null;
      if (!message) continue;
      if ('method' in message) {
        // A message with both a method and an id would be a request from the helper; it is dropped
        // unanswered.
        if (message.id === undefined) this.emit('notification', message.method, message.params);
        continue;
      }
      const waiting = message.id === null ? undefined : this.pending.get(message.id);
      if (!waiting) continue;
      this.pending.delete(message.id!);
      if (message.error) waiting.reject(errorOf(message.error));
      else waiting.resolve(message.result);
    }
  }

  private onClose(): void {
    // Copied first, since clearing the map would leave nobody to reject.
    const waiting = [...this.pending.values()];
    this.pending.clear();
    this.connection = null;
    this.buffer = '';
    for (const { reject } of waiting) reject(new HelperError(-2, t('helper closed the connection')));
    this.emit('close');
  }
}
