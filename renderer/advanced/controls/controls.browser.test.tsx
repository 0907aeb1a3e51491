/*
 * Mounts the controls and dialogs in a real browser, works them with mouse and keyboard, and
 * checks what they commit. Most tests keep the committed values in a local array or in a small
 * component that feeds them back, as a panel would. The form tests share one record and one list
 * of rows, which no test may change. The tests of stacked dialogs and of undo go through the
 * application's own store instead, so there the order of opening, confirming and undoing matters.
 */
import { useState } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { CurvePoints } from '../../../src/core/color/curves';
import { FLAT_HUE_CURVE, sampleCurve } from '../../../src/core/color/curves';
import { rational } from '../../../src/core/time/rational';
import { takeKeys } from '../../ui';
import { clearPage, drag, pointOn, show } from '../../ui/testing';
import { dialogRegistry } from '../core/registry/dialogs';
import { activeSequence, undo } from '../core/store/edits';
import { getState } from '../core/store/store';
import { openDialog } from '../core/store/windows';
import { openSampleFilm } from '../sampleFilm';
import { DialogHost } from '../shell/DialogHost';
import { placeOf } from './ColorWheel';
import { ColorWheel, CurveEditor, EditorDialog, Form, formDialog, SettingsDialog, TimecodeField } from './index';
import type { ColorShift, FormRows } from './index';

// Drags and overflow checks count in pixels, so the size of the page is fixed before each test.
beforeEach(() => page.viewport(1024, 680));
afterEach(clearPage);

/**
 * Speed and length belong together: 100 percent times 75 frames is the 7500 that the rows below
 * divide by. Change one of them here and the expected numbers no longer fit.
 */
const FIRST = {
  name: 'Ridge walk', comment: '', folder: '/home/anna', speed: 100, length: 75, volume: 0, isLinked: true, tint: '#f2c94c',
  rate: rational(15), mode: 'none' as 'none' | 'flicker', lines: 2,
};
type Values = typeof FIRST;

/**
 * Holds a row of each kind that the tests work with. `also` returns further fields to change along
 * with the edited one, which is how speed and duration follow each other. The rate of 15 is left
 * out of the options on purpose for the check of the list, where nameOf has to name it.
 */
const ROWS: FormRows<Values> = [
  { control: 'text', field: 'name', label: 'Name' },
  { control: 'text', field: 'comment', label: 'Comment', multiline: true },
  { control: 'path', field: 'folder', label: 'Location', browse: { kind: 'folder', title: 'Project location' } },
  null,
  {
    label: 'Speed',
    line: [
      { control: 'number', field: 'speed', label: 'Speed', min: 1, max: 10_000, precision: 0, unit: ' %', also: ({ speed }) => ({ length: Math.round(7500 / speed) }) },
      'Duration',
      { control: 'timecode', field: 'length', label: 'Duration', also: ({ length }) => ({ speed: Math.round(7500 / length) }) },
    ],
  },
  { control: 'slider', field: 'volume', label: 'Volume', min: -60, max: 6, unit: ' dB' },
  { control: 'checkbox', field: 'isLinked', label: 'Change linked audio and video together' },
  { control: 'color', field: 'tint', label: 'Colour', disabled: ({ isLinked }) => isLinked && 'Only for clips without sound' },
  null,
  { heading: 'Footage' },
  { control: 'choice', field: 'rate', label: 'Frame rate', options: [{ value: rational(25), label: '25 fps' }], nameOf: ({ num, den }) => `${num / den} fps` },
  { control: 'choice', field: 'lines', label: 'Lines', options: [1, 2] },
  {
    control: 'radio', field: 'mode', label: 'Fields',
    options: [{ value: 'none', label: 'None', note: 'Leaves them alone.' }, { value: 'flicker', label: 'Flicker Removal' }],
  },
  { note: ({ name }) => `Applies to ${name}.`, shown: ({ lines }) => lines === 2 },
];

