/*
 * Tests the colour panel in a real browser, mostly by using its controls and then reading the
 * pixel in the middle of the program monitor. Most tests open a small film whose two clips share
 * one item of plain colour, so the expected picture can be worked out by hand. Edits go through
 * the store as in the app, and history, toasts and picker are read from there. Since pictures and
 * measurements arrive late, results are polled for. The store and the panel's memory of open
 * sections outlast a test, so hooks and some tests put things back.
 */
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { evalParam } from '../../../../src/core/model/keyframes';
import type { Answers } from '../../../bridge/testing';
import { addressOf, filmOf, middleOf, testCache } from '../../../media/testing/files';
import { newEffect } from '../../../model/effects/effects';
import { findClip } from '../../../model/timeline/lookup';
import { addTestItem, testClip } from '../../../model/timeline/testTimeline';
import { applyTransition } from '../../../model/timeline/transitions';
import { clearPage, mouse, show } from '../../../ui/testing';
import { panelRegistry } from '../../core/registry/panels';
import { register } from '../../core/registry/register';
import { activeSequence, followed, mutate, setPlayhead } from '../../core/store/edits';
import { clearSelection, selectClips } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import { expectUsable, showPanel } from '../../showPanel';
import { exportRuzudodLook } from './exportLook';
import { whiteBalanceFromPixel } from './picks/whiteBalance';
import { addRuzudodPass, focusedRuzudodTarget, ruzudodEdit, updateRuzudod } from './target';

// Fills the panel registry before a test runs; showBoth takes both panels from it.
register(import.meta.glob(['./*.panel.tsx', '../../panels/monitors/monitors.panel.tsx'], { eager: true, import: 'default' }));

/**
 * Looked up anew at each call, since an edit can leave an older clip object behind.
 */
const clip = (id = 'card') => findClip(activeSequence()!, id)!;
/**
 * Only the clip's own grades; those of the master clip are kept on the item as masterEffects.
 */
const grades = () => clip().effects.filter(({ effectId }) => effectId === 'ruzudod');
/**
 * Reads the first grade alone. Without a grade the parameter is undefined.
 */
const valueOf = (id: string, time = 0) => evalParam(grades()[0]?.params[id], time);
/**
 * Counts the entries of the history, which shows whether an action became an edit, and how many.
 */
const steps = () => getState().history.entries.length;
const button = (name: string) => page.getByRole('button', { name, exact: true });
/** Opens or folds a section, if it isn't already: the panel remembers. */
async function fold(does: 'Expand' | 'Collapse', title: string): Promise<void> {
  // The caret is named after what it would do, so a section that is already as wanted has no such
  // button, and nothing is clicked.
  const caret = button(`${does} ${title}`);
  if (caret.elements().length > 0) await caret.click();
}

/** A film of one colour. */
async function openCard(color: string, answers: Answers = {}): Promise<void> {
  const context = await filmOf(testCache());
  addTestItem(context, { id: 'card', kind: 'color-matte', color });
  // Two clips of the same item, 'card' from 0 to 100 and 'next card' from 100 to 200, so tests can
  // tell a clip's own grade from one that the item shares.
  context.sequence.videoTracks[0]!.clips = [0, 100].map((start) => testClip(start, start + 100, { id: start ? 'next card' : 'card', itemId: 'card', name: 'Grey card.mov' }));
  // A test's own answers come last and replace the default one for media:url.
  openForTest(context.project, { 'media:url': addressOf, ...answers });
  selectClips(['card']);
}

/** The panel beside the program monitor. */
function showBoth(): void {
  // Capital letters are needed: JSX would take a name in lower case for an HTML element.
  const [Color, Monitor] = [panelRegistry.get('ruzudod-color')!, panelRegistry.get('program-monitor')!];
  const place = show(<><main className="mv-panel" data-density="compact" style={{ display: 'grid', minHeight: 0 }}><Color panel="ruzudod-color" /></main><Monitor panel="program-monitor" /></>);
  // Fixed sizes give the monitor the rest of the 1000 pixel wide page beside a panel of 400.
  Object.assign(place.style, { display: 'grid', grid: '640px / 400px 1fr' });
}
/**
 * Queried at each use, as the monitor may have put another canvas in its place.
 */
