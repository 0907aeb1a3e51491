/*
 * Cancels an OMF export while its first write is still pending. The faked host holds each write
 * until the test lets it go and records how the file is closed. A cancelled export has to close
 * its file as not ok, leave no dialog open and show no notice of failure or success.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { addressOf } from '../../../media/testing/files';
import { clearPage } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { getState, subscribe } from '../../core/store/store';
import { showDialog } from '../../showDialog';

register(import.meta.glob(['./exportOmf.dialog.tsx', '../../commands/interchange.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

test('a cancelled OMF leaves nothing behind and is no failure', async () => {
  let goOn = (): void => undefined;
  const closed: { ok: boolean }[] = [];
  const told = new Set<string>();
  // Notices are collected as they appear, since one that has gone again would be missed at the
  // end.
  onTestFinished(subscribe(() => { for (const { text } of getState().toasts) told.add(text); }));
  await showDialog(() => void dispatch('file.export.omf'), undefined, {
    'sx:dialog.save': () => '/out/Film.omf', 'app:info': () => ({ company: 'Movri' }), 'media:url': () => addressOf('numbered.mp4'),
    'export:open': (path: string) => path,
    'export:write': () => new Promise<void>((resolve) => { goOn = resolve; }),
    'export:close': (payload: { ok: boolean }) => closed.push(payload),
  });
  await expect.poll(() => page.getByRole('progressbar', { name: 'Export OMF' }).query()).not.toBeNull();
  await userEvent.click(page.getByRole('button', { name: 'Cancel' }));
  // Each try releases the latest write, so the export can't hang on one that begins after Cancel.
  await expect.poll(() => { goOn(); return closed.map(({ ok }) => ok); }).toEqual([false]);
  expect([getState().dialogs, [...told]]).toEqual([[], ['Exporting the sound as OMF…']]);
});