// The types refuse what the record lacks, and what its fields don't hold.
const REFUSED: FormRows<Values> = [
  // @ts-expect-error there is no such field
  { control: 'checkbox', field: 'isLoud', label: '' },
  // @ts-expect-error a text is no number
  { control: 'number', field: 'name', label: '' },
  // @ts-expect-error not one of its values
  { control: 'choice', field: 'mode', label: '', options: ['sometimes'] },
];

const field = (name: string) => page.getByLabelText(name, { exact: true });
/**
 * Reads the record back from the text that Sheet prints. Without an output element the empty text
 * fails to parse, and the test fails with it.
 */
const shownValues = () => JSON.parse(document.querySelector('output')?.textContent ?? '') as Values;

/**
 * Stands in the place of a panel: it owns the values, hands them to the form and prints them after
 * each change.
 */
function Sheet() {
  const [values, setValues] = useState(FIRST);
  return <><Form rows={ROWS} values={values} onChange={setValues} /><output>{JSON.stringify(values)}</output></>;
}

test('every kind of row edits its field, and others follow', async () => {
  // The real check happens when types are compiled: an expect-error line above a row that is
  // accepted is itself an error. The count merely puts the constant to use.
  expect(REFUSED).toHaveLength(3);
  show(<main data-density="compact" className="mv-panel" style={{ width: 400, padding: 12 }}><Sheet /></main>);
  await page.screenshot({ path: '../../../dist/dialogs/_form.png' });
  await userEvent.fill(field('Name'), 'Dunes');
  // Text that is being typed isn't in the record yet; Enter commits it in the next step.
  expect(shownValues().name).toBe('Ridge walk');
  await userEvent.keyboard('{Enter}');
  await userEvent.fill(field('Comment'), 'Two\nlines');
  // The click also leaves the comment, which commits its two lines without an Enter.
  await userEvent.click(field('Speed'));
  await userEvent.keyboard('50 %{Enter}');
  // The typed unit is accepted, and the length follows: 7500 / 50 = 150.
  expect(shownValues()).toMatchObject({ name: 'Dunes', comment: 'Two\nlines', speed: 50, length: 150 });
  await userEvent.click(field('Duration'));
  // Digits without colons fill up from the frames: 200 is two seconds and no frames, 50 frames at
  // 25 a second. The speed follows as 7500 / 50 = 150.
  await userEvent.keyboard('200{Enter}');
  expect(shownValues()).toMatchObject({ speed: 150, length: 50 });
  // The disabled function returned a text, since isLinked is still true here.
  expect(document.querySelector<HTMLInputElement>('[aria-label="Colour"]')?.disabled).toBe(true);
  await userEvent.click(field('Change linked audio and video together'));
  await userEvent.selectOptions(field('Lines'), '1');
  await userEvent.click(page.getByRole('radio', { name: 'Flicker Removal' }));
  expect(document.querySelector('.form')?.textContent).not.toContain('Applies to');
  const rates = document.querySelector<HTMLSelectElement>('[id]:is(select)')!;
  // The current rate is missing from the options, so it is put before them under the name from
  // nameOf, 15 / 1 fps.
  expect([...rates.options].map(({ text }) => text)).toEqual(['15 fps', '25 fps']);
  await userEvent.selectOptions(field('Frame rate'), '25 fps');
  expect(shownValues()).toEqual({
    ...FIRST, name: 'Dunes', comment: 'Two\nlines', speed: 150, length: 50, isLinked: false, lines: 1, mode: 'flicker', rate: rational(25),
  });
});

test('a choice shows its dot at once, with the pointer still on it', async () => {
  show(<main data-density="compact" className="mv-panel" style={{ width: 400 }}><Sheet /></main>);
  // The dot is drawn as a box shadow of the i element, so its computed style tells whether a
  // choice looks chosen.
  const dot = (name: string) => getComputedStyle(page.getByRole('radio', { name }).element().querySelector('i')!).boxShadow;
  const chosen = dot('None');
  await userEvent.click(page.getByRole('radio', { name: 'Flicker Removal' }));
  // The pointer hasn't moved since the click, so the hover style applies too. Polling leaves time
  // for a transition to end.
  await expect.poll(() => dot('Flicker Removal')).toBe(chosen);
});

