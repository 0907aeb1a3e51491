/*
 * Runs awakeService against a shell script in place of systemd-inhibit. The script keeps a file
 * for as long as its command runs, so polling for that file shows whether the lock is held.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { awakeService } from './awake';
import { TestContext } from './testContext';

test('the system keeps the computer awake until the page wants it no more, or is gone', async () => {
  const context = new TestContext();
  onTestFinished(() => { context.dispose(); });
  const [program, held] = [context.at('bin/systemd-inhibit'), context.at('held')];
  mkdirSync(context.at('bin'));
  // Skips its options up to cat and runs it. cat ends when its input closes, and only then is the
  // file removed.
  writeFileSync(program, `#!/bin/sh\necho "$@" > ${held}\nwhile [ "$1" != cat ]; do shift; done\n"$@"\nrm ${held}\n`);
  chmodSync(program, 0o755);
  // Put in front, so this script is found before an installed one, while cat and rm still resolve.
  vi.stubEnv('PATH', `${context.at('bin')}:${process.env.PATH}`);
  onTestFinished(() => { vi.unstubAllEnvs(); });
  const stayAwake = awakeService(context)['app:awake']!;
  for (const end of [() => stayAwake(false), () => context.pageLeft()]) {
    await stayAwake(true);
    await expect.poll(() => existsSync(held) && readFileSync(held, 'utf8')).toContain('--what=idle:sleep');
    await end();
    await expect.poll(() => existsSync(held)).toBe(false);
  }
});
