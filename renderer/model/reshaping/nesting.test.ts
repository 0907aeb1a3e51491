/*
 * Builds small timelines, edits them and compares where clips lie and what is seen and heard, for
 * nesting, subsequences and multi-camera sequences. Expected places come from `layout`, written as
 * start-end@in point, so "100-130@20" is a clip from frame 100 to 130 that begins at frame 20 of
 * its source. Where places say too little, the film is rendered with `buildFrameGraph` or asked
 * for its heard clips before and after the edit. Some tests change a context in place; others
 * freeze a project and pass it through `applyEdit`, so that each step gives a new project. The
 * multi-camera tests get their cameras from the helper `cameras`, then put the item of that
 * sequence into a second timeline and switch angles there.
 */
import { freeze } from 'immer';
import { expect, test } from 'vitest';
import type { CaptionTrack } from '../../../src/core/model/captions';
import type { Clip } from '../../../src/core/model/clip';
import { createMarker } from '../../../src/core/model/clip';
import { evalNumberParam, evalParam } from '../../../src/core/model/keyframes';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { rational } from '../../../src/core/time/rational';
import { animated, newEffect } from '../effects/effects';
import { buildFrameGraph } from '../frameGraph/buildFrameGraph';
import { seenSource } from '../frameGraph/frameSource';
import { fitNestedClips, newlyBlack } from '../inStep/nestedLengths';
import { applyEdit } from '../store/edit';
import type { EditContext } from '../timeline/edit';
import { expandSelection } from '../timeline/links';
import { allTracks, findClip, heardClips } from '../timeline/lookup';
import { enableMulticam, multicamAngleAt } from '../timeline/multicamAngles';
import { shotsOf } from '../timeline/shots';
import type { TestClip } from '../timeline/testTimeline';
import { addTestItem, layout, testClip, testTimeline } from '../timeline/testTimeline';
import { addTracks, deleteTracks } from '../timeline/tracks';
import { applyTransition } from '../timeline/transitions';
import { switchCameraAngle } from './cameraCuts';
import { flattenMulticam } from './flattenMulticam';
import { createMulticamSequence } from './multicamSequence';
import { makeSubsequence, nestClips } from './nesting';
import { deleteClips } from './removal';
import { clearTimeRemap, setSpeedKeyframe, smoothSpeedKeyframe } from './timeRemapping';
import { trimClip } from './trim';

/**
 * The id doubles as item id, so expectations can name a clip by either. The fields come last and
 * can replace both, as the multi-camera tests do to point a clip at a sequence's item.
 */
const clip = (id: string, start: number, end: number, fields: TestClip = {}) => testClip(start, end, { id, itemId: id, ...fields });

// The nested range is 100 to 200, from the start of "a" to the end of "c". "reached" was not named
// but overlaps it: its frames 180 to 200 go inside as "80-100@0", and the rest stays in the film
// as "200-300@20".
test('nested clips play in their place, picture and sound, with their dissolves', () => {
  const context = testTimeline({
    V1: [clip('before', 0, 100), clip('a', 100, 150, { linkId: 'l' }), clip('b', 150, 170), clip('reached', 180, 300)],
    V3: [clip('c', 120, 200)], A1: [clip('talk', 0, 300)], A2: [clip('d', 100, 150, { linkId: 'l' })],
  });
  const [track] = context.sequence.videoTracks;
  // The cut at 150 lies inside the range and becomes 50 there, with the 10 frames centred on it,
  // hence a start of 45. The cut at 100 is the border of the range and must not turn up inside,
  // which the one-element list below also demands.
  for (const cutAt of [100, 150]) applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: track!.id, cutAt, durationFrames: 10 });
  const { sequence, result } = nestClips(context, ['a', 'b', 'c']);
  const nested = { ...context, sequence };
  expect(['V1', 'V2', 'A1'].map((name) => layout(nested, name))).toEqual([['0-50@0', '50-70@0', '80-100@0'], ['20-100@0'], ['0-50@0']]);
  expect(sequence.videoTracks[0]!.transitions).toMatchObject([{ cutAt: 50, start: 45, trackId: sequence.videoTracks[0]!.id }]);
  // "talk" fills A1 for the whole range, so the nested sound has to go where "d" was, on A2. "c"
  // leaves V3 empty, as the nested picture takes its place on V1.
  expect(['V1', 'V3', 'A1', 'A2'].map((name) => layout(context, name)))
    .toEqual([['0-100@0', '100-200@0', '200-300@20'], [], ['0-300@0'], ['100-200@0']]);
  expect(result.created).toMatchObject([{ kind: 'video', nestedSequenceId: sequence.id }, { kind: 'audio', sourceDuration: 100 }]);
  expect(result.created[0]!.linkId).toBe(result.created[1]!.linkId);
  expect(context.project.items[result.created[0]!.itemId!]).toMatchObject({ kind: 'sequence', name: 'Nested Sequence 2', durationFrames: 100 });
  // The very same object has to be registered in the project, not a copy, so that later changes to
  // the returned sequence reach the film.
  expect(context.project.sequences[sequence.id]).toBe(sequence);
});

test('a nested scene keeps the flashes and dissolves from and to its neighbours, and takes its own fades along', () => {
  // Picture and sound of one shot share a link, so naming only the pictures has to bring the
  // sounds along. That is why each expectation below is the same for both tracks.
  const shots = (kind: string) => ['fading in', 'a', 'b', 'after'].map((name, i) => clip(`${kind} ${name}`, 100 * i, 100 * i + 100, { linkId: name }));
  const cutsAfter = (...names: string[]) => {
    const context = testTimeline({ V1: shots('picture'), A1: shots('sound') });
    const tracks = ({ videoTracks: [picture], audioTracks: [sound] }: Sequence) => [picture!, sound!];
    for (const { id, kind } of tracks(context.sequence)) {
      const effectId = kind === 'video' ? 'dip-to-white' : 'constant-power';
      for (const cutAt of [0, 100, 200, 300]) applyTransition(context.sequence, { effectId, trackId: id, cutAt, durationFrames: 10 });
    }
    const { sequence } = nestClips(context, names);
    // Gives first the film and then the nested sequence, each as picture and sound track, with a
    // transition written as "cut duration".
    return [context.sequence, sequence].map((film) => tracks(film).map(({ transitions }) => transitions.map(({ cutAt, duration }) => `${cutAt} ${duration}`).join()));
  };
  // The range is 100 to 300. The cut at 200 moves inside and becomes 100, while those at 100 and
  // 300 are the scene's borders to its neighbours and stay in the film at their old frames.
  expect(cutsAfter('picture a', 'picture b')).toEqual([Array(2).fill('0 10,100 10,300 10'), Array(2).fill('100 10')]);
  // At frame 0 nothing comes before the shot, so the transition there is its own fade and goes
  // inside with it. The one at 100 is shared with the next shot and stays outside.
  expect(cutsAfter('picture fading in')).toEqual([Array(2).fill('100 10,200 10,300 10'), Array(2).fill('0 10')]);
});

