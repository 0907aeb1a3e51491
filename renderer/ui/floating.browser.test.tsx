/*
 * Works menus, tooltips and a dialog in a real browser: each test shows its own controls, drives
 * them with keys, the mouse or dispatched events, and reads the outcome from the page. Open menus
 * are counted by their role, tooltips found by the class `mv-tip`, and the focus told by the text
 * of the active element. Where something may come or go with a delay, the tests poll; a plain
 * `expect` right after an action asks for the change at once. The page is emptied after each test.
 */
import { useState } from 'react';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button, Dialog, IconButton, MenuButton, PopupMenu, SelectField } from './index';
import type { MenuEntries } from './index';
import { clearPage, mouse, pointOn, show } from './testing';

// Placements below are worked out from this size: 1276, for instance, is the width of 1280 less a
// margin of 4.
beforeEach(() => page.viewport(1280, 720));
afterEach(clearPage);

/**
 * With nothing focused the active element is the body, so this gives the text of the whole page
 * rather than undefined.
 */
const focused = () => document.activeElement?.textContent;
/**
 * Compares only the beginning, so that an entry is found even if more text follows its label. The
 * first match in document order wins.
 */
const button = (name: string) => [...document.querySelectorAll('button')].find((element) => element.textContent?.startsWith(name));

test('a menu is walked by keys, submenus included, and closes before its action runs', async () => {
  const done: string[] = [];
  // Notes how many menus are open at the moment the action runs, which is how the order of closing
  // and running becomes visible.
  const run = (name: string) => () => done.push(`${name}, ${document.querySelectorAll('[role="menu"]').length} menus`);
  const items: MenuEntries = [
    { label: 'Open', disabled: true }, { label: 'Rename…', run: run('rename') }, null, false,
    { label: 'Label', items: [{ label: 'Violet', run: run('violet') }, { label: 'Iris', run: run('iris') }] },
  ];
  show(<MenuButton label="More" items={items}>More</MenuButton>);
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  expect(focused()).toBe('Rename…');
  // Up from "Rename…" wraps to "Label", as "Open" is disabled and `null` and `false` are no stops.
  // Right then opens the submenu on "Violet", and Down leads to "Iris".
  await userEvent.keyboard('{ArrowUp}{ArrowRight}{ArrowDown}');
  expect(focused()).toBe('Iris');
  await userEvent.keyboard('{ArrowLeft}');
  expect([focused(), document.querySelectorAll('[role="menu"]').length]).toEqual(['Label', 1]);
  // The submenu opens anew on its first entry and not on "Iris", where it was left. Its action
  // finds 0 menus, and the focus is back on the button.
  await userEvent.keyboard('{ArrowRight}{Enter}');
  expect([done, focused()]).toEqual([['violet, 0 menus'], 'More']);
  await userEvent.keyboard('{Enter}{Escape}');
  expect([document.querySelector('[role="menu"]'), focused()]).toEqual([null, 'More']);
});

test('the mouse opens a submenu, presses beside close, a second press on the button too', async () => {
  show(<MenuButton label="More" items={[{ label: 'Label', items: [{ label: 'Violet' }] }, { label: 'Save' }]}>More</MenuButton>);
  const menus = () => document.querySelectorAll('[role="menu"]').length;
  await userEvent.click(button('More')!);
  await userEvent.hover(button('Label')!);
  expect(menus()).toBe(2);
  // The way from "Label" into its submenu must not close it, though the pointer leaves the entry
  // that opened it.
  await userEvent.hover(button('Violet')!);
  expect(menus()).toBe(2);
  await userEvent.hover(button('Save')!);
  await expect.poll(menus).toBe(1);
  // This press is also one beside the menu. Were the menu closed by the press and opened again by
  // the click that follows, the count would be 1.
  await userEvent.click(button('More')!);
  expect(menus()).toBe(0);
  await userEvent.click(button('More')!);
  await mouse('mousePressed', { x: 900, y: 600 });
  await mouse('mouseReleased', { x: 900, y: 600 });
  expect(menus()).toBe(0);
});

test('a letter leads to the next entry that begins with it', async () => {
  const items = ['Open', 'Édition', 'Merge', 'Export', 'Duplicate'].map((label) => ({ label }));
  show(<PopupMenu x={100} y={100} items={items} onClose={() => undefined} />);
  // Letters count one by one: a second "e" searches on from "Édition" and finds "Export", a third
  // wraps around. The accent is ignored. Nothing begins with "x", so the focus stays on "Merge",
  // though "Export" contains one.
  const walked = [];
  for (const letter of ['e', 'e', 'e', 'm', 'x', 'o']) {
    await userEvent.keyboard(letter);
    walked.push(focused());
  }
  expect(walked).toEqual(['Édition', 'Export', 'Édition', 'Merge', 'Merge', 'Open']);
});

