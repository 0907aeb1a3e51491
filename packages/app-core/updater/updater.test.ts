/*
 * Runs the updater from `create` against a local server, with a temporary user folder and
 * functions in place of the real computer. `start` puts these together and returns handles to
 * them; a test then changes `feeds`, `installers` or the offered installer between checks, because
 * the server reads them anew for each request. Results are judged by the returned state, the
 * phases sent, the paths asked for and the files on disk. Servers and updaters are ended after
 * each test, the folders after the last. The final tests cover timers and the reading of settings.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import type { AuthenticodeReading } from './authenticode';
import type { Computer } from './computer';
import type { UpdateConfig } from './config';
import { readUpdateConfig, settingsIn } from './config';
import type { ManifestPayload } from './payload';
import type { UpdateState } from './state';
import { newPublisher, payloadFor, serve, sha256Of, signManifest } from './testing';
import type { UpdaterOptions } from './updater';
import { create } from './updater';

const root = mkdtempSync(path.join(tmpdir(), 'movri-updater-'));
const ends: (() => void)[] = [];
// `splice(0)` empties the list while handing over its entries, so nothing from one test is ended
// again after the next.
afterEach(() => { for (const end of ends.splice(0)) end(); });
afterAll(() => rmSync(root, { recursive: true, force: true }));

const publisher = newPublisher();
const UNSIGNED: AuthenticodeReading = { Status: 'NotSigned', Subject: null, Thumbprint: null };
/**
 * An object changes fields of the default payload, a number is a bare HTTP status, and a function
 * writes the answer itself.
 */
type Feed = Partial<ManifestPayload> | number | ((reply: ServerResponse) => void);

/** An installed copy of version 1.1.0, its publisher's server, and everything that happens. */
async function start({ config, computer, ...options }: { config?: Partial<UpdateConfig>; computer?: Partial<Computer> } & Partial<Omit<UpdaterOptions, 'config' | 'computer'>> = {}) {
  const installers: Record<string, Buffer> = { first: Buffer.from('the first installer'), second: Buffer.from('the second installer') };
  /** What the channels offer: a release, or another status than 200. */
  const feeds: Record<string, Feed> = { stable: {}, beta: 404 };
  // Names the entry of `installers` that the manifests built below describe and point to.
  let offered = 'first';
  const asked: string[] = [];
  // The callback may use `server` before this statement has ended, because it runs when a request
  // comes, and by then the address is known.
  const server = await serve(({ url = '' }, reply) => {
    asked.push(url);
    // '/stable.json' becomes 'stable' and '/first.exe' becomes 'first', so one name serves to look
    // up both feeds and installers. A name found in neither gets 404.
    const name = path.parse(url).name;
    const feed = feeds[name];
    if (name in installers) reply.end(installers[name]);
    else if (typeof feed === 'function') feed(reply);
    else if (typeof feed === 'object') reply.end(signManifest(payloadFor(`${server.address}/${offered}.exe`, installers[offered]!, feed), publisher));
    else reply.writeHead(feed ?? 404).end();
  });
  // Registered before the updater exists, so the server is closed even if creating or starting the
  // updater throws.
  ends.push(server.close);
  const launched: unknown[] = [];
  const states: UpdateState[] = [];
  // A `userData` among the options replaces this folder for the updater alone. `downloads` and
  // `stored` go on reading the folder made here, so such tests must read their own folder
  // directly.
  const userData = mkdtempSync(path.join(root, 'user-'));
  const updater = create({
    version: '1.1.0', userData, isDevelopment: false, downloadPage: null, initialAutomatic: true,
    send: (state) => { states.push(state); },
    reasonOf: (error) => (error as Error).message,
    config: { product: 'editor', feedUrl: `${server.address}/{channel}.json`, publicKeys: [publisher.entry], allowLoopbackHttp: true, ...config },
    computer: {
      platform: 'win32', processor: 'x64', installMarker: () => '{"scope":"user"}', readAuthenticode: async () => UNSIGNED, now: Date.now,
      // `push` returns the new length, which stands in for the process id: the first launch gives
      // 1. A test's own `computer` functions come last and so win over these.
      start: (file, args) => launched.push([file, ...args]), ...computer,
    },
    ...options,
  });
  ends.push(() => updater.stop());
  await updater.start();
  // Drops what was sent during the start, so that `phases` begins with the test's own actions. The
  // array must stay the same one, since `send` pushes to it.
  states.length = 0;
  return {
    updater, feeds, installers, asked, states, launched, userData, server,
    offer: (name: string) => { offered = name; },
    // Takes out the states sent since the last call and joins repeats: checking, downloading,
    // downloading, verifying becomes three phases. This keeps the result independent of how many
    // progress reports a download sends.
    phases: () => states.splice(0).map(({ phase }) => phase).filter((phase, index, all) => phase !== all[index - 1]),
    downloads: () => readdirSync(path.join(userData, 'updates/downloads')),
    stored: (name: string) => readFileSync(path.join(userData, 'updates', name), 'utf8'),
  };
}