const picture = () => document.querySelector<HTMLCanvasElement>('canvas.monitor-picture')!;
const seen = () => middleOf(picture());

// A toast or an eyedropper left by the test before would be mistaken for a result of this one.
beforeEach(async () => {
  await page.viewport(1000, 700);
  set({ toasts: [], picker: null });
});
afterEach(() => {
  clearPage();
  clearSelection();
});

// Each card is a grey with a slight cast. White balance has to remove it, and must then find
// nothing left to correct.
test.each([['warm', '#a08870'], ['cold', '#788494'], ['green', '#80887c']])('a %s card is grey after one click, and a second changes nothing', async (_, color) => {
  await openCard(color);
  showBoth();
  // Waits until the card is drawn. '#a08870' is read in pairs of digits from places 1, 3 and 5,
  // which gives [160, 136, 112].
  await expect.poll(seen).toEqual([1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16)));
  const balance = async () => {
    // A quick hand is there before the picture that is measured.
    flushSync(() => (button('WB').element() as HTMLElement).click());
    // Aims at the middle of the canvas, the same pixel that seen() reads.
    const { x, y, width, height } = picture().getBoundingClientRect();
    picture().dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: x + width / 2, clientY: y + height / 2 }));
    // The picker is cleared when the eyedropper is done, so what follows sees the finished state.
    await expect.poll(() => getState().picker).toBeNull();
  };
  await balance();
  // The distance between the largest and the smallest channel: 48 for the warm card at first, 0
  // for a pure grey. One step is left for rounding.
  const spread = () => Math.max(...seen()) - Math.min(...seen());
  await expect.poll(spread).toBeLessThanOrEqual(1);
  const [before, temperature, tint] = [steps(), valueOf('temperature'), valueOf('tint')];
  await balance();
  // The second click adds no entry to the history, moves neither slider and leaves no preview
  // behind in tried.
  expect([steps(), valueOf('temperature'), valueOf('tint'), getState().picker, getState().tried]).toEqual([before, temperature, tint, null, null]);
  // Escape has to put the eyedropper away without a click on the picture.
  await button('WB').click();
  await userEvent.keyboard('{Escape}');
  await expect.element(button('WB')).toHaveAttribute('aria-pressed', 'false');
});

test('a click beside a small picture puts the eyedropper away and sets nothing', async () => {
  await openCard('#a08870');
  // At half its size, the card leaves an empty border on each side of the frame.
  mutate('Small', (_, sequence) => { findClip(sequence!, 'card')!.effects = [newEffect('motion', undefined, { scale: 50 })]; });
  showBoth();
  await expect.poll(() => seen()[0]).toBe(0xa0);
  const before = steps();
  await button('WB').click();
  const { x, y, height } = picture().getBoundingClientRect();
  // Ten pixels from the left edge lies in that border, where there is no colour to measure.
  picture().dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: x + 10, clientY: y + height / 2 }));
  await expect.poll(() => getState().picker).toBeNull();
  // Neither an edit nor a message: a click that misses is no error.
  expect([steps(), getState().toasts]).toEqual([before, []]);
});

test('a look over the whole film doesn’t tint what is measured', async () => {
  await openCard('#a08870');
  mutate('Look', (project, sequence) => {
    addTestItem({ project, sequence: sequence! }, { id: 'look', kind: 'adjustment-layer' });
    // The layer covers both clips from the track above and would make the card warmer and darker.
    sequence!.videoTracks[1]!.clips = [testClip(0, 200, { id: 'look', itemId: 'look', effects: [newEffect('ruzudod', undefined, { temperature: 80, exposure: -0.5 })] })];
  });
  showBoth();
  // Worked out from the card's bare colour, so it is the result to expect only if the look is left
  // out.
  const balance = whiteBalanceFromPixel([0xa0 / 255, 0x88 / 255, 0x70 / 255]);
  await button('WB').click();
  // With the eyedropper in hand, the monitor shows the card without the look above it. Clicking
  // earlier would test another picture.
  await expect.poll(seen).toEqual([0xa0, 0x88, 0x70]);
  await userEvent.click(picture());
  // Compared exactly, since the pixel measured has to be the very colour of the card.
  await expect.poll(() => [valueOf('temperature'), valueOf('tint')]).toEqual([balance.temperature, balance.tint]);
});