test('the end of a long path stays in sight, which names the file', async () => {
  show(<main data-density="compact" className="mv-panel" style={{ width: 400 }}><Sheet /></main>);
  // 189 characters, far more than a panel of 400 pixels can show.
  await userEvent.fill(field('Location'), `/${'Projects/'.repeat(20)}Film.mp4`);
  const input = field('Location').element() as HTMLInputElement;
  // The caret goes to the start before the field is left, so the end must come into view without a
  // caret standing there.
  input.setSelectionRange(0, 0);
  input.blur();
  await expect.poll(() => input.scrollLeft).toBeGreaterThan(0);
  // Two pixels of tolerance, as scrollLeft may be a fraction while the widths are rounded.
  expect(input.scrollLeft + input.clientWidth).toBeGreaterThan(input.scrollWidth - 2);
});

test('a timecode field reads the format that it shows, follows the hand in whole frames and never falls below 0', async () => {
  const committed: number[] = [];
  const at = { label: 'Length', value: 120, rate: rational(25), onCommit: (frames: number) => committed.push(frames) };
  const place = show(<TimecodeField {...at} format="frames" />);
  const input = place.querySelector('input')!;
  // 120 is committed though it equals the value shown. -500 counts from 120, and the -380 is held
  // at 0. 'soon' has no digit, so it is read as null and commits nothing.
  for (const typed of ['120', '-500', 'soon']) {
    await userEvent.click(input);
    await userEvent.keyboard(`${typed}{Enter}`);
    expect(document.activeElement).toBe(document.body);
  }
  await userEvent.click(document.body);
  // Goes 30 pixels right and then 200 left in one drag, which commits once, at its end. That is
  // the second 0 in the list.
  await drag(pointOn(input), { ...pointOn(input), x: pointOn(input).x + 30 }, { ...pointOn(input), x: pointOn(input).x - 200 });
  expect(committed).toEqual([120, 0, 0]);
});

test('a sign before a time counts it from the one that is shown', async () => {
  const committed: number[] = [];
  const place = show(<TimecodeField label="Current time" value={510} rate={rational(25)} onCommit={(frames) => committed.push(frames)} />);
  // The value stays 510 throughout, as nothing feeds the commits back. The fifth entry begins with
  // a true minus sign, not a hyphen.
  for (const typed of ['+400', '+1:00:00', '400', '-30', '−1:00', '-1:00:00']) {
    await userEvent.click(place.querySelector('input')!);
    await userEvent.keyboard(`${typed}{Enter}`);
  }
  // At 25 frames a second: 510 + 100, 510 + 1500, then 100 without a sign, 510 - 30, 510 - 25, and
  // 510 - 1500 held at 0.
  expect(committed).toEqual([610, 2010, 100, 480, 485, 0]);
});

test('all figures of a time are seen, also with hundreds of frames a second', () => {
  const field = <TimecodeField label="Time" value={479} rate={rational(240)} onCommit={() => undefined} />;
  const input = show(<main data-density="compact">{field}</main>).querySelector('input')!;
  // 479 frames are one second of 240 and 239 more, so the last part needs three figures. Equal
  // widths mean that no text is cut off; the field is 100 pixels wide instead of 92 for such
  // rates.
  expect([input.value, input.scrollWidth]).toEqual(['00:00:01:239', input.clientWidth]);
});

