/*
 * Drives a CrashReporter against a local HTTP server that keeps each request body in `received`.
 * One dump arrives while uploading is off and a second after it was switched on, and just the
 * second may reach the server.
 */
import { mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { CrashReporter } from './crashReporter';

const folder = mkdtempSync(path.join(tmpdir(), 'crashes-'));
const received: string[] = [];
const server = http.createServer((request, reply) => {
  const chunks: Buffer[] = [];
  request.on('data', (chunk: Buffer) => chunks.push(chunk)).on('end', () => {
    // Latin-1 turns each byte into one character, so the gzipped part cannot garble the names and
    // fields searched for below.
    received.push(Buffer.concat(chunks).toString('latin1'));
    reply.end();
  });
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

/** As the browser leaves a dump: written elsewhere, then moved into its place. */
function crash(name: string): void {
  writeFileSync(path.join(folder, name), 'dump');
  // Needs `pending`, which `start` creates; the rename is what the reporter's watcher notices.
  renameSync(path.join(folder, name), path.join(folder, 'pending', name));
}

test('dumps leave the computer only while the person allows it', async () => {
  await new Promise<void>((listening) => { server.listen(0, '127.0.0.1', listening); });
  const reporter = new CrashReporter(folder);
  // The port was left to the system with 0, so it can be read only once the server listens.
  reporter.start({
    productName: 'Product', companyName: 'Company', submitURL: `http://127.0.0.1:${(server.address() as AddressInfo).port}/crash`,
    uploadToServer: false, extra: { version: '1.2.3' },
  });
  crash('secret.dmp');
  // Gives the watcher time to see the first dump while uploading is still off. Noticed later, it
  // would be sent too.
  await new Promise((noticed) => { setTimeout(noticed, 100); });
  reporter.setUploadToServer(true);
  crash('shared.dmp');
  await expect.poll(() => received.length).toBe(1);
  expect(received[0]).toContain('shared.dmp.gz');
  expect(received[0]).toContain('1.2.3');
});
