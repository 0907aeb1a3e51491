import axe from 'axe-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Button, Dialog, PopupMenu, Toast } from './index';
import { KIT_PAGES, KitPage } from './kitPage';
import { clearPage, show } from './testing';

beforeEach(() => page.viewport(1280, 720));
afterEach(clearPage);

/** What `axe-core` finds wrong, as sentences. */
async function faults(): Promise<string[]> {
  const { violations } = await axe.run(document.body, { rules: { region: { enabled: false }, 'page-has-heading-one': { enabled: false } } });
  return violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html} ${node.failureSummary}`));
}

const names = Object.keys(KIT_PAGES) as (keyof typeof KIT_PAGES)[];

test.each(['dark', 'light'].flatMap((theme) => names.map((name) => ({ theme, name }))))('$name, $theme', async ({ theme, name }) => {
  document.documentElement.dataset.theme = theme;
  show(<KitPage name={name} />);
  await document.fonts.ready;
  await page.screenshot({ path: `../../dist/kit/${name}-${theme}.png` });
  expect(await faults()).toEqual([]);
});

test.each(['dark', 'light'])('what floats, %s', async (theme) => {
  document.documentElement.dataset.theme = theme;
  show(
    <>
      <Toast>3 clips copied</Toast>
      <Toast kind="error" detail="/home/anna/Videos/a-very-long-name-of-a-folder/that-does-not-fit.movrivid">No microphone is available.</Toast>
      <Dialog
        open tone="danger" title="Move to the Recycle Bin?" onClose={() => undefined}
        actions={<><Button variant="ghost">Cancel</Button><Button variant="danger">Move to Recycle Bin</Button></>}
      >
        &quot;Lake house&quot; goes to the Recycle Bin. Its versions stay in Backups, and your videos are not touched.
      </Dialog>
      <PopupMenu
        x={40} y={40} label="Lake house" onClose={() => undefined}
        items={[
          { label: 'Open', icon: 'folder-open' }, { label: 'Duplicate', icon: 'copy', keys: 'Ctrl+D' }, { label: 'Show in folder', disabled: true }, null,
          { label: 'Snap', checked: true }, { label: 'Label', items: [{ label: 'Violet' }] },
        ]}
      />
    </>,
  );
  await expect.poll(() => document.querySelectorAll('.mv-toast')).toHaveLength(2);
  await Promise.all(document.getAnimations().map((animation) => animation.finished));
  await page.screenshot({ path: `../../dist/kit/floating-${theme}.png` });
  expect(await faults()).toEqual([]);
});
