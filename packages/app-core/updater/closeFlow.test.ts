import { expect, test, vi } from 'vitest';
import { UpdateActivity } from './activity';
import type { CloseFlowOptions } from './closeFlow';
import { updateExit } from './closeFlow';

/** A window whose page objects to being closed as long as something would be lost, or an update is ready. */
function start({ safe = async () => true, unavailable = () => null, automatic = true, phase = 'ready', verify = async () => undefined }: {
  safe?: () => Promise<boolean>; unavailable?: CloseFlowOptions['unavailable']; automatic?: boolean; phase?: string; verify?: () => Promise<unknown>;
} = {}) {
  const activity = new UpdateActivity();
  const reports: string[] = [];
  let armed = false;
  const state = { phase, preferences: { automatic } };
  const updater = {
    state: () => state,
    prepareInstall: async () => { await verify(); armed = true; },
    cancelInstall: () => { armed = false; },
  } as unknown as CloseFlowOptions['updater'];
  const flow = updateExit({ updater, activity, safe, unavailable, report: (reason) => reports.push((reason as Error).message) });
  const window = {
    closed: false,
    loses: false,
    onCrashed: undefined as (() => void) | undefined,
    /** As by its own button, or by the flow. */
    close: async () => { window.closed ||= flow.mayClose(window.loses) && !window.loses; },
  };
  flow.attach(window);
  return { activity, flow, window, reports, state, installs: () => armed && activity.closing };
}

const ACTIVE = 'Update deferred. Finish active work and save your changes, then try again.';
const BEGUN = 'Update deferred because work started while the installer was being verified.';

test('a window with nothing to lose closes for the update, once it is prepared', async () => {
  let open = () => {};
  const { window, installs, reports } = start({ verify: () => new Promise<void>((resolve) => { open = resolve; }) });
  await window.close();
  await vi.waitFor(() => open());
  await window.close();
  expect(window.closed).toBe(false);
  open();
  await expect.poll(() => window.closed).toBe(true);
  expect([installs(), reports]).toEqual([true, []]);
});

test.each<[string, Parameters<typeof start>[0], string[]]>([
  ['automatic updates are off', { automatic: false }, []],
  ['none is ready', { phase: 'checking' }, []],
  ['it is for an administrator', { unavailable: () => 'Ask your administrator.' }, ['Ask your administrator.']],
  ['something is going on', { safe: async () => false }, [ACTIVE]],
  ['the installer is refused', { verify: async () => { throw new Error('It was changed.'); } }, ['It was changed.']],
])('a window closes without an update when %s', async (_, options, expected) => {
  const { window, installs, reports } = start(options);
  await window.close();
  await expect.poll(() => window.closed).toBe(true);
  expect([installs(), reports]).toEqual([false, expected]);
});

test.each([[1, ACTIVE], [2, BEGUN]])('a helper call that begins with question %i puts the update off', async (when, message) => {
  let questions = 0;
  const { window, installs, reports, activity } = start({
    safe: async () => {
      if (++questions === when) void activity.run('user', 'media.probe', {}, () => new Promise(() => undefined));
      return true;
    },
  });
  await window.close();
  await expect.poll(() => window.closed).toBe(true);
  expect([installs(), reports]).toEqual([false, [message]]);
});

test('a helper job keeps updates away until its last status, and a failed call for good', async () => {
  const { flow, activity, window } = start({ automatic: false });
  const call = (method: string, params: object, result: object) => activity.run('user', method, params, async () => result);
  await call('bg.start', {}, { job: 3 });
  await call('media.status', { job: 3 }, { state: 'done' });
  await expect(flow.install()).rejects.toThrow(ACTIVE);
  await call('bg.status', { job: 3 }, { state: 'done' });
  await activity.run('user', 'media.probe', {}, () => Promise.reject(new Error('unreadable'))).catch(() => undefined);
  await expect(flow.install()).rejects.toThrow(ACTIVE);
  expect(window.closed).toBe(false);
});

test('"Install and restart" closes the window for the update, and refuses new work', async () => {
  const { flow, activity, window, installs } = start({ automatic: false });
  await flow.install();
  expect([window.closed, installs()]).toEqual([true, true]);
  await expect(activity.run('user', 'media.probe', {}, async () => null)).rejects.toThrow('The update is being prepared.');
});

test('changes of the last moment are not lost: the person is asked, and nothing is installed', async () => {
  const { flow, window, installs, activity } = start();
  window.loses = true;
  await flow.install();
  expect([window.closed, installs(), activity.closing]).toEqual([false, false, false]);
  // Once they are saved, closing begins anew.
  window.loses = false;
  await window.close();
  await expect.poll(() => window.closed).toBe(true);
  expect(installs()).toBe(true);
});

test.each<[string, (started: ReturnType<typeof start>) => void]>([
  ['the page crashes', ({ window }) => window.onCrashed?.()],
  ['the person logs out', ({ flow }) => flow.end()],
  ['automatic updates are turned off', ({ state }) => { state.preferences.automatic = false; }],
])('nothing is installed when %s while the update is prepared', async (_, happens) => {
  const started = start({ verify: async () => happens(started) });
  await started.window.close();
  await expect.poll(() => started.window.closed).toBe(true);
  expect(started.installs()).toBe(false);
});

test('nothing is installed for a window that is gone', async () => {
  const { flow, installs } = start({ verify: async () => flow.attach({ closed: false, close: async () => undefined }) });
  await expect(flow.install()).rejects.toThrow('Update deferred because the window changed.');
  expect(installs()).toBe(false);
});
