/*
 * Draws the updates panel in a browser and holds it to what a person reads and can press. The
 * first test puts one panel for each entry of a table on a single page, once per theme, then takes
 * a picture and looks for faults of accessibility and layout. The second leads one panel at a time
 * through open, refused and answered requests. Both replace the updater with a small bridge, whose
 * answers and pushed states the test chooses.
 */
import axe from 'axe-core';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { UpdateState } from '../../packages/app-core/updater/state';
import { UpdatesPanel } from './index';
import { layoutFaults } from './layoutFaults';
import { clearPage, show } from './testing';

afterEach(clearPage);

/**
 * The states in these tests are laid over this one, so an entry names just what differs from it:
 * an empty entry is an updater at rest that can check and has downloads.
 */
const IDLE: UpdateState = {
  phase: 'idle', version: '1.1.0', supported: true, configured: true, reason: '', preferences: { automatic: true, channel: 'stable' }, installReason: null,
  installError: null, lastCheck: null, release: null, progress: null, error: null, authenticode: null, dismissed: false, pendingInstall: false,
  hasDownloads: true,
};
const RELEASE: UpdateState['release'] = {
  version: '1.2.0', channel: 'stable', releaseDate: '2026-03-01T12:00:00Z', minimumVersion: null, notes: '', url: '', size: 300, sha256: '', file: '',
};
const ADMINISTRATOR = 'This installation needs administrator approval. Use Official downloads to update when background work has finished.';
const READY = { phase: 'ready', release: RELEASE } as const;
const checked = { lastCheck: '2026-03-02T08:30:00.000Z' };

/** What the person reads, and the buttons that work. */
const STATES: [Partial<UpdateState> | null, string, string[]][] = [
  [null, 'Loading update settings…', []],
  [{ supported: false, hasDownloads: false, reason: 'Automatic updates are available in the installed Windows app.' }, 'Automatic updates are available in the installed Windows app.', []],
  [{}, 'Check for a newer version.', ['Check now', 'Official downloads']],
  [{ phase: 'checking', ...checked }, 'Checking for updates…', ['Official downloads']],
  [{ phase: 'downloading', release: RELEASE, progress: { received: 125, total: 300 } }, 'Downloading update: 42%', ['Official downloads']],
  [{ phase: 'downloading' }, 'Downloading update: 0%', ['Official downloads']],
  [{ phase: 'verifying', release: RELEASE }, 'Verifying the update…', ['Official downloads']],
  [{ ...READY, ...checked }, 'Version 1.2.0 is ready. It will install when you close safely if automatic updates are on.', ['Check now', 'Install and restart', 'Official downloads']],
  [{ ...READY, installReason: ADMINISTRATOR }, 'Version 1.2.0 was downloaded and verified.', ['Check now', 'Install and restart', 'Official downloads']],
  [{ phase: 'up-to-date', ...checked, preferences: { automatic: false, channel: 'stable' } }, 'You are up to date.', ['Check now', 'Official downloads']],
  [
    { phase: 'error', ...checked, error: { code: 'network', message: 'The update server could not be reached.' }, installError: 'The previous update did not finish. Try again, or use Official downloads.' },
    'Check for a newer version.', ['Check now', 'Official downloads'],
  ],
];

const bridgeWith = (answer: (name: string, payload?: unknown) => Promise<unknown>) => {
  let tell: (state: unknown) => void = () => undefined;
  const end = vi.fn();
  return {
    invoke: vi.fn(answer),
    // One listener is kept, so a later subscription with the same bridge takes the place of the
    // earlier. Each gets the same end back, which is enough to see that a panel unsubscribed.
    on: (_: string, listener: typeof tell) => { tell = listener; return end; },
    tell: (state: Partial<UpdateState>) => tell({ ...IDLE, ...state }),
    end,
  };
};
/**
 * Settles neither way, so whoever waits for it stays in its waiting state as long as the test
 * likes.
 */
const silent = () => new Promise<never>(() => undefined);
const enabled = (within: Element) => [...within.querySelectorAll<HTMLButtonElement>('.mv-btn:not(:disabled)')].map(({ textContent }) => textContent);

test.each(['dark', 'light'])('every state, %s', async (theme) => {
  document.documentElement.dataset.theme = theme;
  await page.viewport(1280, 720);
  const place = show(
    <main style={{ columns: 3, padding: 8, background: 'var(--mv-panel)' }}>
      {STATES.map(([state], index) => (
        <div key={index} style={{ breakInside: 'avoid' }}>
          <UpdatesPanel bridge={bridgeWith(state ? async () => ({ ...IDLE, ...state }) : silent)} />
        </div>
      ))}
    </main>,
  );
  await document.fonts.ready;
  const panels = [...place.querySelectorAll('section')];
  // States arrive through promises, so the texts are read again until they agree. 125 of 300 is
  // 41.67 percent and has to read 42%; without any progress it is 0%.
  await expect.poll(() => panels.map((panel) => [panel.querySelector('[role="status"]')?.textContent, enabled(panel)]))
    .toEqual(STATES.map(([, status, buttons]) => [status, buttons]));
  await page.screenshot({ path: `../../dist/kit/updates-${theme}.png` });
  // The rules left out judge a whole page; this one has no heading of its own and repeats the same
  // panel eleven times.
  const { violations } = await axe.run(document.body, { rules: { region: { enabled: false }, 'page-has-heading-one': { enabled: false }, 'landmark-unique': { enabled: false } } });
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
  expect(layoutFaults()).toEqual([]);
});

test('the panel follows the updater, asks for what is pressed, and shows why something failed', async () => {
  let answer = silent as () => Promise<unknown>;
  // The answer is looked up at each request, so assigning it anew changes what later requests get,
  // while the state itself is always answered with IDLE.
  const bridge = bridgeWith((name) => (name === 'update:state' ? Promise.resolve(IDLE) : answer()));
  show(<UpdatesPanel bridge={bridge} />);
  const button = (name: string) => page.getByRole('button', { name });
  const toggle = page.getByRole('switch', { name: 'Automatic updates' });
  await button('Check now').click();
  await expect.element(button('Check now')).toBeDisabled();
  await expect.element(toggle).toBeDisabled();
  clearPage();
  // The panel went while its request was still open, and has to give up its subscription all the
  // same.
  expect(bridge.end).toHaveBeenCalled();

  answer = () => Promise.reject(new Error('Update deferred.'));
  show(<UpdatesPanel bridge={bridge} />);
  await expect.element(button('Check now')).toBeEnabled();
  // A pushed state needs no request: its error shows by itself, until the refusal of the next
  // request takes its place in the alert.
  bridge.tell({ ...READY, error: { code: 'deferred', message: 'Work goes on.' } });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Work goes on.');
  await button('Install and restart').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Update deferred.');
  answer = async () => ({ ...IDLE, preferences: { automatic: false, channel: 'stable' } });
  await toggle.click();
  await expect.element(toggle).not.toBeChecked();
  expect(page.getByRole('alert').elements()).toEqual([]);
  // The switch sends just the preference that changed; the channel is left out.
  expect(bridge.invoke.mock.calls.slice(-2)).toEqual([['update:install', undefined], ['update:preferences', { automatic: false }]]);
});