// Six hues, 60° apart, cover the primaries and the colours between them, so swapped channels or a
// mirrored wheel would show.
test.each([0, 60, 120, 180, 240, 300])('a wheel that is dragged to the hue %i° tints the picture in it', async (hue) => {
  await openCard('#808080');
  showBoth();
  await fold('Collapse', 'Basic Correction');
  await fold('Expand', 'Color Wheels & Match');
  const disc = page.getByRole('slider', { name: 'Midtones', exact: true }).element().getBoundingClientRect();
  // A point at a share of the radius, from 0 in the middle to 1 at the rim. As y grows downwards
  // on the page, hues run clockwise: 90° lies below the middle.
  const at = (share: number) => ({
    x: disc.x + disc.width * (0.5 + share * Math.cos(hue * Math.PI / 180) / 2), y: disc.y + disc.height * (0.5 + share * Math.sin(hue * Math.PI / 180) / 2),
  });
  const before = steps();
  await mouse('mousePressed', at(0));
  await mouse('mouseMoved', at(0.4));
  // The direction in which the hue pulls red, green and blue. For 0° it is [1, -0.5, -0.5], for
  // 120° [-0.5, 1, -0.5]. The numbers in the list aren't used; it only supplies three places to
  // map.
  const [red = 0, green = 0, blue = 0] = [1, -0.5, -0.5].map((_, channel) => Math.cos((hue - 120 * channel) * Math.PI / 180));
  const isTinted = () => {
    const [r = 0, g = 0, b = 0] = seen().map((value) => value - 128);
    // Compares directions by the cosine between them: above 0.99 means within about 8°. The first
    // test asks for a visible tint, and also keeps an unchanged grey from dividing by zero.
    return Math.hypot(r, g, b) > 10 && (r * red + g * green + b * blue) / Math.hypot(r, g, b) / Math.hypot(red, green, blue) > 0.99;
  };
  await expect.poll(isTinted).toBe(true);
  // During the drag the change is only tried: the picture shows it, but the history has no new
  // entry.
  expect([steps(), getState().tried === null]).toEqual([before, false]);
  await mouse('mouseReleased', at(0.4));
  // Letting go turns the whole drag into a single step to undo.
  expect([steps(), getState().tried]).toEqual([before + 1, null]);
  await expect.poll(isTinted).toBe(true);
  // The panel remembers folded sections, and later tests look for settings in this one.
  await fold('Expand', 'Basic Correction');
});

test('further passes and grades of the master clip are chosen, and every clip of the item shows those', async () => {
  await openCard('#808080');
  showBoth();
  const exposure = page.getByRole('spinbutton', { name: 'Exposure' });
  // Enter commits the number that was typed.
  const expose = async (value: string) => {
    await userEvent.fill(exposure, value);
    await userEvent.keyboard('{Enter}');
  };
  await expose('1');
  await button('Add another Ruzudod pass to this clip').click();
  // The new pass is chosen at once, and shows its own exposure of 0 instead of the first one's 1.
  await expect.element(exposure).toHaveValue('0');
  await expose('-1');
  // The second value went to the second pass and left the first as it was.
  expect(grades().map(({ params }) => evalParam(params.exposure))).toEqual([1, -1]);
  await expect.poll(() => page.getByRole('combobox', { name: 'Ruzudod instance' }).elements().length).toBe(1);
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Apply to' }), 'Master Clip');
  await expose('-0.5');
  // The grade is now kept on the item, apart from the two passes of the clip.
  expect(getState().project.items.card!.masterEffects?.map(({ params }) => evalParam(params.exposure))).toEqual([-0.5]);
  // The other clip has no effect of its own, so what darkens its picture below can only come from
  // the item.
  expect(clip('next card').effects).toEqual([]);
  selectClips(['next card']);
  setPlayhead(150);
  // Half a stop less: 128 * 2 ** -0.5 is about 90.5. The precision of -0.5 allows a difference of
  // about 1.6, which takes in 89 to 92.
  await expect.poll(() => seen()[0]).toBeCloseTo(128 * 2 ** -0.5, -0.5);
});