test('a newer version is brought here, stays ready, and starts its installer when the program ends', async () => {
  const { updater, phases, downloads, installers, asked, launched, stored, userData } = await start();
  // 'the first installer' is 19 bytes long, hence the progress.
  expect(await updater.check()).toMatchObject({
    phase: 'ready', release: { version: '1.2.0' }, error: null, dismissed: false, authenticode: { signed: false }, progress: { received: 19, total: 19 },
    lastCheck: expect.stringMatching(/^\d{4}-\d\d-\d\dT.*Z$/) as string,
  });
  // A download is stored under its SHA-256, not under the file name in the release.
  const installer = `${sha256Of(installers.first!)}.exe`;
  expect([phases(), downloads()]).toEqual([['checking', 'downloading', 'verifying', 'ready'], [installer]]);
  await updater.check();
  // The second check asks for the manifest again but not for the installer: the stored file is
  // used, and the phase goes straight from checking to ready.
  expect([phases(), asked]).toEqual([['checking', 'ready'], ['/stable.json', '/first.exe', '/stable.json']]);
  expect(updater.later().dismissed).toBe(true);

  // A ready installer is not started by itself; `prepareInstall` has to come first.
  expect(await updater.launchPending()).toBeNull();
  expect((await updater.prepareInstall()).pendingInstall).toBe(true);
  await updater.check({ manual: true });
  // Still the three requests from before: while an installation is pending, even a manual check
  // asks nobody.
  expect(asked).toHaveLength(3);
  updater.cancelInstall();
  expect([updater.state().pendingInstall, await updater.launchPending()]).toEqual([false, null]);
  await updater.prepareInstall();
  const file = path.join(userData, 'updates/downloads', installer);
  expect(await updater.launchPending()).toEqual({ pid: 1, file, args: ['/S', '/UPDATE'] });
  // The version is noted on disk as the installer starts, so that the next start can tell whether
  // it succeeded.
  expect([launched, stored('install-attempt.json')]).toEqual([[[file, '/S', '/UPDATE']], '{"version":"1.2.0"}']);
});

// The note names 1.2.0. If 1.1.0 still runs, the installation did not finish: the error is shown
// and the note stays. If 1.2.0 runs, it succeeded and the note is removed.
test.each([['1.1.0', 'did not finish'], ['1.2.0', null]])('after an installer for 1.2.0, version %s runs', async (version, error) => {
  const userData = mkdtempSync(path.join(root, 'attempt-'));
  mkdirSync(path.join(userData, 'updates'));
  writeFileSync(path.join(userData, 'updates/install-attempt.json'), '{"version":"1.2.0"}');
  const { updater } = await start({ userData, version });
  expect(updater.state().installError ?? '').toContain(error ?? '');
  expect(readdirSync(path.join(userData, 'updates'))).toEqual(error ? ['install-attempt.json'] : []);
});

