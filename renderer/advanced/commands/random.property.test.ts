/*
 * Runs random lists of editor commands on two made-up timelines and checks rules that must hold
 * whatever the order. The first test looks at the order of clips, the distance between linked
 * picture and sound, saving and reopening, and undo. The second compares, frame by frame, the
 * moment of an interview that is seen with the one that is heard. Both work through the one global
 * store, so each run replaces the project and sets the panel, clipboard and source anew before it
 * dispatches. Commands, a stub panel and a fake clock are set up once, when the module loads.
 */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import type { Clip } from '../../../src/core/model/clip';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { rational } from '../../../src/core/time/rational';
import { moveClips } from '../../model/placing/moveClips';
import { nestClips } from '../../model/reshaping/nesting';
import { slideClip, slipClip } from '../../model/reshaping/slipAndSlide';
import { rateStretch, setClipSpeed } from '../../model/reshaping/speed';
import { trimLinkedClips } from '../../model/reshaping/trim';
import { fromText, toText } from '../../model/saving/projectText';
import { sourceStart } from '../../model/time/curve';
import { momentOf, sourceMoment } from '../../model/time/sourceMoment';
import type { EditContext, EditResult } from '../../model/timeline/edit';
import { expandSelection } from '../../model/timeline/links';
import { allTracks, clipAt, clipEnd } from '../../model/timeline/lookup';
import type { TestClip } from '../../model/timeline/testTimeline';
import { addTestItem, testClip, testTimeline } from '../../model/timeline/testTimeline';
import { applyTransition, clipsAtCut } from '../../model/timeline/transitions';
import { editSelection } from '../core/commands/editSequence';
import type { CommandHandler, Commands } from '../core/registry/commands';
import { commandEnabled, commandExists, commandRegistry, dispatch } from '../core/registry/commands';
import { panelRegistry } from '../core/registry/panels';
import { activeSequence, currentProject, replaceProject, setPlayhead, touchProject, undo } from '../core/store/edits';
import { selectClips } from '../core/store/selection';
import { getState, set } from '../core/store/store';

// Takes in each command module of this folder by its file name, before a test runs. A new module
// is registered by itself, but its commands are tried only if their ids are listed in `COMMANDS`.
commandRegistry.add(import.meta.glob<Commands>('./*.commands.ts', { eager: true, import: 'default' }));
/** How many frames a hand drags what is selected. */
const dragged = (): number => getState().playhead - 70;
/**
 * Turns a drag into a command that works on the first selected clip alone. The distance comes from
 * the playhead, which the tests draw from 0 to 140, so drags go from -70 to 70 frames.
 */
const drags = (edit: (context: EditContext, clipId: string, delta: number) => EditResult): CommandHandler =>
  ({ run: () => { editSelection('Drag', (context, [clipId]) => edit(context, clipId!, dragged())); } });
