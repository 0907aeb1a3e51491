import { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';
import { connect } from 'node:net';
import type { HelperNotification, HelperReply, HelperRequest, Params } from './messages';
import { OPEN_SESSION, readMessage, takeLines } from './messages';

const RETRY_MS = 150;

/** A failure with a message fit to show. -1: not reachable; -2: it did not start or went away; else the helper's own. */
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

function errorOf({ code, message, data }: NonNullable<HelperReply['error']>): HelperError {
  const detail = typeof data?.code === 'string' && !message.includes(data.code) ? `${data.code}: ` : '';
  return new HelperError(code, detail + message);
}

/** The connection to one started helper. Calls may overlap; replies are matched by id. */
export class HelperClient extends EventEmitter<{ notification: [method: string, params: unknown]; close: [] }> {
  private connection: Socket | null = null;
  private nextId = 1;
  private buffer = '';
  private readonly pending = new Map<number, Waiting>();
  private givenUp = false;

  constructor(readonly path: string, private readonly key?: string) {
    super();
  }

  /** Tries until the helper listens. */
  async connect(timeoutMs = 10_000): Promise<void> {
    const started = Date.now();
    for (;;) {
      try {
        await this.attempt();
        return;
      } catch (error) {
        if (this.givenUp || Date.now() - started > timeoutMs) {
          throw new HelperError(-1, `helper not reachable: ${(error as Error).message}`);
        }
        await new Promise((passed) => setTimeout(passed, RETRY_MS));
      }
    }
  }

  private attempt(): Promise<void> {
    return new Promise((resolve, reject) => {
      const socket = connect(this.path);
      socket.once('error', reject);
      socket.once('connect', () => {
        if (this.givenUp) {
          socket.destroy();
          reject(new Error('given up'));
          return;
        }
        this.connection = socket;
        socket.setEncoding('utf8').on('data', (text: string) => this.onData(text));
        socket.on('error', () => {}).on('close', () => this.onClose());
        if (this.key) {
          socket.write(`${JSON.stringify({ jsonrpc: '2.0', method: OPEN_SESSION, params: { key: this.key } })}\n`);
        }
        resolve();
      });
    });
  }

  /** Ends with the helper's reply or with the connection: there is no time-out. */
  call(method: string, params: Params = {}): Promise<unknown> {
    const { connection } = this;
    if (!connection) return Promise.reject(new HelperError(-1, 'not connected'));
    return new Promise((resolve, reject) => {
      const request: HelperRequest = { jsonrpc: '2.0', id: this.nextId++, method, params };
      this.pending.set(request.id, { resolve, reject });
      connection.write(`${JSON.stringify(request)}\n`);
    });
  }

  /** Ends the connection in an orderly way. */
  close(): void {
    this.connection?.end();
    this.connection = null;
  }

  /** Drops the connection at once, or the attempts to get one. */
  destroy(): void {
    this.givenUp = true;
    this.connection?.destroy();
    this.connection = null;
  }

  private onData(text: string): void {
    const { lines, rest } = takeLines(this.buffer + text);
    this.buffer = rest;
    for (const line of lines) {
      const message = readMessage(line) as HelperReply | HelperNotification | null;
      if (!message) continue;
      if ('method' in message) {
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
    const waiting = [...this.pending.values()];
    this.pending.clear();
    this.connection = null;
    this.buffer = '';
    for (const { reject } of waiting) reject(new HelperError(-2, 'helper closed the connection'));
    this.emit('close');
  }
}