test('nothing newer leaves nothing behind', async () => {
  const { updater, feeds, downloads } = await start();
  await updater.check();
  // 1.2.0 is already downloaded and ready at this point. When the feed goes back to the installed
  // version, both the release in the state and its file must go.
  feeds.stable = { version: '1.1.0' };
  expect(await updater.check()).toMatchObject({ phase: 'up-to-date', release: null, progress: null, authenticode: null });
  expect(downloads()).toEqual([]);
  await expect(updater.prepareInstall()).rejects.toThrow('No verified update is ready to install.');
  // The refused call must not turn the state into an error.
  expect(updater.state().phase).toBe('up-to-date');
});

// The columns are the channel, the stable feed, the beta feed, and the expected error code or
// phase. The stable channel ignores the beta feed. On beta, an older version, a 404 or a 500 from
// one feed gives way to a usable answer from the other, but a manifest for another product is
// reported although the beta feed offers 1.2.0.
test.each<[string, Feed, Feed, string]>([
  ['stable', {}, 404, 'ready'],
  ['stable', { version: '1.0.0' }, 404, 'downgrade'],
  ['stable', 404, {}, 'no-feed'],
  ['stable', { product: 'player' }, 404, 'wrong-product'],
  ['beta', { version: '1.0.0' }, { channel: 'beta', version: '1.2.0-beta.1' }, 'ready'],
  ['beta', { version: '1.0.0' }, { channel: 'beta', version: '1.1.0' }, 'up-to-date'],
  ['beta', { version: '1.0.0' }, { channel: 'beta', version: '1.0.0' }, 'downgrade'],
  ['beta', 404, { channel: 'beta', version: '1.1.0' }, 'up-to-date'],
  ['beta', { version: '1.1.0' }, 500, 'up-to-date'],
  ['beta', { product: 'player' }, { channel: 'beta' }, 'wrong-product'],
  ['beta', 404, 404, 'no-feed'],
])('on the channel %s, with stable %j and beta %j: %s', async (defaultChannel, stable, beta, expected) => {
  const { updater, feeds } = await start({ config: { defaultChannel: defaultChannel as 'beta' } });
  // Changes the object that the server reads; a new object under the same name would not reach it.
  Object.assign(feeds, { stable, beta });
  const { phase, error } = await updater.check({ manual: true });
  // The error code comes first, so a row that expects a phase also proves that no error was left
  // in the state.
  expect(error?.code ?? phase).toBe(expected);
  if (error) expect(phase).toBe('error');
});

test('without a connection only who asked is disturbed, and a verified installer stays ready', async () => {
  const { updater, feeds, downloads } = await start();
  feeds.stable = 503;
  // The error is recorded, but an automatic check returns to idle; the same failure of a manual
  // check gives the phase 'error'.
  expect(await updater.check()).toMatchObject({ phase: 'idle', error: { code: 'network', message: 'The update server answered 503.' } });
  expect(await updater.check({ manual: true })).toMatchObject({ phase: 'error', error: { code: 'network' } });
  feeds.stable = {};
  await updater.check();
  feeds.stable = 503;
  // Once an installer is verified, losing the connection adds an error to the state without taking
  // away the ready release.
  expect(await updater.check()).toMatchObject({ phase: 'ready', release: { version: '1.2.0' }, error: { code: 'network' } });
  expect(downloads()).toHaveLength(1);
  expect((await updater.prepareInstall()).pendingInstall).toBe(true);
});

