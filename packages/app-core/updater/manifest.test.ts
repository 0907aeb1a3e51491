/*
 * Checks manifest verification from both sides: what a trusted signature lets through, and which
 * refusal everything else gets. The keys and the signed manifest below are made once and shared,
 * so a test that needs a variation changes a copy or signs anew. Refusals are compared by error
 * code, with an empty string for a manifest that was accepted. Published vectors and a signature
 * from OpenSSL tie the results to something other than the signing helper used elsewhere here.
 */
import { verify } from 'node:crypto';
import { expect, test } from 'vitest';
import { signedBytes, verifyManifest } from './manifest';
import { newPublisher, payloadFor, signManifest } from './testing';
import { keyId, publicKeyFromRaw, rawPublicKey, trustedKeys } from './trustedKeys';

const publisher = newPublisher();
/**
 * Left out of the trusted keys on purpose: what it signs is well formed, but no key in the list
 * answers for it.
 */
const stranger = newPublisher();
const keys = trustedKeys([publisher.entry]);
const payload = payloadFor('https://updates.example.org/editor.exe', Buffer.from('installer'));
const manifest = signManifest(payload, publisher);

/**
 * An error without a code gives "undefined", so an accidental crash can't pass for an acceptance.
 */
const codeOf = (attempt: () => unknown): string => {
  try {
    attempt();
    return '';
  } catch (error) {
    return String((error as { code?: unknown }).code);
  }
};
const refusal = (text: string | Uint8Array, trusted = keys) => codeOf(() => verifyManifest(text, trusted));

test.each([
  // RFC 8032, section 7.1: the first three tests, and the SHA-256 of the last one's message.
  ['d75a980182b10ab7d54bfed3c964073a0ee172f3daa62325af021a68f707511a', '', 'e5564300c360ac729086e2cc806e828a84877f1eb8e5d974d873e065224901555fb8821590a33bacc61e39701cf9b46bd25bf5f0595bbe24655141438e7a100b'],
  ['3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c', '72', '92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00'],
  ['fc51cd8e6218a1a38da47ed00230f0580816ed13ba3303ac5deb911548908025', 'af82', '6291d657deec24024827e69c3abe01a30ce548a284743a445e3680d7db5ac3ac18ff9b538d16f290ae67f760984dc6594a7c15e9716ed28dc027beceea1ec40a'],
])('the key %s reads signatures of RFC 8032', (raw, message, signature) => {
  // The vectors are in hex, while keys are configured in base64, hence the detour.
  const key = publicKeyFromRaw(Buffer.from(raw, 'hex').toString('base64'));
  expect(rawPublicKey(key).toString('hex')).toBe(raw);
  expect(verify(null, Buffer.from(message, 'hex'), key, Buffer.from(signature, 'hex'))).toBe(true);
  // One zero byte more must break the signature, even where the message was empty.
  expect(verify(null, Buffer.from(`${message}00`, 'hex'), key, Buffer.from(signature, 'hex'))).toBe(false);
});

test('a manifest that OpenSSL signed', () => {
  // openssl pkeyutl -sign -rawin -inkey key.pem -in <(printf 'movri-update-manifest/v1\n'; cat payload.json)
  const signature = '+tjgvyDkCRoqPmNUg9nvKycLNwdBlXc2hRbrHPhgVwT+We67bnEDfEl67rxksL58zOMP/AIv9wReJVX79otIDg==';
  // The signature covers exactly these bytes: another order of keys or one more space would
  // invalidate it. The umlaut and the ß take two bytes each in UTF-8, so the notes also show that
  // the payload is decoded as such.
  const description = '{"product":"editor","version":"1.2.0","channel":"stable","releaseDate":"2026-03-01T12:00:00Z","minimumVersion":null,"notes":"Grüße",'
    + '"platforms":{"win32-x64":{"url":"https://updates.example.org/editor.exe","size":5,"sha256":"2cf24dba5fb0a30e26e83b2ac5b9e29e1b161e5c1fa7425e73043362938b9824"}}}';
  const trusted = trustedKeys([{ keyId: '926ba37fc6773cf5', publicKey: '96vJzlGPrcuMgCnkv45R5hxL8jScgCNaz9M8gLGDbuU=' }]);
  const text = JSON.stringify({
    format: 'movri-update-manifest', schema: 1, payload: Buffer.from(description).toString('base64'),
    signatures: [{ keyId: '926ba37fc6773cf5', algorithm: 'ed25519', signature }],
  });
  expect(verifyManifest(text, trusted)).toMatchObject({ keyId: '926ba37fc6773cf5', payload: { version: '1.2.0', notes: 'Grüße' } });
});

test('a manifest changed in any byte is refused', () => {
  expect(verifyManifest(Buffer.from(manifest), keys)).toEqual({ payload, keyId: publisher.entry.keyId });
  const bytes = Buffer.from(manifest);
  // Flips one bit at a time; 0x20 switches the case of a letter. Some flips leave the decoded
  // bytes alone: before "==", Q and S differ only in bits that base64 drops. Those are refused
  // because the text must equal its own re-encoding. Offsets are collected so that a failure shows
  // where.
  const accepted = [...bytes.keys()].filter((at) => [1, 2, 0x20].some((bits) => {
    const changed = Buffer.from(bytes);
    changed[at]! ^= bits;
    return refusal(changed) === '';
  }));
  expect(accepted).toEqual([]);
});