test('what was opened and chosen is there for the next clip, also after a look at another panel', async () => {
  await openCard('#808080');
  await showPanel('ruzudod-color', 400, 700);
  await fold('Expand', 'Basic Correction');
  await fold('Expand', 'Vignette');
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Apply to' }), 'Master Clip');
  // Without a clip the panel shows only a notice, so the choices have to be kept elsewhere than in
  // the controls.
  clearSelection();
  await expect.element(page.getByText('No clip selected')).toBeVisible();
  selectClips(['next card']);
  await expect.element(page.getByRole('combobox', { name: 'Apply to' })).toHaveDisplayValue('Master Clip');
  await expect.element(button('Collapse Vignette')).toBeVisible();
  // This removes the panel from the page altogether, and the open section still has to come back.
  clearPage();
  await showPanel('ruzudod-color', 400, 700);
  await expect.element(button('Collapse Vignette')).toBeVisible();
  // Folded again, as the memory would reach into the tests that follow.
  await fold('Collapse', 'Vignette');
});

test('an animated setting is shown at the playhead, and gets a keyframe there', async () => {
  await openCard('#808080');
  // From 0 at time 0 to 1 at time 50 in a straight line, so the value at 25 is 0.5.
  const keyframes = [0, 50].map((time) => ({ time, value: time / 50, interpolation: 'linear' as const }));
  mutate('Animate', (_, sequence) => {
    const grade = newEffect('ruzudod', undefined, { exposure: { value: 0, animated: true, keyframes } });
    // From a damaged file.
    grade.params.contrast = 'much';
    // A wheel with too few values, beside a contrast that is no number: the panel has to draw in
    // spite of both.
    grade.params.shadowsWheel = [1];
    findClip(sequence!, 'card')!.effects.push(grade);
  });
  showBoth();
  const exposure = page.getByRole('spinbutton', { name: 'Exposure' });
  setPlayhead(25);
  await expect.element(exposure).toHaveValue('0.5');
  await userEvent.fill(exposure, '2');
  await userEvent.keyboard('{Enter}');
  // The edit adds a keyframe of 2 at the playhead, and the ones at 0 and 50 keep their values.
  expect([0, 25, 50].map((time) => valueOf('exposure', time))).toEqual([0, 2, 1]);
  // The text 'much' is shown as 0.
  await expect.element(page.getByRole('spinbutton', { name: 'Contrast' })).toHaveValue('0');
});