test('a newer installer takes the place of a verified one only when it is verified itself', async () => {
  const { updater, feeds, installers, offer, downloads, server } = await start();
  await updater.check();
  const [first] = downloads();
  const second = installers.second!;
  // Port 9 of this computer is expected to have no listener, so the manifest is accepted and the
  // download of 1.3.0 is what fails.
  const manifest = signManifest(payloadFor('http://127.0.0.1:9/second.exe', second, { version: '1.3.0' }), publisher);
  feeds.stable = (reply) => reply.end(manifest);
  expect(await updater.check()).toMatchObject({ phase: 'ready', release: { version: '1.2.0' }, error: { code: 'network' } });
  offer('second');
  // Zeros of the same length pass the size check, leaving the SHA-256 as the one difference.
  installers.second = Buffer.alloc(second.length);
  // Signed by hand from the true bytes: a feed given as an object would take the hash of the
  // zeros, and the two would match.
  const swapped = signManifest(payloadFor(`${server.address}/second.exe`, second, { version: '1.3.0' }), publisher);
  feeds.stable = (reply) => reply.end(swapped);
  // Unlike a lost connection, a wrong hash is no quiet code, so even an automatic check ends in
  // 'error'.
  expect(await updater.check()).toMatchObject({ phase: 'error', error: { code: 'sha256-mismatch' } });
  expect(downloads()).toEqual([first]);
  installers.second = second;
  feeds.stable = { version: '1.3.0' };
  expect(await updater.check()).toMatchObject({ phase: 'ready', release: { version: '1.3.0' }, error: null });
  // The first installer is removed now that the second has passed, so there was a verified file on
  // disk throughout.
  expect(downloads()).toEqual([`${sha256Of(second)}.exe`]);
});

test('a refused installer is not offered, and deletes none', async () => {
  let status = 'NotSigned';
  // Reads `status` at each call, so a later assignment changes what the next reading says about
  // the same file.
  const { updater, downloads } = await start({ computer: { readAuthenticode: async () => ({ ...UNSIGNED, Status: status }) } });
  await updater.check();
  status = 'HashMismatch';
  // The signature is read again just before installing; having passed during the check is not
  // enough.
  await expect(updater.prepareInstall()).rejects.toThrow('The installer signature is not valid (HashMismatch); it was refused.');
  expect(updater.state()).toMatchObject({ phase: 'error', pendingInstall: false, error: { code: 'authenticode-invalid' } });
  expect(await updater.check()).toMatchObject({ phase: 'error', error: { code: 'authenticode-invalid' } });
  // The refused file stays on disk, and the next check can make it ready once the reading is in
  // order.
  expect(downloads()).toHaveLength(1);
  status = 'NotSigned';
  expect((await updater.check()).phase).toBe('ready');
});

/** A moment that a test lets pass. */
function gate() {
  // The promise runs its function at once, so `open` is already the real resolver when it is
  // returned.
  let open = () => {};
  const passed = new Promise<void>((resolve) => { open = resolve; });
  return { open, passed };
}

test.each(['the feed answers', 'the feed fails', 'the installer comes', 'the installer is verified', 'the installer is refused'])(
  'a change of the channel counts while %s', async (moment) => {
    // Two gates hold the check at a chosen moment: `reached` tells the test that the check has
    // arrived there, and `passed` keeps it waiting until the channel has been changed. Without
    // them the order would depend on timing.
    const { open, passed } = gate();
    const reached = gate();
    const wait = async () => { reached.open(); await passed; };
    const isFeed = moment.startsWith('the feed');
    const readAuthenticode = async () => {
      await wait();
      return moment.endsWith('refused') ? { error: 'PowerShell failed' } : UNSIGNED;
    };
    const { updater, feeds, installers, phases, asked } = await start({ computer: { readAuthenticode } });
    if (isFeed) {
      // The answer is held back until `open` is called. The address in it need not exist, because
      // by then the channel has changed and the release must be dropped.
      feeds.stable = (reply) => void wait().then(() => reply.writeHead(moment.endsWith('fails') ? 500 : 200).end(signManifest(payloadFor('https://x.example.org/', Buffer.from('x')), publisher)));
    }
    if (moment.endsWith('comes')) {
      // 50 MB make the download last long enough to be seen in progress by the polling below.
      installers.first = Buffer.alloc(50_000_000);
      void vi.waitFor(() => expect(updater.state().phase).toBe('downloading'), { interval: 1, timeout: 30_000 }).then(reached.open);
    }
    const checking = updater.check({ manual: true });
    await reached.passed;
    // Both feeds now hold the installed version, so a release that turns up later could come from
    // nothing but the abandoned check.
    feeds.beta = { channel: 'beta', version: '1.1.0' };
    feeds.stable = { version: '1.1.0' };
    await updater.setPreferences({ channel: 'beta' });
    // The state is cleared while the first check is still held, not when it ends.
    expect(updater.state()).toMatchObject({ phase: 'idle', release: null, progress: null, error: null });
    phases();
    // Another check waits for the first to let go.
    const next = updater.check({ manual: true });
    open();
    expect((await checking).release).toBeNull();
    expect((await next).phase).toBe('up-to-date');
    // The phases are those of the second check alone: the first one sends nothing more that
    // changes the phase after the channel is switched. The beta channel asks its own feed and then
    // the stable one.
    expect([phases(), asked.slice(-2)]).toEqual([['checking', 'up-to-date'], ['/beta.json', '/stable.json']]);
  },
);