test('Enter confirms with what was just typed, wherever the focus is, but not in a text of several lines', async () => {
  const confirmed: Values[] = [];
  const Dialog = formDialog<Values>({
    title: 'Clip', values: () => FIRST, rows: ROWS, confirmDisabled: ({ name }) => !name, confirm: (values) => { confirmed.push(values); },
  });
  const closed: unknown[] = [];
  // onClose only counts, so the dialog stays mounted after a confirm and can be confirmed again
  // with the values it has.
  show(<Dialog props={{}} onClose={() => closed.push(true)} />);
  // The first field has the focus and its text is selected.
  await userEvent.keyboard('Boat{Enter}');
  // One Enter both commits the text and confirms, so the confirm must already see the new name.
  expect([confirmed.at(-1)?.name, closed.length]).toEqual(['Boat', 1]);
  await userEvent.click(field('Speed'));
  await userEvent.keyboard('200{Enter}');
  // 7500 / 200 is 37.5, rounded up to 38.
  expect(confirmed.at(-1)).toMatchObject({ name: 'Boat', speed: 200, length: 38 });
  await userEvent.click(field('Comment'));
  await userEvent.keyboard('a{Enter}b');
  await userEvent.clear(field('Name'));
  await userEvent.keyboard('{Enter}');
  // Neither of the last two Enters confirmed: the first made a new line in the comment, the second
  // met an empty name, for which confirming is disabled.
  expect(confirmed).toHaveLength(2);
  expect(document.querySelector('textarea')?.value).toBe('a\nb');
});

test('a confirm that fails says so, and the dialog stays with its values', async () => {
  let closed = 0;
  show(<EditorDialog title="Fit" onClose={() => closed++} onConfirm={() => { throw new Error('unknown project item'); }}>Text</EditorDialog>);
  await userEvent.keyboard('{Enter}');
  // The thrown message is shown as a toast, and onClose wasn't called.
  expect([closed, getState().toasts.at(-1)?.text]).toEqual([0, 'unknown project item']);
  // A click in the middle would hit the dialog, so it goes near the corner of the scrim.
  await userEvent.click(document.querySelector('.mv-scrim')!, { position: { x: 5, y: 5 } });
  expect(closed).toBe(1);
});

test('the top dialog alone is seen and reached; one id may stand twice', async () => {
  // Confirming 'name' opens another 'pages', so an Enter that reached the covered dialog would
  // show up as a change of the stack.
  dialogRegistry.add({ test: {
    name: formDialog({ title: 'Name', values: () => ({ name: 'Boat' }), rows: [{ control: 'text', field: 'name', label: 'Name' }], confirm: () => openDialog('pages') }),
    pages: ({ onClose }) => (
      <SettingsDialog title="Pages" nav={[{ id: 'a', label: 'General' }]} current="a" onNavigate={() => undefined} onConfirm={() => undefined} onClose={onClose}>
        <input aria-label="Other" />
      </SettingsDialog>
    ),
  } });
  show(<DialogHost />);
  openDialog('pages');
  openDialog('name');
  openDialog('pages');
  // Without this option checkVisibility would count a box with visibility: hidden as seen.
  const seen = () => [...document.querySelectorAll('.mv-dialog')].map((box) => box.checkVisibility({ visibilityProperty: true }));
  await expect.poll(seen).toEqual([false, false, true]);
  await userEvent.click(page.getByRole('textbox', { name: 'Other' }));
  await userEvent.keyboard('{Enter}');
  // Enter in a settings dialog doesn't confirm it, though it has an onConfirm, and doesn't reach
  // the dialog below.
  expect(seen()).toEqual([false, false, true]);
  await userEvent.keyboard('{Escape}');
  // Both of that id.
  await expect.poll(seen).toEqual([true]);
  // The uncovered dialog has the focus again, in its own field.
  expect(document.activeElement?.getAttribute('value')).toBe('Boat');
  await userEvent.keyboard('{Escape}');
  await expect.poll(seen).toEqual([]);
});

test('arrows turn the pages of a dialog, and Tab leads into the one that is shown', async () => {
  const nav = ['One', 'Two', 'Three'].map((id) => ({ id, label: id }));
  const Pages = () => {
    const [current, turnTo] = useState('One');
    return (
      <SettingsDialog title="Pages" nav={nav} current={current} onNavigate={turnTo} onConfirm={() => undefined} onClose={() => undefined}>
        <input aria-label={`On ${current}`} />
      </SettingsDialog>
    );
  };
  show(<Pages />);
  // The input has a label and no text, the buttons of the pages have text and no label, so this
  // names either.
  const at = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
  await expect.poll(at).toBe('One');
  // The first ArrowUp has no page above it and the last ArrowDown none below, so both are ignored:
  // One, Two, Three, and it stays there.
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}{ArrowDown}');
  expect(at()).toBe('Three');
  await userEvent.keyboard('{ArrowUp}{Tab}');
  // Only the button of the current page can be reached with Tab, so the next stop is the pane, not
  // the name 'Three'.
  expect(at()).toBe('On Two');
});

