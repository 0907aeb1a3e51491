import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream';
import type { Route } from '../../desktop-shell/privateOrigin';
import { ANSWERS } from '../bridge/answers';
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
    relative = decodeURIComponent(url.pathname).replace(/^\/+/, '');
  } catch {
    return null;
  }
  const root = path.resolve(folder);
  const file = path.resolve(root, `./${relative || 'index.html'}`);
  return file.startsWith(root + path.sep) && !relative.includes('\0') ? file : null;
}

/** The answers lie in the page as data, which no browser runs. */
async function withAnswers(file: string, answers: string): Promise<Buffer> {
  const [page, end] = (await readFile(file, 'utf8')).split(/(?=<\/body>)/);
  return Buffer.from(`${page}<script type="application/json" id="${ANSWERS}">${answers.replaceAll('<', '\\u003c')}</script>${end}`);
}

/**
 * Serves the built pages. `answers` are what a page is given with its own text, so that it needn't wait for them: a record
 * by request, as JSON.
 */
export function serveApp(folder: string, answers: () => Promise<string>): Route {
  return async (_, url, reply) => {
    const file = appFile(url, folder);
    const facts = file ? await stat(file).catch(() => null) : null;
    if (!file || !facts?.isFile()) return false;
    const extension = path.extname(file).toLowerCase();
    const page = extension === '.html' ? await withAnswers(file, await answers()) : null;
    reply.writeHead(200, {
      'Content-Type': TYPES[extension] ?? 'application/octet-stream',
      'Content-Length': page?.length ?? facts.size,
      'Content-Security-Policy': policyOf(url.pathname),
      'X-Content-Type-Options': 'nosniff',
      // The one permission that the browser would ask a person for whatever it was told.
      'Permissions-Policy': 'display-capture=()',
      // The names of built files change with their content.
      'Cache-Control': url.pathname.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    });
    if (page) reply.end(page);
    else pipeline(createReadStream(file), reply, () => undefined);
    return true;
  };
}
