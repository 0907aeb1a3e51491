/*
 * Reads requests from a stream, runs the method that each names, and writes back a reply under the
 * same id; a thrown error becomes an error reply. Requests are not waited for, so replies may
 * leave in another order than their requests came, and methods that need an order must keep it
 * themselves.
 */
import type { Duplex } from 'node:stream';
import type { HelperReply, Params } from '../app-core/helper/messages';
import { sentFailure } from '../app-core/i18n/messageError';
import { isRecord, READY, readMessage, takeLines } from '../app-core/helper/messages';

/** One method: takes the caller's parameters, checks them, and answers a result or throws a message fit to show. */
export type Method = (params: Params) => unknown;

export interface ServerOptions {
  methods: Readonly<Record<string, Method>>;
  log(text: string): void;
}

const FAILED = 1;
const UNKNOWN_METHOD = -32601;

async function answer(id: number, message: Params, { methods, log }: ServerOptions): Promise<HelperReply> {
  const name = String(message.method);
  // Without the check for own keys, a name such as `toString` would find what every plain object
  // inherits.
  const method = Object.hasOwn(methods, name) ? methods[name] : undefined;
  if (!method) return { id, error: { code: UNKNOWN_METHOD, message: `unknown method ${name}` } };
  try {
    // JSON leaves out undefined: null keeps `result` in the reply of a method that returns
    // nothing.
    return { id, result: await method(isRecord(message.params) ? message.params : {}) ?? null };
  } catch (error) {
    const { message: text, values } = sentFailure(error);
    log(`${name}: ${String(error)}`);
    return { id, error: { code: FAILED, message: text, ...values && { data: { values } } } };
  }
}

/** Answers JSON-RPC, one message a line. */
export function answerRequests(connection: Duplex, options: ServerOptions): void {
  const say = (message: object) => {
    // A slow method may outlast the connection; its reply is then dropped.
    if (!connection.destroyed) connection.write(`${JSON.stringify(message)}\n`);
  };
  let buffer = '';
  connection.setEncoding('utf8').on('data', (text: string) => {
    const { lines, rest } = takeLines(buffer + text);
    buffer = rest;
    for (const line of lines) {
      const message = readMessage(line);
      if (typeof message?.id === 'number') void answer(message.id, message, options).then(say);
    }
  });
  say({ jsonrpc: '2.0', method: READY });
}