test('a dialog over the film is one step', async () => {
  openSampleFilm();
  // Loaded for its effect alone, before the dialog is opened by its id.
  await import('../found');
  show(<DialogHost />);
  openDialog('frame-hold-options');
  await expect.poll(() => document.querySelector('.mv-dialog')).not.toBeNull();
  // The space works the control that has the focus at the start, and Enter then confirms.
  await userEvent.keyboard(' {Enter}');
  const held = () => activeSequence()!.videoTracks[0]!.clips[0]!.frameHold;
  expect([held(), getState().dialogs]).toEqual([{ reference: 'in-point', frame: 50, holdFilters: false, deinterlace: false }, []]);
  // A single undo names the step and takes the whole hold away again, so the dialog made no
  // further steps.
  expect(undo()).toBe('Frame Hold Options');
  expect(held()).toBeUndefined();
});

test('a wheel shifts towards the colour under the pointer, and its marker stands there', async () => {
  const committed: ColorShift[] = [];
  function Wheel() {
    const [shift, setShift] = useState<ColorShift>([0, 0, 0]);
    return <ColorWheel label="Shadows" value={shift} onCommit={(next) => { committed.push(next); setShift(next); }} />;
  }
  const disc = show(<main style={{ width: 200 }}><Wheel /></main>).querySelector('[role="slider"]')!;
  const middle = pointOn(disc);
  /** A hue in degrees, clockwise from red at the right, half the way to the rim or beyond it. */
  const at = (hue: number, radius = 27) => ({ x: middle.x + radius * Math.cos((hue * Math.PI) / 180), y: middle.y + radius * Math.sin((hue * Math.PI) / 180) });
  // Each channel follows the cosine of the angle to its own hue: 1 on it, -0.5 for the two others
  // at 120 degrees.
  for (const [hue, expected] of [[0, [1, -0.5, -0.5]], [120, [-0.5, 1, -0.5]], [240, [-0.5, -0.5, 1]]] as const) {
    await drag(middle, at(hue));
    // The parts are multiplied by four and rounded to tenths, so an expected 1 stands for a shift
    // of 0.25 and -0.5 for -0.125.
    expect([hue, committed.at(-1)!.map((part) => Math.round(part * 40) / 10)]).toEqual([hue, expected]);
    const marker = pointOn(disc.querySelector('i'));
    expect(Math.hypot(marker.x - at(hue).x, marker.y - at(hue).y)).toBeLessThan(1);
  }
  // 90 pixels lie beyond the rim, which is at 54. The shift is held at the rim, 0.5 from the
  // middle in the units of placeOf.
  await drag(middle, at(300, 90));
  const { x, y } = placeOf(committed.at(-1)!);
  expect(Math.hypot(x, y)).toBeCloseTo(0.5);
  await userEvent.dblClick(disc);
  expect(committed.at(-1)).toEqual([0, 0, 0]);
});