const DRAGS: Commands = {
  rearrange: { run: () => {
    // The playhead gives the shift in tracks too, as -1, 0 or 1. At 71 the clips move 71 - 70 = 1
    // frame and 71 % 3 - 1 = 1 track.
    editSelection('Rearrange', (context, clipIds) => moveClips(context, { clipIds, deltaFrames: dragged(), deltaTracks: getState().playhead % 3 - 1, mode: 'rearrange' }));
  } },
  trim: drags((context, clipId, delta) => trimLinkedClips(context, { clipId, side: 'in', delta, kind: 'normal' })),
  'ripple trim': drags((context, clipId, delta) => trimLinkedClips(context, { clipId, side: 'out', delta, kind: 'ripple' })),
  'rolling trim': drags((context, clipId, delta) => trimLinkedClips(context, { clipId, side: 'out', delta, kind: 'rolling' })),
  slip: drags(slipClip),
  slide: drags(slideClip),
  nest: { run: () => { editSelection('Nest', (context, clipIds) => nestClips(context, clipIds).result); } },
};
/** What else is done to interviews. */
const MORE_DRAGS: Commands = {
  move: { run: () => { editSelection('Move', (context, clipIds) => moveClips(context, { clipIds, deltaFrames: dragged() })); } },
  'trim out': drags((context, clipId, delta) => trimLinkedClips(context, { clipId, side: 'out', delta, kind: 'normal' })),
  'ripple trim in': drags((context, clipId, delta) => trimLinkedClips(context, { clipId, side: 'in', delta, kind: 'ripple' })),
  'rolling trim in': drags((context, clipId, delta) => trimLinkedClips(context, { clipId, side: 'in', delta, kind: 'rolling' })),
  stretch: drags((context, clipId, delta) => rateStretch(context, clipId, 70 + delta)),
  speed: { run: () => { editSelection('Speed', (context, ids) => setClipSpeed(context, ids, { speed: 2 })); } },
  'speed, rippling': { run: () => { editSelection('Speed', (context, ids) => setClipSpeed(context, ids, { speed: 0.5, rippleTrailing: true })); } },
};
// `MORE_DRAGS` are registered here but left out of `COMMANDS`, so only the interview test draws
// them.
commandRegistry.add({ test: { ...DRAGS, ...MORE_DRAGS } });
// Insert, Overwrite and Replace stand beside that panel.
panelRegistry.add({ test: { 'source-monitor': () => null } });
// Nothing here advances the fake clock, so work that a command puts off with a timer does not run
// in the middle of a later step.
vi.useFakeTimers();
/** Each edit comes a second after the one before, so that none are merged. */
let now = 1_000_000;
// Has to come after the fake timers, which put a `Date` of their own in place; an earlier spy
// would sit on the one they replace.
vi.spyOn(Date, 'now').mockImplementation(() => now += 1000);

/**
 * These are plain strings that the compiler does not compare with the registry. The first test
 * therefore begins by checking that each of them exists, or a renamed command would go untested.
 */
const COMMANDS = [
  ...Object.keys(DRAGS),
  'edit.cut', 'edit.copy', 'edit.paste', 'edit.pasteInsert', 'edit.clear', 'edit.rippleDelete', 'edit.duplicate', 'clip.insert', 'clip.overwrite',
  'clip.group', 'clip.ungroup', 'clip.enable', 'clip.video.addFrameHold', 'clip.video.insertFrameHoldSegment',
  'clip.video.addSpeedKeyframe', 'clip.video.easeSpeedKeyframe', 'clip.video.applyTimeRemapping', 'clip.video.removeTimeRemapping', 'clip.link', 'clip.replaceWith.sourceMonitor', 'sequence.lift', 'sequence.extract',
  'sequence.addEdit', 'sequence.addEditToAllTracks', 'sequence.closeGap', 'sequence.extendSelectedEditToPlayhead', 'sequence.applyVideoTransition',
  'sequence.applyDefaultTransitionsToSelection', 'timeline.nudgeRight', 'timeline.nudgeLeftOne', 'timeline.nudgeUp', 'timeline.nudgeDown',
  'timeline.trimForwardOne', 'timeline.trimBackFive', 'timeline.trimPreviousEditToPlayhead', 'timeline.trimNextEditToPlayhead', 'timeline.toggleTrackTargeting2',
];