// The title runs to 130, so the range takes in the first 30 frames of "b", although that was not
// chosen.
test('a shot that is nested with a title that outlasts it still dissolves into the next one, which keeps its own sound', () => {
  const shots = () => [clip('a', 0, 100, { linkId: 'first' }), clip('b', 100, 200, { inPoint: 20, linkId: 'second' })];
  const context = testTimeline({ V1: shots(), V2: [clip('title', 50, 130)], A1: shots().map((sound) => ({ ...sound, id: `sound ${sound.id}`, kind: 'audio' })) });
  applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: context.sequence.videoTracks[0]!.id, cutAt: 100, durationFrames: 10 });
  const { sequence } = nestClips(context, ['a', 'title']);
  // Inside, "b" has to lie next to "a" for the dissolve at 100 to have both its sides. Its part
  // there starts at source frame 20, as it did in the film.
  expect(layout({ ...context, sequence }, 'V1')).toEqual(['0-100@0', '100-130@20']);
  expect(sequence.videoTracks[0]!.transitions).toMatchObject([{ start: 95, cutAt: 100, trackId: sequence.videoTracks[0]!.id }]);
  expect(context.sequence.videoTracks[0]!.transitions).toEqual([]);
  // The picture of "b" that is left begins at 130, but its sound still begins at 100 and still
  // counts as the same shot. Shortening the sound with the picture would lose 30 frames of it.
  expect(shotsOf(context.sequence)(context.sequence.videoTracks[0]!.clips[1]!).clips.map(({ id, start }) => [id, start])).toEqual([['b', 130], ['sound b', 100]]);
});

test('a shot whose sound lies on another track once it is nested fades where it dissolved from and to its neighbours', () => {
  // "rest" is linked to a picture that is not chosen, and it lies between the two sounds that are.
  // It stays on the first track at 50 to 100, in the middle of the nested range of 0 to 200.
  const [first, rest, shot, last] = [clip('first', 0, 50), clip('rest', 50, 100, { linkId: 'a' }), clip('shot', 100, 200), clip('last', 200, 300, { inPoint: 20 })];
  const context = testTimeline({ V1: [clip('a', 0, 100, { linkId: 'a' })], A1: [first, rest, shot, last], A2: [] });
  const [track, free] = context.sequence.audioTracks;
  for (const cutAt of [100, 200]) applyTransition(context.sequence, { effectId: 'constant-power', trackId: track!.id, cutAt, durationFrames: 10 });
  const { sequence } = nestClips(context, ['first', 'shot']);
  // The nested sound needs 0 to 200 in one piece and "rest" blocks that on A1, so it goes to A2.
  // Clips that met at 100 and 200 now lie on different tracks and can no longer share a
  // transition.
  expect([layout(context, 'A1'), layout(context, 'A2')]).toEqual([['50-100@0', '200-300@20'], ['0-200@0']]);
  const fades = [track, free, sequence.audioTracks[0]].map(({ transitions } = free!) => transitions.map(({ start, duration }) => [start, start + duration]));
  // Each shared transition becomes two fades of the same 10 frames, one for either side. At 100,
  // "rest" fades out over 90 to 100 in the film and "shot" fades in over 100 to 110 inside; at 200
  // it is 190 to 200 inside and 200 to 210 in the film.
  expect(fades).toEqual([[[90, 100], [200, 210]], [], [[100, 110], [190, 200]]]);
});

test('clips that lie apart are nested with what lies between them, picture and sound', () => {
  const shots = (kind: string) => ['a', 'between', 'c', 'after'].map((name, i) => clip(`${kind} ${name}`, 100 * i, 100 * i + 100, { linkId: name }));
  const context = testTimeline({ V1: shots('picture'), A1: shots('sound') });
  // Only the first and third shot are named. "between" lies in the range of 0 to 300 and has to go
  // inside with its sound, or the one nested clip would overwrite it.
  const { sequence } = nestClips(context, ['picture a', 'picture c']);
  expect(['V1', 'A1'].map((name) => layout(context, name))).toEqual(Array(2).fill(['0-300@0', '300-400@0']));
  expect(['V1', 'A1'].map((name) => layout({ ...context, sequence }, name))).toEqual(Array(2).fill(['0-100@0', '100-200@0', '200-300@0']));
});

test('nested tracks stay as loud and as hidden as they were beside each other', () => {
  const context = testTimeline({ V1: [clip('a', 50, 100)], V2: [clip('other take', 50, 100)], A1: [clip('talk', 50, 100)], A2: [clip('music', 50, 100)], A3: [clip('noise', 50, 100)] });
  const { videoTracks: [, hidden], audioTracks: [talk, music, noise] } = context.sequence;
  hidden!.hidden = true;
  talk!.volumeDb = 3;
  // The keyframe lies at 60 in the film, which is 10 in a scene that begins at 50.
  Object.assign(music!, { volumeDb: -20, pan: 30, keyframes: { volume: [{ time: 60, value: -6, interpolation: 'linear' }] } });
  noise!.muted = true;
  const { sequence } = nestClips(context, ['a', 'other take', 'talk', 'music', 'noise']);
  // The 3 dB of the first track are taken off everything inside, keyframes included: 3 becomes 0,
  // -20 becomes -23 and -6 becomes -9. With the 3 dB added back outside, each track is as loud as
  // before. Hidden and muted tracks keep that state inside.
  expect(sequence).toMatchObject({
    videoTracks: [{ hidden: false }, { hidden: true }],
    audioTracks: [{ volumeDb: 0, muted: false }, { volumeDb: -23, pan: 30, keyframes: { volume: [{ time: 10, value: -9 }] } }, { muted: true }],
  });
});

test.each<[name: string, settings: Partial<Track>]>([
  ['a place', { pan: -100 }], ['an effect', { inserts: [newEffect('studio-reverb')] }],
  ['a recorded movement', { keyframes: { volume: [{ time: 20, value: -6, interpolation: 'linear' }] } }],
])('two speakers who are nested keep %s that only one or each of them has', (_, settings) => {
  // Gathers what shapes the sound of the tracks that hold a clip of this name: place, effects and
  // volume keyframes. A pan of 0 is left out, so an unshaped track gives an empty list.
  const shaping = ({ audioTracks }: Sequence, name: string) => audioTracks.filter(({ clips }) => clips.some((each) => each.name === name))
    .flatMap(({ pan, inserts = [], keyframes = {} }) => [...pan ? [pan] : [], ...inserts, ...keyframes.volume ?? []]);
  // Three cases: only the first speaker's track is shaped and a track is free, both are shaped and
  // a track is free, and both are shaped with no free track at all.
  for (const [spare, given] of [[['A3'], [0]], [['A3'], [0, 1]], [[], [0, 1]]] as const) {
    const { project, sequence } = testTimeline({
      A1: [clip('one', 0, 50, { name: 'one' })], A2: [clip('other', 0, 50, { name: 'other' })], ...Object.fromEntries(spare.map((name) => [name, []])),
    });
    for (const track of given) Object.assign(sequence.audioTracks[track]!, settings);
    // The project is frozen and the edit works on a draft of it, so `sequence` still holds the
    // tracks as they were and can serve for the comparison below.
    const after = applyEdit(freeze(project, true), (draft) => {
      nestClips({ project: draft, sequence: draft.sequences[sequence.id]! }, ['one', 'other'], 'Scene');
    })!.sequences;
    const nested = Object.values(after).find(({ name }) => name === 'Scene')!;
    // The scene's own track in the film must be plain. If it kept a pan, an effect or keyframes,
    // these would act on both speakers, on top of what each one carries inside.
    expect(shaping(after[sequence.id]!, 'Scene')).toEqual([]);
    expect(['one', 'other'].map((name) => shaping(nested, name))).toEqual(['one', 'other'].map((name) => shaping(sequence, name)));
  }
});