test('one valid signature of a trusted key is enough, wherever it stands', () => {
  // Relabels the first signature with the trusted key's id but keeps its bytes, so the key is
  // found and the check itself has to fail.
  const forged = (text: string) => {
    const envelope = JSON.parse(text) as { signatures: { keyId: string; signature: string }[] };
    envelope.signatures[0]!.keyId = publisher.entry.keyId;
    return JSON.stringify(envelope);
  };
  expect(refusal(forged(signManifest(payload, stranger, publisher)))).toBe('');
  expect(refusal(forged(signManifest(payload, stranger)))).toBe('bad-signature');
  expect(refusal(signManifest(payload, stranger))).toBe('untrusted-key');
  // Nothing of it is read before its signature.
  expect(refusal(signManifest('not JSON', stranger))).toBe('untrusted-key');
  // Five signatures, one over the limit of four, so the valid first one doesn't help.
  expect(refusal(signManifest(payload, publisher, ...Array.from({ length: 4 }, newPublisher)))).toBe('bad-manifest');
  expect(refusal(manifest, [])).toBe('not-configured');
});

/**
 * 60,000 bytes stay below the limit of 65,536, so this reaches the JSON parser. As a payload it
 * would grow to 80,000 characters of base64, so the signed case below cuts it to 10,000 levels.
 */
const deep = '['.repeat(30_000) + ']'.repeat(30_000);
// The padding is spaces after the JSON, which parsing ignores, so only the length decides between
// the first two rows.
test.each<[string, string, string]>([
  ['too long by a byte', manifest.padEnd(65_537), 'bad-manifest'],
  ['as long as it may be', manifest.padEnd(65_536), ''],
  ['nested thirty thousand deep', deep, 'bad-manifest'],
  ['no JSON', '<html>', 'bad-manifest'],
  ['null', 'null', 'bad-manifest'],
  ['of another kind', manifest.replace('"schema":1', '"schema":2'), 'bad-manifest'],
  ['without a payload', manifest.replace('"payload"', '"load"'), 'unsigned'],
  ['without signatures', signManifest(payload), 'unsigned'],
  ['with signatures that are none', manifest.replace(/"signatures":.*/, '"signatures":[null,5,{"keyId":{}}]}'), 'untrusted-key'],
  ['signed, but no JSON', signManifest('{', publisher), 'bad-manifest'],
  ['signed, but too deep', signManifest(deep.slice(20_000, -20_000), publisher), 'bad-manifest'],
])('a manifest %s', (_, text, code) => expect(refusal(text)).toBe(code));

const asset = payload.platforms['win32-x64']!;
/**
 * Returns the whole platforms object, since the spread that applies a change is shallow and would
 * otherwise drop the asset's other fields.
 */
const withAsset = (change: object, name = 'win32-x64') => ({ platforms: { [name]: { ...asset, ...change } } });
test.each<[object, string]>([
  [{ product: 'Editor' }, 'names no valid product'],
  [{ product: 'e'.repeat(33) }, 'names no valid product'],
  [{ version: '1.2' }, 'no valid version'],
  [{ channel: 'nightly' }, 'unknown channel'],
  [{ releaseDate: '2026-02-30T12:00:00Z' }, 'no valid release date'],
  [{ releaseDate: '2026-03-01' }, 'no valid release date'],
  [{ minimumVersion: undefined }, 'invalid minimum version'],
  [{ notes: 'x'.repeat(8001) }, 'missing or too long'],
  [{ platforms: {} }, 'lists no installer'],
  [{ platforms: [asset] }, 'lists no installer'],
  [withAsset({}, 'linux-x64'), 'Unknown platform linux-x64.'],
  [{ platforms: { 'win32-arm64': null } }, 'No installer for win32-arm64.'],
  [withAsset({ url: 'http://updates.example.org/editor.exe' }), 'only downloaded over https'],
  [withAsset({ size: 1024 ** 3 + 1 }), 'installer size is invalid'],
  [withAsset({ size: '5' }), 'installer size is invalid'],
  [withAsset({ sha256: asset.sha256.toUpperCase() }), 'SHA-256 is invalid'],
  [withAsset({ file: '../editor.exe' }), 'file name is invalid'],
  [withAsset({ file: null }), 'file name is invalid'],
])('a signed release with %j is refused', (change, message) => {
  // Signed with the trusted key, so the signature passes and the payload check has to refuse.
  // Comparing the message shows that each row fails for its own reason.
  expect(() => verifyManifest(signManifest({ ...payload, ...change }, publisher), keys)).toThrow(message);
});

test('keys of a configuration must be what they say', () => {
  const { entry } = publisher;
  expect(keyId(Buffer.from(entry.publicKey, 'base64'))).toBe(entry.keyId);
  expect(codeOf(() => trustedKeys({}))).toBe('bad-config');
  expect(codeOf(() => trustedKeys([null]))).toBe('bad-key');
  // Swaps the last character before the padding for one outside the base64 alphabet, which Node's
  // decoder would skip silently.
  expect(codeOf(() => trustedKeys([{ ...entry, publicKey: `${entry.publicKey.slice(0, -2)}!=` }]))).toBe('bad-key');
  expect(() => trustedKeys([{ ...entry, keyId: stranger.entry.keyId }])).toThrow(`${stranger.entry.keyId} does not match its key (${entry.keyId})`);
  // 25 bytes of signing context, including its line break, and the one byte of payload.
  expect(signedBytes(Buffer.from('x'))).toHaveLength(26);
});