// The same card is measured in ever new surroundings. As long as only what the tone settings
// receive is measured, each run gives the same numbers, also when the grade already holds an
// earlier result.
test('Auto Tone measures what the tone receives: again, it sets the same', async () => {
  await openCard('#404040');
  showBoth();
  const tone = () => ['exposure', 'contrast', 'whites', 'blacks'].map((id) => valueOf(id));
  const auto = async () => {
    // The button is disabled while a measurement runs.
    await expect.element(button('Auto')).toBeEnabled();
    // Each run ends with the same words, so an old toast would pass for the new one.
    set({ toasts: [] });
    await button('Auto').click();
    await expect.poll(() => getState().toasts.map(({ text }) => text)).toEqual(['Auto tone from the measured frame: exposure +0.84.']);
  };
  // An adjustment layer receives what lies under it.
  mutate('A look', (project, sequence) => {
    addTestItem({ project, sequence: sequence! }, { id: 'look', kind: 'adjustment-layer' });
    // On the third track the layer lies above the card, and the grade is then set on the layer.
    sequence!.videoTracks[2]!.clips = [testClip(0, 100, { id: 'layer', itemId: 'look' })];
  });
  selectClips(['layer']);
  await auto();
  mutate('No look', (_, sequence) => { sequence!.videoTracks[2]!.clips = []; });
  selectClips(['card']);
  await auto();
  const first = tone();
  // #404040 has a brightness of 64 / 255, about 0.251. Exposure is log2(0.45 / 0.251), about 0.84.
  // With no spread, contrast would be 114 and whites 75, so both stop at 60, and blacks is -25.
  expect(first).toEqual([0.84, 60, 60, -25]);
  // What lies over the clip says nothing of it, nor does what is seen around it.
  mutate('White over and around it', (project, sequence) => {
    addTestItem({ project, sequence: sequence! }, { id: 'white', kind: 'color-matte', color: '#ffffff' });
    const [under, own, over] = sequence!.videoTracks;
    // The right side is read before anything is assigned, so the card moves from the first track
    // to the second, with white below and above it.
    [under!.clips, own!.clips, over!.clips] = [[testClip(0, 100, { itemId: 'white' })], under!.clips, [testClip(0, 100, { itemId: 'white' })]];
    // At 40 % of its size, the card lets the white below show around it.
    findClip(sequence!, 'card')!.effects.push(newEffect('motion', undefined, { scale: 40 }));
  });
  await auto();
  expect(tone()).toEqual(first);
  // Only the track below is emptied. Around the card there is now nothing, which mustn't count as
  // black.
  mutate('Nothing around it', (_, sequence) => { sequence!.videoTracks[0]!.clips = []; });
  await auto();
  expect(tone()).toEqual(first);
  mutate('Blurred bars', ({ items }, sequence) => {
    // An upright picture in a wide frame leaves room at the sides, which 'fit-blur' fills.
    Object.assign(items.card!, { width: 90, height: 160 });
    const card = findClip(sequence!, 'card')!;
    // Takes off the motion effect that was added last, so the card has its full size again.
    card.effects.pop();
    card.frameScaling = 'fit-blur';
  });
  await auto();
  expect(tone()).toEqual(first);
  mutate('A dissolve to white', (_, sequence) => {
    const { id: trackId, clips } = sequence!.videoTracks[1]!;
    // The second clip becomes white, so that a dissolve into it would brighten the card.
    clips[1]!.itemId = 'white';
    applyTransition(sequence!, { effectId: 'cross-dissolve', trackId, cutAt: 100, durationFrames: 20 });
  });
  // Two frames before the cut, the card is still the clip under the playhead while the dissolve is
  // under way.
  setPlayhead(98);
  await auto();
  expect(tone()).toEqual(first);
  // Where there is nothing, and where another clip is.
  for (const playhead of [500, 150]) {
    set({ toasts: [] });
    setPlayhead(playhead);
    await button('Auto').click();
    await expect.poll(() => getState().toasts.map(({ text, detail }) => [text, detail]))
      .toEqual([['Auto Tone could not read this frame.', 'Move the playhead to a visible frame first.']]);
  }
  // A failed run leaves the earlier values untouched.
  expect(tone()).toEqual(first);
  set({ toasts: [] });
  setPlayhead(0);
  // The item claims to be a media file now, but has none to show.
  mutate('Lose the file', ({ items }) => { Object.assign(items.card!, { kind: 'media', color: undefined }); });
  await button('Auto').click();
  await expect.poll(() => getState().toasts[0]?.detail).toBe('This frame contains unavailable media or a source unsupported by Auto Tone.');
});

test('a colour table is taken when it can be read, and named when it is gone', async () => {
  // Paths and contents of a small disk. The second table halves each value: its end is 0.5 instead
  // of 1.
  const files: Record<string, string> = { '/luts/broken.cube': 'no table', '/luts/half.cube': 'LUT_1D_SIZE 2\n0 0 0\n0.5 0.5 0.5\n' };
  let chosen = '/luts/broken.cube';
  const readFile = ([path]: [string]) => {
    // Reading a path that isn't listed fails as a missing file would.
    if (!files[path]) throw new Error('It is gone.');
    return new TextEncoder().encode(files[path]);
  };
  await openCard('#808080', { 'sx:dialog.open': () => [chosen], 'sx:media.readFile': readFile });
  showBoth();
  const list = page.getByRole('combobox', { name: 'Input LUT' });
  await userEvent.selectOptions(list, 'Browse…');
  await expect.poll(() => getState().toasts[0]?.text).toBe('Could not select the LUT.');
  // The choice failed before anything was written, so not even an empty grade was made.
  expect(grades()).toEqual([]);
  chosen = '/luts/half.cube';
  await userEvent.selectOptions(list, 'Browse…');
  await expect.element(list).toHaveDisplayValue('half.cube');
  // Half of 128, within about 1.6.
  await expect.poll(() => seen()[0]).toBeCloseTo(64, -0.5);
  // Another program writes the file anew.
  files[chosen] = 'LUT_1D_SIZE 2\n0 0 0\n1 1 1\n';
  // The same path is chosen again. It has to be read anew, or the picture would stay at 64.
  await userEvent.selectOptions(list, 'Browse…');
  await expect.poll(() => seen()[0]).toBeCloseTo(128, -0.5);
  // Points the grade to a file that was never on the small disk, as when a project is opened
  // elsewhere.
  mutate('Another computer', (_, sequence) => { findClip(sequence!, 'card')!.effects[0]!.params.inputLUTFile = '/luts/gone.cube'; });
  await expect.element(page.getByText('gone.cube can’t be read')).toBeVisible();
  // The missing table is skipped and the card keeps its own grey.
  await expect.poll(() => seen()[0]).toBeCloseTo(128, -0.5);
  // Its disk is connected again, and the clip is looked at once more.
  files['/luts/gone.cube'] = 'LUT_1D_SIZE 2\n0 0 0\n0.5 0.5 0.5\n';
  // Clearing the selection takes the warning away, and selecting the clip again leads to another
  // try at reading the file.
  clearSelection();
  await expect.element(page.getByText('gone.cube can’t be read')).not.toBeInTheDocument();
  selectClips(['card']);
  await expect.poll(() => seen()[0]).toBeCloseTo(64, -0.5);
});

