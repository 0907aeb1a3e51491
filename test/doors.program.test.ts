import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { chromium } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import type { Program } from './program';
import { closePrograms, startProgram } from './program';

/** Nobody else on the computer, nor a page in a browser, can read, stop or imitate the program. */

afterEach(closePrograms);

/** The port of the program's pages. Every user can see it in the window's command line. */
function portOf({ userData }: Program): string {
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    const line = existsSync(`/proc/${pid}/cmdline`) ? readFileSync(`/proc/${pid}/cmdline`, 'utf8') : '';
    const [, port] = line.includes(`--user-data-dir=${userData}/`) ? /MAP \S+ 127\.0\.0\.1:(\d+)/.exec(line) ?? [] : [];
    if (port) return port;
  }
  throw new Error('The window has no port');
}

const isWell = async ({ page, userData }: Program) => {
  expect(await page.evaluate(() => (globalThis as unknown as { movri: { invoke(name: string): Promise<object> } }).movri.invoke('app:info')))
    .toMatchObject({ name: 'Movri Video Editor' });
  expect(readdirSync(path.join(userData, 'crashes')).filter((name) => name.endsWith('.txt'))).toEqual([]);
};

test('a page in another browser knocks in vain', async () => {
  const program = await startProgram();
  const port = portOf(program);
  const server = http.createServer((_, reply) => reply.setHeader('Content-Type', 'text/html').end('A page of strangers'));
  await new Promise<void>((listening) => { server.listen(0, '127.0.0.1', listening); });
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium', args: ['--no-sandbox'] });
  onTestFinished(async () => {
    await browser.close();
    server.close();
  });
  const stranger = await browser.newPage();
  await stranger.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  const opened = await stranger.evaluate(async (to) => {
    const knock = (address: string) => new Promise<string>((resolve) => {
      const socket = new WebSocket(`ws://127.0.0.1:${to}${address}`);
      socket.onopen = () => resolve(address);
      socket.onerror = () => resolve('');
      setTimeout(resolve, 10_000, `${address} hangs`);
    });
    const read = (address: string) => fetch(`http://127.0.0.1:${to}${address}`, { mode: 'no-cors', credentials: 'include' }).then(() => '', () => '');
    const addresses = ['//', '/desktop-shell/socket?key=1', '/%zz', '//[', '/'];
    const tries = Array.from({ length: 100 }, () => addresses).flat();
    return (await Promise.all([...tries.map(knock), ...addresses.map(read)])).filter(Boolean);
  }, port);
  expect(opened).toEqual([]);
  await isWell(program);
});

test.skipIf(process.getuid?.() !== 0)('another user reads nothing, and neither ends nor replaces the program', async () => {
  const program = await startProgram();
  // Only the program itself closes its folder.
  chmodSync(program.folder, 0o755);
  const script = path.join(program.folder, 'stranger.cjs');
  writeFileSync(script, `
    const fs = require('node:fs'), net = require('node:net');
    const [folder, port] = process.argv.slice(2);
    const found = [];
    try { found.push(...fs.readdirSync(folder)); } catch {}
    for (const name of ['settings.json', 'instance', 'logs', 'autosave']) try { fs.accessSync(folder + '/' + name); found.push(name); } catch {}
    const say = (to, text) => new Promise((resolve) => {
      const socket = net.connect(to, () => socket.write(text));
      socket.on('data', (data) => found.push(String(data).split('\\r\\n')[0])).on('error', resolve).on('close', resolve);
    });
    const upgrade = (address, more = '') => 'GET ' + address + ' HTTP/1.1\\r\\nHost: movri-app.localhost\\r\\nOrigin: http://movri-app.localhost\\r\\n'
      + more + 'Connection: Upgrade\\r\\nUpgrade: websocket\\r\\nSec-WebSocket-Version: 13\\r\\nSec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\\r\\n\\r\\n';
    const abroad = 'Cookie: session=' + 'ä'.repeat(64) + '\\r\\n';
    const knocks = ['//', '/desktop-shell/socket?key=', '/%zz'].flatMap((address) => [upgrade(address), upgrade(address, abroad)]);
    Promise.all([
      ...knocks.map((text) => say({ port: Number(port), host: '127.0.0.1' }, text)),
      ...[1, 2].map((number) => say({ path: folder + '/instance-' + number + '.socket' }, 'mine\\n')),
    ]).then(() => console.log(JSON.stringify(found)));
  `);
  const found = execFileSync('runuser', ['-u', 'nobody', '--', process.execPath, script, program.userData, portOf(program)], { encoding: 'utf8' });
  expect(JSON.parse(found)).toEqual([]);
  await isWell(program);
  // Nothing that the program listens on has a name that everybody may take.
  expect(readFileSync('/proc/net/unix', 'utf8')).not.toMatch(/@(movri|[0-9a-f]{64})/);
});
