/*
 * Builds routes that answer from one JSON text or from the files of a folder. A route returns
 * false, with nothing written to the reply, when the address is not its own, and true once it has
 * answered. For files, the address first becomes a path inside the folder, and what lies there
 * must be a plain file before any header goes out.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream';
import type { Route } from '../../desktop-shell/privateOrigin';
import { policyOf } from './policy';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8', '.js': 'text/javascript; charset=utf-8', '.css': 'text/css; charset=utf-8',
  '.json': 'application/json', '.svg': 'image/svg+xml', '.png': 'image/png', '.jpg': 'image/jpeg', '.webp': 'image/webp',
  '.woff2': 'font/woff2', '.woff': 'font/woff', '.ttf': 'font/ttf', '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg', '.wav': 'audio/wav', '.txt': 'text/plain; charset=utf-8',
};

/** The file inside the pages folder that an address names, or null. */
function appFile(url: URL, folder: string): string | null {
  let relative: string;
  try {
    // Decoding comes before resolving: `/..%2fa` must become `../a` here, so that the check below
    // sees where it leads.
    relative = decodeURIComponent(url.pathname).replace(/^\/+/, '');
  } catch {
    return null;
  }
  const root = path.resolve(folder);
  const file = path.resolve(root, `./${relative || 'index.html'}`);
  // The separator belongs to the comparison: with the root `/x/pages`, the path `/x/pages2/a`
  // begins with the root too, but not with `/x/pages/`.
  return file.startsWith(root + path.sep) && !relative.includes('\0') ? file : null;
}

/** Serves one text in JSON. */
export function serveJson(address: string, json: () => Promise<Buffer>): Route {
  return async (_, url, reply) => {
    if (url.pathname !== address) return false;
    const text = await json();
    // `text` is a Buffer, so its length counts bytes, as the header requires.
    reply.writeHead(200, { 'Content-Type': TYPES['.json'], 'Content-Length': text.length, 'X-Content-Type-Options': 'nosniff', 'Cache-Control': 'no-store' });
    reply.end(text);
    return true;
  };
}

/** Serves the built pages. */
export function serveApp(folder: string): Route {
  return async (_, url, reply) => {
    const file = appFile(url, folder);
    const facts = file ? await stat(file).catch(() => null) : null;
    if (!file || !facts?.isFile()) return false;
    const extension = path.extname(file).toLowerCase();
    reply.writeHead(200, {
      'Content-Type': TYPES[extension] ?? 'application/octet-stream',
      'Content-Length': facts.size,
      'Content-Security-Policy': policyOf(url.pathname),
      'X-Content-Type-Options': 'nosniff',
      // The one permission that the browser would ask a person for whatever it was told.
      'Permissions-Policy': 'display-capture=()',
      // The names of built files change with their content.
      'Cache-Control': url.pathname.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    });
    // `pipeline` also closes the file when the reply breaks off. The headers are out by then, so
    // the callback has nothing left to report.
    pipeline(createReadStream(file), reply, () => undefined);
    return true;
  };
}
