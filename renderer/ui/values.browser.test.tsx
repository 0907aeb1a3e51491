/*
 * Feeds keys and pointer movements to the fields of the interface and compares, in order, what
 * they report and show. A field often stands in a small page that keeps its value as a parent
 * would, so that a commit comes back as the next value. Two tests put useDrag on a plain element
 * instead, to see when a movement is drawn and how a drag ends. The tests share one document,
 * which is emptied after each.
 */
import { useState } from 'react';
import type { PointerEvent } from 'react';
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button, ColorField, NumberField, ProgressBar, SegmentedControl, SliderRow, TextArea, TextField, useDrag } from './index';
import { clearPage, drag, mouse, pointOn, show } from './testing';

beforeEach(() => page.viewport(1280, 720));
afterEach(clearPage);

const find = (selector: string) => document.querySelector<HTMLElement>(selector);

test('the arrows of a segmented control pass over what is disabled and wrap', async () => {
  const seen: string[] = [];
  function Page() {
    const [value, setValue] = useState('C');
    const options = [{ value: 'A', label: 'A' }, { value: 'B', label: 'B', disabled: true }, { value: 'C', label: 'C' }];
    return <SegmentedControl label="Choice" options={options} value={value} onChange={(next) => { seen.push(next); setValue(next); }} />;
  }
  show(<Page />);
  await userEvent.tab();
  expect(document.activeElement?.textContent).toBe('C');
  await userEvent.keyboard('{ArrowRight}');
  expect(document.activeElement?.textContent).toBe('A');
  await userEvent.keyboard('{ArrowLeft}{ArrowUp}');
  document.documentElement.dir = 'rtl';
  await userEvent.keyboard('{ArrowLeft}');
  document.documentElement.dir = '';
  expect(seen).toEqual(['A', 'C', 'A']);
});

test('a progress bar speaks whole percents between 0 and 100, or none', () => {
  // 1.7 and -0.2 are held to the ends, 0.456 is 45.6 percent and rounds to 46, and null leaves the
  // attribute out altogether.
  const bars = [1.7, -0.2, 0.456, null].map((value, index) => <ProgressBar key={index} label="Export" value={value} />);
  const place = show(<div>{bars}</div>);
  const spoken = [...place.querySelectorAll('[role="progressbar"]')].map((bar) => bar.getAttribute('aria-valuenow'));
  expect(spoken).toEqual(['100', '0', '46', null]);
});

test('a busy button cannot be pressed, and an error hides the hint', () => {
  show(<><Button busy disabled={false} icon="upload">Export</Button><TextField label="Name" id="n" hint="Any" error="Taken" /></>);
  expect(find('button')?.matches(':disabled[aria-busy="true"]')).toBe(true);
  expect(find('button .mv-icon')).toBeNull();
  expect(find('#n')?.matches('[aria-invalid="true"][aria-describedby="n-h"]')).toBe(true);
  expect(find('.mv-field')?.textContent).toBe('NameTaken');
});

/** A value that a test moves, and all that it reported. */
function tracked(start: number, draw: (props: { value: number; onPreview(value: number | null): void; onCommit(value: number): void }) => React.ReactNode) {
  // Handed back before anything is reported and filled as the test goes on, so a test can read it
  // at any point. A preview leaves the value alone, a commit moves it.
  const seen: string[] = [];
  function Page() {
    const [value, setValue] = useState(start);
    return (
      <div style={{ width: 400, padding: 20 }}>
        {draw({ value, onPreview: (next) => seen.push(`preview ${next}`), onCommit: (next) => { seen.push(`commit ${next}`); setValue(next); } })}
      </div>
    );
  }
  show(<Page />);
  return seen;
}

