import type { Readable } from 'node:stream';
import type { Route } from '../../desktop-shell/privateOrigin';

const UPLOAD_PATH = /^\/upload\/(\w+)$/;

/**
 * Bytes that the window sends, each under a name by which somebody waits for them. They come piece by piece, where the socket
 * would put a whole picture together first.
 */
export class Uploads {
  private readonly waiting = new Map<string, (bytes: Readable) => void>();

  /** Hands over what comes under this name, to be read to its end or destroyed. Call the answered function once nobody waits. */
  expect(name: string, take: (bytes: Readable) => void): () => void {
    this.waiting.set(name, take);
    return () => { this.waiting.delete(name); };
  }

  /** False: nobody waits for them. */
  deliver(name: string, bytes: Readable): boolean {
    const take = this.waiting.get(name);
    this.waiting.delete(name);
    take?.(bytes);
    return take !== undefined;
  }

  readonly serveUploads: Route = (request, { pathname }, reply) => {
    const [, name] = UPLOAD_PATH.exec(pathname) ?? [];
    if (name === undefined || request.method !== 'POST') return false;
    if (this.deliver(name, request)) request.once('end', () => reply.writeHead(204).end());
    else reply.writeHead(410).end();
    return true;
  };
}