test('red is at both ends of a curve of hues: whichever moves, all reds change alike', async () => {
  let curve: CurvePoints = FLAT_HUE_CURVE;
  function Curve() {
    const [points, setPoints] = useState(curve);
    return <CurveEditor label="Hue vs Sat" channel="hue" isRound value={points} onCommit={(next) => { curve = next; setPoints(next); }} />;
  }
  const { x, y, width, height } = show(<main style={{ width: 300 }}><Curve /></main>).querySelector('.curve-editor > div')!.getBoundingClientRect();
  // Fractions of the plot become page pixels. Up is turned round, since y grows downwards on a
  // page.
  const at = (across: number, up: number) => ({ x: x + across * width, y: y + (1 - up) * height });
  // Samples both ends and a place just inside each, so a jump between the last point and the first
  // would show.
  const reds = () => [0, 0.001, 0.999, 1].map((hue) => Math.round(sampleCurve(curve, hue) * 10) / 10);
  await drag(at(0, 0.5), at(0.02, 0.9));
  expect(reds()).toEqual([0.9, 0.9, 0.9, 0.9]);
  // Grabs the right end this time, and the left one has to follow to 0.2.
  await drag(at(0.99, 0.9), at(0.95, 0.2));
  expect(reds()).toEqual([0.2, 0.2, 0.2, 0.2]);
  await drag(at(0.9, 0.6), at(0.9, 0.7));
  // A point added at 0.9 leaves the reds alone. The list holds x and y in turn, so 16 numbers are
  // eight points.
  expect([reds(), curve.length]).toEqual([[0.2, 0.2, 0.2, 0.2], 16]);
});

test('a point of a curve stays between its neighbours, ends stay at their ends', async () => {
  const committed: CurvePoints[] = [];
  function Curve() {
    const [points, setPoints] = useState<CurvePoints>([0, 0, 1, 1]);
    return <CurveEditor label="RGB" value={points} onCommit={(next) => { committed.push(next); setPoints(next); }} />;
  }
  const { x, y, width, height } = show(<main style={{ width: 300 }}><Curve /></main>).querySelector('.curve-editor > div')!.getBoundingClientRect();
  const at = (across: number, up: number) => ({ x: x + across * width, y: y + (1 - up) * height });
  const latest = () => committed.at(-1)!.map((value) => Math.round(value * 100) / 100);
  // A press on an empty place adds a point, and the same drag moves it on.
  await drag(at(0.5, 0.8), at(0.6, 0.9));
  expect(latest()).toEqual([0, 0, 0.6, 0.9, 1, 1]);
  await drag(at(0.3, 0.2), at(0.95, 0.2));
  // The new point was pulled towards 0.95 but stops at its neighbour's 0.6, to two decimals, so
  // the order of the points holds.
  expect(latest()).toEqual([0, 0, 0.6, 0.2, 0.6, 0.9, 1, 1]);
  await drag(at(1, 1), at(0.5, 0.7));
  // The end takes the new height 0.7 but keeps its x of 1.
  expect(latest().slice(-2)).toEqual([1, 0.7]);
  document.querySelectorAll('circle')[1]!.focus();
  await userEvent.keyboard('{Delete}');
  expect(latest()).toEqual([0, 0, 0.6, 0.9, 1, 0.7]);
  document.querySelector('circle')!.focus();
  await userEvent.keyboard('{Enter}{Tab}{ArrowRight}');
  // Enter on the first point adds one half way to the next, at 0.3; Tab leads to it and the arrow
  // moves it by 0.01.
  expect([latest().length, latest()[2]]).toEqual([8, 0.31]);
  await userEvent.keyboard('{Delete}');
  expect(latest()).toEqual([0, 0, 0.6, 0.9, 1, 0.7]);
  // After the mouse, too, Delete means the point, and what is selected elsewhere once that was pressed.
  const elsewhere: string[] = [];
  // push returns the new length, which is above 0, so this handler reports each key that reaches
  // it as taken.
  const end = takeKeys('application', ({ key }) => elsewhere.push(key) > 0);
  await drag(at(0.6, 0.9), at(0.5, 0.9));
  await userEvent.keyboard('{Delete}');
  // The dragged point is gone and the handler for the application heard nothing.
  expect([latest(), elsewhere]).toEqual([[0, 0, 1, 0.7], []]);
  await drag(at(0.4, 0.9), at(0.5, 0.9));
  await userEvent.click(document.body);
  await userEvent.keyboard('{Delete}');
  // Let go before the check, so that a failure there doesn't leave the handler in place for later
  // tests.
  end();
  expect([latest(), elsewhere]).toEqual([[0, 0, 0.5, 0.9, 1, 0.7], ['Delete']]);
  await page.screenshot({ path: '../../../dist/dialogs/_curve.png' });
});