test('what is seen and heard stays so when it is nested with a hidden picture and a muted sound below it', () => {
  const shots = (kind: string) => [clip(`${kind} a`, 0, 50), clip(`${kind} between`, 50, 100), clip(`${kind} c`, 100, 150)];
  const context = testTimeline({ V1: [clip('hidden', 0, 50)], V2: shots('picture'), A1: [clip('muted', 0, 50)], A2: shots('sound') });
  const { videoTracks: [hidden], audioTracks: [muted] } = context.sequence;
  hidden!.hidden = true;
  muted!.muted = true;
  // The lowest tracks chosen are the hidden and the muted one. A nested clip put there would
  // vanish or fall silent as a whole, so it has to go to V2 and A2, while the hidden and muted
  // states move inside.
  const { sequence } = nestClips(context, ['hidden', 'picture a', 'picture c', 'muted', 'sound a', 'sound c']);
  expect(['V1', 'V2', 'A1', 'A2'].map((name) => layout(context, name))).toEqual([[], ['0-150@0'], [], ['0-150@0']]);
  expect(['V2', 'A2'].map((name) => layout({ ...context, sequence }, name))).toEqual(Array(2).fill(['0-50@0', '50-100@0', '100-150@0']));
  expect(sequence).toMatchObject({ videoTracks: [{ hidden: true }, { hidden: false }], audioTracks: [{ muted: true }, { muted: false }] });
});

test('sounds that are silent beside a soloed track stay so when they are nested', () => {
  const context = testTimeline({
    V1: [], A1: [clip('talk', 200, 300)], A2: [clip('music', 0, 50), clip('rain', 50, 100)], A3: [clip('steps', 0, 50), clip('bell', 50, 100)], A4: [],
  });
  // Soloing the first track silences "music", "rain", "steps" and "bell".
  context.sequence.audioTracks[0]!.solo = true;
  nestClips(context, ['music', 'bell']);
  // A1 has room at 0 to 100, but sound put there would be heard through the solo. A2 and A3 are
  // each half taken by "rain" and "steps", so A4 is the place left that is both free and silent.
  expect(['A1', 'A4'].map((name) => layout(context, name))).toEqual([['200-300@0'], ['0-100@0']]);
});

// The matte is a track number counted from 1, so 4 means V4 with "words". Adding two tracks below
// makes that V6, and deleting V1 and V3 makes it V2; the number has to follow. Where the track
// itself is deleted the film has no matte, rather than "other", which moves into the fourth place.
test.each<[name: string, edit: (context: EditContext) => unknown, expected: string | undefined]>([
  ['tracks are added below', ({ sequence }) => addTracks(sequence, { video: 2, videoPlacement: 'before-first' }), 'words'],
  ['tracks are added above', ({ sequence }) => addTracks(sequence, { video: 1 }), 'words'],
  ['empty tracks below are deleted', ({ sequence }) => deleteTracks(sequence, [sequence.videoTracks[0]!.id, sequence.videoTracks[2]!.id]), 'words'],
  ['its track is deleted', ({ sequence }) => deleteTracks(sequence, [sequence.videoTracks[3]!.id]), undefined],
  ['both are nested', (context) => nestClips(context, ['film', 'words']), 'words'],
])('a picture stays cut out by the same track when %s', (_, edit, expected) => {
  // The number can be a plain value or sit in keyframes, and both have to be renumbered.
  for (const matte of [4, animated([0, 4])]) {
    const { project, sequence: { id } } = testTimeline({
      V1: [], V2: [clip('film', 0, 50, { effects: [newEffect('track-matte-key', undefined, { matte })] })], V3: [], V4: [clip('words', 0, 50)], V5: [clip('other', 0, 50)],
    });
    const edited = applyEdit(freeze(project, true), (draft) => { edit({ project: draft, sequence: draft.sequences[id]! }); })!;
    // Nesting moves "film" into another sequence, so the one that holds it now is looked up
    // instead of taken by id.
    const shown = Object.values(edited.sequences).find(({ videoTracks }) => videoTracks.some(({ clips }) => clips.some((one) => one.id === 'film')))!;
    const { layers } = buildFrameGraph(edited, shown, 10);
    const { matteTrackId } = layers.find(({ clipId }) => clipId === 'film')!;
    // Without a matte track the lookup finds nothing and the whole chain gives undefined, which is
    // what the deleted case expects.
    expect(shown.videoTracks.find((track) => track.id === matteTrackId)?.clips[0]!.id).toBe(expected);
  }
});

// The picture lasts from 100 to 150, but one of its sounds runs to 170. The nested sequence is
// therefore 70 frames long.
test('sound that begins and ends apart from its picture is nested with it, and its neighbours stay whole', () => {
  const context = testTimeline({
    V1: [clip('before', 0, 100), clip('a', 100, 150, { linkId: 'l' }), clip('after', 150, 250)],
    A1: [clip('room', 100, 120, { linkId: 'l' }), clip('music', 120, 250)],
    A2: [clip('heard before', 0, 110), clip('b', 110, 170, { linkId: 'l' }), clip('heard after', 170, 250)], A3: [clip('bell', 170, 180)],
  });
  const { sequence, result: { created: [picture, sound] } } = nestClips(context, ['a']);
  // The picture takes only 100 to 150 of the 70 frames, so "after" is not cut. The sound needs all
  // of 100 to 170: "music" is in the way on A1 and "heard before" on A2 up to 110, while on A3
  // "bell" starts just at 170.
  expect(['V1', 'A1', 'A2', 'A3'].map((name) => layout(context, name)))
    .toEqual([['0-100@0', '100-150@0', '150-250@0'], ['120-250@0'], ['0-110@0', '170-250@0'], ['100-170@0', '170-180@0']]);
  // Inside, each sound keeps its distance to the picture: "b" began 10 frames after it and lies at
  // 10 to 70.
  expect(['V1', 'A1', 'A2'].map((name) => layout({ ...context, sequence }, name))).toEqual([['0-50@0'], ['0-20@0'], ['10-70@0']]);
  expect([picture, sound]).toMatchObject([{ linkId: sound!.linkId, sourceDuration: 70 }, { sourceDuration: 70 }]);
});

