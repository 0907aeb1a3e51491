import { verify } from 'node:crypto';
import { t } from '../i18n/translator';
import type { ManifestPayload } from './payload';
import { checkPayload } from './payload';
import type { TrustedKey } from './trustedKeys';
import { fail } from './updateError';

/** A signed envelope around the description of a release. Nothing of the description is looked at before its signature. */

export const MAX_MANIFEST_BYTES = 65_536;
const MANIFEST_FORMAT = 'movri-update-manifest';
const MANIFEST_SCHEMA = 1;
/** Comes before the signed bytes, so that no other signature of the same key fits a manifest. */
const SIGNING_CONTEXT = Buffer.from(`${MANIFEST_FORMAT}/v1\n`);
const MOST_SIGNATURES = 4;
const SIGNATURE_BYTES = 64;

interface Envelope {
  format?: unknown;
  schema?: unknown;
  payload?: unknown;
  signatures?: unknown;
}

/** Null for whatever a tool would not have written: Node decodes any text, and ignores what it doesn't know. */
function decodeBase64(text: unknown): Buffer | null {
  if (typeof text !== 'string') return null;
  const bytes = Buffer.from(text, 'base64');
  return bytes.toString('base64') === text ? bytes : null;
}

function parseJson(bytes: Buffer, complaint: string): unknown {
  try {
    return JSON.parse(bytes.toString('utf8'));
  } catch {
    return fail('bad-manifest', complaint);
  }
}

/** What a signature covers: the exact bytes, never JSON that was written anew. */
export const signedBytes = (payload: Uint8Array): Buffer => Buffer.concat([SIGNING_CONTEXT, payload]);

/** The trusted key that an entry of the signatures names, and whether it signed the payload. */
function judge(entry: unknown, payload: Buffer, keys: readonly TrustedKey[]): { key: TrustedKey; isValid: boolean } | null {
  const { keyId, algorithm, signature } = (entry ?? {}) as { keyId?: unknown; algorithm?: unknown; signature?: unknown };
  const key = keys.find((trusted) => trusted.keyId === keyId);
  const bytes = decodeBase64(signature);
  if (!key || !bytes || algorithm !== 'ed25519') return null;
  return { key, isValid: bytes.length === SIGNATURE_BYTES && verify(null, signedBytes(payload), key.key, bytes) };
}

/** The description of a release that one of the keys has signed, from a manifest as it was downloaded. */
export function verifyManifest(manifest: Uint8Array | string, keys: readonly TrustedKey[]): { payload: ManifestPayload; keyId: string } {
  if (keys.length === 0) fail('not-configured', t('This build has no update signing key, so updates are switched off.'));
  const bytes = Buffer.from(manifest);
  if (bytes.length > MAX_MANIFEST_BYTES) fail('bad-manifest', t('The update manifest is too large.'));
  const { format, schema, payload, signatures } = (parseJson(bytes, t('The update manifest is not valid JSON.')) ?? {}) as Envelope;
  if (format !== MANIFEST_FORMAT || schema !== MANIFEST_SCHEMA) fail('bad-manifest', t('This is not a Movri update manifest.'));
  const signed = decodeBase64(payload);
  if (!signed?.length) fail('unsigned', t('The update manifest has no signed payload.'));
  if (!Array.isArray(signatures) || signatures.length === 0) fail('unsigned', t('The update manifest is not signed.'));
  if (signatures.length > MOST_SIGNATURES) fail('bad-manifest', t('The update manifest has too many signatures.'));

  const judged = signatures.map((entry) => judge(entry, signed, keys)).filter((one) => one !== null);
  if (judged.length === 0) fail('untrusted-key', t('The update manifest was not signed with a key this app trusts.'));
  const signer = judged.find(({ isValid }) => isValid)?.key
    ?? fail('bad-signature', t('The update manifest signature is not valid. It may have been changed.'));
  const description = parseJson(signed, t('The signed payload is not valid JSON.'));
  checkPayload(description);
  return { payload: description, keyId: signer.keyId };
}