/** Pairs whose sound begins and ends so many frames after the picture, and a caption from a little before each of them on. */
function film(lag: number): Project {
  // Each take lasts 25 frames and a new one starts every 30, which leaves gaps of 5. The lag moves
  // a sound's start and in point alike, so it stays in step: with a lag of 3, take 1 on the first
  // tracks has its picture at 35 from frame 50 and its sound at 38 from frame 53, and both
  // differences are -15.
  const takes = (kind: string, track: number) => [0, 1, 2, 3].map((i) => {
    const start = i * 30 + 5 + track + (kind === 'A' ? lag : 0);
    return testClip(start, start + 25, {
      id: `${kind}${track}${i}`, itemId: 'take', inPoint: 50 + (kind === 'A' ? lag : 0), sourceDuration: 200, kind: kind === 'V' ? 'video' : 'audio', linkId: `link ${track} ${i}`,
    });
  });
  const context = testTimeline({ V1: takes('V', 0), V2: takes('V', 1).slice(1, 3), V3: [], A1: takes('A', 0), A2: takes('A', 1).slice(1, 3), A3: [] });
  const cues = [0, 30, 60, 90].map((start) => ({ id: `cue ${start}`, start, duration: 20, text: 'Said' }));
  context.sequence.captionTracks = [{
    id: 'captions', name: 'Captions', format: 'subtitle', stream: '', language: 'en', cues, locked: false, hidden: false, maxLineLength: 40, minDurationSeconds: 1, gapFrames: 0, lines: 2,
  }];
  // 8 seconds at 25 frames a second are the 200 frames that the clips give as `sourceDuration`.
  // The pictures use frames 50 to 75 of them, so trims, slips and transitions have material on
  // both sides.
  const media: ProjectItem['media'] = {
    path: '/take.mov', fileName: 'take.mov', container: 'mov', sizeBytes: 1, durationSeconds: 8,
    video: {
      index: 0, codec: '', width: 16, height: 9, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 8,
    },
    audio: [{ index: 1, codec: '', channels: 2, sampleRate: 48_000, layout: '', durationSeconds: 8 }],
  };
  addTestItem(context, { id: 'take', media });
  for (const track of allTracks(context.sequence)) {
    // With gaps of 5 frames between takes, each of these cuts has an outgoing clip and no incoming
    // one. The commands thus start from transitions at single ends of clips.
    for (const clip of track.clips) applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: track.id, cutAt: clipEnd(clip), durationFrames: 6 });
  }
  return context.project;
}

/**
 * Fails if clips of a track overlap, are out of order, are empty or start before their file does.
 * `told` lists the commands run so far and becomes the message of a failure.
 */
function expectInOrder(sequence: Sequence, told: string): void {
  for (const track of allTracks(sequence)) {
    let end = 0;
    for (const clip of track.clips) {
      // Clips may touch: one that ends at 25 can be followed by one that starts at 25. As `end`
      // begins at 0, the first clip cannot lie before the start of the sequence.
      expect(clip.start, `${told}: ${track.name} ${clip.id}`).toBeGreaterThanOrEqual(end);
      expect(clip.duration, told).toBeGreaterThanOrEqual(1);
      expect(clip.inPoint, told).toBeGreaterThanOrEqual(0);
      end = clipEnd(clip);
    }
    // A transition needs a clip on at least one side of its cut, and its span has to include the
    // cut. One from 27 with a duration of 6 and a cut at 30 passes, as 27 <= 30 <= 33.
    for (const { start, duration, cutAt, trackId } of track.transitions) {
      const { outgoing, incoming } = clipsAtCut(track, cutAt);
      expect(outgoing ?? incoming, `${told}: ${track.name}, a transition at ${cutAt}`).toBeDefined();
      expect([trackId, start <= cutAt, start + duration >= cutAt], told).toEqual([track.id, true, true]);
    }
  }
  // Cues are held to less than clips: they may overlap, but none may begin before 0 or have no
  // length.
  for (const { id, start, duration } of sequence.captionTracks[0]!.cues) expect(start >= 0 && duration > 0, `${told}: ${id} at ${start}+${duration}`).toBe(true);
}

/**
 * The ends are exclusive, so clips at 0 to 25 and 25 to 50 touch without meeting. Identity is
 * compared first, or each clip would meet itself.
 */
const meet = (one: Clip, other: Clip): boolean => one !== other && one.start < clipEnd(other) && other.start < clipEnd(one);

