/*
 * Drives the effect controls in a real browser: a test builds a small film, draws the panel alone
 * and clicks, types or drags in it, then reads the outcome from the store or the page. Each test
 * calls open before it touches the panel, because that makes the project, selects a clip and draws
 * the panel for it. Project, selection, playhead and undo history live in one store that all tests
 * share, so the helpers look things up at each call and hold no clip. Undo steps are counted as a
 * difference from a number taken just before the gesture.
 */
import axe from 'axe-core';
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Clip } from '../../../../src/core/model/clip';
import { evalParam } from '../../../../src/core/model/keyframes';
import { animated, newEffect } from '../../../model/effects/effects';
import { setSpeedKeyframe } from '../../../model/reshaping/timeRemapping';
import { testItem } from '../../../model/simple/testFilm';
import { findClip } from '../../../model/timeline/lookup';
import { applyTransition } from '../../../model/timeline/transitions';
import { createMask } from '../../../render/masks/mask';
import { layoutFaults } from '../../../ui/layoutFaults';
import { clearPage, drag, pointOn, show, WHOLE_PAGE } from '../../../ui/testing';
import { keepingInHand } from '../../core/commands/keepingInHand';
import { setDragData } from '../../core/dragData';
import { contextActionChecked, performContextAction } from '../../core/menus/contextActions';
import { register } from '../../core/registry/register';
import { activeOf, activeSequence, mutate, setPlayhead, shownProject, undo } from '../../core/store/edits';
import { clearSelection, selectClips, setSelection } from '../../core/store/selection';
import { getState, set, subscribe } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import { testFilm } from '../timeline/testFilm';
import { EffectControlsPanel } from './effectControls.panel';

// With eager the modules are loaded on the spot, so what they export is registered before the
// first test runs.
register(import.meta.glob(['./*.panel.tsx', './*.actions.ts'], { eager: true, import: 'default' }));

/**
 * Looked up anew at every call, so that an assertion after an edit reads the present project and
 * not a clip held from before.
 */
const clip = (id = 'a video') => findClip(activeSequence()!, id)!;
const steps = () => getState().history.entries.length;
/**
 * An effect that the clip doesn't store gives undefined to evalParam instead of throwing here. The
 * time defaults to 0, which is enough for a value without keyframes.
 */
const valueOf = (effectId: string, param: string, time = 0) => evalParam(clip().effects.find((effect) => effect.effectId === effectId)?.params[param], time);

/**
 * The change is made on the project before it is opened, so it belongs to the starting film and is
 * no edit of the test. It gets 'a video' even when clipId selects another clip. The cut lies at
 * frame 100, after the 100 frames of the first clip and before the 60 of the second; the tests of
 * transitions reckon with these lengths.
 */
function open(change?: (clip: Clip) => void, clipId = 'a video'): void {
  const project = testFilm(100, 60);
  const sequence = Object.values(project.sequences)[0]!;
  change?.(findClip(sequence, 'a video')!);
  applyTransition(sequence, { effectId: 'cross-dissolve', trackId: sequence.videoTracks[0]!.id, cutAt: 100, durationFrames: 20 });
  openForTest(project);
  selectClips([clipId]);
  show(<main className="mv-panel" data-density="compact" style={{ display: 'grid', gridTemplateRows: 'minmax(0, 1fr)', height: 640, width: 500 }}><EffectControlsPanel /></main>);
}

beforeEach(async () => {
  // Layout checks and drags work in pixels, so the size of the page is fixed. The selection is in
  // the shared store and would otherwise reach over from the test before.
  await page.viewport(800, 700);
  clearSelection();
});
afterEach(clearPage);