test('a clip can be made as long as the sequence that it shows has become, and keeps its length when that is shorter', () => {
  const context = testTimeline({ V1: [clip('a', 0, 50), clip('b', 50, 100)] });
  const { sequence, result } = nestClips(context, ['a', 'b']);
  const nestedId = result.created[0]!.id;
  let project = freeze(context.project, true);
  // Edits one sequence and lets the clips that show it follow, as two separate steps. `newlyBlack`
  // compares the project before and after, so it has to run before `project` is replaced. Gives
  // the ids of the films that got black frames, or undefined if there are none.
  const edit = (id: string, change: (within: EditContext) => unknown) => {
    const edited = applyEdit(project, (draft) => { change({ project: draft, sequence: draft.sequences[id]! }); })!;
    const black = newlyBlack(project, edited);
    project = fitNestedClips(project, edited);
    return black?.films.map((film) => film.id);
  };
  /** The clip's place once it was made as long as can be. */
  const longest = () => {
    // 500 frames are far more than there are, so the trim stops at the end of the nested sequence,
    // and the result tells how long that is taken to be.
    edit(context.sequence.id, (within) => trimClip(within, { clipId: nestedId, side: 'out', delta: 500, kind: 'normal' }));
    return layout({ project, sequence: project.sequences[context.sequence.id]! }, 'V1');
  };
  expect(longest()).toEqual(['0-100@0']);
  edit(sequence.id, (within) => trimClip(within, { clipId: 'b', side: 'out', delta: 40, kind: 'normal' }));
  // "b" grew by 40 inside, from 100 to 140. The film's clip can now be drawn out to 140.
  expect(longest()).toEqual(['0-140@0']);
  // That is told once.
  const withoutLast = (id: string) => edit(sequence.id, (within) => deleteClips(within, [id], false));
  // Without "b" the nested sequence ends before the 140 frames of the film's clip, and that film
  // is reported. Taking out "a" as well leaves still more black, but the film is not reported
  // again.
  expect([withoutLast('b'), withoutLast('a')]).toEqual([[context.sequence.id], undefined]);
  // The clip keeps its 140 frames although nothing is left inside: a shorter sequence does not cut
  // the films that use it.
  expect(longest()).toEqual(['0-140@0']);
});

test('nesting nothing does nothing; sounds alone leave the picture', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100)], A1: [clip('b', 0, 50)] });
  // For an unknown id the context's own sequence comes back with nothing created, so callers can
  // go on without a null check.
  expect(nestClips(context, ['gone'])).toMatchObject({ sequence: { id: context.sequence.id }, result: { created: [] } });
  expect(nestClips(context, ['b'], 'Sounds').sequence.name).toBe('Sounds');
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['0-100@0'], ['0-50@0']]);
});

test('a subsequence copies a range and leaves the film as it is', () => {
  const context = testTimeline({ V1: [clip('a', 40, 100, { inPoint: 10 }), clip('r', 100, 120, { reverse: true })], A1: [clip('b', 0, 60)] });
  const before = JSON.stringify(context.sequence);
  const copied = (...ids: string[]) => {
    const { sequence } = makeSubsequence(context, ids);
    return ['V1', 'A1'].map((name) => layout({ ...context, sequence }, name));
  };
  expect(copied()).toEqual([['40-100@10', '100-120@0'], ['0-60@0']]);
  // Naming "a" sets the range to 40 to 100. The sound "b" is not named but is copied too, from its
  // frame 40 on for the 20 frames that it has left.
  expect(copied('a')).toEqual([['0-60@10'], ['0-20@40']]);
  expect(JSON.stringify(context.sequence)).toBe(before);
  Object.assign(context.sequence, { inPoint: 50, outPoint: 105 });
  // In and out points set the range when no clip is named. "a" loses 10 frames and starts at 20
  // instead of 10. "r" plays backwards, so its first 5 frames are the last of its 20 source
  // frames, and its in point moves from 0 to 15.
  expect(copied()).toEqual([['0-50@20', '50-55@15'], ['0-10@50']]);
  // The film ends at 120, so a range from 500 on is empty. That gives a warning and the sequence
  // itself, and no empty sequence may be left in the project.
  Object.assign(context.sequence, { inPoint: 500, outPoint: null });
  const known = Object.keys(context.project.sequences);
  expect(makeSubsequence(context)).toMatchObject({ sequence: { id: context.sequence.id }, result: { warnings: [expect.any(String)] } });
  expect(Object.keys(context.project.sequences)).toEqual(known);
});

test('a subsequence looks and sounds as its part of the film: with what was hidden, muted, mixed and recorded on the tracks', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100)], V2: [clip('other take', 0, 100)], A1: [clip('talk', 0, 100)], A2: [clip('music', 0, 100)] });
  const { videoTracks: [, hidden], audioTracks: [talk, music], master } = context.sequence;
  hidden!.hidden = true;
  talk!.muted = true;
  addTracks(context.sequence, { submix: 1 });
  const [submix] = context.sequence.submixes;
  Object.assign(music!, { volumeDb: -20, pan: 30, outputId: submix!.id, inserts: [newEffect('studio-reverb')], keyframes: { volume: [{ time: 60, value: -6, interpolation: 'linear' }] } });
  Object.assign(submix!, { volumeDb: -3 });
  master.volumeDb = -2;
  const cue = (start: number, duration: number, fields = {}) => ({ id: `cue ${start}`, start, duration, text: `From ${start}`, ...fields });
  // The range ends at 90, where the second word begins. Only the first word is copied, while the
  // text of the cue stays whole.
  const words = [{ start: 80, duration: 10, text: 'Two' }, { start: 90, duration: 10, text: 'words' }];
  context.sequence.captionTracks = [{ id: 'captions', cues: [cue(0, 50), cue(50, 10), cue(80, 20, { words })] } as unknown as CaptionTrack];
  const before = JSON.stringify(context.sequence);
  Object.assign(context.sequence, { inPoint: 50, outPoint: 90 });
  // The sequence is frozen, so any write to the film during the copy throws at once.
  const { sequence } = makeSubsequence({ ...context, sequence: freeze(context.sequence, true) });
  expect(buildFrameGraph(context.project, sequence, 10).layers).toHaveLength(1);
  // Times move by the in point of 50: the keyframe from 60 to 10, the cues from 50 and 80 to 0 and
  // 30. The first cue ends at 50 and is gone, and the last is cut from 20 frames to 10. Volumes
  // stay as they were, unlike in nesting, where the film's track adds its own.
  expect(sequence).toMatchObject({
    audioTracks: [{ muted: true }, { volumeDb: -20, pan: 30, outputId: submix!.id, inserts: [{ effectId: 'studio-reverb' }], keyframes: { volume: [{ time: 10, value: -6 }] } }],
    submixes: [{ volumeDb: -3 }], master: { volumeDb: -2 },
    captionTracks: [{ cues: [{ text: 'From 50', start: 0, duration: 10 }, { text: 'From 80', start: 30, duration: 10, words: [{ start: 30, duration: 10, text: 'Two' }] }] }],
  });
  // Four tracks in the film and four in the copy make eight ids only if none is shared.
  expect(new Set([...sequence.videoTracks, ...sequence.audioTracks, ...context.sequence.videoTracks, ...context.sequence.audioTracks].map(({ id }) => id)).size).toBe(8);
  // The in and out points were set after the snapshot was taken, so both sides are compared
  // without them.
  expect(JSON.stringify({ ...context.sequence, inPoint: null, outPoint: null })).toBe(JSON.stringify({ ...JSON.parse(before) as object, inPoint: null, outPoint: null }));
});