test('preferences are kept, whoever can be reached, and end what they forbid', async () => {
  const { updater, stored, userData } = await start();
  await updater.check();
  await updater.prepareInstall();
  // 'nightly' is no channel, so the current one is kept while the valid field beside it is
  // applied. Turning automatic updates off withdraws the pending installation but keeps the
  // verified installer ready.
  expect(await updater.setPreferences({ automatic: false, channel: 'nightly' as 'beta' })).toMatchObject({ pendingInstall: false, phase: 'ready' });
  expect(stored('preferences.json')).toBe('{"automatic":false,"channel":"stable"}');
  expect((await start({ userData })).updater.state().preferences.automatic).toBe(false);
  rmSync(path.join(userData, 'updates'), { recursive: true });
  // A plain file where the folder should be makes every attempt to create that folder fail, so
  // saving is bound to fail.
  writeFileSync(path.join(userData, 'updates'), '');
  await expect(updater.setPreferences({ automatic: true })).rejects.toThrow('EEXIST');
  // The old value still holds: a preference that could not be saved does not take effect.
  expect(updater.state().preferences.automatic).toBe(false);
});

test('the settings changed while an installer was verified for the last time', async () => {
  const { open, passed } = gate();
  // Lets the first check read the signature freely, so that just the last reading, in
  // `prepareInstall`, is held.
  let waits = false;
  const { updater } = await start({ computer: { readAuthenticode: async () => { if (waits) await passed; return UNSIGNED; } } });
  await updater.check();
  waits = true;
  const preparing = updater.prepareInstall();
  await updater.setPreferences({ channel: 'beta' });
  open();
  // The channel changed during the last reading, so the installer must not become pending although
  // its signature reading is the same as before.
  await expect(preparing).rejects.toMatchObject({ code: 'aborted' });
  expect(await updater.launchPending()).toBeNull();
});

test('a start that fails is told, and a started installer only when it can be noted', async () => {
  const { updater, userData, launched } = await start({ computer: { start: () => { throw new Error('No such program'); } } });
  await updater.check();
  await updater.prepareInstall();
  expect(await updater.launchPending()).toBeNull();
  expect(updater.state()).toMatchObject({ pendingInstall: false, installError: 'No such program' });
  // The note exists although `start` threw, so it is written before the program is started.
  expect([launched, readdirSync(path.join(userData, 'updates')).sort()]).toEqual([[], ['downloads', 'install-attempt.json']]);
});

