import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { downloadRelease, verifyInstaller } from './download';
import type { UpdateRelease } from './release';
import { fetchText, request } from './request';
import { serve, sha256Of } from './testing';

const root = mkdtempSync(path.join(tmpdir(), 'movri-download-'));
const ends: (() => void)[] = [];
afterEach(() => { for (const end of ends.splice(0)) end(); });
afterAll(() => rmSync(root, { recursive: true, force: true }));

const installer = randomBytes(300_000);
const sha256 = sha256Of(installer);
const size = installer.length;
/** How long a server may keep silent, in milliseconds: those that do, and all others, which may be late on a busy machine. */
const SHORT = 500;
const LONG = 60_000;
let folders = 0;

/** A folder of downloads, with what is there of the installer, and a server. */
async function start(
  answer: RequestListener,
  { partial, record = {}, whole, timeoutMs = LONG }: { partial?: Buffer; record?: object; whole?: Buffer; timeoutMs?: number } = {},
) {
  const asked: IncomingMessage['headers'][] = [];
  const server = await serve((message, reply) => {
    asked.push(message.headers);
    answer(message, reply);
  });
  ends.push(server.close);
  const folder = path.join(root, String(++folders));
  mkdirSync(folder);
  const file = path.join(folder, sha256);
  if (whole) writeFileSync(`${file}.exe`, whole);
  if (partial) {
    writeFileSync(`${file}.partial`, partial);
    writeFileSync(`${file}.partial.json`, JSON.stringify({ url: 'https://elsewhere.example.org/', sha256, size, etag: '"one"', ...record }));
  }
  const release = { url: `${server.address}/editor.exe`, sha256, size } as UpdateRelease;
  const progress: number[] = [];
  const options = { allowLoopbackHttp: true, timeoutMs, onProgress: ({ received }: { received: number }) => void progress.push(received) };
  return { ...server, asked, folder, file, release, progress, options, download: () => downloadRelease(release, folder, options) };
}

const left = (folder: string) => readdirSync(folder).map((name) => name.replace(sha256, ''));

/** As servers do: the rest to whoever has the same beginning, else all. */
const ranged = (etag: string): RequestListener => ({ headers }, reply) => {
  const from = headers['if-range'] === etag ? Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1]) : 0;
  if (from) reply.writeHead(206, { 'Content-Range': `bytes ${from}-${size - 1}/${size}`, etag });
  else reply.writeHead(200, { 'Content-Length': size, etag });
  reply.end(installer.subarray(from));
};

test('an installer comes whole, and is not fetched again', async () => {
  const { download, file, folder, asked, progress } = await start(ranged('"one"'));
  expect(await download()).toBe(`${file}.exe`);
  expect(readFileSync(`${file}.exe`).equals(installer)).toBe(true);
  expect([left(folder), progress.at(-1)]).toEqual([['.exe'], size]);
  expect(asked).toEqual([{ 'user-agent': 'MovriUpdater', accept: '*/*', host: expect.any(String) as string, connection: 'close' }]);
  await download();
  expect([asked.length, progress.at(-1)]).toEqual([1, size]);
});

test.each<[string, Parameters<typeof start>[1], string | undefined, number]>([
  ['one that stopped goes on', { partial: installer.subarray(0, 300) }, 'bytes=300-', 1],
  ['one that changed meanwhile starts over', { partial: installer.subarray(0, 300), record: { etag: '"two"' } }, 'bytes=300-', 1],
  ['that of another release is dropped', { partial: installer.subarray(0, 300), record: { size: 5 } }, undefined, 1],
  ['one that is too long is dropped', { partial: Buffer.alloc(size + 1) }, undefined, 1],
  ['one that is complete needs no server', { partial: installer }, undefined, 0],
  ['a damaged installer is replaced', { whole: Buffer.alloc(size) }, undefined, 1],
])('%s', async (_, there, range, requests) => {
  const { download, folder, asked } = await start(ranged('"one"'), there);
  expect(readFileSync(await download()).equals(installer)).toBe(true);
  expect([left(folder), asked.length, asked[0]?.range]).toEqual([['.exe'], requests, range]);
});