test('a subsequence has the markers of its part of the film, such as the beats of its music', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100)] });
  // The range is 20 to 80. The marker from 0 to 20 only touches it and goes, the one from 10 to 40
  // keeps its last 20 frames, and the one from 60 to 90 is cut at 80. A marker without length
  // counts at the in point but not at the out point.
  context.sequence.markers = [[0, 20], [10, 30], [20, 0], [50, 0], [60, 30], [80, 0]].map(([start, duration]) => createMarker({ start, duration, name: `${start}` }));
  Object.assign(context.sequence, { inPoint: 20, outPoint: 80 });
  const { sequence } = makeSubsequence(context);
  expect(sequence.markers.map(({ name, start, duration }) => [name, start, duration])).toEqual([['10', 0, 20], ['20', 0, 0], ['50', 30, 0], ['60', 40, 20]]);
});

test('a nested clip is known by the uppermost picture inside it, as it was seen before', () => {
  const context = testTimeline({ V1: [clip('a', 0, 50, { inPoint: 5 })], V2: [clip('title', 0, 50), clip('b', 50, 80)] });
  const media = (path: string) => ({ media: { path, audio: [], video: { frameRate: rational(25) } } });
  for (const [id, fields] of [['a', media('/a')], ['b', media('/b')], ['title', { kind: 'graphic' }]] as [string, object][]) addTestItem(context, { id, ...fields });
  nestClips(context, ['a', 'title', 'b']);
  const [nested] = context.sequence.videoTracks[0]!.clips;
  const seen = (frame: number) => seenSource(context.project, context.sequence, nested!, frame);
  // At frame 10 the title lies on top, but it is a graphic without a file, so the shot below is
  // given: 5 + 10 = 15. At 60 "b" has been running since 50 and is at its frame 10.
  expect([seen(10), seen(60)]).toMatchObject([{ path: '/a', sourceFrame: 15 }, { path: '/b', sourceFrame: 10 }]);
});

test('a nested clip is known by the film inside it, not by the logo or the frame that lies over that', () => {
  const context = testTimeline({ V1: [clip('film', 0, 50)], V2: [clip('cutaway', 20, 30)], V3: [clip('logo', 0, 50)], V4: [clip('border', 0, 50)] });
  for (const id of ['film', 'cutaway', 'logo', 'border']) {
    // The border covers the full frame and is told apart only by its transparency. The logo is
    // opaque, but is scaled to 20 below.
    const fields: object = { media: { path: id, audio: [], video: { width: 1920, height: 1080, frameRate: rational(25), hasAlpha: id === 'border' } } };
    addTestItem(context, { id, ...fields });
  }
  context.sequence.videoTracks[2]!.clips[0]!.effects = [newEffect('motion', undefined, { scale: 20 })];
  nestClips(context, ['film', 'cutaway', 'logo', 'border']);
  const nested = context.sequence.videoTracks.flatMap(({ clips }) => clips)[0]!;
  // Both upper layers are passed over at each frame. The cutaway counts, as it fills the picture,
  // but only while it lasts, from 20 to 30.
  expect([10, 25, 40].map((frame) => seenSource(context.project, context.sequence, nested, frame)?.path)).toEqual(['film', 'cutaway', 'film']);
});

/**
 * Makes an item of 100 frames at 25 frames per second for each entry, unless its fields say
 * otherwise, and lines them up. `starts` reads the first clip of each video track, so it leaves
 * out items without a picture.
 */
function cameras(options: Parameters<typeof createMulticamSequence>[2], ...items: object[]): EditContext & { starts: number[] } {
  const context = testTimeline({});
  const ids = items.map((fields, i) => addTestItem(context, { id: `camera ${i}`, durationFrames: 100, frameRate: rational(25), ...fields }).id);
  const { sequence } = createMulticamSequence(context, ids, options);
  return { ...context, sequence, starts: sequence.videoTracks.map((track) => track.clips[0]!.start) };
}

const timecode = (startTimecode: string, rate = rational(25)) => ({ interpret: { startTimecode, frameRate: rate } });
const ntsc = rational(30000, 1001);

// The starts are in frames at 25 per second, counted from the earliest camera: 01:00:12:12 is 2
// seconds and 12 frames after 01:00:10:00, which makes 62. Over midnight, 23:59:50:00 comes 10
// seconds before the new day, so the other camera lies 250 + 62 = 312 frames later. A camera
// without readable timecode starts with the first one that has it.
test.each([
  ['timecode', { syncPoint: 'timecode' }, [timecode('01:00:10:00'), timecode('01:00:12:12')], [0, 62]],
  ['timecode, over midnight', { syncPoint: 'timecode' }, [timecode('00:00:02:12'), timecode('23:59:50:00')], [312, 0]],
  ['drop-frame timecode, over midnight', { syncPoint: 'timecode' }, [timecode('23:59:00;02', ntsc), timecode('00:09:00;02', ntsc)], [0, 15000]],
  ['timecode without hours', { syncPoint: 'timecode', ignoreHours: true }, [timecode('02:00:10:00'), timecode('01:00:12:12')], [0, 62]],
  // Ten minutes of drop-frame timecode are ten minutes of film.
  ['drop-frame timecode', { syncPoint: 'timecode' }, [timecode('00:00:00;00', ntsc), timecode('00:10:00;00', ntsc)], [0, 15000]],
  ['timecode, which two of them lack', { syncPoint: 'timecode' }, [{}, timecode('10:00:40:00'), timecode('10:00:41:00'), timecode('noon')], [0, 0, 25, 0]],
  ['unreadable timecode', { syncPoint: 'timecode' }, [timecode('noon'), {}], [0, 0]],
  ['a marker in each', { syncPoint: 'clip-marker' }, [{ markers: [{ start: 50 }] }, { markers: [{ start: 20 }] }], [0, 30]],
  ['sound', { syncPoint: 'audio', audioOffsets: { 'camera 0': 0, 'camera 1': -25 } }, [{}, {}], [25, 0]],
  ['their beginnings', { syncPoint: 'in-points' }, [{}, {}], [0, 0]],
  ['their ends', { syncPoint: 'out-points' }, [{}, { durationFrames: 60 }], [0, 40]],
  ['timecode, one of them from its 30th frame on', { syncPoint: 'timecode' }, [{}, { kind: 'subclip', subclipIn: 30, subclipOut: 60 }], [0, 30]],
] as const)('cameras line up by %s', (_name, options, items, starts) => {
  // Markers at 50 and 20 put the items at -50 and -20. Taking off the earliest gives 0 and 30, so
  // both markers meet at frame 50. In the same way, lengths of 100 and 60 that end together give
  // -100 and -60, hence 0 and 40.
  expect(cameras(options, ...items).starts).toEqual(starts);
});