test('a menu that keys open under a resting pointer begins with its first entry', async () => {
  // The pointer has to lie there before the menu appears. At 50 pixels below the menu's top it
  // rests on the second row.
  await mouse('mouseMoved', { x: 150, y: 150 });
  show(<PopupMenu x={100} y={100} items={[{ label: 'Open' }, { label: 'Delete' }, { label: 'Save' }]} onClose={() => undefined} />);
  // Waits until the browser itself takes an entry for hovered. Without this the next check could
  // pass merely because no hover had happened yet.
  await expect.poll(() => document.querySelector('[role="menuitem"]:hover')).not.toBeNull();
  expect(focused()).toBe('Open');
  // A real movement, however small, does hand the focus to the row under the pointer.
  await mouse('mouseMoved', { x: 152, y: 151 });
  await expect.poll(focused).toBe('Delete');
});

test('a menu near the window\'s corner stays 4 pixels inside, placed as if separators were rows', () => {
  const items = [...Array.from({ length: 7 }, (_, index) => ({ label: `Row ${index}` })), null];
  show(<PopupMenu x={2000} y={2000} items={items} onClose={() => undefined} />);
  const { left, top, right } = document.querySelector('[role="menu"]')!.getBoundingClientRect();
  // Seven rows and one separator count as 8 × 34 + 12 = 284 pixels, so the top is 720 - 284 - 4 =
  // 432. The left edge at 1280 - 244 = 1036 and the right one at 1276 make a width of 240.
  expect({ left, top, right }).toEqual({ left: 1280 - 244, top: 720 - (8 * 34 + 12) - 4, right: 1276 });
});

// Both starting points push the menu against the edge towards which a submenu would open in that
// writing direction, so there is no room for it beside the menu.
test.each([['ltr', 2000], ['rtl', 0]])('a submenu at the end of the window covers no row of its menu: %s', async (dir, x) => {
  document.documentElement.dir = dir;
  // Registered before anything can fail, since a direction left on the root element would turn the
  // tests that follow around.
  onTestFinished(() => document.documentElement.removeAttribute('dir'));
  show(<PopupMenu x={x} y={100} items={[{ label: 'View', items: [{ label: 'Red' }, { label: 'Green' }] }, { label: 'Save' }]} onClose={() => undefined} />);
  await userEvent.hover(button('View')!);
  expect(document.querySelectorAll('[role="menu"]')).toHaveLength(2);
  const { x: left, y: top, width, height } = button('Save')!.getBoundingClientRect();
  // Asks what lies on top at three points across the row. A submenu that overlaps only one end of
  // "Save" is noticed as well.
  for (const part of [0.1, 0.5, 0.9]) expect(document.elementFromPoint(left + part * width, top + height / 2)?.closest('button')).toBe(button('Save'));
});

test('a menu with long names stays inside the window too', () => {
  show(<PopupMenu x={2000} y={0} items={[{ label: 'Delete and close the gap behind it', keys: 'Shift+Del' }]} onClose={() => undefined} />);
  const { width, right } = document.querySelector('[role="menu"]')!.getBoundingClientRect();
  // Makes sure the name really widens the menu beyond the 240 pixels of short labels; otherwise
  // the next line would prove nothing new.
  expect(width).toBeGreaterThan(260);
  // With 0 digits, `toBeCloseTo` allows a difference of less than half a pixel, as the width of
  // text is seldom a whole number.
  expect(right).toBeCloseTo(1276, 0);
});

test('tooltips: after a rest, on focus by keyboard, for what was cut; gone with the next key', async () => {
  // The 90 and 60 pixels are too narrow for their texts, so that the select and the first
  // paragraph are cut and have something to tell.
  show(
    <>
      <div style={{ width: 90 }}>
        <SelectField label="Format" options={[{ value: 'mp4', label: 'MP4, plays everywhere' }]} value="mp4" onChange={() => undefined} />
      </div>
      <IconButton icon="undo" label="Undo (Ctrl+Z)" />
      <Button tip="Import (Ctrl+I)">Import…</Button>
      <p className="mv-cut" style={{ width: 60 }}>A walk along the ridge.mov</p>
      <p className="mv-cut">Short</p>
    </>,
  );
  const tip = () => document.querySelector('.mv-tip')?.textContent ?? null;
  await userEvent.hover(document.querySelector('p')!);
  await expect.poll(tip).toBe('A walk along the ridge.mov');
  await userEvent.hover(document.querySelector('select')!);
  await expect.poll(tip).toBe('MP4, plays everywhere');
  // Back to the paragraph, so that its tooltip is there for the press to take away.
  await userEvent.hover(document.querySelector('p')!);
  await expect.poll(tip).toBe('A walk along the ridge.mov');
  await mouse('mousePressed', pointOn(document.querySelector('p')));
  await mouse('mouseReleased', pointOn(document.querySelector('p')));
  expect(tip()).toBeNull();
  // Three presses lead past the select and the icon button to "Import…".
  for (let press = 0; press < 3; press++) await userEvent.tab();
  await expect.poll(tip).toBe('Import (Ctrl+I)');
  expect(document.activeElement?.getAttribute('aria-describedby')).toBe('mv-tip');
  // Even a modifier alone, which does nothing yet, takes the tooltip away.
  await userEvent.keyboard('{Control}');
  expect(tip()).toBeNull();
});