/** How far a clip's picture lies from its place in the file, for each link that picture and sound of a take share where both are there. */
function steps(sequence: Sequence): Map<string, Set<number>> {
  const links = new Map<string, Clip[]>();
  for (const clip of allTracks(sequence).flatMap(({ clips }) => clips)) {
    // A held frame stands still in its file, so its distance says nothing about being in step.
    if (clip.linkId && clip.itemId === 'take' && !clip.frameHold) links.set(clip.linkId, [...links.get(clip.linkId) ?? [], clip]);
  }
  // A clip counts only where another of the same link overlaps it; a sound whose picture was cut
  // away has nothing to be in step with. Starts of 35 and 38 with source starts of 50 and 53 both
  // give -15, hence a set of one. Two values in a set mean that the parts have drifted, and an
  // empty set is fine.
  return new Map([...links].map(([id, clips]) => [id, new Set(
    clips.filter((clip) => clips.some((other) => meet(clip, other))).map((clip) => clip.start - sourceStart(clip)),
  )]));
}

/**
 * Steps are drawn before the run, when nobody knows which clips will be left by then. Clips are
 * therefore numbers, taken modulo the count of clips at that step: with 12 clips, 20 picks index
 * 8.
 */
const step = fc.record({ command: fc.constantFrom(...COMMANDS), clips: fc.array(fc.nat(20), { maxLength: 2 }), playhead: fc.nat(140), mark: fc.nat(120), length: fc.integer({ min: 1, max: 40 }) });

test('random commands keep tracks in order and picture and sound in step, and undo takes each back exactly; what comes of them can be opened again', async () => {
  expect(COMMANDS.filter((id) => !commandExists(id))).toEqual([]);
  // A lag of 0 is listed twice so that aligned pairs come up more often than sound that starts 4
  // frames early or 3 late.
  await fc.assert(fc.asyncProperty(fc.constantFrom(0, 0, -4, 3), fc.array(step, { minLength: 1, maxLength: 10 }), async (lag, list) => {
    replaceProject(film(lag));
    set({ focusedPanel: 'timeline', clipboard: null, source: { ...getState().source, itemId: 'take', clipMarks: { inPoint: 20, outPoint: null } } });
    const told: string[] = [];
    for (const { command, clips, playhead, mark, length } of list) {
      const ids = allTracks(activeSequence()!).flatMap((track) => track.clips.map(({ id }) => id));
      selectClips(ids.length ? expandSelection(activeSequence()!, clips.map((at) => ids[at % ids.length]!)) : []);
      setPlayhead(playhead);
      // The marks are set before the snapshot below, so they are part of the state that undo has
      // to restore. A length of at least 1 keeps the out point after the in point.
      touchProject((_, sequence) => { Object.assign(sequence!, { inPoint: mark, outPoint: mark + length }); });
      if (!commandEnabled(command)) continue;
      told.push(`${command} of ${getState().selection.clipIds.join('+')} at ${playhead}, marked ${mark} to ${mark + length}`);
      const before = JSON.stringify(currentProject());
      const { depth } = getState().history;
      await dispatch(command);
      expect(getState().toasts.filter(({ kind }) => kind === 'error'), told.join('\n')).toEqual([]);
      const after = activeSequence()!;
      expectInOrder(after, told.join('\n'));
      for (const [link, distances] of steps(after)) expect(distances.size, `${told.join('\n')}: ${link} is out of step`).toBeLessThan(2);
      expect(() => fromText(toText(currentProject(), '1')), `${told.join('\n')}: opened again`).not.toThrow();
      // If the history did not grow, there is nothing of this command to undo. Calling `undo`
      // would take back an earlier step, and the comparison would fail.
      if (getState().history.depth === depth) continue;
      undo();
      // The time of change may differ after an undo, since the mocked clock moves on at each
      // reading. It is cut from both texts, and all the rest must match to the letter.
      expect(JSON.stringify(currentProject()).replace(/"modifiedAt":\d+/, '')).toBe(before.replace(/"modifiedAt":\d+/, ''));
      // Puts the edit back, so that the next command builds on it and the edits of a list add up.
      await dispatch('edit.redo');
    }
  }), { seed: 1, numRuns: 300 });
});

