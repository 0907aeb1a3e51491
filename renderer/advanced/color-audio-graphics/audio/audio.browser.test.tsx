/*
 * Tests the track mixer, the clip mixer and the meters in a browser, on small timelines put into
 * the store. Most tests call `open`, mount a panel with `showPanel`, work its controls by pointer
 * or keyboard, and then read the sequence, the undo depth and the toasts. Others drive `ClipRide`
 * without a panel. Playback is imitated by setting the playback state and moving the playhead by
 * hand, so what is recorded doesn't depend on the clock.
 */
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { AnimatedParam } from '../../../../src/core/model/animation';
import type { AutomationMode, Sequence, Track } from '../../../../src/core/model/sequence';
import { stillValue } from '../../../model/attributes/clipLevel';
import { animated, newEffect } from '../../../model/effects/effects';
import { setOwnFades } from '../../../model/effects/fades';
import { addTestItem, testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { addTracks } from '../../../model/timeline/tracks';
import { clearPage, drag } from '../../../ui/testing';
import { defaultDucking, duck, duckingOf } from '../../core/commands/ducking';
import { performContextAction } from '../../core/menus/contextActions';
import { register } from '../../core/registry/register';
import { activeSequence, adjustProject, mutate, redo, setPlayhead, undo } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import { audioEngine } from '../../media/playback/audioEngine';
import { expectUsable, showPanel } from '../../showPanel';
import { ClipRide, RIDDEN } from './clipEdits';

// Registered once for all tests, which then ask for panels and actions by their ids.
register(import.meta.glob(['./*.panel.tsx', '../../commands/actions/tracks.actions.ts', '../../dialogs/tracks/tracks.dialog.tsx'], { eager: true, import: 'default' }));

/**
 * A1 has clips at frames 0 to 100 and 100 to 200, A2 has one from 200 to 300, and A3 is empty.
 * `change` runs before the project enters the store, so what it does is no undo step.
 */
function open(change?: (sequence: Sequence) => void): void {
  const sound = (start: number) => testClip(start, start + 100, { kind: 'audio', id: `talk ${start}`, name: 'talk.wav' });
  const { project, sequence } = testTimeline({ A1: [sound(0), sound(100)], A2: [sound(200)], A3: [] });
  addTracks(sequence, { submix: 2 });
  change?.(sequence);
  openForTest(project);
}

const track = (index = 0): Track => activeSequence()!.audioTracks[index]!;
/**
 * Empty slots become null, so that an effect's place is compared along with its id.
 */
const slots = (list: Track['inserts']) => list?.map((effect) => effect?.effectId ?? null);
const fader = (name: string) => page.getByRole('slider', { name, exact: true });
const steps = () => getState().history.depth;

/** A press on a fader at a level in dB, and a way through others. */
async function ride(name: string, ...levels: number[]): Promise<void> {
  const { left, top, width, height } = fader(name).element().getBoundingClientRect();
  // The travel is taken to begin 6 pixels inside either end and to run from +6 dB at the top to
  // −60 dB at the foot. On a fader 212 pixels high, 0 dB lies 6 + 6 / 66 × 200, about 24 pixels,
  // below the top.
  await drag(...levels.map((level) => ({ x: left + width / 2, y: top + 6 + (6 - level) / 66 * (height - 12) })));
}

// Some tests set the film playing; each one starts from a film that stands still.
beforeEach(() => { set({ playback: { playing: false, rate: 0 } }); });
afterEach(clearPage);

test.each([
  ['audio-track-mixer', 800], ['audio-clip-mixer', 500], ['audio-meters', 130],
] as const)('everyone can use %s', async (panel, width) => {
  // Fills the strips with what takes up room: inserts with and without neighbours, a send with its
  // level, pressed switches and a name that is too long.
  open(({ audioTracks: [first, second], submixes: [room] }) => {
    first!.inserts = [newEffect('highpass'), newEffect('dynamics')];
    first!.sends = [{ id: 'send', submixId: room!.id, level: -18, pan: 0, prefader: false, enabled: true }];
    Object.assign(first!, { automationMode: 'write', recordArm: true, muted: true });
    second!.name = 'A long name of a track';
  });
  await showPanel(panel, width, 520);
  if (panel === 'audio-meters') await page.getByRole('button', { name: 'Expand Loudness Radar' }).click();
  await expectUsable(panel);
});

test('a submix that is added is in sight, however many tracks there are', async () => {
  // Seven more make ten audio tracks in a panel 600 pixels wide, so the new strip has to be
  // brought into view.
  open((sequence) => { addTracks(sequence, { audio: 7 }); });
  await showPanel('audio-track-mixer', 600, 500);
  await page.getByRole('button', { name: 'Add Submix' }).click();
  const placeOf = (name: string) => page.getByRole('group', { name, exact: true }).element().getBoundingClientRect();
  // The strip must end where the master begins, with one pixel allowed for rounding; further right
  // it would lie beneath the master or beyond it.
  expect(placeOf('Submix 3').right).toBeLessThanOrEqual(placeOf('Master').left + 1);
});

test('a submix is renamed where it is mixed, for every track that goes there', async () => {
  open();
  await showPanel('audio-track-mixer', 1200, 500);
  await page.getByRole('group', { name: 'Submix 2', exact: true }).getByRole('button', { name: 'Rename…' }).click();
  // Only the request for the dialog is checked, with the id of the second submix; nothing is
  // renamed here.
  const { id, props } = getState().dialogs.at(-1)!;
  expect([id, props]).toEqual(['rename-track', { trackId: activeSequence()!.submixes[1]!.id }]);
});

test('slots are filled where they are chosen, and close up when one is emptied', async () => {
  open(({ audioTracks: [first] }) => { first!.inserts = ['highpass', 'lowpass', 'dynamics', 'delay'].map((id) => newEffect(id)); });
  await showPanel('audio-track-mixer', 800, 500);
  const choose = async (name: string, option: string) => {
    const list = page.getByRole('combobox', { name, exact: true });
    // The focus has to come first and be rendered: until a slot is used, its list holds nothing
    // but the present choice, and `selectOptions` wouldn't find the wanted one.
    flushSync(() => (list.element() as HTMLElement).focus());
    await userEvent.selectOptions(list, option);
  };
  await choose('A1 insert 2', '—');
  await choose('A2 insert 4', 'Lowpass');
  // Emptying slot 2 of A1 moves the later effects up, so four become three. Filling slot 4 of A2
  // leaves null in the three before it and doesn't move the effect to the front.
  expect([slots(track().inserts), slots(track(1).inserts)]).toEqual([['highpass', 'dynamics', 'delay'], [null, null, null, 'lowpass']]);
  await choose('A1 send 1', 'Submix 1');
  const [send] = track().sends!;
  await userEvent.fill(page.getByRole('spinbutton', { name: 'A1 send 1 level' }), '-12');
  await userEvent.keyboard('{Enter}');
  expect(track().sends![0]).toMatchObject({ id: send!.id, level: -12 });
  await choose('A1 send 1', 'Submix 2');
  // Another submix makes a new send, with an id of its own and 0 dB; the −12 dB of the former one
  // isn't carried over.
  expect(track().sends).toEqual([{ id: expect.not.stringMatching(send!.id), submixId: activeSequence()!.submixes[1]!.id, level: 0, pan: 0, prefader: false, enabled: true }]);
});

test('what is gone shows an empty slot or the master', async () => {
  // One case for each way of pointing at nothing: a null slot, an effect id that the registry
  // lacks, and a submix id that the sequence lacks, as a send and as an output.
  open(({ audioTracks: [first] }) => Object.assign(first!, {
    inserts: [null, { ...newEffect('delay'), effectId: 'of another program' }], sends: [null, { id: 's', submixId: 'gone', level: 0, pan: 0, prefader: false, enabled: true }],
    outputId: 'gone',
  }));
  await showPanel('audio-track-mixer', 800, 500);
  const shown = (name: string) => (page.getByRole('combobox', { name, exact: true }).element() as HTMLSelectElement).selectedOptions[0]!.label;
  expect(['A1 insert 1', 'A1 insert 2', 'A1 send 2', 'A1 output'].map(shown)).toEqual(['—', '—', '—', 'Master']);
});

test.each<[AutomationMode, number]>([['off', 0], ['read', 0], ['latch', 1], ['touch', 1], ['write', 1]])('a fader moved in mode %s records %i points', async (automationMode, points) => {
  open(({ audioTracks: [first] }) => { first!.automationMode = automationMode; });
  setPlayhead(30);
  await showPanel('audio-track-mixer', 800, 500);
  await ride('A1 volume', 0, -6, -12);
  expect(track().volumeDb).toBeCloseTo(-12, 0);
  // The double-click sets 0 dB after the ride to −12. In the modes that record, both fall on frame
  // 30, where the playhead stands, so the later value replaces the earlier and a single point with
  // value 0 is left.
  await fader('A1 volume').dblClick();
  // Only what is recorded is a step.
  expect([track().volumeDb, track().keyframes?.volume ?? [], Math.min(1, steps())]).toEqual([0, points ? [{ time: 30, value: 0, interpolation: 'linear' }] : [], points]);
});

test.each<[AutomationMode, number]>([['off', 0], ['read', 1], ['touch', 0]])('whoever moves a fader in mode %s over a recorded movement is told %i times that it isn’t heard', async (automationMode, count) => {
  // In `read` the recorded −40 dB is what plays, so moving the fader changes nothing one can hear.
  // With `off` the points don't play, and `touch` writes over them, so neither warns.
  open(({ audioTracks: [first] }) => Object.assign(first!, { automationMode, keyframes: { volume: [{ time: 0, value: -40, interpolation: 'linear' }] } }));
  set({ toasts: [] });
  await showPanel('audio-track-mixer', 800, 500);
  await ride('A1 volume', 0, -12);
  expect(getState().toasts.map(({ kind }) => kind)).toEqual(Array(count).fill('warning'));
});

// In the second case the playhead jumps from 16 back to 10, as at the end of a looped range, and
// runs on to 12. Both cases have to end with the same points.
test.each([
  ['as the film plays', [10, 12, 14, 16]], ['while a range plays again', [12, 14, 16, 10, 12]],
])('a held fader records %s, over what was recorded before', async (_, frames) => {
  open(({ audioTracks: [first] }) => {
    Object.assign(first!, { automationMode: 'touch', keyframes: { volume: [0, 11, 13, 40].map((time) => ({ time, value: -40, interpolation: 'linear' })) } });
  });
  await showPanel('audio-track-mixer', 800, 500);
  set({ playback: { playing: true, rate: 1 } });
  setPlayhead(frames[0]!);
  const { left, top, width } = fader('A1 volume').element().getBoundingClientRect();
  const input = fader('A1 volume').element();
  // Dispatched by hand, so that the press lasts across several frames. Such an event doesn't move
  // the input's cap, and the fader is held at 0 dB throughout.
  flushSync(() => input.dispatchEvent(new PointerEvent('pointerdown', { button: 0, bubbles: true, clientX: left + width / 2, clientY: top })));
  for (const frame of frames) {
    setPlayhead(frame);
    // Two animation frames, so that what the first one sets off has run too before the playhead
    // moves on.
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
  }
  flushSync(() => input.dispatchEvent(new PointerEvent('pointerup', { bubbles: true })));
  // The old points at 11 and 13 lie inside the held stretch from 10 to 16 and are gone. A new one
  // at 9 keeps −40 dB up to the frame before the press; without it the level would climb slowly
  // from frame 0. The point at 40 is as it was.
  expect(track().keyframes!.volume!.map(({ time, value }) => [time, value])).toEqual([[0, -40], [9, -40], [10, 0], [16, 0], [40, -40]]);
  expect(getState().tried).toBeNull();
  // A single undo brings all four old points back, so the whole ride is one step.
  undo();
  expect(track().keyframes!.volume!.map(({ time }) => time)).toEqual([0, 11, 13, 40]);
});

test('each recorded movement is undone by itself, with the level that is heard without it', async () => {
  open(({ audioTracks: [first] }) => Object.assign(first!, { automationMode: 'write', volumeDb: -3 }));
  await showPanel('audio-track-mixer', 800, 500);
  // The track's level first, then the times of its points. Rounded, because a drag meets a level
  // only as closely as pixels allow.
  const seen = () => [track().volumeDb!, ...track().keyframes?.volume?.map(({ time }) => time) ?? []].map(Math.round);
  const states = [seen()];
  for (const frame of [30, 60]) {
    setPlayhead(frame);
    // Ends at −6 dB for frame 30 and at −12 dB for frame 60, so each state can be told from the
    // others.
    await ride('A1 volume', 0, -frame / 5);
    // Closes the step, as the second ride could otherwise be merged into the first and be undone
    // with it.
    getState().history.endMerging();
    states.push(seen());
  }
  expect(states).toEqual([[-3], [-6, 30], [-12, 30, 60]]);
  const after = (step: () => unknown) => { step(); return seen(); };
  // `map` runs the four in order, each from where the one before stopped. Level and points have to
  // go back and forth together.
  expect([undo, undo, redo, redo].map(after)).toEqual([states[1], states[0], states[1], states[2]]);
});

test('a movement that Escape drops leaves nothing recorded', async () => {
  open(({ audioTracks: [first] }) => Object.assign(first!, { automationMode: 'write', volumeDb: -3 }));
  const before = track();
  await showPanel('audio-track-mixer', 800, 500);
  const input = fader('A1 volume').element() as HTMLElement;
  flushSync(() => {
    input.focus();
    input.dispatchEvent(new PointerEvent('pointerdown', { button: 0, bubbles: true }));
  });
  // Waits until the press itself has written a point, so that Escape has something to take back.
  await expect.poll(() => track().keyframes?.volume).toHaveLength(1);
  await userEvent.keyboard('{Escape}');
  // The track equals the one before the press, and the undo depth is still 0: a dropped movement
  // must not leave an empty step.
  expect([track(), steps()]).toEqual([before, 0]);
});

test('the fader of music that makes room for a voice is heard at once, and its level stays when it makes room anew', async () => {
  open((sequence) => {
    const [song, talk] = sequence.audioTracks[0]!.clips;
    talk!.movriSound = 'dialogue';
    // Stretched to 200 frames, the song runs on beneath the voice, which begins at frame 100 on
    // A3. Ducking therefore gives it four points: full level, down, still down, and full again.
    song!.duration = 200;
    sequence.audioTracks[2]!.clips = [talk!];
    sequence.audioTracks[0]!.clips = [song!];
    duck(sequence, song!, { ...defaultDucking(), duckAmount: -20 });
  });
  const song = () => track().clips[0]!;
  const levels = () => (song().effects[0]!.params.level as AnimatedParam<number>).keyframes!.map(({ value }) => Math.round(value));
  const before = levels();
  await showPanel('audio-clip-mixer', 500, 500);
  await ride('A1 clip volume', 0, -6, -12);
  // The ride to −12 dB moves all four points by 12, so −20 becomes −32 and the song still makes
  // room by 20 dB. It counts as one step.
  expect([before, levels(), steps()]).toEqual([[0, -20, -20, 0], [-12, -32, -32, -12], 1]);
  const ridden = song().effects;
  // Ducks again with the settings read back from the clip. The points must come out the same, from
  // the ridden level and not from 0 dB.
  mutate('Duck', (_, sequence) => duck(sequence!, sequence!.audioTracks[0]!.clips[0]!, duckingOf(song())!));
  expect(song().effects).toEqual(ridden);
  undo();
  expect(levels()).toEqual(before);
});

test('a clip’s fader sets its level in one step, beneath its fades, and its keyframes only when that is wanted', async () => {
  open((sequence) => {
    const [faded, moving] = sequence.audioTracks[0]!.clips;
    // The fade-in of one second becomes points on the clip's level: −96 dB at frame 0, and the
    // clip's own level at frame 25.
    setOwnFades(sequence, faded!, { fadeIn: 1, fadeOut: 0 });
    moving!.effects.push({ ...newEffect('volume', undefined, { level: { ...animated<number>([0, -3], [50, -9]), value: -1 } }), fixed: true });
  });
  const level = (id: string) => activeSequence()!.audioTracks[0]!.clips.find((clip) => clip.id === id)!.effects[0]!.params.level;
  await showPanel('audio-clip-mixer', 500, 500);
  const number = page.getByRole('spinbutton', { name: 'A1 clip volume dB' });
  const type = async (value: string) => {
    await userEvent.fill(number, value);
    await userEvent.keyboard('{Enter}');
  };
  await expect.element(number).toHaveValue('0');
  await ride('A1 clip volume', 0, -6, -12);
  await type('-6');
  // The next key is a command: Space plays the film.
  expect(document.activeElement).not.toBe(number.element());
  // Only the point at 25, where the fade ends, and the still value follow the fader; the −96 dB at
  // the start stays. The ride and the typed number are two steps, hence the two undos below.
  expect(level('talk 0')).toEqual({ ...animated<number>([0, -96], [25, -6]), value: -6 });
  undo();
  undo();
  expect([steps(), level('talk 0')]).toEqual([0, { ...animated<number>([0, -96], [25, 0]), value: 0 }]);
  flushSync(() => setPlayhead(125));
  // Frame 125 is 25 frames into the second clip, halfway between its points of −3 and −9 dB. The
  // field nevertheless shows the still value, as keyframes aren't being recorded yet.
  await expect.element(number).toHaveValue('−1');
  await type('-2');
  expect(level('talk 100')).toEqual({ ...animated<number>([0, -3], [50, -9]), value: -2 });
  await page.getByRole('button', { name: 'Record clip keyframes' }).click();
  await type('-20');
  // With recording on, the number becomes a point at 25, the playhead's 125 less the clip's start
  // at 100, and the still value stays at −2.
  expect(level('talk 100')).toEqual({ ...animated<number>([0, -3], [25, -20], [50, -9]), value: -2 });
  flushSync(() => setPlayhead(400));
  const before = steps();
  // No clip of A1 lies at frame 400, so there is nothing to set and no step may appear.
  await type('-20');
  expect(steps()).toBe(before);
});

test('a hand that stays on a clip’s fader leaves the next clips as they are, until it moves on', () => {
  open();
  set({ playback: { playing: true, rate: 1 } });
  const ride = new ClipRide(track().id, RIDDEN.level);
  const levels = () => track().clips.map((clip) => stillValue(RIDDEN.level.of(clip)));
  // The playhead passes the cut at frame 100 while the value rests at −12, so the second clip
  // keeps its 0 dB.
  for (const [frame, value] of [[90, 0], [92, -12], [94, -12], [100, -12], [120, -12]] as const) {
    setPlayhead(frame);
    ride.move(value, false);
  }
  ride.end(true);
  expect(levels()).toEqual([-12, 0]);
  // This ride is past the cut too, but moves to −3 at frame 112. From that movement on it sets the
  // second clip, and the first keeps −12.
  for (const [frame, value] of [[90, -12], [110, -12], [112, -3]] as const) {
    setPlayhead(frame);
    ride.move(value, false);
  }
  ride.end(true);
  expect(levels()).toEqual([-12, -3]);
});

test.each([[true, 1], [false, 0]])('a ride on a clip without keyframes, recorded: %s, is told %i times not to be', (isRecording, count) => {
  open();
  set({ playback: { playing: true, rate: 1 }, toasts: [] });
  const ride = new ClipRide(track().id, RIDDEN.level);
  for (const [frame, value] of [[10, -6], [20, -12]] as const) {
    setPlayhead(frame);
    ride.move(value, isRecording);
  }
  ride.end(true);
  // Both rides end in a still level of −12 dB. The one that asked to be recorded warns once,
  // though it moved twice.
  expect([stillValue(RIDDEN.level.of(track().clips[0]!)), getState().toasts.map(({ kind }) => kind)]).toEqual([-12, Array(count).fill('warning')]);
});

test('a clip’s pan is its balance', async () => {
  open();
  await showPanel('audio-clip-mixer', 500, 500);
  const pan = page.getByRole('group', { name: 'A1' }).getByRole('spinbutton', { name: 'Pan' });
  await userEvent.fill(pan, '40');
  await userEvent.keyboard('{Enter}');
  // The clip had no effects, so setting the pan adds a fixed panner that carries the balance.
  expect(activeSequence()!.audioTracks[0]!.clips[0]!.effects).toMatchObject([{ effectId: 'panner', fixed: true, params: { balance: { value: 40 } } }]);
  await userEvent.fill(pan, '-100');
  await userEvent.keyboard('{Enter}');
  const field = pan.element();
  expect(field.scrollWidth, 'the longest number fits').toBeLessThanOrEqual(field.clientWidth);
});

test('a clip’s pan is recorded as the film plays, in one step', async () => {
  const drawn = () => new Promise<unknown>((done) => { requestAnimationFrame(() => requestAnimationFrame(done)); });
  // The still value of 0 differs from the −50 that the points give at the start, which shows below
  // where the ride sets out from.
  open(({ audioTracks: [first] }) => { first!.clips[0]!.effects.push({ ...newEffect('panner', undefined, { balance: { ...animated<number>([0, -50], [11, -50], [40, 0]), value: 0 } }), fixed: true }); });
  await showPanel('audio-clip-mixer', 500, 500);
  await page.getByRole('button', { name: 'Record clip keyframes' }).click();
  (page.getByRole('group', { name: 'A1' }).getByRole('slider', { name: 'Pan' }).element() as HTMLElement).focus();
  set({ playback: { playing: true, rate: 1 } });
  // A `>` keeps the key down, so the slider stays held while the playhead moves. A second key
  // joins at frame 12, and at 14 the ride just goes on.
  for (const [frame, keys] of [[10, '{ArrowRight>}'], [12, '{ArrowUp>}'], [14, '']] as const) {
    flushSync(() => setPlayhead(frame));
    await drawn();
    if (keys) await userEvent.keyboard(keys);
    await drawn();
  }
  await userEvent.keyboard('{/ArrowUp}{/ArrowRight}');
  const { balance } = activeSequence()!.audioTracks[0]!.clips[0]!.effects[0]!.params as Record<string, AnimatedParam>;
  // The keys raise the pan from 0 to 1 at frame 10 and to 2 at frame 12. Each value has a second
  // point at the last frame it was held, 11 and 14, so the pan jumps and doesn't glide. The point
  // at 9 keeps −50 until the ride begins.
  expect([steps(), balance!.keyframes.map(({ time, value }) => [time, value])]).toEqual([1, [[0, -50], [9, -50], [10, 1], [11, 1], [12, 2], [14, 2], [40, 0]]]);
});

test('a clip’s pan that was ridden over a range playing again keeps only the points that shape it', () => {
  open(({ audioTracks: [first] }) => { first!.clips[0]!.effects.push({ ...newEffect('panner', undefined, { balance: animated<number>([0, 50], [40, 50]) }), fixed: true }); });
  set({ playback: { playing: true, rate: 1 } });
  const balance = new ClipRide(track().id, RIDDEN.balance);
  // Each value is the frame less 10, and the range starts again after 16. All five lie on one line
  // from 0 at frame 10 to 6 at frame 16, so the ones between are left out, while 9 keeps the old
  // 50 up to the ride.
  for (const [frame, value] of [[14, 4], [16, 6], [10, 0], [12, 2], [13, 3]] as const) {
    setPlayhead(frame);
    balance.move(value, true);
  }
  balance.end(true);
  const { params } = activeSequence()!.audioTracks[0]!.clips[0]!.effects[0]!;
  expect((params.balance as AnimatedParam).keyframes.map(({ time, value }) => [time, value])).toEqual([[0, 50], [9, 50], [10, 0], [16, 6], [40, 50]]);
});

test('the meters’ switches show what is so', async () => {
  // This switch belongs to the audio engine and not to the project. It is set before the panel is
  // shown, so the box has to read it; the click below turns it off again.
  audioEngine.monitorMono = true;
  open();
  await showPanel('audio-meters', 130, 500);
  const box = (name: string) => page.getByRole('checkbox', { name });
  await expect.element(box('Monitor Mono')).toBeChecked();
  await expect.element(box('Solo in Place')).toBeChecked();
  await box('Monitor Mono').click();
  await box('Solo in Place').click();
  // Both switches are off now, and neither click is an undo step, although solo in place is stored
  // in the sequence.
  expect([audioEngine.monitorMono, activeSequence()!.master.soloInPlace, steps()]).toEqual([false, false, 0]);
  const labels = () => [...document.querySelectorAll('.meters-scale > span')].map(({ textContent }) => textContent).join(' ');
  // The labels follow the range: 24 dB ends at −24, while 120 dB leaves out −6 and names nothing
  // below −60.
  for (const [range, shown] of [['24', '0 −6 −12 −24'], ['60', '0 −6 −12 −24 −36 −48 −60'], ['120', '0 −12 −24 −36 −48 −60']] as const) {
    await userEvent.selectOptions(page.getByRole('combobox', { name: 'Dynamic range' }), `${range} dBFS`);
    expect(labels()).toBe(shown);
  }
});

test.each([[500, 160], [323, 142]])('in a panel %i pixels high, the meter is %i high and nothing scrolls', async (height, meter) => {
  open();
  await showPanel('audio-meters', 130, height);
  const panel = document.querySelector('.meters')!;
  // The lower panel takes its missing height partly from the meter, 142 pixels for 160. A
  // difference of 0 means that the content is no taller than its box.
  expect([document.querySelector('.meters-scale')!.clientHeight, panel.scrollHeight - panel.clientHeight]).toEqual([meter, 0]);
});

test('a sound that can’t be measured is named', async () => {
  open(({ audioTracks: [first] }) => { first!.clips[0]!.itemId = 'talk'; });
  // Gives the clip of A1 an item with a complete sound description but a path where there is no
  // file, so the failure comes from reading and not from absent data.
  adjustProject((project, sequence) => {
    const audio = [{ index: 0, codec: 'pcm', channels: 2, sampleRate: 48_000, layout: 'stereo', durationSeconds: 9 }];
    addTestItem({ project, sequence: sequence! }, { id: 'talk', media: { path: '/gone/talk.wav', fileName: 'talk.wav', container: 'wav', sizeBytes: 1, durationSeconds: 9, audio } });
  });
  await showPanel('audio-meters', 130, 700);
  await page.getByRole('button', { name: 'Expand Loudness Radar' }).click();
  await page.getByRole('button', { name: 'Measure (ITU-R BS.1770)' }).click();
  // Measuring goes on after the click, so the toasts are polled. The list must hold this one
  // error, with the file's name in it.
  await expect.poll(() => getState().toasts.map(({ kind, text }) => `${kind}: ${text}`)).toEqual([expect.stringMatching(/^error: The sound of talk\.wav can't be read/)]);
});

test('a film that is shorter than what is measured has no silence behind it', async () => {
  const { project, sequence } = testTimeline({ A1: [testClip(0, 120, { kind: 'audio', itemId: 'tone' })] });
  addTestItem({ project, sequence }, { id: 'tone', kind: 'bars-tone' });
  openForTest(project);
  await showPanel('audio-meters', 130, 700);
  await page.getByRole('button', { name: 'Expand Loudness Radar' }).click();
  await page.getByRole('button', { name: 'Measure (ITU-R BS.1770)' }).click();
  // An even tone has a loudness range of 0. Silence counted in after its 120 frames could widen
  // the range.
  await expect.element(page.getByText('LRA 0.0 LU')).toBeVisible();
});

test('who marks a track for recording is told where one speaks over the film, in the mixer as in the menu', async () => {
  open();
  // Toasts stay in the list, so this is a running total: 1 after the first click, still 1 after
  // switching off, and 2 after the menu's action.
  const told = () => getState().toasts.map(({ text }) => text).filter((text) => text.includes('“Voice-over”')).length;
  await showPanel('audio-track-mixer', 800, 500);
  const mark = page.getByRole('button', { name: 'Enable Track for Recording' }).first();
  await mark.click();
  expect([track().recordArm, told()]).toEqual([true, 1]);
  await mark.click();
  expect([track().recordArm, told()]).toEqual([false, 1]);
  performContextAction('track-arm', { trackId: track().id });
  expect([track().recordArm, told()]).toEqual([true, 2]);
});

test('a keyboard alone moves faders', async () => {
  open();
  await showPanel('audio-track-mixer', 800, 500);
  (page.getByRole('button', { name: 'Enable Track for Recording' }).first().element() as HTMLElement).focus();
  // Tab goes from the last switch to the fader. Two steps of 0.1 up and one down give 0.1 dB;
  // PageDown takes off 6.6, a tenth of the 66 dB of travel, which leaves −6.5.
  await userEvent.keyboard('{Tab}{ArrowUp}{ArrowUp}{ArrowDown}{PageDown}');
  expect(track().volumeDb).toBeCloseTo(-6.5, 5);
  // The next Tab reaches the number field, where typing replaces the level.
  await userEvent.keyboard('{Tab}3{Enter}');
  expect(track().volumeDb).toBe(3);
});

test.each([['audio-track-mixer', 600], ['audio-clip-mixer', 380]] as const)('who walks through %s by keyboard sees where they are', async (panel, width) => {
  open((sequence) => { addTracks(sequence, { audio: 7 }); });
  await showPanel(panel, width, 500);
  const controls = [...document.querySelectorAll<HTMLElement>('.mixer-strip :is(button, select, input):not([aria-hidden])')];
  // Walks forwards and then backwards, since a control may be hidden beneath something when it is
  // reached from one side only.
  const hidden = [...controls, ...controls.toReversed()].filter((control) => {
    control.focus();
    const { left, right, top, height } = control.getBoundingClientRect();
    // Looks two pixels inside the left and right edges, at half height. A control counts as hidden
    // when neither point hits its own strip, because something covers it or it is out of view.
    return [left + 2, right - 2].every((x) => !control.closest('.mixer-strip')!.contains(document.elementFromPoint(x, top + height / 2)));
  });
  expect(hidden.map((control) => control.ariaLabel ?? control.textContent)).toEqual([]);
});

test('without a sequence the mixers say so', async () => {
  open();
  adjustProject((project) => { project.activeSequenceId = null; });
  for (const panel of ['audio-track-mixer', 'audio-clip-mixer'] as const) {
    await showPanel(panel, 500, 400);
    await expect.element(page.getByText('No sequence open')).toBeVisible();
    // Both panels show the same sentence, so the first has to go before the second is looked at.
    clearPage();
  }
});

test('a clip on a locked track keeps its level and its balance', async () => {
  open(({ audioTracks: [first] }) => { first!.locked = true; });
  await showPanel('audio-clip-mixer', 500, 500);
  const clipStrip = page.getByRole('group', { name: 'A1' });
  for (const name of ['A1 clip volume', 'Pan']) await expect.element(clipStrip.getByRole('slider', { name, exact: true })).toBeDisabled();
  await ride('A1 clip volume', 0, -6);
  // Goes past the disabled controls, so the ride itself has to leave a locked track as it is.
  const balance = new ClipRide(track().id, RIDDEN.balance);
  balance.move(40, false);
  balance.end(true);
  expect(steps()).toBe(0);
});
