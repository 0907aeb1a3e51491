/*
 * Drives the panel controls in a real browser, with real layout, mouse and keys. Each test draws
 * into a page of fixed size, acts as a person would, and compares what is visible or what the
 * callbacks noted down. Layout that settles after drawing is polled for, whereas the checks on
 * timing wait for a single frame or none. The page is emptied after each test, but attributes on
 * the document element stay and have to be put back by the test that set them.
 */
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ChoiceGroup, ListBox, PanelGap, Tabs, Toolbar, useElementSize } from './index';
import { clearPage, drag, mouse, pointOn, show } from './testing';

// Toolbars and tabs decide by width what fits, so the window has the same size for every test.
beforeEach(() => page.viewport(1280, 720));
afterEach(clearPage);

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
/**
 * Tools and tabs without room may stay in the document, hidden by style. With this option
 * `visibility: hidden` counts as out of sight, as `display: none` does anyway.
 */
const seen = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]
  .filter((element) => element.checkVisibility({ visibilityProperty: true }));

test('a long list draws what is in sight; keys walk its columns, open entries and ask for their menu', async () => {
  const done: string[] = [];
  const items = Array.from({ length: 10_000 }, (_, index) => index);
  show(
    <div style={{ height: 300, display: 'grid' }}>
      <ListBox
        label="Media" className="mv-list--rows" columns={2} items={items} keyOf={String} onPress={(item) => done.push(`press ${item}`)}
        onOpen={(item) => done.push(`open ${item}`)} onMenu={(item) => done.push(`menu ${item}`)}
      >
        {(item) => `Clip ${item}`}
      </ListBox>
    </div>,
  );
  await expect.poll(() => seen('[role="option"]').length).toBeLessThan(60);
  await userEvent.tab();
  // With two columns, down adds 2 and right adds 1, so the keys lead from entry 0 to 3. Enter
  // opens, the space presses, and Shift+F10 asks for the menu. After End, ArrowRight has nowhere
  // further to go than 9999.
  await userEvent.keyboard('{ArrowDown}{ArrowRight}{Enter} {Shift>}{F10}{/Shift}{End}{ArrowRight}{Enter}');
  expect(done).toEqual(['open 3', 'press 3', 'menu 3', 'open 9999']);
  const last = find('.is-at')?.getBoundingClientRect();
  // The box is 300 pixels high, and the bound leaves one pixel for rounding. Being drawn is not
  // enough: the last entry must be scrolled fully into sight.
  expect([find('.is-at')?.textContent, last!.bottom <= 301]).toEqual(['Clip 9999', true]);
  await userEvent.dblClick(find('.is-at')!);
  // A double-click reports both of its presses before it opens. The first four notes come from the
  // keys above.
  expect(done.slice(4)).toEqual(['press 9999', 'press 9999', 'open 9999']);
});

test('entries that are scrolled into sight are there in the same frame', async () => {
  const items = Array.from({ length: 1000 }, (_, index) => index);
  show(<div style={{ height: 300, display: 'grid' }}><ListBox label="Media" items={items} keyOf={String}>{(item) => `Clip ${item}`}</ListBox></div>);
  const list = find('.mv-virtual')!;
  await expect.poll(() => seen('[role="option"]').length).toBeLessThan(60);
  list.scrollTop = 5000;
  // One frame and no polling, since a poll would also pass for a list that stays blank for a
  // moment after scrolling.
  await new Promise(requestAnimationFrame);
  const { left, top } = list.getBoundingClientRect();
  expect(document.elementFromPoint(left + 20, top + 150)?.textContent).toMatch(/^Clip \d+$/);
});