test('everybody can use it, in both themes', async () => {
  await openCard('#808080');
  await showPanel('ruzudod-color', 380, 1500);
  // The folded sections are opened first, so that their controls are there to be checked.
  for (const name of ['Creative', 'Curves', 'Color Wheels & Match', 'HSL Secondary', 'Vignette']) await fold('Expand', name);
  await expectUsable('ruzudod-color');
});

// A lock protects the clip on the track. The grade of the master clip belongs to the item, which
// is on no track, and can still be changed.
test('a clip on a locked track keeps its grades, but for the one that all clips of its item share', async () => {
  await openCard('#808080');
  await showPanel('ruzudod-color', 400, 700);
  // The target is taken before the lock, so that edits begun earlier can be tried afterwards.
  const [target, exposure] = [focusedRuzudodTarget()!, page.getByRole('spinbutton', { name: 'Exposure' })];
  // Stands for a control that is still in use when the track gets locked.
  const preview = followed('Exposure', (value: number) => ruzudodEdit(target, ({ params }) => { params.exposure = value; }));
  mutate('Lock', (_, sequence) => { sequence!.videoTracks[0]!.locked = true; });
  await expect.element(page.getByText('This track is locked.')).toBeVisible();
  // What waited meanwhile, such as an eyedropper, comes too late.
  preview.onCommit(2);
  // Both edits answer that they did nothing, and the empty list shows that the late commit of 2
  // wrote nothing either.
  expect([updateRuzudod(target, 'Exposure', ({ params }) => { params.exposure = 1; }), addRuzudodPass(target), grades()]).toEqual([false, false, []]);
  await expect.element(button('Add another Ruzudod pass to this clip')).toBeDisabled();
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Apply to' }), 'Master Clip');
  await userEvent.fill(exposure, '1');
  await userEvent.keyboard('{Enter}');
  // Here the same kind of entry goes through, and makes the item's first grade.
  expect(getState().project.items.card!.masterEffects).toMatchObject([{ params: { exposure: { value: 1 } } }]);
});

test('whoever exports a grade as a table hears what the table lacks', async () => {
  await openCard('#808080', { 'sx:dialog.save': () => '/luts/grade.cube', 'sx:media.writeFile': () => null });
  const exportWith = async (settings: Record<string, number | number[]>) => {
    // Settings add up from call to call, so the exposure of the first export is still there in the
    // second.
    updateRuzudod(focusedRuzudodTarget()!, 'Grade', ({ params }) => { Object.assign(params, settings); });
    await exportRuzudodLook(focusedRuzudodTarget()!, 'cube');
    return getState().toasts.at(-1);
  };
  expect(await exportWith({ exposure: 1 })).toMatchObject({ kind: 'success', text: 'Exported grade.cube' });
  // The file is written all the same. The toast becomes a warning and names the two settings that
  // the table leaves out, but not the exposure, which it holds.
  expect(await exportWith({ hslSaturation: 150, hueVsSat: [0, 0.5, 0.5, 0.8, 1, 0.5] })).toMatchObject({
    kind: 'warning', text: 'Exported grade.cube', detail: 'The table lacks: Hue vs Sat, HSL Secondary',
  });
});
