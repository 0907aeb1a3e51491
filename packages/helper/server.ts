import type { Server, Socket } from 'node:net';
import { createServer } from 'node:net';
import type { HelperReply, Params } from '../app-core/helper/messages';
import { isRecord, OPEN_SESSION, readMessage, takeLines } from '../app-core/helper/messages';

/** One method: takes the caller's parameters, checks them, and answers a result or throws a message fit to show. */
export type Method = (params: Params) => unknown;

export interface ServerOptions {
  socket: string;
  /** What a client must show before it is served. */
  key?: string;
  singleClient: boolean;
  methods: Readonly<Record<string, Method>>;
  /** The last client has gone. */
  onAlone(): void;
  log(text: string): void;
}

const FAILED = 1;
const UNKNOWN_METHOD = -32601;

async function answer(id: number, message: Params, { methods, log }: ServerOptions): Promise<HelperReply> {
  const name = String(message.method);
  const method = Object.hasOwn(methods, name) ? methods[name] : undefined;
  if (!method) return { id, error: { code: UNKNOWN_METHOD, message: `unknown method ${name}` } };
  try {
    return { id, result: await method(isRecord(message.params) ? message.params : {}) ?? null };
  } catch (error) {
    const text = error instanceof Error ? error.message : String(error);
    log(`${name}: ${text}`);
    return { id, error: { code: FAILED, message: text } };
  }
}

/** Serves JSON-RPC on a local socket, one message a line. */
export function startServer(options: ServerOptions): Promise<Server> {
  const clients = new Set<Socket>();
  const server = createServer((socket) => {
    let buffer = '';
    const admit = () => {
      if (options.singleClient && clients.size > 0) return socket.destroy();
      return clients.add(socket);
    };
    if (!options.key) admit();
    const take = (message: Params) => {
      if (!clients.has(socket)) {
        const shown = message.method === OPEN_SESSION && isRecord(message.params) ? message.params.key : undefined;
        if (shown === options.key) admit();
        else socket.destroy();
      } else if (typeof message.id === 'number') {
        void answer(message.id, message, options).then((reply) => {
          if (!socket.destroyed) socket.write(`${JSON.stringify(reply)}\n`);
        });
      }
    };
    socket.setEncoding('utf8').on('data', (text: string) => {
      const { lines, rest } = takeLines(buffer + text);
      buffer = rest;
      for (const line of lines) {
        const message = readMessage(line);
        if (message && !socket.destroyed) take(message);
      }
    });
    socket.on('error', () => {}).on('close', () => {
      if (clients.delete(socket) && clients.size === 0) options.onAlone();
    });
  });
  return new Promise((resolve, reject) => {
    server.once('error', reject).listen(options.socket, () => resolve(server));
  });
}
