import type { KeyObject } from 'node:crypto';
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import type { RequestListener } from 'node:http';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { signedBytes } from './manifest';
import type { ManifestPayload } from './payload';
import { keyId, rawPublicKey } from './trustedKeys';

/** A publisher for tests: keys, signed manifests, and a server on this computer. */

export interface Publisher {
  privateKey: KeyObject;
  /** As a configuration holds it. */
  entry: { keyId: string; publicKey: string };
}

export function newPublisher(): Publisher {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  const raw = rawPublicKey(publicKey);
  return { privateKey, entry: { keyId: keyId(raw), publicKey: raw.toString('base64') } };
}

export const sha256Of = (bytes: Uint8Array): string => createHash('sha256').update(bytes).digest('hex');

/** Version 1.2.0 with an installer for the usual computers. */
export function payloadFor(url: string, installer: Uint8Array, change: Partial<ManifestPayload> = {}): ManifestPayload {
  return {
    product: 'editor', version: '1.2.0', channel: 'stable', releaseDate: '2026-03-01T12:00:00Z', minimumVersion: null, notes: 'Faster.',
    platforms: { 'win32-x64': { url, size: installer.length, sha256: sha256Of(installer) } }, ...change,
  };
}

/** The manifest of a payload, or of the text of one that no tool would write. */
export function signManifest(payload: unknown, ...publishers: readonly Publisher[]): string {
  const bytes = Buffer.from(typeof payload === 'string' ? payload : JSON.stringify(payload));
  return JSON.stringify({
    format: 'movri-update-manifest', schema: 1, payload: bytes.toString('base64'),
    signatures: publishers.map(({ entry, privateKey }) => (
      { keyId: entry.keyId, algorithm: 'ed25519', signature: sign(null, signedBytes(bytes), privateKey).toString('base64') }
    )),
  });
}

/** Answers requests at an address on this computer. `close` breaks what is still going on. */
export async function serve(answer: RequestListener): Promise<{ address: string; close: () => void }> {
  const server = createServer(answer);
  await new Promise<void>((listening) => { server.listen(0, '127.0.0.1', listening); });
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => { server.close().closeAllConnections(); },
  };
}