// Each row takes away one condition that updates need. An undefined `publicKeys` replaces the
// default list through the spread in `start`, and the id 'x' cannot match the one computed from
// the key.
test.each<[string, Parameters<typeof start>[0], string]>([
  ['on Linux', { computer: { platform: 'linux' } }, 'Automatic updates are available in the installed Windows app.'],
  ['beside its sources', { isDevelopment: true }, 'Automatic updates are available in the installed app, not in a development copy.'],
  ['without a marker', { computer: { installMarker: () => null } }, 'This copy was not installed with the Movri installer.'],
  ['without a marker, with a site', { computer: { installMarker: () => null }, downloadPage: 'https://example.org/' },
    'This copy was not installed with the Movri installer. New versions are at https://example.org/.'],
  ['without keys', { config: { publicKeys: undefined } }, 'Automatic updates are not set up for this build yet.'],
  ['with a false key', { config: { publicKeys: [{ ...publisher.entry, keyId: 'x' }] } }, `Update settings are invalid: Public key id x does not match its key (${publisher.entry.keyId}).`],
])('a copy %s asks nobody and says why', async (_, options, reason) => {
  const { updater, asked } = await start(options);
  expect(updater.state()).toMatchObject({ phase: 'disabled', reason });
  // Even a check that the person asks for must send no request from a disabled copy.
  expect((await updater.check({ manual: true })).phase).toBe('disabled');
  expect(asked).toEqual([]);
});

test('a copy for all users finds updates, and says who installs them', async () => {
  const { updater } = await start({ computer: { installMarker: () => '{"scope":"machine"}' } });
  expect(updater.state().installReason).toContain('administrator');
});

test('checks come 45 s after the start and every six hours, unless they are turned off', async () => {
  // Must come before `start`, where the updater sets its timers. Just these four functions are
  // replaced; the server and file access still run in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] });
  ends.push(() => vi.useRealTimers());
  const { updater } = await start();
  const check = vi.spyOn(updater, 'check').mockResolvedValue(updater.state());
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return check.mock.calls.length;
  };
  // The list holds running totals, taken from left to right at 44,999, 45,000, 21,599,999,
  // 21,600,000 and 43,200,000 ms. The interval therefore counts from the start, not from the first
  // check.
  expect([after(44_999), after(1), after(21_600_000 - 45_001), after(1), after(21_600_000)]).toEqual([0, 1, 1, 2, 3]);
  await updater.setPreferences({ automatic: false });
  expect(after(1e9)).toBe(3);
  expect((await updater.check()).phase).toBe('idle');
});

// Numeric strings are accepted, and unusable values give the defaults. An interval of 1000 is
// raised to a minute, while 0 means the default of six hours. The upper bound is 2^31 − 1 because
// Node's timers turn a longer delay into 1 ms.
test.each<[unknown, unknown, number, number]>([
  [undefined, undefined, 45_000, 21_600_000], [-5, 1000, 0, 60_000], ['soon', 0, 0, 21_600_000], ['10', 'x', 10, 21_600_000],
  [1e12, 2 ** 31, 2 ** 31 - 1, 2 ** 31 - 1],
])('a delay of %j and an interval of %j', (checkDelayMs, checkIntervalMs, delay, interval) => {
  expect(settingsIn({ product: 'editor', checkDelayMs, checkIntervalMs } as UpdateConfig)).toMatchObject({ checkDelayMs: delay, checkIntervalMs: interval });
});

test('the file of the publisher may be absent, and a broken one is told', () => {
  const file = path.join(root, 'update-config.json');
  expect(readUpdateConfig(file, 'editor')).toEqual({ product: 'editor' });
  writeFileSync(file, '{"product":"player","defaultChannel":"beta"}');
  // The product in the file is overruled by the program's own, but the channel is taken over.
  // Having no keys is not a problem in itself.
  expect(settingsIn(readUpdateConfig(file, 'editor'))).toMatchObject({ product: 'editor', defaultChannel: 'beta', keys: [], problem: '' });
  writeFileSync(file, '{');
  // Reading broken JSON does not throw; the parser's message travels on as `problem`.
  expect(settingsIn(readUpdateConfig(file, 'editor')).problem).toContain('JSON');
});
