import { Readable } from 'node:stream';
import type { WebSocket } from 'ws';

/** Bytes that the window sends, each under a name by which somebody waits for them. */
export class Uploads {
  private readonly waiting = new Map<string, (bytes: Readable) => void>();

  /** Hands over what comes under this name, to be read to its end or destroyed. Call the answered function once nobody waits. */
  expect(name: string, take: (bytes: Readable) => void): () => void {
    this.waiting.set(name, take);
    return () => { this.waiting.delete(name); };
  }

  /** Destroys what nobody waits for. */
  deliver(name: string, bytes: Readable): void {
    const take = this.waiting.get(name);
    this.waiting.delete(name);
    if (take) take(bytes);
    else bytes.destroy();
  }

  /**
   * Reads a socket of the window: a name, the bytes in pieces, an empty text, and so on. Nothing holds them up: the window sends
   * only what was asked for. Each piece is handed on as it came: put together, they would take new memory.
   */
  readonly receive = (socket: WebSocket): void => {
    let bytes: Readable | undefined;
    socket.on('message', (message: Buffer, isBytes) => {
      if (isBytes) bytes?.push(message);
      else if (message.length === 0) bytes?.push(null);
      else this.deliver(String(message), bytes = new Readable({ objectMode: true, read: () => undefined }).on('error', () => undefined));
    });
    socket.on('close', () => bytes?.destroy(new Error('The window sends no more.')));
  };
}