test.each([['a line', TextField], ['an area', TextArea]])('undo in %s of text takes back a word, or what was typed before a pause', async (_, Field) => {
  function Page() {
    const [text, setText] = useState('');
    return <Field label="Words" value={text} onChange={({ target }: { target: { value: string } }) => setText(target.value)} />;
  }
  show(<Page />);
  await userEvent.tab();
  await userEvent.keyboard('over the  mo');
  // Longer than the pause of 1000 ms in typingSteps, so the letters after it are a step of their
  // own.
  await new Promise((typed) => { setTimeout(typed, 1100); });
  await userEvent.keyboard('on');
  const seen: string[] = [];
  for (const key of ['z', 'z', 'z', 'z', 'y']) {
    await userEvent.keyboard(`{Control>}${key}{/Control}`);
    seen.push(document.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea')!.value);
  }
  // Two spaces in a row begin one step, not two, so the second undo takes back both of them
  // together with "mo". The fourth empties the field, and the last key, y, brings the first word
  // back.
  expect(seen).toEqual(['over the  mo', 'over the', 'over', '', 'over']);
});

test('a slider follows the hand and commits once; a double-click restores, Escape drops', async () => {
  const seen = tracked(20, (props) => <SliderRow label="Warmth" center min={-100} max={100} reset={0} {...props} />);
  const slider = find('input');
  await drag(pointOn(slider, 0.6), pointOn(slider, 0.7), pointOn(slider, 0.8));
  const commits = () => seen.filter((line) => line.startsWith('commit'));
  expect(commits()).toHaveLength(1);
  expect(seen.length).toBeGreaterThan(2);
  expect(seen.at(-2)?.split(' ')[1]).toBe(seen.at(-1)?.split(' ')[1]);
  expect(find('output')?.textContent).toBe(`+${seen.at(-1)?.split(' ')[1]}`);

  const kept = find('output')?.textContent;
  await mouse('mousePressed', pointOn(slider, 0.2));
  expect(find('output')?.textContent).not.toBe(kept);
  await userEvent.keyboard('{Escape}');
  // The button is still down, but Escape has ended the drag: neither this movement nor the release
  // may report or change anything.
  await mouse('mouseMoved', pointOn(slider, 0.3));
  await mouse('mouseReleased', pointOn(slider, 0.3));
  expect(seen.at(-1)).toBe('preview null');
  expect(find('output')?.textContent).toBe(kept);

  await userEvent.keyboard('{ArrowRight}');
  expect(commits()).toHaveLength(2);
  await userEvent.dblClick(slider!);
  expect(seen.at(-1)).toBe('commit 0');
});

test('a slider whose value comes to lie between its steps commits once, also when it is left', async () => {
  const commits: number[] = [];
  function Page() {
    const [value, setValue] = useState(0);
    // What comes back lies a little off the step: a commit of 0.4 returns as 0.401. A field that
    // took this difference for a new choice would commit again when it is left.
    return <SliderRow label="Speed" min={-1} max={1} step={0.01} value={value} onCommit={(next) => { commits.push(next); setValue(next + 0.001); }} />;
  }
  show(<Page />);
  const slider = find('input')!;
  await drag(pointOn(slider, 0.5), pointOn(slider, 0.6), pointOn(slider, 0.7));
  slider.blur();
  expect(commits).toHaveLength(1);
});

test('what follows a hand is drawn in the frame in which the hand moved', async () => {
  function Handle() {
    const [x, setX] = useState(0);
    const follow = useDrag();
    return <div style={{ height: 40 }} onPointerDown={(event) => follow(event, { onMove: ({ dx }) => setX(dx), onEnd: () => undefined })}>{x}</div>;
  }
  show(<Handle />);
  const handle = find('div > div')!;
  const drawn: (string | null)[] = [];
  // Capturing on the window runs before the handle's own listener, so the frame is asked for
  // before the drag draws. The callback then reads what stands on the page in that very frame: 20
  // if the movement was drawn at once, as flushSync in useDrag does, and still 0 if React had put
  // it off.
  window.addEventListener('pointermove', () => requestAnimationFrame(() => drawn.push(handle.textContent)), { capture: true, once: true });
  const start = pointOn(handle);
  await mouse('mousePressed', start);
  await mouse('mouseMoved', { ...start, x: start.x + 20 });
  await expect.poll(() => drawn).toEqual(['20']);
  await mouse('mouseReleased', start);
});

test('a drag whose handle goes meanwhile is taken back', async () => {
  const ends: unknown[] = [];
  function Handle({ isShown }: { isShown: boolean }) {
    const follow = useDrag();
    const press = (event: PointerEvent<HTMLElement>) => follow(event, { onMove: () => undefined, onEnd: (movement) => ends.push(movement) });
    // Just the element goes; Handle and its hook stay mounted. The lost pointer capture is then
    // told to the document, where useDrag listens for it and ends with null.
    return isShown && <div style={{ height: 40 }} onPointerDown={press} />;
  }
  let hide = () => {};
  function Page() {
    const [isShown, setIsShown] = useState(true);
    hide = () => setIsShown(false);
    return <Handle isShown={isShown} />;
  }
  show(<Page />);
  const start = pointOn(find('div > div'));
  await mouse('mousePressed', start);
  await mouse('mouseMoved', { ...start, x: start.x + 20 });
  hide();
  await expect.poll(() => find('div > div')).toBeNull();
  await mouse('mouseReleased', start);
  await expect.poll(() => ends).toEqual([null]);
});

test('a number is dragged sideways, or clicked and typed', async () => {
  const seen = tracked(-6, (props) => <NumberField label="Gain" min={-96} max={12} unit=" dB" {...props} />);
  const field = find('input') as HTMLInputElement;
  const { x, y } = pointOn(field);
  await drag({ x, y }, { x: x + 5, y }, { x: x + 100, y });
  expect(seen.at(-1)).toBe('commit 12');
  expect(seen.filter((line) => line.startsWith('commit'))).toHaveLength(1);

  await userEvent.click(field);
  expect(document.activeElement).toBe(field);
  // A comma counts as the decimal sign, and the field shows a real minus sign and its unit.
  await userEvent.keyboard('-3,5{Enter}');
  expect(seen.at(-1)).toBe('commit -3.5');
  expect(field.value).toBe('−3.5 dB');
  await userEvent.click(field);
  // With Shift an arrow moves by ten, from -3.5 to 6.5. Without it the step is one, counted from
  // what was just typed: -40 becomes -39.
  await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}');
  expect(seen.at(-1)).toBe('commit 6.5');
  await userEvent.keyboard('-40{ArrowUp}');
  expect(seen.at(-1)).toBe('commit -39');
  const before = seen.length;
  // Escape drops the 9, so leaving the field afterwards has nothing to report, not even a preview.
  await userEvent.keyboard('9{Escape}');
  field.blur();
  expect(seen).toHaveLength(before);
});

