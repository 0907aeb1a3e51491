/*
 * Tests the choosers with a shell script in place of zenity, which logs its arguments to `asked`
 * and answers with the path `take`. The log shows how often a chooser was started and with which
 * start folder; the answers show what callers get.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createDialogs } from './dialogs';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-dialogs-'));
const asked = path.join(folder, 'asked');
const take = path.join(folder, 'take.mp4');
// The pause keeps a chooser open long enough for an equal request to arrive meanwhile.
writeFileSync(path.join(folder, 'zenity'), `#!/bin/sh\necho "$*" >> '${asked}'\nsleep 0.3\necho '${take}'\n`);
chmodSync(path.join(folder, 'zenity'), 0o755);
// The script's folder comes first in PATH, so it is found before an installed zenity.
vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('a chooser that is asked for twice in a hurry is shown once, and again once it was answered', async () => {
  const dialogs = createDialogs({ replaceQuestion: (message) => ({ message }), attach: () => () => undefined });
  const open = () => dialogs.open({ title: 'Import' });
  // Another title makes another chooser, so this one is shown beside the first "Import". The
  // second "Import" gets an empty list, as if cancelled.
  const [other, ...same] = await Promise.all([dialogs.open({ title: 'Open project file' }), open(), open()]);
  // Whichever looked at its folder first.
  expect([other, ...same.toSorted((a, b) => a.length - b.length)]).toEqual([[take], [], [take]]);
  expect(await open()).toEqual([take]);
  // Three requests for "Import" but two starts: one of the pair, and the one after it was
  // answered.
  expect(readFileSync(asked, 'utf8').match(/Import/g)).toHaveLength(2);
});

test('a chooser begins where something was opened last, unless it has a place of its own', async () => {
  // Drops what the test before logged, so that each line belongs to one call below.
  writeFileSync(asked, '');
  const dialogs = createDialogs({ replaceQuestion: (message) => ({ message }), attach: () => () => undefined });
  for (const start of ['/projects/Gala', undefined, undefined, '/projects/Gala']) await dialogs.open({ title: 'Import', start });
  // The first call has its own start, so its answer isn't remembered and the second gets no
  // `--filename`. The second's answer sets the folder that the third begins in.
  expect(readFileSync(asked, 'utf8').trim().split('\n').map((args) => /--filename=(\S+)/.exec(args)?.[1])).toEqual(['/projects/Gala', undefined, `${folder}/`, '/projects/Gala']);
});

test('each time a chooser is asked for that can\'t be shown, this is told', async () => {
  vi.stubEnv('PATH', '');
  const dialogs = createDialogs({ replaceQuestion: (message) => ({ message }), attach: () => () => undefined });
  // The second round shows that a failed chooser isn't still counted as open; it would otherwise
  // resolve to an empty list.
  for (let time = 0; time < 2; time++) await expect(dialogs.open({ title: 'Import' })).rejects.toThrow('zenity');
});
