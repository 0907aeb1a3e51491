import type { WebSocket } from 'ws';

/** Bytes in pieces, as they came: put together, they would take new memory. */
export type Pieces = readonly Uint8Array[];

interface Taker {
  take(bytes: Pieces): void;
  fail(error: Error): void;
}

/** Bytes that the window sends, each under a name by which somebody waits for them. */
export class Uploads {
  private readonly waiting = new Map<string, Taker>();

  /** Hands over what comes under this name once all of it is there. Call the answered function once nobody waits. */
  expect(name: string, taker: Taker): () => void {
    this.waiting.set(name, taker);
    return () => { this.waiting.delete(name); };
  }

  /** Drops what nobody waits for. */
  deliver(name: string, bytes: Pieces): void {
    this.waiting.get(name)?.take(bytes);
  }

  /**
   * Reads a socket of the window: a number of bytes and their name, these bytes in pieces, and so on. Nothing may follow the last
   * piece: Chromium can hold back an empty message until there is another.
   */
  readonly receive = (socket: WebSocket): void => {
    let [name, left, pieces]: [string, number, Uint8Array[]] = ['', 0, []];
    socket.on('message', (message: Buffer, isBytes) => {
      if (isBytes) {
        pieces.push(message);
        left -= message.length;
      } else {
        const [size, id = ''] = String(message).split(' ');
        [name, left, pieces] = [id, Number(size), []];
      }
      if (left === 0) this.deliver(name, pieces);
    });
    socket.on('close', () => { if (left > 0) this.waiting.get(name)?.fail(new Error('The window sends no more.')); });
  };
}
