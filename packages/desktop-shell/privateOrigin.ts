import { randomBytes, timingSafeEqual } from 'node:crypto';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import type { WebSocket } from 'ws';

/** Answers a request and gives true, or leaves it to the next route. */
export type Route = (request: http.IncomingMessage, url: URL, reply: http.ServerResponse) => boolean | Promise<boolean>;

const COOKIE = 'session';
/** A rendered picture or a piece of a film; far above what the program sends in one message. */
const LARGEST_MESSAGE = 1024 ** 3;

/**
 * The pages' own origin: a server on a free local port that the window reaches under a name of its own. Any local
 * program can reach the port too, so every request must carry the secret of this run and name our host.
 */
export class PrivateOrigin {
  readonly secret = randomBytes(32).toString('hex');
  private readonly held = new Map<string, Promise<string>>();
  private readonly server = http.createServer((request, reply) => void this.answer(request, reply));
  private readonly sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: LARGEST_MESSAGE });
  private readonly host: string;

  /** `doors`: who takes the sockets that pages open, by path. */
  constructor(
    readonly origin: string,
    private readonly routes: readonly Route[],
    private readonly doors: Readonly<Record<string, (socket: WebSocket, url: URL) => void>>,
  ) {
    this.host = new URL(origin).host;
    this.server.on('upgrade', (request, socket, head) => this.upgrade(request, socket, head));
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  /** The session cookie, as the browser is told it. */
  get cookie(): Record<string, unknown> {
    return { name: COOKIE, value: this.secret, url: this.origin, httpOnly: true, sameSite: 'Strict' };
  }

  listen(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.server.once('error', reject).listen(0, '127.0.0.1', resolve);
    });
  }

  /**
   * An address that a window can be opened with before the browser knows the secret. It leads to a page, but only once
   * the answered function names it.
   */
  holdPage(): { url: string; release: (page: string) => void } {
    const address = `/desktop-shell/start-${randomBytes(8).toString('hex')}`;
    let release: (page: string) => void = () => undefined;
    // It stays: the browser may ask for its first address twice.
    this.held.set(address, new Promise((resolve) => { release = resolve; }));
    return { url: `${this.origin}${address}`, release };
  }

  close(): void {
    for (const socket of this.sockets.clients) socket.terminate();
    this.server.close();
    this.server.closeAllConnections();
  }

  private admits(request: http.IncomingMessage): boolean {
    const { host, origin, cookie = '' } = request.headers;
    if (host !== this.host || (origin !== undefined && origin !== this.origin)) return false;
    const given = Buffer.from(cookie.split('; ').find((part) => part.startsWith(`${COOKIE}=`))?.slice(COOKIE.length + 1) ?? '');
    const secret = Buffer.from(this.secret);
    return given.length === secret.length && timingSafeEqual(given, secret);
  }

  private async answer(request: http.IncomingMessage, reply: http.ServerResponse): Promise<void> {
    const held = request.headers.host === this.host ? this.held.get(request.url ?? '') : undefined;
    if (held) return void held.then((page) => reply.writeHead(302, { Location: page, 'Cache-Control': 'no-store' }).end());
    if (!this.admits(request)) return void reply.writeHead(403).end();
    try {
      const url = new URL(request.url ?? '/', this.origin);
      for (const route of this.routes) if (await route(request, url, reply)) return;
      reply.writeHead(404).end();
    } catch {
      // The page sees a network error, as it would for a file that cannot be read.
      reply.destroy();
    }
  }

  private upgrade(request: http.IncomingMessage, socket: Duplex, head: Buffer): void {
    socket.on('error', () => undefined);
    try {
      // Nothing that a stranger says is read any further.
      const url = this.admits(request) && request.headers.origin === this.origin ? new URL(request.url ?? '/', this.origin) : null;
      const take = url && this.doors[url.pathname];
      if (take) return void this.sockets.handleUpgrade(request, socket, head, (accepted) => take(accepted, url));
    } catch {
      // An address that is none.
    }
    socket.destroy();
  }
}