test.each(['dark', 'light'])('everyone can use it, in the %s theme', async (theme) => {
  document.documentElement.dataset.theme = theme;
  // Three kinds of section are drawn together here: one with a mask, one that waits for an
  // analysis and one with many sorts of controls.
  open(({ effects }) => effects.push({ ...newEffect('gaussian-blur'), masks: [createMask('ellipse')] }, newEffect('warp-stabilizer'), newEffect('ruzudod')));
  await page.getByRole('button', { name: 'Animate Scale', exact: true }).click();
  // Each violation becomes a line of rule and markup, so a failed comparison with the empty list
  // shows which element is at fault.
  const faults = async () => (await axe.run(WHOLE_PAGE)).violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html}`));
  expect([await faults(), layoutFaults()]).toEqual([[], []]);
  for (const name of ['Motion', 'Opacity', 'Time Remapping']) await page.getByRole('button', { name: `Collapse ${name}` }).click();
  // What has to be analysed first stands open.
  await expect.element(page.getByText('Analysis needed before this clip can be stabilised.')).toBeVisible();
  await page.getByRole('button', { name: 'Expand Gaussian Blur' }).click();
  expect([await faults(), layoutFaults()]).toEqual([[], []]);
  // flushSync draws the controls of the transition before the next line measures them; without it
  // the check could still see those of the clip.
  flushSync(() => setSelection({ transitionIds: [activeSequence()!.videoTracks[0]!.transitions[0]!.id] }));
  expect([await faults(), layoutFaults()]).toEqual([[], []]);
});

/**
 * Finds a row by the exact text of its name. The result is declared as present, so a misspelt name
 * first shows as an error in the caller.
 */
const row = (name: string) => [...document.querySelectorAll('.fx-row')].find((element) => element.querySelector('.fx-row__name')?.textContent === name)!;
const button = (name: string) => page.getByRole('button', { name, exact: true });
/** A drag over an element of a row, from one share of its width to another. */
const dragIn = (name: string, selector: string, from: number, to: number) => {
  const element = row(name).querySelector(selector)!;
  // The scrolling has to come before pointOn, which measures where the element lies: points taken
  // earlier would miss it after the list has moved.
  element.scrollIntoView({ block: 'center' });
  // The point halfway gives the drag a stretch between press and release. From 0.5 to 0.8, for
  // example, it passes 0.65.
  return drag(pointOn(element, from), pointOn(element, (from + to) / 2), pointOn(element, to));
};

test.each([240, 330, 345])('no field lies on its name, at a width of %i', (width) => {
  open();
  document.querySelector('main')!.style.width = `${width}px`;
  const isCovered = (element: Element) => {
    // A range around the contents measures the words themselves. The box of the name may be wider
    // than its text, and a field over its empty part does no harm.
    const words = document.createRange();
    words.selectNodeContents(element.querySelector('.fx-row__name')!);
    const { right, bottom } = words.getBoundingClientRect();
    // A field covers the name only if it begins both left of the end of the words and above their
    // lower edge. One that has wrapped onto a line below therefore passes.
    return [...element.querySelectorAll('.fx-row__control > *')].some((field) => field.getBoundingClientRect().left < right && field.getBoundingClientRect().top < bottom);
  };
  // The texts of the covered rows are compared, not their number, so that a failure names them.
  expect([...document.querySelectorAll('.fx-row')].filter(isCovered).map(({ textContent }) => textContent)).toEqual([]);
});

test.each<[kind: string, name: string, param: string, control: string, from: number, to: number]>([
  ['slider', 'Exposure', 'exposure', 'input[type=range]', 0.5, 0.8],
  ['number', 'Exposure', 'exposure', '.mv-number', 0.2, 0.8],
  ['wheel', 'Shadow Tint', 'shadowTint', '[role=slider]', 0.5, 0.8],
  ['curve', 'RGB Curves: Red', 'redCurve', '.curve-editor > div', 0.5, 0.6],
])('a drag of a %s shows the film on its way and makes one step', async (_, name, param, control, from, to) => {
  open(({ effects }) => effects.push(newEffect('ruzudod')));
  const [before, usual] = [steps(), valueOf('ruzudod', param)];
  // Values are kept as JSON because a Set compares arrays by identity, and the wheel and the curve
  // have arrays as values.
  const tried = new Set<unknown>();
  const stop = subscribe(() => {
    // Reads the project as it is shown, which during a drag differs from the stored one. The index
    // 0 holds because the effect added in open is the first that this clip stores.
    const shown = findClip(activeOf(shownProject(getState()))!, 'a video')!.effects[0]!.params[param];
    // Only changes that come while something is being tried are counted; the final storing at the
    // release must not pass for a preview.
    if (getState().tried) tried.add(JSON.stringify(evalParam(shown)));
  });
  await dragIn(name, control, from, to);
  stop();
  // One step in all, nothing left on trial after the release, and at least one value shown before
  // it. Undo must then lead back to the value from before the whole drag, not to one on its way.
  expect([steps() - before, getState().tried, tried.size > 0]).toEqual([1, null, true]);
  expect(valueOf('ruzudod', param)).not.toEqual(usual);
  undo();
  expect(valueOf('ruzudod', param)).toEqual(usual);
});

test('the buttons lead from keyframe to keyframe, also of those between two frames', async () => {
  // Two keyframes lie between frames: 10.4 belongs to frame 10 and 20.5 to frame 21. From the
  // playhead at 10, the next one must be 21 although 10.4 is still later than 10; from 30 back,
  // the step after 21 must be 10 although 20.5 is earlier than 21. Comparing unrounded times would
  // get stuck on the same frame.
  open(({ effects }) => effects.push({ ...newEffect('motion'), fixed: true, params: {
    rotation: { animated: true, value: 0, keyframes: [10.4, 20.5, 30].map((time) => ({ time, value: time, interpolation: 'linear' })) },
  } }));
  const seen: [number, string | null][] = [];
  setPlayhead(0);
  for (const way of ['next', 'next', 'next', 'previous', 'previous']) {
    await button(`Rotation: go to ${way} keyframe`).click();
    // The pressed state is noted along with the frame: the button has to take the keyframe for one
    // on this frame even when its time is a fraction off.
    seen.push([getState().playhead, button('Rotation: add or remove keyframe').element().ariaPressed]);
  }
  expect(seen).toEqual([10, 21, 30, 21, 10].map((frame) => [frame, 'true']));
});

test('a keyframe is eased from the menu of its button', async () => {
  open(({ effects }) => effects.push({ ...newEffect('motion'), fixed: true, params: { rotation: animated([0, 0], [20, 90]) } }));
  setPlayhead(0);
  await button('Rotation: add or remove keyframe').click({ button: 'right' });
  expect(getState().contextMenu?.surface).toBe('effect-keyframe');
  // The target that the menu was opened for goes to the action and to both checks, so all of them
  // speak of the same keyframe.
  const { target } = getState().contextMenu!;
  await performContextAction('@keyframe-easing:ease-in-out', target);
  // The easing is quadratic in each half: at frame 5, a quarter of the way, it is 2 × 0.25² =
  // 0.125, and 0.125 × 90 = 11.25. A linear way would give 22.5 there. Both ends and the middle
  // are equal in either case, so frames 5 and 15 are what tells them apart.
  expect([0, 5, 10, 15, 20].map((time) => valueOf('motion', 'rotation', time))).toEqual([0, 11.25, 45, 78.75, 90]);
  expect(['linear', 'ease-in-out'].map((way) => contextActionChecked(`@keyframe-easing:${way}`, target))).toEqual([false, true]);
});

test('the first edit of what every clip has stores it, before what was added', async () => {
  open(({ effects }) => effects.push(newEffect('gaussian-blur')));
  const before = steps();
  setPlayhead(30);
  await button('Animate Rotation').click();
  // Motion is drawn for a clip that doesn't store it yet. The first edit has to put it in front of
  // the blur and mark it as fixed, all within one step.
  expect([steps() - before, clip().effects.map(({ effectId, fixed }) => [effectId, fixed])]).toEqual([1, [['motion', true], ['gaussian-blur', undefined]]]);
  setPlayhead(50);
  const number = page.getByRole('spinbutton', { name: 'Rotation' });
  await userEvent.fill(number, '90');
  await userEvent.keyboard('{Enter}');
  // The next key is a command.
  expect(document.activeElement).toBe(document.body);
  // The keyframe at 30 holds the usual 0 and typing at 50 added one with 90, so frame 40, halfway,
  // gives 45.
  await expect.poll(() => [30, 40, 50].map((time) => valueOf('motion', 'rotation', time))).toEqual([0, 45, 90]);
  await button('Rotation: go to previous keyframe').click();
  await expect.poll(() => getState().playhead).toBe(30);
  await expect.element(number).toHaveValue('0°');
  // On a frame that has a keyframe the button takes it away. The first press leaves the one at 50,
  // and the second removes the last, after which Rotation no longer counts as animated.
  await button('Rotation: add or remove keyframe').click();
  await button('Rotation: go to next keyframe').click();
  await button('Rotation: add or remove keyframe').click();
  await expect.element(button('Animate Rotation')).toHaveAttribute('aria-pressed', 'false');
});

test('a quickened clip whose file is over before it says so, until it has the length of its speeds', async () => {
  open((clip) => { clip.sourceDuration = 300; });
  const notes = () => document.querySelector('[data-effect="time-remapping"] .is-warning')?.textContent ?? '';
  // flushSync has the panel drawn when this returns, so the note can be read without waiting.
  const speedUp = (percent: number) => flushSync(() => mutate('Faster', (_, sequence) => setSpeedKeyframe(findClip(sequence!, 'a video')!, 0, percent)));
  // At 200% the 100 frames of the clip use 200 of the source, within its 300. At 400% they would
  // need 400, so the picture runs out before the clip does.
  speedUp(200);
  expect(notes()).toBe('');
  speedUp(400);
  expect(notes()).toContain('stands still');
  // The speed keeps its place under the hand.
  expect(document.querySelector('[data-effect="time-remapping"] .is-warning ~ :has(.fx-row), [data-effect="time-remapping"] .is-warning ~ .fx-row')).toBeNull();
  await page.getByRole('button', { name: 'Apply Time Remapping' }).click();
  await expect.poll(notes).toBe('');
  // 100 frames at four times the speed last 100 / 4 = 25.
  expect(clip().duration).toBe(25);
});

test('an effect that the clip gets is in sight', async () => {
  open(({ effects }) => effects.push(...['ruzudod', 'mosaic'].map((id) => newEffect(id))));
  mutate('Apply', (_, sequence) => { findClip(sequence!, 'a video')!.effects.push(newEffect('gaussian-blur')); });
  const list = document.querySelector('.fx-list')!.getBoundingClientRect();
  // Polled because the list may scroll only after the effect is drawn. The two long sections above
  // push the new one below the edge unless the panel scrolls to it.
  await expect.poll(() => button('Expand Gaussian Blur').element().getBoundingClientRect().bottom).toBeLessThanOrEqual(list.bottom);
});

test('Delete means the effect that was used last, and no clip', async () => {
  open(({ effects }) => effects.push(newEffect('gaussian-blur'), newEffect('mosaic')));
  // The key goes by the focused panel, which is set by hand here since the panel stands alone on
  // the page.
  set({ focusedPanel: 'effect-controls' });
  // The optional chaining covers a clip that was deleted by mistake: the comparison then fails
  // with undefined instead of an error in the helper.
  const left = () => clip()?.effects.map(({ effectId }) => effectId);
  await button('Expand Gaussian Blur').click();
  await userEvent.keyboard('{Delete}');
  await expect.poll(left).toEqual(['mosaic']);
  // Nothing has been used since the blur went, so this press must not pass on to the mosaic.
  // Collapsing Motion counts as using it, and the third press gets an answer in the status line
  // instead of a deletion.
  await userEvent.keyboard('{Delete}');
  await button('Collapse Motion').click();
  await userEvent.keyboard('{Delete}');
  expect([left(), getState().statusText]).toEqual([['mosaic'], 'Motion belongs to every clip. It can only be reset.']);
  // Nothing was used of another clip yet: the key is left to the timeline.
  flushSync(() => {
    selectClips(['b video']);
    set({ statusText: '' });
  });
  // A status that stays empty shows that the panel did not answer for the Motion of the clip
  // before.
  await userEvent.keyboard('{Delete}');
  expect(getState().statusText).toBe('');
});

test('the focused clip’s effects can be switched off, reset, removed and dropped', async () => {
  // The second effect has an id that is not known here. It isn't shown under the name of the
  // mosaic, yet it has to outlive each edit made beside it.
  open(({ effects }) => effects.push(newEffect('gaussian-blur', undefined, { blurriness: 40 }), { ...newEffect('mosaic'), effectId: 'of another program' }));
  expect(document.body.textContent).not.toContain('Mosaic');
  await page.getByRole('checkbox', { name: 'Enable Gaussian Blur' }).click();
  expect(clip().effects[0]!.enabled).toBe(false);
  await page.getByRole('region', { name: 'Gaussian Blur' }).getByRole('button', { name: 'Reset' }).click();
  expect(valueOf('gaussian-blur', 'blurriness')).not.toBe(40);
  await button('Delete Gaussian Blur').click();
  expect(clip().effects.map(({ effectId }) => effectId)).toEqual(['of another program']);
  // Does what a drag from another panel would: the payload is written with setDragData, which
  // needs only the dataTransfer of its event, hence the cast. The event must bubble, as React
  // listens at its root and not on the element.
  const drop = (kind: 'video' | 'audio', id: string) => {
    const dataTransfer = new DataTransfer();
    setDragData({ dataTransfer } as unknown as React.DragEvent, 'effect', { id, kind, transition: false });
    flushSync(() => document.querySelector('.fx')!.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true })));
  };
  // An effect for sound finds no place on a picture clip and is dropped without a trace; the one
  // for video is added at the end.
  drop('audio', 'convolution-reverb');
  drop('video', 'mosaic');
  expect(clip().effects.map(({ effectId }) => effectId)).toEqual(['of another program', 'mosaic']);
  selectClips(['a audio']);
  await expect.poll(() => [...document.querySelectorAll('h3')].map(({ textContent }) => textContent)).toEqual(['Volume', 'Channel Volume', 'Panner']);
  // The clip covers frames 0 to 99, so 100 is the first frame outside it.
  setPlayhead(100);
  await expect.element(page.getByText('outside')).toBeVisible();
  clearSelection();
  await expect.element(page.getByText('No clip selected')).toBeVisible();
});

test('of several selected clips, one is told to be the one that is changed', async () => {
  open();
  // Picture and sound of one shot count as one, so no number is shown. The four clips below make
  // two such pairs.
  selectClips(['a video', 'a audio']);
  await expect.element(page.getByText('a', { exact: true })).toBeVisible();
  expect(document.querySelector('.fx-head')!.textContent).not.toContain('of');
  selectClips(['a video', 'a audio', 'b video', 'b audio']);
  await expect.element(page.getByText('1 of 2')).toBeVisible();
});

test('effects that share a name are called by their kinds', async () => {
  // Two effects of different kinds carry one given name, which would leave their buttons
  // indistinguishable. The third has a name to itself and keeps it.
  open(({ effects }) => effects.push(newEffect('highpass', 'Clean up'), newEffect('denoise', 'Clean up'), newEffect('volume', 'Ducking')), 'a video');
  await expect.element(button('Delete Ducking')).toBeVisible();
  const names = page.getByRole('button', { name: /^Delete / }).elements().map((each) => each.getAttribute('aria-label'));
  expect(names).toEqual(['Delete Highpass', 'Delete DeNoise', 'Delete Ducking']);
});

test('the menu of an effect is for its clip, also when Undo has let go of that', async () => {
  open();
  mutate('Blur', (_, sequence) => { findClip(sequence!, 'a video')!.effects.push(newEffect('gaussian-blur')); });
  // The Undo takes the blur back, while the panel goes on showing the clip. A right press on a
  // section must select that clip again, since the selection is what the assertion reads.
  keepingInHand(undo);
  await button('Collapse Motion').click({ button: 'right' });
  expect(getState().selection.clipIds).toEqual(['a video']);
});

test('on a locked track effects and transitions are shown, and stay as they are', async () => {
  open();
  mutate('Lock', (_, sequence) => { sequence!.videoTracks[0]!.locked = true; });
  // Resting means both: the note is there exactly once, and a section lies within an inert
  // element, so that neither pointer nor keyboard reaches its controls.
  const isResting = () => page.getByText('This track is locked.').elements().length === 1 && document.querySelector('.mv-section')!.closest('[inert]') !== null;
  await expect.poll(isResting).toBe(true);
  flushSync(() => setSelection({ transitionIds: [activeSequence()!.videoTracks[0]!.transitions[0]!.id] }));
  expect([document.body.textContent.includes('Cross Dissolve'), isResting()]).toEqual([true, true]);
  // The sound lies on another track, which isn't locked, so its controls can be used again.
  setSelection({ focusedClipId: 'a audio', transitionIds: [] });
  await expect.poll(isResting).toBe(false);
});

test('a transition is as long as its clips have room for, and becomes the usual one', async () => {
  open();
  setSelection({ transitionIds: [activeSequence()!.videoTracks[0]!.transitions[0]!.id] });
  const transition = () => activeSequence()!.videoTracks[0]!.transitions[0]!;
  const duration = page.getByRole('spinbutton', { name: 'Duration' });
  // Around the cut at 100 the second clip has 60 frames of room, so 500 is held to 2 × 60 = 120. A
  // length of 0 becomes 1, the shortest there is, and 100 fits as it is.
  for (const [typed, expected] of [['500', 120], ['0', 1], ['100', 100]] as const) {
    await userEvent.fill(duration, typed);
    await userEvent.keyboard('{Enter}');
    expect(transition().duration).toBe(expected);
  }
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Alignment' }), 'Start at Cut');
  // Beginning at the cut, the whole transition lies on the second clip, and its 100 frames shrink
  // to the 60 of that clip.
  expect([transition().start, transition().duration]).toEqual([100, 60]);
  mutate('Earlier', (_, sequence) => { Object.assign(sequence!.videoTracks[0]!.transitions[0]!, { alignment: 'custom', start: 85 }); });
  await userEvent.fill(duration, '20');
  await userEvent.keyboard('{Enter}');
  // A custom place keeps its proportion around the cut. From 85, with 60 frames, 15 or a quarter
  // lay before 100; of 20 frames a quarter is 5, so it starts at 95.
  expect([transition().start, transition().duration]).toEqual([95, 20]);
  const before = steps();
  await drag(...[0, 0.2, 0.4].map((across) => pointOn(document.querySelector('input[aria-label="Start"]'), across)));
  // However many values the slider passes through, the drag is one step.
  expect([steps() - before, transition().startSlider > 30]).toEqual([1, true]);
  await button('Set Selected as Default Transition').click();
  // Only the default of the kind in question becomes the cross dissolve; sounds have one of their
  // own.
  expect(getState().transitionDefaults).toMatchObject({ videoEffectId: 'cross-dissolve', audioEffectId: 'constant-power' });
  expect(getState().toasts.at(-1)).toMatchObject({ text: 'Cross Dissolve is the default video transition.' });
});

test('a cross-fade says when nothing is left of the sounds to overlap', async () => {
  open();
  mutate('Cross-fade', (_, sequence) => {
    // The first sound uses its file up to the last of 100 frames, and the second begins at the
    // very start of its own, so neither has anything to lend beyond the cut.
    Object.assign(findClip(sequence!, 'a audio')!, { inPoint: 0, sourceDuration: 100 });
    Object.assign(findClip(sequence!, 'b audio')!, { inPoint: 0, sourceDuration: 200 });
    applyTransition(sequence!, { effectId: 'constant-power', trackId: sequence!.audioTracks[0]!.id, cutAt: 100, durationFrames: 20 });
  });
  setSelection({ transitionIds: [activeSequence()!.audioTracks[0]!.transitions[0]!.id] });
  const note = page.getByText('These sounds can’t overlap');
  await expect.element(note).toBeVisible();
  // Ten frames more in the file of the first sound give the two something to overlap, and the note
  // goes.
  mutate('Longer', (_, sequence) => { findClip(sequence!, 'a audio')!.sourceDuration = 110; });
  await expect.element(note).not.toBeInTheDocument();
});

test('what only one kind of transition has is set beside what all have', async () => {
  open();
  const transition = () => activeSequence()!.videoTracks[0]!.transitions[0]!;
  mutate('Wipe', (_, sequence) => { Object.assign(sequence!.videoTracks[0]!.transitions[0]!, { effectId: 'radial-wipe', params: {} }); });
  setSelection({ transitionIds: [transition().id] });
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Wipe' }), 'Both');
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Start Angle' }), '720');
  await userEvent.keyboard('{Enter}');
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Center X' }), '0.25');
  await userEvent.keyboard('{Enter}');
  // The parameters started empty, so only what was edited is stored. An angle of 720 is kept as
  // two full turns, and setting X alone fills Y with its usual 0.5.
  expect(Object.entries(transition().params).map(([id, value]) => [id, evalParam(value)])).toEqual([['wipe', 'both'], ['startAngle', 720], ['center', [0.25, 0.5]]]);
  expect(layoutFaults()).toEqual([]);
});

test('a sound’s filter is drawn in decibels', async () => {
  open(undefined, 'a audio');
  mutate('Filter', (_, sequence) => { findClip(sequence!, 'a audio')!.effects.push(newEffect('fft-filter')); });
  await button('Expand FFT Filter').click();
  const curve = () => evalParam(clip('a audio').effects.at(-1)!.params.curve);
  const editor = document.querySelector('.curve-editor > div')!;
  await dragIn('Filter Curve', '.curve-editor > div', 0.4, 0.5);
  // The curve is a flat list of pairs, place then decibels, with both ends at 0. The drag adds a
  // point in between; closeTo allows about 0.05 for its place and half a decibel for its height,
  // as pixels are coarser than the values.
  expect(curve()).toEqual([0, 0, expect.closeTo(0.5, 1), expect.closeTo(-20, 0), 1, 0]);
  // A double click leaves nothing but the two ends.
  await userEvent.dblClick(editor, { position: { x: 20, y: 100 } });
  expect(curve()).toEqual([0, 0, 1, 0]);
  expect(layoutFaults()).toEqual([]);
});

test('the size of a photo is known once a mask lies on it, by which that stays there in a frame of another shape', async () => {
  open(({ effects }) => effects.push(newEffect('gaussian-blur')));
  const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 20 });
  // Opens the same project once more, now with an answer to the request for a media address: a
  // data URL of a canvas of 30 by 20 pixels, so a real picture with a known size can be loaded.
  openForTest(getState().project, { 'media:url': () => canvas.toDataURL() });
  mutate('Photo', (project, sequence) => { findClip(sequence!, 'a video')!.itemId = testItem(project, 'photo', { length: 0 }).id; });
  selectClips(['a video']);
  await button('Expand Gaussian Blur').click();
  await button('Ellipse').click();
  // Adding the mask is what sets off the measuring. The picture loads in its own time, hence the
  // poll.
  await expect.poll(() => getState().project.items.photo!.media!.video).toMatchObject({ width: 30, height: 20 });
});

test('masks are added, set, cleared of their movement and deleted, on their own half of a split clip', async () => {
  const keyframes = { offset: [{ time: 0, value: [0, 0], interpolation: 'linear' as const }] };
  const blur = { ...newEffect('gaussian-blur'), masks: [{ ...createMask('matte'), name: 'Person', keyframes, tracked: true }] };
  open(({ effects }) => effects.push(blur));
  // The clone gives the second clip masks that are equal to those of the first without being the
  // same objects. An edit that reached the wrong half would show in the comparison at the end.
  mutate('Split', (_, sequence) => { findClip(sequence!, 'b video')!.effects.push(structuredClone(blur)); });
  await button('Expand Gaussian Blur').click();
  await button('Ellipse').click();
  const masks = () => clip().effects[0]!.masks!;
  expect(masks().map(({ kind }) => kind)).toEqual(['matte', 'ellipse']);
  expect(page.getByRole('button', { name: /^Track / }).elements()).toHaveLength(2);
  const before = steps();
  const slider = page.getByRole('group', { name: 'Ellipse mask' }).getByRole('slider', { name: 'Feather' }).element();
  slider.scrollIntoView({ block: 'center' });
  await drag(pointOn(slider, 0.05), pointOn(slider, 0.3), pointOn(slider, 0.5));
  // Only the new ellipse gets softer; the matte keeps its feather of 10.
  expect([steps() - before, masks()[1]!.feather > 80, masks()[0]!.feather]).toEqual([1, true, 10]);
  // Clearing takes the keyframes and the mark of having been tracked together, but leaves the mask
  // itself.
  await button('Clear movement').click();
  expect([masks()[0]!.keyframes, masks()[0]!.tracked]).toEqual([{}, false]);
  await button('Delete Person').click();
  expect([masks().map(({ kind }) => kind), clip('b video').effects[0]!.masks]).toEqual([['ellipse'], blur.masks]);
});
