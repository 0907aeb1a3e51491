import type { HostMessage, PageMessage, PageStart } from '../messages';
import { HELD_FILES_KEY, SOCKET_PATH, START_KEY } from '../messages';
import { encode, valuesFrom } from '../wire';

type Listener = (payload: unknown) => void;

/** Events that came before anyone asked for them are kept, so that none is lost while the page loads. */
const MOST_KEPT_EVENTS = 100;

/** Milliseconds between tries to reach the main process again, and how many there are. */
const AGAIN_MS = 250;
const MOST_TRIES = 40;

/**
 * The page's end of the socket. Requests leave in the order they were made, also those made before it is open. When the
 * browser loses it, as where memory runs out, another takes its place.
 */
export class HostConnection {
  readonly start: PageStart;
  private socket: WebSocket;
  /** Tries since the last socket that was open. */
  private tries = 0;
  private readonly unsent: (string | Uint8Array<ArrayBuffer>)[] = [];
  private readonly requests = new Map<number, { resolve: (result: unknown) => void; reject: (error: Error) => void }>();
  private readonly lookups = new Map<number, (paths: string[]) => void>();
  private readonly heldFiles = new Map<number, readonly File[]>();
  private readonly listeners = new Map<string, Set<Listener>>();
  private readonly early = new Map<string, unknown[]>();
  private lastId = 0;

  constructor() {
    const page = globalThis as unknown as Record<string, unknown>;
    this.start = (page[START_KEY] as PageStart | undefined) ?? { key: '', platform: '', requests: [], devtools: false };
    delete page[START_KEY];
    page[HELD_FILES_KEY] = this.heldFiles;
    this.socket = this.connect();
    const dark = matchMedia('(prefers-color-scheme: dark)');
    const report = () => this.post({ dark: dark.matches });
    report();
    dark.addEventListener('change', report);
  }

  request(name: string, payload: unknown): Promise<unknown> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.post({ request: id, name, payload });
      this.requests.set(id, { resolve, reject });
    });
  }

  /** The full paths of files from a drop or a file input; empty texts for what has none. */
  pathsOf(files: readonly File[]): Promise<string[]> {
    const id = ++this.lastId;
    return new Promise((resolve) => {
      this.heldFiles.set(id, files);
      this.lookups.set(id, resolve);
      this.post({ files: id });
    });
  }

  openExternal(url: string): void {
    this.post({ external: url });
  }

  moveWindow(left: number, top: number): void {
    this.post({ left, top });
  }

  paste(): void {
    this.post({ paste: true });
  }

  on(event: string, listener: Listener): () => void {
    const listeners = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, listeners);
    // A listener of its own for each subscription: the same function may be subscribed twice.
    const own: Listener = (payload) => {
      try {
        listener(payload);
      } catch (error) {
        reportError(error);
      }
    };
    listeners.add(own);
    const kept = this.early.get(event) ?? [];
    this.early.delete(event);
    if (kept.length > 0) queueMicrotask(() => { for (const payload of kept) if (listeners.has(own)) own(payload); });
    return () => void listeners.delete(own);
  }

  private connect(): WebSocket {
    const socket = new WebSocket(`${location.origin.replace('http', 'ws')}${SOCKET_PATH}?key=${this.start.key}`);
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      this.tries = 0;
      for (const message of this.unsent.splice(0)) socket.send(message);
    };
    const take = valuesFrom((message) => this.take(message as HostMessage));
    socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => take(data);
    socket.onclose = () => {
      // What was asked before is answered by nobody. What is asked meanwhile waits.
      if (this.tries === 0 || this.tries === MOST_TRIES) this.end();
      if (this.tries === MOST_TRIES) return;
      this.tries += 1;
      setTimeout(() => { this.socket = this.connect(); }, AGAIN_MS);
    };
    return socket;
  }

  private post(message: PageMessage): void {
    const messages = encode(message);
    if (this.socket.readyState === WebSocket.OPEN) for (const each of messages) this.socket.send(each);
    else if (this.tries < MOST_TRIES) this.unsent.push(...messages);
    else throw new Error('The connection to the main process is closed.');
  }

  private take(message: HostMessage): void {
    if ('event' in message) {
      const listeners = this.listeners.get(message.event);
      if (listeners) for (const listener of listeners) listener(message.payload);
      else this.early.set(message.event, [...(this.early.get(message.event) ?? []), message.payload].slice(-MOST_KEPT_EVENTS));
    } else if ('files' in message) {
      this.heldFiles.delete(message.files);
      this.lookups.get(message.files)?.(message.paths);
      this.lookups.delete(message.files);
    } else {
      const caller = this.requests.get(message.reply);
      this.requests.delete(message.reply);
      if ('error' in message) caller?.reject(new Error(message.error));
      else caller?.resolve(message.result);
    }
  }

  private end(): void {
    for (const { reject } of this.requests.values()) reject(new Error('The connection to the main process is closed.'));
    this.requests.clear();
    for (const resolve of this.lookups.values()) resolve([]);
    this.lookups.clear();
  }
}