/** By how many frames a recorder began before the camera. */
const RECORDER_AHEAD = 20;

/**
 * The first entry of each list is laid on A1 with the picture, and a second one goes to A2. The
 * picture takes over `rate` and `reverse` from the first entry, so that both run alike; the other
 * fields change the sound alone.
 */
const SOUNDS: Record<string, Partial<TestClip>[]> = {
  'the camera': [{}],
  'two microphones': [{ channelMap: [0] }, { channelMap: [1] }],
  'a recorder': [{ itemId: 'recorder', inPoint: 60 + RECORDER_AHEAD }],
  'a camera, reversed': [{ reverse: true }],
  'a camera, slowly': [{ rate: 0.5 }],
  'a camera, with a noise over a part of it': [{}],
};

const isNoisy = (from: string): boolean => from.includes('noise');

/** An interview between two other shots. Silent photos were dragged over its picture. */
function interview(from: string, photos: readonly number[]): Project {
  const shot = (itemId: string, start: number, end: number, fields: Partial<TestClip>) => {
    const common = { itemId, linkId: `link ${itemId}`, sourceDuration: 300, ...fields };
    return { picture: testClip(start, end, { ...common, id: `${itemId} V`, kind: 'video' }), sound: testClip(start, end, { ...common, id: `${itemId} A`, kind: 'audio' }) };
  };
  const [first, ...others] = SOUNDS[from]!;
  const { rate, reverse } = first!;
  // The three shots adjoin at 20 and 110, so there is no gap at either end of the interview to
  // hide a shift.
  const [before, talk, after] = [shot('before', 0, 20, { inPoint: 20 }), shot('talk', 20, 110, { inPoint: 60, rate, reverse }), shot('after', 110, 140, { inPoint: 20 })];
  const context = testTimeline({
    V1: [before.picture, talk.picture, after.picture], V2: photos.map((start) => testClip(start, start + 8, { id: `photo ${start}`, kind: 'video' })),
    A1: [before.sound, { ...talk.sound, ...first, speed: talk.sound.speed }, after.sound], A2: others.map((other) => ({ ...talk.sound, ...other, speed: talk.sound.speed, id: 'talk A2' })),
    A3: isNoisy(from) ? [testClip(58, 70, { id: 'noise', kind: 'audio' })] : [],
  });
  for (const id of ['before', 'talk', 'recorder', 'after']) addTestItem(context, { id });
  // Each photo starts on V2 and is moved down a track by the editor's own code, without a shift in
  // time. The interview is therefore cut up as it would be by a real drag. The noise below goes
  // down two tracks, from A3 to A1, in the same way.
  for (const start of photos) moveClips(context, { clipIds: [`photo ${start}`], deltaFrames: 0, deltaTracks: -1 });
  if (isNoisy(from)) moveClips(context, { clipIds: ['noise'], deltaFrames: 0, deltaTracks: -2 });
  return context.project;
}

/** Where the speaker is seen saying something else than is heard. */
function lipsOutOfStep({ videoTracks, audioTracks }: Sequence): { picture: Clip; sound: Clip; frame: number }[] {
  // Puts both files on the camera's clock. Frame 80 of the recorder is the word at 80 - 20 = 60 of
  // the camera, so the two can be compared directly.
  const saidAt = (clip: Clip, frame: number) => sourceMoment(clip, momentOf(frame)).at - (clip.itemId === 'recorder' ? RECORDER_AHEAD : 0);
  // Photos, the shots before and after, and held frames are left out, as they show no running
  // speech. A gap gives an empty list, which `flatMap` drops.
  const talksAt = (tracks: Sequence['videoTracks'], frame: number) => tracks.flatMap((track) => clipAt(track, frame) ?? [])
    .filter(({ itemId = '', frameHold }) => ['talk', 'recorder'].includes(itemId) && !frameHold);
  // Looks no further than the last picture, because sound alone cannot be out of step with lips.
  // Without any video clips the end is 0 and no frame is checked.
  const end = Math.max(0, ...videoTracks.flatMap(({ clips }) => clips.map(clipEnd)));
  return Array.from({ length: end }, (_, frame) => frame).flatMap((frame) => talksAt(videoTracks, frame).flatMap((picture) => {
    const sounds = talksAt(audioTracks, frame);
    // One matching sound is enough, so a second one that differs does no harm. The tolerance
    // absorbs rounding in fractional moments. Where no interview sound is heard, `sounds` is empty
    // and the frame reports nothing, so silence is allowed.
    const isSaid = sounds.some((sound) => Math.abs(saidAt(sound, frame) - saidAt(picture, frame)) < 0.01);
    return isSaid ? [] : sounds.map((sound) => ({ picture, sound, frame }));
  }));
}