test('a multi-camera sequence knows itself and can be heard through its first camera', () => {
  const { project, sequence } = cameras({ syncPoint: 'in-points', audio: 'camera-1', cameraNames: 'timecode' }, {}, timecode('01:00:00:00'), {});
  expect(sequence).toMatchObject({ name: 'camera 0 Multicam', multicamSourceId: sequence.id });
  expect(sequence.audioTracks.map((track) => track.muted)).toEqual([false, true, true]);
  // Cameras without a timecode fall back to their number, which counts tracks and not fallbacks:
  // the third one is "Camera 3" although only one before it needed a number.
  expect(sequence.videoTracks.map((track) => track.name)).toEqual(['Camera 1', '01:00:00:00', 'Camera 3']);
  expect(Object.values(project.items).at(-1)).toMatchObject({ kind: 'sequence', sequenceId: sequence.id, durationFrames: 100 });
});

test('where the first camera has no sound, the next one is heard', () => {
  const { sequence } = cameras({ syncPoint: 'in-points', audio: 'camera-1' }, { media: { video: { frameRate: rational(25) }, audio: [] } }, {}, {});
  // The silent camera has an empty sound track. The tracks after the first one that holds a clip
  // are muted, so camera 1 is heard and camera 2 is not.
  expect(heardClips(sequence).map(({ itemId }) => itemId)).toEqual(['camera 1']);
});

test('whoever moves a camera among the others takes its sound along; silent ones and recorders are alone', () => {
  const [sound, video] = [{ channels: 2 }, { frameRate: rational(25) }];
  const filmed = { media: { video, audio: [sound] } };
  const { sequence } = cameras({ syncPoint: 'in-points' }, filmed, filmed, { media: { video, audio: [] } }, { media: { audio: [sound] } });
  // Selects each clip by itself and lists the items of everything that is selected with it, going
  // through the picture tracks first and then the sound tracks.
  const selected = allTracks(sequence).flatMap(({ clips }) => clips.map(({ id }) => expandSelection(sequence, [id]).map((each) => findClip(sequence, each)!.itemId)));
  const [first, second] = [['camera 0', 'camera 0'], ['camera 1', 'camera 1']];
  // Cameras with sound come up twice, once from their picture and once from their sound. The
  // silent camera and the recorder have nothing to be linked with.
  expect(selected).toEqual([first, second, ['camera 2'], first, second, ['camera 3']]);
});

test('a recorder is heard below the cameras, in step by its clock, and is none to switch to', () => {
  const recorder = { media: { audio: [{ channels: 2 }], startTimecode: '01:00:08.480' } };
  const camera = { media: { video: { frameRate: rational(25) }, audio: [], startTimecode: '01:00:10:00' } };
  const { sequence } = cameras({ syncPoint: 'timecode' }, recorder, camera, timecode('01:00:09:00'));
  const starts = [...sequence.videoTracks, ...sequence.audioTracks].map(({ clips }) => clips.map(({ itemId, start }) => [itemId, start]));
  // The recorder was passed first but goes to the last sound track, and there is no picture track
  // for it. It started first, at 8.48 seconds: the cameras follow after 1.52 seconds, which are 38
  // frames, and 0.52 seconds, which are 13. The empty list is the sound track of the camera
  // without sound.
  expect(starts).toEqual([[['camera 1', 38]], [['camera 2', 13]], [], [['camera 2', 13]], [['camera 0', 0]]]);
});

// At 24000/1001 frames per second, timecode runs slower than a real clock. When it says 14 hours,
// 50400 × 1.001 = 50450.4 seconds have passed, which a recorder writes as 14:00:50.400. Both
// recorders therefore start together with the first camera.
test.each([
  [rational(25), '14:00:00.000'],
  [rational(24000, 1001), '14:00:50.400'],
])('cameras whose timecode runs at different paces meet where it says the same, and a recorder runs like the first: %o', (rate, startTimecode) => {
  const recorder = { media: { audio: [{ channels: 2 }], startTimecode } };
  const { sequence } = cameras({ syncPoint: 'timecode' }, recorder, timecode('14:00:00:00', rate), timecode('14:00:01:00'), timecode('14:00:02:00', rate));
  // The cameras are placed by what their timecode says, one second or 25 frames apart, even if
  // their rates differ. Compared in real time, the second one would be some 50 seconds off. The
  // recorder is the last track.
  expect(sequence.audioTracks.map(({ clips }) => clips[0]!.start)).toEqual([0, 25, 50, 0]);
});

test('cameras keep their pace in a film of their rate, whatever that of the sequence that lines them up', () => {
  const [slow, fast] = [25, 50].map((rate) => ({ media: { video: { frameRate: rational(rate), width: 1920, height: 1080 }, audio: [] } }));
  const { project, sequence: source } = cameras({ syncPoint: 'in-points' }, slow!, fast!);
  // The cameras' sequence gets a rate that suits neither camera nor the film. The clips' places
  // are then set anew in frames of that rate, and the film's in point of 25 is already past their
  // start at 15.
  source.settings = { ...source.settings, timebase: rational(30) };
  for (const { clips: [camera] } of source.videoTracks) Object.assign(camera!, { start: 15, duration: 120, sourceDuration: 120 });
  const item = Object.values(project.items).find(({ sequenceId }) => sequenceId === source.id)!;
  const { sequence } = testTimeline({ V1: [clip('multi', 0, 60, { itemId: item.id, inPoint: 25 })] });
  enableMulticam(sequence.videoTracks[0]!.clips[0]!, 2);
  const steps = () => {
    const frames = Array.from({ length: 60 }, (_, frame) => buildFrameGraph(project, sequence, frame).layers[0]!.source.sourceFrame);
    // The set holds the different steps between neighbouring frames. One value means an even pace;
    // rounding to 30 frames per second on the way would mix in repeated or skipped frames.
    return new Set(frames.slice(1).map((frame, i) => frame - frames[i]!));
  };
  expect([...steps()]).toEqual([1]);
  switchCameraAngle({ project, sequence }, 'multi', 0, 1);
  // A camera of 50 frames per second in a film of 25 advances by two source frames for each one
  // shown.
  expect([...steps()]).toEqual([2]);
});

