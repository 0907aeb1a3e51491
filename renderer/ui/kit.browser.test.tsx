/*
 * Renders the component library in a real browser and checks what needs one: accessibility by
 * axe-core, panels that overflow, and colours as computed. Each test puts its markup on the page
 * with show, and clearPage runs after it. Direction, accent and brightness reach beyond that
 * markup, so the tests that change them put them back themselves. Screenshots are taken before axe
 * or the width check judges the page, so a failure there still leaves a picture.
 */
import axe from 'axe-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Button, Callout, Dialog, PopupMenu, setAccent, setBrightness, setTheme, Toast } from './index';
import { KIT_PAGES, KitPage } from './kitPage';
import { clearPage, show } from './testing';
import { mirrored } from '../../packages/app-core/i18n/translator';

beforeEach(() => page.viewport(1280, 720));
afterEach(clearPage);

/** What `axe-core` finds wrong, as sentences. */
async function faults(): Promise<string[]> {
  const { violations } = await axe.run(document.body, { rules: { region: { enabled: false }, 'page-has-heading-one': { enabled: false } } });
  // One sentence for each element, not for each rule: a failed toEqual([]) then prints the markup
  // to look for.
  return violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html} ${node.failureSummary}`));
}

const names = Object.keys(KIT_PAGES) as (keyof typeof KIT_PAGES)[];

// Two themes by two pages make four tests, each with a screenshot named after both.
test.each(['dark', 'light'].flatMap((theme) => names.map((name) => ({ theme, name }))))('$name, $theme', async ({ theme, name }) => {
  document.documentElement.dataset.theme = theme;
  show(<KitPage name={name} />);
  // Until the fonts are loaded, text may stand in a fallback font of another width.
  await document.fonts.ready;
  await page.screenshot({ path: `../../dist/kit/${name}-${theme}.png` });
  expect(await faults()).toEqual([]);
});

test.each(names)('%s, a third longer and from right to left', async (name) => {
  const place = show(<KitPage name={name} />);
  const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    // Only text nodes are walked, so labels in attributes stay as they are. Three Latin letters in
    // a row are needed: "Lake.mkv" is replaced, "1:06" is not.
    const { currentNode: text } = texts;
    if (/[a-z]{3}/i.test(text.nodeValue ?? '')) text.nodeValue = mirrored(text.nodeValue ?? '');
  }
  document.documentElement.dir = 'rtl';
  await page.screenshot({ path: `../../dist/kit/${name}-mirrored.png` });
  const panels = [...place.querySelectorAll('.mv-panel')];
  // Content wider than its panel makes scrollWidth exceed clientWidth. The label is the title of
  // the Part, so a failure names the panel.
  const burst = panels.filter((panel) => panel.scrollWidth > panel.clientWidth).map((panel) => panel.ariaLabel);
  // Put back before the expectation, which throws on failure and would leave later tests running
  // from right to left.
  document.documentElement.dir = '';
  expect(burst).toEqual([]);
});

test.each(['dark', 'light'])('what floats, %s', async (theme) => {
  document.documentElement.dataset.theme = theme;
  show(
    <>
      <Toast>3 clips copied</Toast>
      <Toast kind="warning">Select a clip first.</Toast>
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
  await expect.poll(() => document.querySelectorAll('.mv-toast')).toHaveLength(3);
  const colors = [...document.querySelectorAll('.mv-toast .mv-icon')].map((icon) => getComputedStyle(icon).color);
  // Equal colours count once in a set: if warning and error looked the same, it would hold 2.
  expect(new Set(colors).size).toBe(3);
  // Halfway through a fade, both the picture and the contrast that axe measures would be wrong. An
  // endless animation never finishes, so nothing shown here may have one.
  await Promise.all(document.getAnimations().map((animation) => animation.finished));
  await page.screenshot({ path: `../../dist/kit/floating-${theme}.png` });
  expect(await faults()).toEqual([]);
});

/** Light of a colour that is seen, from 0 to 1, and how well two can be told apart. */
function contrast(...colors: readonly [string, string]): number {
  // Takes the first three numbers of "rgb(255, 204, 0)" and ignores an alpha, so a transparent
  // colour counts as black. That yellow gives about 0.65. Sorting puts the darker first, whatever
  // the order of the arguments.
  const [low = 0, high = 0] = colors.map((color) => {
    const [red = 0, green = 0, blue = 0] = color.match(/[\d.]+/g)!.map((part) => (Number(part) / 255) ** 2.2);
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  }).toSorted((a, b) => a - b);
  // Black and white give 1.05 / 0.05 = 21, two equal colours give 1.
  return (high + 0.05) / (low + 0.05);
}

test.each(['dark', 'light'] as const)('an accent of one\'s own can be read and written on, and goes again, %s', (theme) => {
  setTheme(theme);
  const panel = show(<section className="mv-panel"><Button variant="primary">Save</Button><p style={{ color: 'var(--mv-accent)' }}>On</p></section>).firstElementChild!;
  const [button, word] = [panel.querySelector('button')!, panel.querySelector('p')!];
  // With a transition, the colour read straight after setAccent would still be the old one.
  button.style.transition = 'none';
  const color = (element: Element, name: 'color' | 'backgroundColor') => getComputedStyle(element)[name];
  const before = color(button, 'backgroundColor');
  for (const own of ['#ffcc00', '#0a3d91', '#000000', '#ffffff']) {
    setAccent(own);
    const read = [contrast(color(button, 'color'), color(button, 'backgroundColor')), contrast(color(word, 'color'), color(panel, 'backgroundColor'))];
    // The accent stands beside its failing ratios, so a failure tells which one it was. WCAG asks
    // 4.5 of normal text; the plain power of 2.2 in contrast only comes near its curve.
    expect([own, read.filter((ratio) => ratio < 4.3)]).toEqual([own, []]);
  }
  // An accent that already suits the theme has to arrive unchanged: yellow on dark, deep blue on
  // light.
  setAccent(theme === 'dark' ? '#ffcc00' : '#0a3d91');
  expect(color(button, 'backgroundColor')).toBe(theme === 'dark' ? 'rgb(255, 204, 0)' : 'rgb(10, 61, 145)');
  setAccent(null);
  expect(color(button, 'backgroundColor')).toBe(before);
  setTheme('dark');
});

test('a lighter or darker interface leaves pictures as they are, and its surfaces apart', () => {
  const place = show(<><style>{'.short[data-theme="light"] { --mv-frame: #fff; }'}</style><section className="mv-panel"><canvas style={{ background: 'var(--mv-stage)' }} /></section></>);
  // The build shortens colours.
  document.documentElement.classList.add('short');
  // Body, section and canvas come in this order, which the destructuring below relies on as frame,
  // panel and stage.
  const colors = () => [document.body, ...place.querySelectorAll('section, canvas')].map((element) => getComputedStyle(element).backgroundColor);
  for (const theme of ['dark', 'light'] as const) {
    setTheme(theme);
    const [, usual, stage] = colors();
    for (const brightness of [0.8, 1.2]) {
      setBrightness(brightness);
      const [frame, panel, pictures] = colors();
      // A filter on the root would change the pictures too, so the surfaces must change by their
      // own colours.
      expect([panel !== usual, panel !== frame, pictures === stage, getComputedStyle(document.documentElement).filter]).toEqual([true, true, true, 'none']);
      // The light frame starts as #fff here. If the three-digit form were not understood, it would
      // stay white at 0.8.
      if (brightness < 1) expect(frame).not.toBe('rgb(255, 255, 255)');
    }
    setBrightness(1);
    expect(colors()[1]).toBe(usual);
  }
  document.documentElement.classList.remove('short');
  setTheme('dark');
});