test('something long, partly out of sight, has its tooltip at the pointer; something short in its middle', async () => {
  show(
    <>
      <div style={{ position: 'fixed', left: -5000, top: 100, width: 6000, height: 50 }} data-tip="Interview" />
      <div style={{ position: 'fixed', left: 300, top: 200, width: 24, height: 24 }} data-tip="Zoom in, by a half" />
    </>,
  );
  const place = () => document.querySelector('.mv-tip')?.getBoundingClientRect();
  // The wide box reaches from -5000 to 1000, so its middle at -2000 is out of sight. The tooltip
  // has to span the pointer at 800 instead, give or take a pixel.
  await mouse('mouseMoved', { x: 800, y: 120 });
  await expect.poll(place).toBeTruthy();
  expect(place()!.left).toBeLessThanOrEqual(801);
  expect(place()!.right).toBeGreaterThanOrEqual(799);
  // The small box reaches from 300 to 324. Its tooltip is centred on 312, although the pointer is
  // at 303.
  await mouse('mouseMoved', { x: 303, y: 210 });
  // Waits for the text and not just for a tooltip, because the one of the wide box may still be
  // there.
  await expect.poll(() => document.querySelector('.mv-tip')?.textContent).toBe('Zoom in, by a half');
  expect(place()!.left + place()!.width / 2).toBeCloseTo(312, 0);
});

test('what scrolls past the pointer has no tooltip before it rests there', async () => {
  show(<><Button tip="First">1</Button><Button tip="Second">2</Button></>);
  const tip = () => document.querySelector('.mv-tip')?.textContent ?? null;
  const [first, second] = document.querySelectorAll('button');
  await userEvent.hover(first!);
  await expect.poll(tip).toBe('First');
  // Plays a scroll: the wheel turns, and another button arrives under a pointer that hasn't moved.
  first!.dispatchEvent(new WheelEvent('wheel', { bubbles: true }));
  second!.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }));
  // Long enough to catch a tooltip that comes at once, and short enough that the proper one isn't
  // due yet.
  await new Promise((rest) => { setTimeout(rest, 100); });
  expect(tip()).toBeNull();
  await expect.poll(tip).toBe('Second');
});

test('what was dragged away has no tooltip after the drop, though the browser takes the pointer for there until it moves', async () => {
  show(<><Button tip="Dragged">1</Button><Button tip="Under the pointer">2</Button></>);
  const tip = () => document.querySelector('.mv-tip')?.textContent ?? null;
  const [dragged, below] = document.querySelectorAll('button');
  await userEvent.hover(below!);
  await expect.poll(tip).toBe('Under the pointer');
  // After a drop the browser may still report the pointer over what was dragged. Such a
  // `pointerover` must change nothing until a `pointermove` confirms it.
  dragged!.dispatchEvent(new DragEvent('dragend', { bubbles: true }));
  dragged!.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }));
  await new Promise((rest) => { setTimeout(rest, 100); });
  expect(tip()).toBe('Under the pointer');
  dragged!.dispatchEvent(new PointerEvent('pointermove', { bubbles: true }));
  await expect.poll(tip).toBe('Dragged');
});

test('a press beside a dialog asks to close it; one that began inside does not', async () => {
  let asked = 0;
  function Page() {
    const [open, setOpen] = useState(true);
    return <Dialog open={open} title="Export" onClose={() => { asked++; setOpen(false); }}>Nothing to focus</Dialog>;
  }
  show(<Page />);
  // Pressed inside and released outside, the browser sends the click to an ancestor of both
  // places. Judged by the click alone, this would look like a press beside the dialog.
  await mouse('mousePressed', pointOn(document.querySelector('.mv-dialog')));
  await mouse('mouseMoved', { x: 10, y: 10 });
  await mouse('mouseReleased', { x: 10, y: 10 });
  expect(asked).toBe(0);
  await mouse('mousePressed', { x: 10, y: 10 });
  await mouse('mouseReleased', { x: 10, y: 10 });
  expect([asked, document.querySelector('.mv-dialog')]).toEqual([1, null]);
});
