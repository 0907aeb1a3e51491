import type { IncomingMessage } from 'node:http';
import http from 'node:http';
import https from 'node:https';
import { t } from '../i18n/translator';
import { checkDownloadUrl } from './addresses';
import { MAX_MANIFEST_BYTES } from './manifest';
import { fail, UpdateError } from './updateError';

export interface RequestOptions {
  headers?: Readonly<Record<string, string>>;
  /** How long the server may keep silent. */
  timeoutMs?: number;
  allowLoopbackHttp?: boolean;
  signal?: AbortSignal;
}

const REDIRECTS: ReadonlySet<unknown> = new Set([301, 302, 303, 307, 308]);
const MOST_REDIRECTS = 5;
const PATIENCE_MS = 30_000;
/** By how many times its patience an answer may take to begin, and a small document to come, however steadily it drips. */
const MOST_PATIENCE = 3;

export const cancelled = () => new UpdateError('aborted', t('The update was cancelled.'));
const unreachable = () => new UpdateError('network', t('The update server could not be reached.'));
const tooLate = () => new UpdateError('network', t('The update server did not answer in time.'));

const failureOf = (error: unknown, signal?: AbortSignal) =>
  (signal?.aborted ? cancelled() : error instanceof UpdateError ? error : unreachable());

/** One request on a connection of its own, which says nothing about this installation. */
function get(url: URL, { headers, timeoutMs = PATIENCE_MS, signal }: RequestOptions): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) throw cancelled();
    let response: IncomingMessage | undefined;
    const request = (url.protocol === 'https:' ? https : http).get(url, {
      agent: false, timeout: timeoutMs, signal, headers: { 'User-Agent': 'MovriUpdater', Accept: '*/*', ...headers },
    }, (answer) => {
      clearTimeout(end);
      response = answer;
      resolve(answer);
    });
    const end = setTimeout(() => request.destroy(tooLate()), MOST_PATIENCE * timeoutMs);
    request.on('timeout', () => (response ?? request).destroy(tooLate()));
    request.on('error', (error) => reject(failureOf(error, signal)));
    // Whoever answers with another protocol leaves neither an answer nor an error.
    request.on('close', () => {
      clearTimeout(end);
      reject(unreachable());
    });
  });
}

function follow(location: string, from: URL): string {
  try {
    return new URL(location, from).href;
  } catch {
    return fail('network', t('The update server sent an invalid redirect.'));
  }
}

/**
 * The answer to one GET, after redirects. Whoever doesn't read its body to the end destroys it: a connection serves one
 * request, and a body may be endless.
 */
export async function request(address: string, options: RequestOptions = {}): Promise<IncomingMessage> {
  let url = checkDownloadUrl(address, options.allowLoopbackHttp);
  for (let redirects = 0; ; redirects++) {
    const response = await get(url, options);
    const { location } = response.headers;
    if (!REDIRECTS.has(response.statusCode) || location === undefined) return response;
    response.destroy();
    if (redirects === MOST_REDIRECTS) fail('network', t('The update server redirected too often.'));
    url = checkDownloadUrl(follow(location, url), options.allowLoopbackHttp);
  }
}

/** The pieces of a body. When the connection breaks, it fails with what `broken` makes of that. */
export async function* bodyOf(response: IncomingMessage, broken: (error: unknown) => UpdateError): AsyncGenerator<Buffer> {
  try {
    yield* response as AsyncIterable<Buffer>;
  } catch (error) {
    throw broken(error);
  }
}

/** A small document, exactly as it was sent: a signature covers its bytes. */
export async function fetchText(
  address: string, { maxBytes = MAX_MANIFEST_BYTES, ...options }: RequestOptions & { maxBytes?: number } = {},
): Promise<Buffer> {
  const response = await request(address, options);
  if (response.statusCode !== 200) {
    response.destroy();
    if (response.statusCode === 404) fail('no-feed', t('No update has been published on this channel.'));
    fail('network', t('The update server answered {status}.', { status: String(response.statusCode) }));
  }
  const end = performance.now() + MOST_PATIENCE * (options.timeoutMs ?? PATIENCE_MS);
  const pieces: Buffer[] = [];
  let bytes = 0;
  for await (const piece of bodyOf(response, (error) => failureOf(error, options.signal))) {
    bytes += piece.length;
    if (bytes > maxBytes) fail('bad-manifest', t('The update manifest is too large.'));
    if (performance.now() > end) throw tooLate();
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
