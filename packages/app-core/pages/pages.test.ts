/*
 * Runs a real server on a temporary folder and speaks to it over HTTP and WebSocket as the window
 * would, with the session cookie and the expected host name. The media files, the pages, one JSON
 * text and the uploads share one origin, which has to listen before a test can use its port. Tests
 * mostly spoil a single header or address and compare the answer. Links for the system browser are
 * checked without the server.
 */
import { appendFileSync, mkdirSync, mkdtempSync, readdirSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { PrivateOrigin } from '../../desktop-shell/privateOrigin';
import { isAllowedExternal } from './external';
import { MediaFiles } from './media';
import { serveApp, serveJson } from './pageFiles';
import { Uploads } from './uploads';

const ORIGIN = 'http://movri-app.localhost';
const folder = mkdtempSync(path.join(tmpdir(), 'pages-'));
const pages = path.join(folder, 'pages');
const film = path.join(folder, 'Mein Film & 1.MP4');
const media = new MediaFiles(ORIGIN);
const uploads = new Uploads();
/**
 * `Ü` takes two bytes in UTF-8, so this text has 20 characters but 21 bytes. A Content-Length
 * counted in characters would cut off its end.
 */
const origin = new PrivateOrigin(ORIGIN, [media.serveMedia, serveJson('/language', async () => Buffer.from('{"Übergang":"Fondu"}')), serveApp(pages)], { '/upload': uploads.receive });

beforeAll(async () => {
  mkdirSync(path.join(pages, 'assets'), { recursive: true });
  writeFileSync(path.join(pages, 'index.html'), '<body>the page</body>');
  writeFileSync(path.join(pages, 'assets/encode.wasm-worker-Ab1.js'), '0');
  // Byte n has the value n, so the first and last byte of an answer tell which part of the film
  // came.
  writeFileSync(film, Buffer.from(Array.from({ length: 100 }, (_, index) => index)));
  // Lies beside the pages folder, so a path that climbed out would find a real file. A 404 for it
  // therefore comes from the check, not from its absence.
  writeFileSync(path.join(folder, 'secret.txt'), 'secret');
  await origin.listen();
});
afterAll(() => {
  origin.close();
  rmSync(folder, { recursive: true, force: true });
});

interface Reply {
  status: number | undefined;
  headers: http.IncomingHttpHeaders;
  body: Buffer;
}

/** A request as the window sends it; headers that are null are left out. */
function ask(address: string, headers: Record<string, string | null> = {}): Promise<Reply> {
  // Later entries win: a test replaces a default by naming it, or drops it with null, which the
  // filter below takes out.
  const sent = { host: 'movri-app.localhost', cookie: `session=${origin.secret}`, ...headers };
  return new Promise((resolve, reject) => {
    http.get({
      port: origin.port, path: address, setHost: false, headers: Object.fromEntries(Object.entries(sent).filter(([, value]) => value !== null)),
    }, async (reply) => {
      const chunks: Buffer[] = [];
      for await (const chunk of reply) chunks.push(chunk as Buffer);
      resolve({ status: reply.statusCode, headers: reply.headers, body: Buffer.concat(chunks) });
    }).on('error', reject);
  });
}

// Each row spoils one header and leaves the others valid, so the refusal must come from that one.
// The page at `/` exists.
test.each([
  ['no secret', { cookie: null }],
  ['a wrong secret', { cookie: `session=${'0'.repeat(64)}` }],
  ['another host name, as after DNS rebinding', { host: 'evil.example' }],
  ['the address itself', { host: '127.0.0.1' }],
  ["another page's origin", { origin: 'https://evil.example' }],
])('a request with %s learns nothing', async (_, headers) => {
  expect(await ask('/', headers)).toMatchObject({ status: 403, body: Buffer.alloc(0) });
});

test('pages carry the policy, and only files of their folder are served', async () => {
  const page = await ask('/');
  expect(page.body.toString()).toBe('<body>the page</body>');
  expect(JSON.parse((await ask('/language')).body.toString())).toEqual({ Übergang: 'Fondu' });
  expect(page.headers['content-security-policy']).toBe(
    "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data: blob:; media-src 'self' blob:; "
    + "font-src 'self'; connect-src 'self'; object-src 'none'; base-uri 'none'; frame-ancestors 'none'; form-action 'none'",
  );
  // The built name has `-Ab1` between `.wasm-worker` and `.js`, which the pattern for workers must
  // allow.
  expect((await ask('/assets/encode.wasm-worker-Ab1.js')).headers['content-security-policy']).toContain("'wasm-unsafe-eval'");
  // `%2f` is no separator to the URL parser and turns into a slash only when decoded, while
  // `%2e%2e` already counts as two dots there. `/%zz` cannot be decoded, and `/assets` is a
  // folder.
  for (const address of ['/..%2fsecret.txt', '/%2e%2e/secret.txt', '/assets/..%2f..%2fsecret.txt', '/%zz', '/assets', '/none.js', '/index.html%00']) {
    expect([address, (await ask(address)).status]).toEqual([address, 404]);
  }
});

// With 100 bytes, `-20` means 100 - 20 = 80 up to 99, and `-500` stops at 0 instead of -400. An
// end of 500 is cut to 99. A unit other than bytes is ignored, which gives the whole film.
test.each([
  [undefined, 200, 0, 99, undefined],
  ['bytes=0-0', 206, 0, 0, 'bytes 0-0/100'],
  ['bytes=90-', 206, 90, 99, 'bytes 90-99/100'],
  ['bytes=10-500', 206, 10, 99, 'bytes 10-99/100'],
  ['bytes=-20', 206, 80, 99, 'bytes 80-99/100'],
  ['bytes=-500', 206, 0, 99, 'bytes 0-99/100'],
  ['bytes=5-9, 20-30', 206, 5, 9, 'bytes 5-9/100'],
  ['seconds=1-2', 200, 0, 99, undefined],
])('range %s of a film', async (range, status, first, last, contentRange) => {
  const url = new URL((await media.mediaUrl(film))!);
  const reply = await ask(url.pathname, range ? { range } : {});
  expect([reply.status, reply.body[0], reply.body.at(-1), reply.body.length]).toEqual([status, first, last, last - first + 1]);
  expect(reply.headers).toMatchObject({
    'content-type': 'video/mp4', 'accept-ranges': 'bytes', 'content-length': String(last - first + 1), 'x-content-type-options': 'nosniff',
  });
  expect(reply.headers['content-range']).toBe(contentRange);
});

// `-0` gives 100 to 99 and `200-` gives 200 to 99, so in both, as in `9-5`, the first byte lies
// behind the last.
test.each(['bytes=-0', 'bytes=200-', 'bytes=9-5'])('range %s lies outside the film', async (range) => {
  const reply = await ask(new URL((await media.mediaUrl(film))!).pathname, { range });
  expect([reply.status, reply.headers['content-range'], reply.body.length]).toEqual([416, 'bytes */100', 0]);
});

test('whoever means a film gets nothing of another that was put in its place, and more of one that grows', async () => {
  const [take, other] = [path.join(folder, 'take.mp4'), path.join(folder, 'other.mp4')];
  writeFileSync(take, 'the first take');
  // Both files exist at the same time, so they cannot share an inode number, and the ETag has to
  // differ after the swap.
  writeFileSync(other, 'the second take');
  const { pathname } = new URL((await media.mediaUrl(take))!);
  const { etag = '' } = (await ask(pathname)).headers;
  const again = async () => (await ask(pathname, { 'if-match': etag, range: 'bytes=4-8' })).status;
  // Appending keeps the inode and the time of birth, and with them the ETag. The rename below puts
  // another file under the same path, to which the token still leads.
  appendFileSync(take, ' goes on');
  const grown = await again();
  renameSync(other, take);
  expect([grown, await again()]).toEqual([206, 412]);
});

test('files get one lasting token each, anything else none', async () => {
  const empty = path.join(folder, 'empty.wav');
  writeFileSync(empty, '');
  // An empty file has its last byte at -1, which makes a length of 0. Without a Range header that
  // is no error.
  expect(await ask(new URL((await media.mediaUrl(empty))!).pathname)).toMatchObject({ status: 200, body: Buffer.alloc(0) });
  expect(await media.mediaUrl(film)).toBe(await media.mediaUrl(film));
  expect(await media.mediaUrl(film)).toMatch(/^http:\/\/movri-app\.localhost\/media\/[0-9a-f]{32}\/Mein%20Film%20%26%201\.MP4$/);
  // In turn: a relative path, a folder, a path where nothing lies, and two values that are not
  // strings.
  expect(await Promise.all(['film.mp4', folder, path.join(folder, 'none'), 7, null].map((file) => media.mediaUrl(file)))).toEqual(Array(5).fill(null));
  expect((await ask(`/media/${'0'.repeat(32)}/film.mp4`)).status).toBe(404);
});

test('a film that the page gives up on is closed at once', async () => {
  const large = path.join(folder, 'large.mov');
  // Far larger than the pieces of 1 MiB in which it is read, so that the file is still open when
  // the first data arrives.
  writeFileSync(large, Buffer.alloc(50e6));
  // The server runs in this same process, so its open files show up among the process's own
  // descriptors. This needs Linux's `/proc`. A descriptor may close between the listing and the
  // reading of its link, hence the catch.
  const isOpen = () => readdirSync('/proc/self/fd').some((fd) => {
    try {
      return readlinkSync(`/proc/self/fd/${fd}`) === large;
    } catch {
      return false;
    }
  });
  const { pathname } = new URL((await media.mediaUrl(large))!);
  await new Promise<void>((resolve) => {
    http.get({ port: origin.port, path: pathname, headers: { host: 'movri-app.localhost', cookie: `session=${origin.secret}` } }, (reply) => {
      reply.once('data', () => {
        // Without this, the final check would also pass if the file had never been seen open.
        expect(isOpen()).toBe(true);
        reply.destroy();
        resolve();
      }).on('error', () => undefined);
    });
  });
  // The server hears of the broken connection a little later, so the check is repeated until it
  // holds.
  await expect.poll(isOpen).toBe(false);
});

/** A socket as the window opens it. */
function openSocket(address: string, headers: Record<string, string> = {}): Promise<WebSocket> {
  // The connection goes to the bare address, while the Host header carries the name that the
  // server expects.
  const socket = new WebSocket(`ws://127.0.0.1:${origin.port}${address}`, {
    headers: { host: 'movri-app.localhost', origin: ORIGIN, cookie: `session=${origin.secret}`, ...headers },
  });
  return new Promise((resolve, reject) => { socket.once('open', () => resolve(socket)).once('error', reject); });
}

/**
 * The name is registered before this returns, since a promise runs its function at once. Call it
 * before sending, or the bytes find nobody waiting.
 */
const bytesUnder = (name: string): Promise<Buffer> =>
  new Promise((resolve, fail) => { uploads.expect(name, { take: (pieces) => resolve(Buffer.concat(pieces)), fail }); });

test('bytes that the window sends reach whoever waits for them; others are dropped', async () => {
  const socket = await openSocket('/upload');
  // Values wrap at 256, so the pattern repeats every 256 bytes. A piece of 1e6 bytes is no
  // multiple of that, so pieces in the wrong order would show.
  const picture = Buffer.from(Uint8Array.from({ length: 3e6 }, (_, i) => i * 7));
  const taken = Promise.all([bytesUnder('r2'), bytesUnder('r3'), bytesUnder('r4')]);
  // Nobody waits for `r1`, and its bytes must be skipped exactly for `r2` to begin at the right
  // place. `r3` is empty: no binary message follows its header, which has to complete it alone.
  const sent = { r1: picture, r2: picture, r3: Buffer.alloc(0), r4: picture };
  // The last one needs nothing behind it.
  for (const [name, bytes] of Object.entries(sent)) {
    // A text message with length and name goes ahead, such as `3000000 r2`, then three binary
    // messages of 1e6 bytes.
    socket.send(`${bytes.length} ${name}`);
    for (let start = 0; start < bytes.length; start += 1e6) socket.send(bytes.subarray(start, start + 1e6));
  }
  expect((await taken).map((bytes, i) => bytes.equals([sent.r2, sent.r3, sent.r4][i]!))).toEqual([true, true, true]);
  socket.close();
});

test('whoever waits hears that the window is gone', async () => {
  const socket = await openSocket('/upload');
  const taken = bytesUnder('r5');
  // Announces 20 bytes, of which 10 come before the socket closes. The promise must then reject
  // instead of waiting forever.
  socket.send('20 r5');
  socket.send(Buffer.alloc(10));
  socket.close();
  await expect(taken).rejects.toThrow('The window sends no more.');
});

// The last row keeps all headers valid and changes the path alone.
test.each([
  ['no secret', '/upload', { cookie: '' }], ["another page's origin", '/upload', { origin: 'https://evil.example' }],
  ['another host name', '/upload', { host: 'evil.example' }], ['a path that nobody answers', '/toString', {}],
])('a socket with %s is refused', async (_, address, headers) => { await expect(openSocket(address, headers)).rejects.toThrow(); });

test.each([
  ['https://www.example.org/help', true], ['https://www.example.org.evil.example/', false], ['http://www.example.org/', false],
  ['https://www.example.org@evil.example/', false], ['javascript:alert(1)', false], ['', false],
])('the link %s may be opened: %s', (link, allowed) => expect(isAllowedExternal(link, ['www.example.org'])).toBe(allowed));
