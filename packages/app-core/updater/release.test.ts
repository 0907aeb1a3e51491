/*
 * Tries the choice of a release without network or files: payloads are built in memory and
 * addresses are merely checked. `decide` starts from an installed 1.1.0 and an offered 1.2.0, and
 * a test changes just the fields that matter to it. The later tests hand such decisions to
 * `pickRelease` and try the address rules directly.
 */
import { expect, test } from 'vitest';
import { checkDownloadUrl, feedUrl } from './addresses';
import type { ManifestPayload } from './payload';
import type { Installation, ReleaseDecision } from './release';
import { evaluateRelease, pickRelease } from './release';
import { payloadFor } from './testing';

const installation: Installation = { product: 'editor', currentVersion: '1.1.0', channel: 'stable', platform: 'win32-x64', allowLoopbackHttp: false };
const decide = (payload: Partial<ManifestPayload>, change: Partial<Installation> = {}, url = 'https://example.org/a.exe') =>
  evaluateRelease(payloadFor(url, Buffer.from('installer'), payload), { ...installation, ...change });

test('a newer release is offered with the installer for this computer', () => {
  // Size 9 is the length of 'installer', and the file name is the default one, since `payloadFor`
  // gives none.
  expect(decide({})).toEqual({
    status: 'available',
    release: {
      version: '1.2.0', channel: 'stable', releaseDate: '2026-03-01T12:00:00Z', minimumVersion: null, notes: 'Faster.', url: 'https://example.org/a.exe',
      size: 9, sha256: expect.stringMatching(/^[\da-f]{64}$/) as string, file: 'Movri-Video-Editor-1.2.0.exe',
    },
  });
  expect(decide({}, { channel: 'beta' }).status).toBe('available');
  // Equal versions end the decision before the minimum is looked at, so 9.0.0 refuses nothing.
  expect(decide({ version: '1.1.0', minimumVersion: '9.0.0' }).status).toBe('current');
});

// Each row departs from an acceptable offer in one point, so the code shows which check refused
// it. 'toString' is a name that plain objects inherit, which a bare property lookup would find.
// 1.1.0-rc.1 is a prerelease and so older than the installed 1.1.0.
test.each<[string, Partial<ManifestPayload>, Partial<Installation>, string?]>([
  ['wrong-product', { product: 'player' }, {}],
  ['bad-channel', {}, { channel: 'toString' as 'beta' }],
  ['wrong-channel', { channel: 'beta' }, {}],
  ['downgrade', { version: '1.1.0-rc.1' }, {}],
  ['below-minimum', { minimumVersion: '1.1.1' }, {}],
  ['no-platform', {}, { platform: 'win32-ia32' }],
  ['bad-url', {}, {}, 'http://127.0.0.1/a.exe'],
])('refused with %s', (code, payload, change, url) => {
  expect(() => decide(payload, change, url)).toThrow(expect.objectContaining({ code }));
});

test('of several feeds the newest version counts, and the first of equal ones', () => {
  const offer = (version: string, notes: string) => decide({ version, notes });
  const notes = (decision: ReleaseDecision) => (decision.status === 'available' ? decision.release.notes : decision.status);
  // 'b' replaces the older 'a', the 'current' entry is skipped, and 'c' equals 'b' and so does not
  // replace it.
  expect(notes(pickRelease([offer('1.2.0-beta.2', 'a'), offer('1.2.0', 'b'), { status: 'current' }, offer('1.2.0', 'c')]))).toBe('b');
  expect(notes(pickRelease([{ status: 'current' }]))).toBe('current');
});

const NOT_ALLOWED = 'The update address is not allowed.';
const NOT_SAFE = 'Updates are only downloaded over https.';
test.each<[unknown, boolean, string?]>([
  ['https://example.org/a', false], ['http://127.0.0.1:8080/a', true], ['http://[::1]/a', true], ['http://LOCALHOST/a', true], ['http://2130706433/a', true],
  ['http://127.0.0.1/a', false, NOT_SAFE], ['http://127.0.0.1.example.org/a', true, NOT_SAFE], ['http://127.0.0.2/a', true, NOT_SAFE],
  ['file:///etc/passwd', true, NOT_SAFE], ['https://me@example.org/', false, NOT_ALLOWED], ['https://:secret@example.org/', false, NOT_ALLOWED],
  [`https://example.org/${'a'.repeat(2029)}`, false, NOT_ALLOWED], [['https://example.org/'], false, NOT_ALLOWED],
  ['/a', false, 'The update address is not a valid URL.'], [null, false, 'The update address is not a valid URL.'],
])('the address %j, with servers on this computer: %s', (address, allowLoopbackHttp, refusal) => {
  const check = () => checkDownloadUrl(address, allowLoopbackHttp);
  if (refusal) expect(check).toThrow(refusal);
  else expect(check()).toBeInstanceOf(URL);
});

test('the feed of a channel', () => {
  expect(feedUrl('https://example.org/{channel}/{channel}.json', 'beta')).toBe('https://example.org/beta/beta.json');
  expect(() => feedUrl('https://example.org/', 'beta')).toThrow('must contain {channel}.');
  // Another inherited name: it must be refused as a channel, not looked up as a property.
  expect(() => feedUrl('{channel}', 'constructor')).toThrow(expect.objectContaining({ code: 'bad-channel' }));
});
