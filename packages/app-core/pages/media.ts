import { randomBytes } from 'node:crypto';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream';
import type { Route } from '../../desktop-shell/privateOrigin';
import { askMediaDisk, readMedia } from '../media/mediaDisks';
import { CSP } from './policy';

const MEDIA_TYPES: ReadonlyMap<string, string> = new Map(Object.entries({
  mp4: 'video/mp4', m4v: 'video/mp4', mov: 'video/quicktime', webm: 'video/webm', mkv: 'video/x-matroska',
  mp3: 'audio/mpeg', m4a: 'audio/mp4', aac: 'audio/aac', wav: 'audio/wav', flac: 'audio/flac', ogg: 'audio/ogg', opus: 'audio/ogg',
  png: 'image/png', jpg: 'image/jpeg', jpeg: 'image/jpeg', webp: 'image/webp', gif: 'image/gif', bmp: 'image/bmp', avif: 'image/avif',
}));

/** Read from the disk at once. */
const PIECE_BYTES = 1 << 20;

const MEDIA_PATH = /^\/media\/([0-9a-f]{32})\//;

/** First and last byte of an answer. */
interface ByteRange {
  first: number;
  last: number;
}

/**
 * The bytes that a Range header asks for: only its first range counts. Null means the whole file, and a range that lies
 * outside the file has its first byte behind its last.
 */
function rangeOf(header: string | undefined, size: number): ByteRange | null {
  const [, start, end] = /^bytes=(\d*)-(\d*)(?:\s*,|$)/.exec(header ?? '') ?? [];
  if (start === undefined || end === undefined) return null;
  if (start === '' && end !== '') return { first: Math.max(0, size - Number(end)), last: size - 1 };
  return { first: Number(start || 0), last: end === '' ? size - 1 : Math.min(Number(end), size - 1) };
}

/** The media files that the window may read, each under a token that nobody can guess. */
export class MediaFiles {
  private readonly paths = new Map<string, string>();
  private readonly tokens = new Map<string, string>();

  constructor(private readonly origin: string) {}

  /** The file's address for the window, or null when the path names no file. */
  async mediaUrl(file: unknown): Promise<string | null> {
    if (typeof file !== 'string' || !path.isAbsolute(file)) return null;
    if (!(await askMediaDisk(file, () => stat(file)).catch(() => null))?.isFile()) return null;
    let token = this.tokens.get(file);
    if (!token) {
      token = randomBytes(16).toString('hex');
      this.tokens.set(file, token);
      this.paths.set(token, file);
    }
    return `${this.origin}/media/${token}/${encodeURIComponent(path.basename(file))}`;
  }

  /** The file behind an address of the window's. */
  fileAt(url: URL): string | undefined {
    return this.paths.get(MEDIA_PATH.exec(url.pathname)?.[1] ?? '');
  }

  /** Serves the files with byte ranges. An answer ends, and its file closes, as soon as the page gives up on it. */
  readonly serveMedia: Route = async (request, url, reply) => {
    if (!MEDIA_PATH.test(url.pathname)) return false;
    const file = this.fileAt(url);
    if (!file) {
      reply.writeHead(404).end();
      return true;
    }
    const { ino, birthtimeMs, size } = await askMediaDisk(file, () => stat(file));
    // Whoever knows where things lie in the file must not look for them in another that was put in its place. A recording
    // that still grows stays the same.
    const state = `"${ino}-${birthtimeMs}"`;
    if ((request.headers['if-match'] ?? state) !== state) {
      reply.writeHead(412).end();
      return true;
    }
    const range = rangeOf(request.headers.range, size);
    const { first, last } = range ?? { first: 0, last: size - 1 };
    if (range && (first > last || first >= size)) {
      reply.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
      return true;
    }
    reply.writeHead(range ? 206 : 200, {
      'Content-Type': MEDIA_TYPES.get(path.extname(file).slice(1).toLowerCase()) ?? 'application/octet-stream',
      'Content-Length': last - first + 1,
      'Accept-Ranges': 'bytes',
      ETag: state,
      'Content-Security-Policy': CSP,
      // Else a file of any kind could run as a script of the page.
      'X-Content-Type-Options': 'nosniff',
      // The file may change, and films have no place in the browser's cache.
      'Cache-Control': 'no-store',
      ...(range ? { 'Content-Range': `bytes ${first}-${last}/${size}` } : {}),
    });
    if (size === 0 || request.method === 'HEAD') reply.end();
    else pipeline(readMedia(file, { start: first, end: last, highWaterMark: PIECE_BYTES }), reply, () => undefined);
    return true;
  };
}
