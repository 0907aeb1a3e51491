import axe from 'axe-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Button, Callout, Dialog, PopupMenu, setAccent, Toast } from './index';
import { KIT_PAGES, KitPage } from './kitPage';
import { clearPage, show } from './testing';
import { mirrored } from '../../packages/app-core/i18n/translator';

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

test.each(names)('%s, a third longer and from right to left', async (name) => {
  const place = show(<KitPage name={name} />);
  const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { currentNode: text } = texts;
    if (/[a-z]{3}/i.test(text.nodeValue ?? '')) text.nodeValue = mirrored(text.nodeValue ?? '');
  }
  document.documentElement.dir = 'rtl';
  await page.screenshot({ path: `../../dist/kit/${name}-mirrored.png` });
  const panels = [...place.querySelectorAll('.mv-panel')];
  const burst = panels.filter((panel) => panel.scrollWidth > panel.clientWidth).map((panel) => panel.ariaLabel);
  document.documentElement.dir = '';
  expect(burst).toEqual([]);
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
      <Callout label="Tour, step 1 of 3" x={700} y={60}><p>Start here: add your videos, photos and music.</p><Button variant="primary">Next</Button></Callout>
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

test('an accent of one\'s own keeps the words on it readable, and goes again', () => {
  const button = show(<Button variant="primary">Save</Button>).querySelector('button')!;
  const colors = () => [getComputedStyle(button).backgroundColor, getComputedStyle(button).color];
  button.style.transition = 'none';
  const before = colors();
  setAccent('#ffcc00');
  expect(colors()).toEqual(['rgb(255, 204, 0)', 'rgb(13, 16, 46)']);
  setAccent('#0a3d91');
  expect(colors()).toEqual(['rgb(10, 61, 145)', 'rgb(255, 255, 255)']);
  setAccent(null);
  expect(colors()).toEqual(before);
});
