/*
 * Sends commands as JSON over one stream and reads replies and events from another. A reply finds
 * its caller through the id that `send` gave out, while a message with a method but no id goes to
 * the listeners of that method. Once either stream fails or the input closes, open commands are
 * rejected and new ones are refused.
 */
import type { Readable, Writable } from 'node:stream';

type Params = Record<string, unknown>;
type Listener = (params: Params, sessionId?: string) => void;

interface PipeMessage {
  id?: number;
  method?: string;
  params?: Params;
  sessionId?: string;
  result?: Params;
  error?: { message: string };
}

/** The browser's debugging pipe: JSON texts, each ended by a zero byte. */
export class DebugPipe {
  private lastId = 0;
  private received: Buffer[] = [];
  /**
   * Commands without a reply so far, by id. An entry leaves when its reply comes or the pipe ends.
   */
  private readonly waiting = new Map<number, { resolve: (result: Params) => void; reject: (error: Error) => void }>();
  private readonly listeners = new Map<string, Set<Listener>>();
  private closed = false;

  constructor(private readonly output: Writable, input: Readable) {
    input.on('data', (chunk: Buffer) => this.take(chunk));
    input.on('close', () => this.end());
    input.on('error', () => this.end());
    output.on('error', () => this.end());
  }

  /** One command, of the whole browser or of the page that `sessionId` names. */
  send(method: string, params: Params = {}, sessionId?: string): Promise<Params> {
    if (this.closed) return Promise.reject(new Error('The window has closed.'));
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject });
      // Written after the caller is registered, so that a reply finds it. JSON.stringify leaves
      // out an undefined `sessionId`.
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  on(method: string, listener: Listener): () => void {
    const listeners = this.listeners.get(method) ?? new Set();
    this.listeners.set(method, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  private take(chunk: Buffer): void {
    let from = 0;
    // A chunk may hold several messages or a piece of one. With `{"id":1}` and its zero byte
    // followed by `{"i`, the zero is at 8: bytes 0 to 7 are dispatched, `from` becomes 9, and the
    // rest waits in `received`.
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, from)) {
      this.received.push(chunk.subarray(from, end));
      // Decoded only when whole, since a chunk may end in the middle of a character of several
      // bytes.
      const text = Buffer.concat(this.received).toString('utf8');
      this.received = [];
      from = end + 1;
      this.dispatch(JSON.parse(text) as PipeMessage);
    }
    if (from < chunk.length) this.received.push(chunk.subarray(from));
  }

  private dispatch(message: PipeMessage): void {
    if (message.id !== undefined) {
      const caller = this.waiting.get(message.id);
      this.waiting.delete(message.id);
      // A reply whose id nobody waits for is dropped.
      if (message.error) caller?.reject(new Error(message.error.message));
      else caller?.resolve(message.result ?? {});
    } else if (message.method) {
      for (const listener of this.listeners.get(message.method) ?? []) listener(message.params ?? {}, message.sessionId);
    }
  }

  private end(): void {
    // Set before the rejections, so a caller that tries again at once is refused. Several stream
    // events may lead here; later runs find `waiting` empty.
    this.closed = true;
    for (const { reject } of this.waiting.values()) reject(new Error('The window has closed.'));
    this.waiting.clear();
  }
}