test.each(Object.keys(SOUNDS))('lips stay in step in an interview with cutaways, or one is told; its sound is from %s', async (from) => {
  // Copies may lie over other words of the same interview.
  const commands = [...Object.keys(MORE_DRAGS), ...COMMANDS.filter((id) => !['edit.paste', 'edit.pasteInsert', 'edit.duplicate', 'clip.link'].includes(id))];
  // Photos last 8 frames, and the places try the edges: 20 is the interview's first frame, one at
  // 102 ends with it at 110, and those at 30 and 38 adjoin. With the noise there are no photos, so
  // the sound alone is cut.
  const photos = fc.uniqueArray(fc.constantFrom(20, 30, 38, 50, 75, 102), isNoisy(from) ? { maxLength: 0 } : { minLength: 1, maxLength: 3 });
  const edits = fc.array(fc.record({ command: fc.constantFrom(...commands), clip: fc.nat(20), playhead: fc.nat(140), mark: fc.nat(120) }), { minLength: 1, maxLength: 4 });
  await fc.assert(fc.asyncProperty(photos, edits, async (places, list) => {
    replaceProject(interview(from, places));
    // The source monitor holds a shot that is not part of the interview, so inserting or
    // overwriting from it brings in no further speech to compare.
    set({ focusedPanel: 'timeline', clipboard: null, source: { ...getState().source, itemId: 'after', clipMarks: { inPoint: 20, outPoint: null } } });
    const told: string[] = [];
    for (const { command, clip, playhead, mark } of list) {
      const ids = allTracks(activeSequence()!).flatMap((track) => track.clips.map(({ id }) => id));
      const chosen = ids.length ? expandSelection(activeSequence()!, [ids[clip % ids.length]!]) : [];
      selectClips(chosen);
      setPlayhead(playhead);
      touchProject((_, sequence) => { Object.assign(sequence!, { inPoint: mark, outPoint: mark + 15 }); });
      if (!commandEnabled(command)) continue;
      told.push(`${command} of ${chosen.join('+')} at ${playhead}, marked from ${mark}`);
      // Cleared before each command, so that a warning found afterwards belongs to this one and
      // not to an earlier step.
      set({ toasts: [] });
      await dispatch(command);
      const wrong = lipsOutOfStep(activeSequence()!);
      // A clip that was moved may come to lie against other words of the interview. That is
      // accepted when one clip of a mismatched pair was chosen and the other was not; if both were
      // chosen, they should have moved together.
      const isOverOthers = wrong.some(({ picture, sound }) => chosen.includes(picture.id) !== chosen.includes(sound.id)) && /move|rearrange|nudge/.test(command);
      // The run ends here as passed. Later steps would start from a timeline that is already out
      // of step, and the check could no longer tell which command did it.
      if (isOverOthers || (wrong.length && getState().toasts.some(({ kind }) => kind === 'warning'))) return;
      // Compares a list of readable entries with an empty one, so that a failure names the clips
      // and frames concerned.
      expect(wrong.map(({ picture, sound, frame }) => `${picture.id} and ${sound.id} at ${frame}`), told.join('\n')).toEqual([]);
    }
  }), { seed: 1, numRuns: 150 });
});