test('what a camera is graded with among the cameras is seen wherever it is chosen, also once that is flattened', () => {
  const { project, sequence: source } = cameras({ syncPoint: 'audio', audioOffsets: { 'camera 1': 7 } }, {}, {});
  const item = Object.values(project.items).find(({ sequenceId }) => sequenceId === source.id)!;
  // The value of each keyframe equals its time, so an evaluated amount tells directly at which
  // frame of the clip the effect was read.
  const grade = { ...newEffect('tint'), params: { amount: { animated: true, value: 0, keyframes: [0, 100].map((time) => ({ time, value: time, interpolation: 'linear' as const })) } } };
  source.videoTracks[1]!.clips[0]!.effects.push(grade);
  // All clips of the cameras share one more.
  item.masterEffects = [{ ...grade, id: 'shared' }];
  const context = { project, sequence: testTimeline({ V1: [clip('multi', 10, 60, { itemId: item.id, inPoint: 2 })] }).sequence };
  enableMulticam(context.sequence.videoTracks[0]!.clips[0]!, 2);
  switchCameraAngle(context, 'multi', 40, 1);
  const amounts = () => [39, 40, 59].map((frame) => {
    const [layer] = buildFrameGraph(project, context.sequence, frame).layers;
    return layer!.effects.map(({ params }) => Math.round(evalNumberParam(params.amount, layer!.clipTime)));
  });
  // Its clip begins at the seventh frame among the cameras.
  const offset = source.videoTracks[1]!.clips[0]!.start;
  // At 40 the film's clip is 30 frames in, which the shared effect reads. With the in point of 2
  // that is frame 32 among the cameras, and the second camera began there at 7, so its own grade
  // reads 25. The own grade comes before the shared one.
  expect(amounts()).toEqual([[29], [32 - offset, 30], [51 - offset, 49]]);
  flattenMulticam(context, 'multi');
  // Flattening cuts the clip at 40, but the keyframes must not start anew in the second piece: the
  // amounts have to be the same as before.
  expect(amounts()).toEqual([[29], [32 - offset, 30], [51 - offset, 49]]);
});

test('a camera that is straightened and fills the frame among the cameras does so wherever it is chosen, below what the film does with it', () => {
  const { project, sequence: source } = cameras({ syncPoint: 'in-points' }, {}, {});
  const item = Object.values(project.items).find(({ sequenceId }) => sequenceId === source.id)!;
  const motion = (rotation: number) => ({ ...newEffect('motion', undefined, { rotation }), fixed: true });
  // Only the second camera is turned by 2 degrees and fills the frame. The film's clip turns both
  // cameras by 90.
  Object.assign(source.videoTracks[1]!.clips[0]!, { frameScaling: 'fill-frame', effects: [motion(2), { ...newEffect('opacity', undefined, { opacity: 50 }), fixed: true }] });
  const context = { project, sequence: testTimeline({ V1: [clip('multi', 0, 60, { itemId: item.id, effects: [motion(90)] })] }).sequence };
  enableMulticam(context.sequence.videoTracks[0]!.clips[0]!, 2);
  switchCameraAngle(context, 'multi', 40, 1);
  const looks = () => [39, 40].map((frame) => {
    const [layer] = buildFrameGraph(project, context.sequence, frame).layers;
    return [layer!.placement, layer!.opacity, ...layer!.effects.map(({ params }) => evalParam(params.rotation!, 0))];
  });
  // Frame 39 shows the first camera, with nothing but the film's rotation. From 40 on the camera's
  // rotation comes first and the film's after it, and the order matters for the picture. The
  // camera's opacity of 50 is not passed on: the layer stays at 1.
  expect(looks()).toEqual([[undefined, 1, 90], ['fill-frame', 1, 2, 90]]);
  flattenMulticam(context, 'multi');
  expect(looks()).toEqual([[undefined, 1, 90], ['fill-frame', 1, 2, 90]]);
});

test('cameras that are chosen anew leave the later switches as they were', () => {
  const context = testTimeline({ V1: [clip('multi', 0, 100)] });
  const [multi] = context.sequence.videoTracks[0]!.clips;
  enableMulticam(multi!, 2);
  // The switches are made out of order. The one at 10 may only reach up to the next existing one
  // at 50, and the one at 20 then ends it earlier.
  for (const [frame, angle] of [[50, 1], [70, 0], [10, 1], [20, 0]] as const) switchCameraAngle(context, 'multi', frame, angle);
  expect([0, 10, 20, 50, 70].map((frame) => multicamAngleAt(multi!, frame))).toEqual([0, 1, 0, 1, 0]);
});

test('a camera that is taken back where it was chosen leaves no change behind, which would end one that is chosen a little earlier', () => {
  const context = testTimeline({ V1: [clip('multi', 0, 100)] });
  const [multi] = context.sequence.videoTracks[0]!.clips;
  enableMulticam(multi!, 2);
  // Going back to camera 0 at 50 makes that switch needless, as camera 0 is on before it. If an
  // entry for 50 stayed, the camera chosen at 45 would last only 5 frames.
  for (const [frame, angle] of [[50, 1], [50, 0], [45, 1]] as const) switchCameraAngle(context, 'multi', frame, angle);
  expect(multi!.multicam!.switches).toEqual([{ time: 0, angle: 0 }, { time: 45, angle: 1 }]);
  switchCameraAngle(context, 'multi', 0, 1);
  // Choosing at the very start also changes the clip's `angle`. The entry at 45 stays, even though
  // it now names the camera that is already on.
  expect(multi!.multicam).toMatchObject({ angle: 1, switches: [{ time: 0, angle: 1 }, { time: 45, angle: 1 }] });
});