const cutAfter = (bytes: number, head: object = {}): RequestListener => (_, reply) => {
  reply.writeHead(200, { etag: '"one"', ...head }).write(installer.subarray(0, bytes), () => reply.destroy());
};
const endless: RequestListener = (_, reply) => {
  const more = () => { while (!reply.destroyed && reply.write(Buffer.alloc(65_536))); };
  reply.on('drain', more);
  more();
};
const started = ['.partial', '.partial.json'];
test.each<[string, string, string[], RequestListener, Buffer?]>([
  ['breaks off', 'interrupted', started, cutAfter(1000, { 'Content-Length': size })],
  ['ends early', 'interrupted', started, (_, reply) => reply.end(installer.subarray(0, 1000))],
  ['falls silent', 'interrupted', started, (_, reply) => void reply.write(installer.subarray(0, 1000))],
  ['never ends', 'size-mismatch', started, endless],
  ['announces too much', 'size-mismatch', [], (_, reply) => void reply.writeHead(200, { 'Content-Length': size + 1 }).write('x')],
  ['sends something else', 'sha256-mismatch', [], (_, reply) => reply.end(Buffer.alloc(size))],
  ['resumes elsewhere', 'network', [], (_, reply) => reply.writeHead(206, { 'Content-Range': `bytes 0-${size - 1}/${size}` }).end(installer), installer.subarray(0, 300)],
  ['resumes something longer', 'network', [], (_, reply) => reply.writeHead(206, { 'Content-Range': `bytes 300-${size}/${size + 1}` }).end('x'), installer.subarray(0, 300)],
  ['has no such file', 'not-found', [], (_, reply) => reply.writeHead(404).end()],
  ['refuses the rest', 'network', started, (_, reply) => reply.writeHead(416).end(), installer.subarray(0, 300)],
  ['sends a part unasked', 'network', [], (_, reply) => reply.writeHead(206, { 'Content-Range': `bytes 0-${size - 1}/${size}` }).end(installer)],
])('a server that %s: %s', async (deed, code, remains, answer, partial) => {
  const { download, folder } = await start(answer, { partial, timeoutMs: deed === 'falls silent' ? SHORT : LONG });
  await expect(download()).rejects.toMatchObject({ code });
  expect(left(folder)).toEqual(remains);
});

test('a cancelled download keeps what it has, and the next one brings the rest', async () => {
  const cancel = new AbortController();
  const { release, folder, file, options, asked } = await start((message, reply) => {
    if (message.headers.range) ranged('"one"')(message, reply);
    else reply.writeHead(200, { etag: '"one"' }).write(installer.subarray(0, 1000));
  });
  const onProgress = () => cancel.abort();
  await expect(downloadRelease(release, folder, { ...options, onProgress, signal: cancel.signal })).rejects.toMatchObject({ code: 'aborted' });
  await expect(downloadRelease(release, folder, { ...options, signal: cancel.signal })).rejects.toMatchObject({ code: 'aborted' });
  expect(readFileSync(`${file}.partial`)).toHaveLength(1000);
  expect(readFileSync(await downloadRelease(release, folder, options)).equals(installer)).toBe(true);
  expect(asked.at(-1)).toMatchObject({ range: 'bytes=1000-', 'if-range': '"one"' });
});

test('an installer is looked at again before it is used', async () => {
  const { file, release } = await start(ranged('"one"'), { whole: installer });
  const verify = () => verifyInstaller(`${file}.exe`, release).catch((error: { code: string }) => error.code);
  expect(await verify()).toBe(true);
  writeFileSync(`${file}.exe`, Buffer.alloc(size));
  expect(await verify()).toBe('sha256-mismatch');
  writeFileSync(`${file}.exe`, 'short');
  expect(await verify()).toBe('size-mismatch');
  expect(existsSync(`${file}.exe`)).toBe(true);
  rmSync(`${file}.exe`);
  expect(await verify()).toBe('missing');
});