test('a narrow toolbar drops its words, then moves tools into a menu, and takes them back', async () => {
  const done: string[] = [];
  const tool = (label: string, more = {}) => ({ label, icon: 'scissors' as const, run: () => done.push(label), ...more });
  // The null and the "space" are no tools, so four of the six items are counted below.
  const items = [tool('Split'), tool('Duplicate'), null, tool('Voice-over'), 'space' as const, tool('Zoom in', { wordless: true, keep: true })];
  const place = show(<Toolbar label="Tools" items={items} />);
  // A tool without its word has empty inner text, so its label for screen readers stands in.
  const words = () => seen('.mv-tool').map((element) => element.innerText || element.ariaLabel);
  await expect.poll(words).toEqual(['Split', 'Duplicate', 'Voice-over', 'Zoom in']);
  place.style.width = '190px';
  await expect.poll(() => find('.mv-tools')?.dataset.wordless).toBe('');
  expect(seen('.mv-tool')).toHaveLength(4);
  place.style.width = '130px';
  // "Zoom in" stands last but is marked to be kept, so the tools before it give way instead.
  await expect.poll(() => seen('.mv-tool').map((element) => element.ariaLabel)).toEqual(['Split', 'Zoom in']);
  await userEvent.click(find('.mv-more')!);
  expect(seen('[role="menuitem"]').map((element) => element.textContent)).toEqual(['Duplicate', 'Voice-over']);
  // The menu opens with its first entry focused, so one step down reaches "Voice-over".
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(done).toEqual(['Voice-over']);
  place.style.width = '';
  // Three and not four: "Zoom in" is wordless at any width.
  await expect.poll(() => seen('.mv-tool > span')).toHaveLength(3);
});

test('tabs: the one that is shown never hides; arrows walk, Delete closes', async () => {
  const closed: string[] = [];
  const tabs = ['Project', 'Effects', 'Markers', 'History'].map((label) => ({ id: label, label }));
  function Page() {
    const [current, select] = useState('History');
    return <div style={{ width: 190 }}><Tabs label="Panels" tabs={tabs} current={current} onSelect={select} onClose={(id) => closed.push(id)} /></div>;
  }
  show(<Page />);
  const shown = () => seen('[role="tab"]').map((tab) => tab.textContent);
  // Two tabs fit into 190 pixels. "History" is the current one and takes a place that "Effects"
  // would otherwise have had.
  await expect.poll(shown).toEqual(['Project', 'History']);
  await userEvent.tab();
  // The arrow also reaches "Markers", which had no room until then, and selects it. Delete only
  // reports the id; this page keeps the tab, so it is still shown at the end.
  await userEvent.keyboard('{ArrowLeft}{Delete}');
  expect([document.activeElement?.textContent, closed]).toEqual(['Markers', ['Markers']]);
  await expect.poll(shown).toEqual(['Project', 'Markers']);
});

test('a tab opens for a drag that rests on it, not for one that passes', async () => {
  const opened: string[] = [];
  const tabs = ['Project', 'Effects', 'Markers'].map((label) => ({ id: label, label }));
  show(<Tabs label="Panels" tabs={tabs} current="Project" onSelect={(id) => opened.push(id)} opensForDrags />);
  // Hides the imported mouse helper of the same name within this test. These are made-up drag
  // events sent straight to a tab, with no pointer involved.
  const drag = (type: string, name: string) => page.getByRole('tab', { name }).element().dispatchEvent(new DragEvent(type, { bubbles: true }));
  drag('dragenter', 'Effects');
  drag('dragleave', 'Effects');
  // No leave follows this time, so this tab may open after its rest. "Effects" was left at once
  // and must not turn up in the list.
  drag('dragenter', 'Markers');
  await expect.poll(() => opened).toEqual(['Markers']);
});