test('a flattened multi-camera clip shows what it showed', () => {
  const { project, sequence: source } = cameras({ syncPoint: 'audio', audioOffsets: { 'camera 1': 7 } }, {}, {}, {});
  const context = { project, sequence: testTimeline({ V1: [] }).sequence };
  const item = Object.values(project.items).find(({ sequenceId }) => sequenceId === source.id)!;
  const [track] = context.sequence.videoTracks;
  const show = (fields: TestClip) => {
    // The blur rises by one for each frame of the clip, so a keyframe that is off by a single
    // frame after flattening shows up in the comparison.
    const effects = [newEffect('gaussian-blur', undefined, { blurriness: animated([0, 0], [49, 49]) })];
    const multi = clip('multi', 10, 60, { itemId: item.id, inPoint: 2, effects, ...fields });
    enableMulticam(multi, 3);
    track!.clips = [multi];
    switchCameraAngle(context, 'multi', 50, 2);
    switchCameraAngle(context, 'multi', 30, 1);
  };
  // For each of the 60 frames, lists the item, its source frame and the blur of every layer.
  // Effects without a blur give undefined and are filtered out.
  const shown = () => Array.from({ length: 60 }, (_, frame) =>
    buildFrameGraph(project, context.sequence, frame).layers.map(({ source: { itemId, sourceFrame }, effects, clipTime }) =>
      [itemId, sourceFrame, ...effects.map(({ params }) => params.blurriness && evalParam(params.blurriness, clipTime))].filter((value) => value !== undefined)));
  const cameraClip = source.videoTracks[1]!.clips[0]!;
  // Each entry is a time and a speed in percent, so the second ramp goes from 100 to 300 and down
  // to 50. It is used for the film's clip and for the camera's own clip.
  const ramps: [time: number, percent: number][][] = [[], [[0, 100], [15, 300], [27, 50]]];
  const kinds = [{}, { reverse: true }, { rate: 1.5 }, { rate: 0.5, reverse: true }];
  // Four kinds of playback, each with and without a ramp on either clip, make 16 runs. They are
  // combined because each of these changes which source frame belongs to a film frame.
  for (const [fields, ramp, cameraRamp] of kinds.flatMap((kind) => ramps.flatMap((ramp) => ramps.map((other) => [kind, ramp, other] as const)))) {
    show(fields);
    for (const [time, percent] of ramp) setSpeedKeyframe(track!.clips[0]!, time, percent);
    if (ramp.length) smoothSpeedKeyframe(track!.clips[0]!, 15, 8);
    // `show` makes a new film clip for each run, but the camera's clip is shared by all of them,
    // so the ramp of the run before has to be removed first.
    clearTimeRemap(cameraClip);
    for (const [time, percent] of cameraRamp) setSpeedKeyframe(cameraClip, time, percent);
    // Has to be taken before flattening, which replaces the clip in place.
    const before = shown();
    const { created } = flattenMulticam(context, 'multi');
    expect(created.length).toBeGreaterThan(1);
    expect(shown()).toEqual(before);
  }
  show({});
  // The frames are those of the film. Frame 0 lies before the clip and gives its first camera, 49
  // is the last frame before the switch at 50, and a clip without multi-camera data counts as
  // camera 0.
  expect([multicamAngleAt(track!.clips[0]!, 0), multicamAngleAt(track!.clips[0]!, 49), multicamAngleAt({} as Clip, 5)]).toEqual([0, 1, 0]);
  expect(flattenMulticam(context, 'gone').created).toEqual([]);
});

test('a flattened multi-camera clip has its cameras\' colours, unless it was given one', () => {
  const { project, sequence: source } = cameras({ syncPoint: 'in-points' }, { label: 'iris' }, { label: 'mango' });
  const item = Object.values(project.items).find(({ sequenceId }) => sequenceId === source.id)!;
  const colours = (label: string | undefined) => {
    const multi = clip('multi', 0, 80, { itemId: item.id, label });
    enableMulticam(multi, 2);
    const context = { project, sequence: testTimeline({ V1: [multi] }).sequence };
    switchCameraAngle(context, 'multi', 45, 1);
    return flattenMulticam(context, 'multi').created.map((created) => created.label);
  };
  // A label that equals that of the sequence's item does not count as chosen, so the two pieces
  // take "iris" and "mango" from their cameras. "rose" was given to the clip and stays on both.
  expect([colours(item.label), colours('rose')]).toEqual([['iris', 'mango'], ['rose', 'rose']]);
});

test('each switch stays with its camera when others come and go, and those can be switched to', () => {
  const { project: film, sequence: source } = cameras({ syncPoint: 'in-points' }, {}, {}, {});
  const item = Object.values(film.items).find(({ sequenceId }) => sequenceId === source.id)!;
  const multi = clip('multi', 0, 80, { itemId: item.id, nestedSequenceId: source.id });
  enableMulticam(multi, 3);
  const { sequence } = testTimeline({ V1: [multi] });
  switchCameraAngle({ project: film, sequence }, 'multi', 20, 1);
  switchCameraAngle({ project: film, sequence }, 'multi', 40, 2);
  let project = freeze({ ...film, sequences: { ...film.sequences, [sequence.id]: sequence } }, true);
  const edit = (change: (cameras: Sequence) => void) => {
    // The cameras are changed in their own sequence only. `fitNestedClips` compares the two
    // projects and carries the change over to the film's clip.
    project = fitNestedClips(project, applyEdit(project, ({ sequences }) => { change(sequences[source.id]!); })!);
    const { angleCount, switches } = project.sequences[sequence.id]!.videoTracks[0]!.clips[0]!.multicam!;
    return [angleCount, ...switches.map(({ angle }) => angle)];
  };
  expect(edit((cameras) => addTracks(cameras, { video: 1 }))).toEqual([4, 0, 1, 2]);
  // A track below all others moves each camera up by one, so 0, 1 and 2 become 1, 2 and 3. The
  // tracks added above, one line earlier, changed only the count.
  expect(edit((cameras) => addTracks(cameras, { video: 1, videoPlacement: 'before-first' }))).toEqual([5, 1, 2, 3]);
  // Takes out the empty lowest track and the camera with number 2. The first camera is 0 again and
  // the last one becomes 1. The switch whose camera is gone goes to the one that took its place,
  // hence 1 twice.
  expect(edit((cameras) => deleteTracks(cameras, [cameras.videoTracks[0]!.id, cameras.videoTracks[2]!.id]))).toEqual([3, 0, 1, 1]);
});

test('a dissolve into a multi-camera clip fits the first camera that is left when that is flattened', () => {
  const { project, sequence: source } = cameras({ syncPoint: 'in-points' }, {}, {});
  const item = Object.values(project.items).find(({ sequenceId }) => sequenceId === source.id)!;
  const multi = clip('multi', 40, 80, { itemId: item.id, inPoint: 2 });
  enableMulticam(multi, 2);
  const context = { project, sequence: testTimeline({ V1: [clip('a', 0, 40), multi] }).sequence };
  const [track] = context.sequence.videoTracks;
  switchCameraAngle(context, 'multi', 45, 1);
  applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: track!.id, cutAt: 40, durationFrames: 30 });
  flattenMulticam(context, 'multi');
  // After flattening, the first camera lasts only from 40 to 45. Of the 30 frames asked for, 10
  // remain, and they end at the cut.
  expect(track!.transitions).toMatchObject([{ start: 30, duration: 10, cutAt: 40 }]);
});

test('music is heard in a scene whose videos are muted, and these are still silent', () => {
  const shot = { itemId: 'sea', linkId: 'shot' };
  const context = testTimeline({
    V1: [testClip(0, 50, { id: 'picture', ...shot })], A1: [testClip(0, 50, { id: 'waves', ...shot })], A2: [testClip(0, 50, { id: 'song', itemId: 'song' })],
  });
  // Muting the picture track silences the sound that is linked to its clips, here "waves",
  // although that lies on an unmuted sound track.
  context.sequence.videoTracks[0]!.muted = true;
  const { sequence } = nestClips(context, ['picture', 'song']);
  // The film hears the nested sequence, so its clip must not lie under the mute, which would take
  // the song away as well. Inside, the mute still holds for "waves" and only the song is left.
  // Items that the project does not know are listed by their id.
  expect([context.sequence, sequence].map((each) => heardClips(each).map(({ itemId }) => context.project.items[itemId!]?.kind ?? itemId))).toEqual([['sequence'], ['song']]);
});