const to = (location: string) => (reply: ServerResponse) => reply.writeHead(302, { location }).end();
const steadily = (write: (reply: ServerResponse) => void) => (reply: ServerResponse) => {
  const timer = setInterval(write, 50, reply);
  reply.on('close', () => clearInterval(timer));
};
const PATHS: Record<string, (reply: ServerResponse) => void> = {
  '/feed': (reply) => reply.end('{}'),
  '/full': (reply) => reply.end('x'.repeat(65_536)),
  '/long': (reply) => reply.end('x'.repeat(65_537)),
  '/endless': (reply) => endless({} as IncomingMessage, reply as ServerResponse & { req: IncomingMessage }),
  '/cut': (reply) => reply.writeHead(200, { 'Content-Length': 10 }).write('{', () => reply.destroy()),
  '/silent': () => undefined,
  '/drips': steadily((reply) => reply.write(' ')),
  '/drips-before': steadily((reply) => reply.socket?.write(reply.socket.bytesWritten ? 'x' : 'HTTP/1.1 200 OK\r\nX-')),
  '/always-soon': steadily((reply) => reply.writeContinue()),
  '/stops': (reply) => void reply.write('{'),
  '/error': (reply) => reply.writeHead(500).end(),
  '/nowhere': (reply) => reply.writeHead(302).end(),
  '/odd': to('http://['),
  '/plain': to('http://example.org/feed'),
  '/secret': to('http://me:secret@127.0.0.1/feed'),
  '/file': to('file:///etc/passwd'),
  '/upgrade': (reply) => void reply.socket?.end('HTTP/1.1 101 Switching Protocols\r\nConnection: upgrade\r\nUpgrade: other\r\n\r\n'),
  '/garbage': (reply) => void reply.socket?.end('220 mail.example.org\r\n'),
  '/headers': (reply) => void reply.socket?.end(`HTTP/1.1 200 OK\r\n${'X-More: x\r\n'.repeat(9999)}\r\n`),
};

test.each<[string, string]>([
  ['/feed', '{}'], ['/5', '{}'], ['/6', 'The update server redirected too often.'],
  ['/full', 'x'.repeat(65_536)], ['/long', 'The update manifest is too large.'], ['/endless', 'The update manifest is too large.'],
  ['/missing', 'No update has been published on this channel.'], ['/error', 'The update server answered 500.'], ['/nowhere', 'The update server answered 302.'],
  ['/cut', 'The update server could not be reached.'], ['/garbage', 'The update server could not be reached.'], ['/headers', 'The update server could not be reached.'],
  ['/upgrade', 'The update server could not be reached.'],
  ['/silent', 'The update server did not answer in time.'], ['/stops', 'The update server did not answer in time.'],
  ['/drips', 'The update server did not answer in time.'], ['/drips-before', 'The update server did not answer in time.'],
  ['/always-soon', 'The update server did not answer in time.'],
  ['/odd', 'The update server sent an invalid redirect.'], ['/plain', 'Updates are only downloaded over https.'],
  ['/secret', 'The update address is not allowed.'], ['/file', 'Updates are only downloaded over https.'],
])('a feed at %s', async (where, expected) => {
  const { address } = await start(({ url = '' }, reply) => {
    // "/5" is five redirects away.
    const far = Number(url.slice(1));
    if (far) to(far === 1 ? 'feed' : `/${far - 1}`)(reply);
    else (PATHS[url] ?? ((missing) => missing.writeHead(404).end()))(reply);
  });
  const timeoutMs = expected.endsWith('in time.') ? SHORT : LONG;
  expect(await fetchText(`${address}${where}`, { allowLoopbackHttp: true, timeoutMs }).then(String, (error: Error) => error.message)).toBe(expected);
});

test('nothing listens, and nothing is asked at a forbidden address', async () => {
  const { address, close, asked } = await start(ranged('"one"'));
  await expect(request(address)).rejects.toMatchObject({ code: 'bad-url' });
  expect(asked).toEqual([]);
  close();
  await expect(request(address, { allowLoopbackHttp: true })).rejects.toMatchObject({ code: 'network' });
});