test.each([['ltr', 60], ['rtl', -60]])('the gap between panels resizes by mouse and keys, %s', async (dir, onwards) => {
  const sizes: number[] = [];
  function Page() {
    const [width, setWidth] = useState(200);
    return (
      <div style={{ display: 'flex', height: 100 }}>
        <div style={{ width }} />
        <PanelGap label="Width" direction="row" value={width} min={120} max={280} reset={200} onResize={(next) => { sizes.push(next); setWidth(next); }} />
      </div>
    );
  }
  document.documentElement.dir = dir;
  flushSync(() => show(<Page />));
  const start = pointOn(find('.mv-gap'));
  // Outwards is to the right in "ltr" and to the left in "rtl", hence the sign: 200 + 60 = 260
  // either way.
  await drag(start, { x: start.x + onwards, y: start.y });
  expect(sizes.at(-1)).toBe(260);
  // The pointer ends 300 pixels from the first start, which would make 500; the maximum stops it
  // at 280.
  await drag(pointOn(find('.mv-gap')), { x: start.x + onwards * 5, y: start.y });
  expect(sizes.at(-1)).toBe(280);
  // The arrow that points back towards the panel takes off one step of 16: 280 - 16 = 264.
  await userEvent.keyboard(dir === 'ltr' ? '{ArrowLeft}' : '{ArrowRight}');
  expect(sizes.at(-1)).toBe(264);
  await userEvent.dblClick(find('.mv-gap')!);
  // Clearing the page empties only the body, so a direction left here would turn the tests that
  // follow.
  document.documentElement.dir = '';
  expect(sizes.at(-1)).toBe(200);
});

test('a quick pull at the gap between panels drags nothing that it uncovers', async () => {
  const dragged: string[] = [];
  function Page() {
    const [height, setHeight] = useState(200);
    return (
      <div style={{ display: 'flex', flexDirection: 'column', height: 400 }} onDragStart={() => dragged.push('row')}>
        <div style={{ height }} />
        <PanelGap label="Height" direction="column" value={height} min={50} max={300} onResize={setHeight} />
        <div draggable style={{ flex: 1 }}>Gaussian Blur</div>
      </div>
    );
  }
  flushSync(() => show(<Page />));
  const { x, y } = pointOn(find('.mv-gap'));
  await mouse('mousePressed', { x, y });
  // Long jumps, so that the pointer gets ahead of the gap and comes to lie over the draggable row.
  for (const up of [60, 90, 120]) await mouse('mouseMoved', { x, y: y - up });
  await mouse('mouseReleased', { x, y: y - 120 });
  // The value is told as a share of the range: 200 - 120 = 80 pixels, and (80 - 50) / (300 - 50)
  // is 12 percent. A pull by mouse must not leave the focus ring of the keyboard either.
  expect([dragged, find('.mv-gap')!.getAttribute('aria-valuenow'), find('.mv-gap')!.matches(':focus-visible')]).toEqual([[], '12', false]);
});

test('tiles are chosen by arrows in all directions; Enter and a double-click confirm', async () => {
  const done: string[] = [];
  function Page() {
    const [shape, setShape] = useState<string>('16:9');
    const options = ['16:9', '9:16', '1:1', '4:5'].map((value) => ({ value }));
    return (
      <ChoiceGroup label="Shape" options={options} value={shape} onChange={(next) => setShape(next)} onConfirm={(value) => done.push(value)}>
        {({ value }) => value}
      </ChoiceGroup>
    );
  }
  show(<Page />);
  await userEvent.tab();
  // Left from the first tile wraps round to the last, "4:5". Two steps down then pass "16:9" and
  // end on "9:16".
  await userEvent.keyboard('{ArrowLeft}{Enter}{ArrowDown}{ArrowDown}{Enter}');
  await userEvent.dblClick(find('[role="radio"]:last-child')!);
  expect(done).toEqual(['4:5', '9:16', '4:5']);
});

test('a size is that of the content, in whole pixels, and follows', async () => {
  function Page() {
    const [ref, { width, height }] = useElementSize();
    return <div ref={ref} style={{ width: 100.4, height: 50, padding: 8, boxSizing: 'content-box' }}>{width} × {height}</div>;
  }
  const element = show(<Page />).firstElementChild as HTMLElement;
  // The padding is not counted, or this would read 116 × 66, and 100.4 is rounded.
  await expect.poll(() => element.textContent).toBe('100 × 50');
  // Set past React, so only watching the element itself can notice it.
  element.style.width = '120px';
  await expect.poll(() => element.textContent).toBe('120 × 50');
});