test('what is typed into a number that runs on takes its place', async () => {
  const entered: number[] = [];
  let run: (value: number) => void = () => undefined;
  function Clock() {
    const [value, setValue] = useState(120);
    run = setValue;
    return <NumberField label="Time" value={value} onCommit={(next) => entered.push(next)} />;
  }
  show(<Clock />);
  await userEvent.click(find('input')!);
  // The value moves on between the click and the first key, and again between the two digits.
  // Neither may get into the text, or something other than 45 would be entered. With flushSync
  // each change is drawn before the next key.
  flushSync(() => run(121));
  await userEvent.keyboard('4');
  flushSync(() => run(122));
  await userEvent.keyboard('5{Enter}');
  expect(entered).toEqual([45]);
});

test.each([
  ['number', '20', (set: (value: string) => void, value = '0') => <NumberField label="Value" value={Number(value)} onCommit={(next) => set(String(next))} />],
  ['colour', '#123456', (set: (value: string) => void, value = '#000000') => <ColorField label="Value" value={value} onCommit={set} />],
])('a %s that was typed stays with the clip that was shown, though a press chooses another one', async (_, typed, draw) => {
  const kept: Record<string, string> = {};
  function Page() {
    const [clip, choose] = useState('A');
    // A value is filed under the clip that was shown when it was entered. The press chooses B
    // before the field loses the focus, so text entered as late as that would end up under B.
    return <>{draw((value) => { kept[clip] = value; }, kept[clip])}<p onPointerDown={() => choose('B')}>B</p></>;
  }
  show(<Page />);
  await userEvent.fill(find('.mv-number')!, typed);
  await userEvent.click(page.getByText('B'));
  expect(kept).toEqual({ A: typed });
});

test('a colour picker that was left by Escape shows what the colour becomes later', async () => {
  function Page() {
    const [color, setColor] = useState('#000000');
    return <ColorField label="Colour" value={color} onCommit={setColor} />;
  }
  show(<Page />);
  const picker = find('.mv-color') as HTMLInputElement;
  // As the browser does: every step is an input, the last one the colour from before, and no change follows.
  for (const color of ['#ff0000', '#000000']) {
    // React keeps its own record of a value set on the element itself and would take the event for
    // no change. The prototype's setter goes round that record.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(picker, color);
    picker.dispatchEvent(new Event('input', { bubbles: true }));
  }
  await userEvent.fill(find('.mv-number')!, '#123456');
  await userEvent.keyboard('{Enter}');
  // The last input was the old black; a picker that held on to it would not follow to the new
  // colour.
  await expect.poll(() => picker.value).toBe('#123456');
});
