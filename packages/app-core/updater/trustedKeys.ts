import type { KeyObject } from 'node:crypto';
import { createHash, createPublicKey } from 'node:crypto';
import { t } from '../i18n/translator';
import { fail } from './updateError';

/** A key whose signature makes a release ours. */
export interface TrustedKey {
  /** The first 16 hexadecimal digits of the SHA-256 of its bytes. */
  keyId: string;
  key: KeyObject;
}

/** What stands before the 32 bytes of an Ed25519 key in a SubjectPublicKeyInfo (RFC 8410). */
const ED25519_SPKI_PREFIX = Buffer.from('302a300506032b6570032100', 'hex');
const KEY_BYTES = 32;

export const keyId = (raw: Uint8Array): string => createHash('sha256').update(raw).digest('hex').slice(0, 16);

export function rawPublicKey(key: KeyObject): Buffer {
  const info = key.export({ type: 'spki', format: 'der' });
  const start = ED25519_SPKI_PREFIX.length;
  const isOurs = info.length === start + KEY_BYTES && info.subarray(0, start).equals(ED25519_SPKI_PREFIX);
  return isOurs ? info.subarray(start) : fail('bad-key', t('Not an Ed25519 public key.'));
}

/** The key that a configuration holds as base64. */
export function publicKeyFromRaw(text: unknown): KeyObject {
  if (typeof text !== 'string' || !/^[A-Za-z\d+/]{43}=$/.test(text)) fail('bad-key', t('A public key is 32 bytes of base64.'));
  return createPublicKey({ key: Buffer.concat([ED25519_SPKI_PREFIX, Buffer.from(text, 'base64')]), type: 'spki', format: 'der' });
}

/** The keys of a configuration, each under the id that it really has. */
export function trustedKeys(list: unknown): TrustedKey[] {
  if (!Array.isArray(list)) fail('bad-config', t('publicKeys must be a list.'));
  return list.map((entry: { keyId?: unknown; publicKey?: unknown } | null) => {
    const key = publicKeyFromRaw(entry?.publicKey);
    const id = keyId(rawPublicKey(key));
    if (entry?.keyId !== id) fail('bad-config', t('Public key id {keyId} does not match its key ({id}).', { keyId: String(entry?.keyId), id }));
    return { keyId: id, key };
  });
}
