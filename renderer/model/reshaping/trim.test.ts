/*
 * Builds small timelines, runs one or more editing operations on them and checks where the clips,
 * transitions, markers and links end up. The operations change the sequence inside the context
 * they are given, so the tests read the outcome back from that same context, mostly through
 * layout, which writes a clip as start-end@inPoint in frames. Most tests assert exact strings, and
 * the numbers in a timeline are picked so that a limit, a gap or a link decides the outcome.
 * Operations that are chained in one test work on what the earlier ones left behind, so their
 * order matters. The EditResult they return is read for labels, removed clips and the warnings a
 * user would see.
 */
import { expect, test } from 'vitest';
import type { Clip } from '../../../src/core/model/clip';
import { createMarker } from '../../../src/core/model/clip';
import { evalParam, keysOf } from '../../../src/core/model/keyframes';
import { groupClips } from '../attributes/clipSwitches';
import { clearRange } from '../cutting/cutting';
import type { TrimKind, TrimSide } from '../cutting/edges';
import { trimLimit } from '../cutting/edges';
import { animated, newEffect } from '../effects/effects';
import { setOwnFades, SILENCE } from '../effects/fades';
import { linkedEdges } from '../inStep/linkedEdges';
import type { EditContext, EditResult } from '../timeline/edit';
import { expandSelection } from '../timeline/links';
import { clipAt, findClip } from '../timeline/lookup';
import { multicamAngleAt } from '../timeline/multicamAngles';
import type { TestClip } from '../timeline/testTimeline';
import { layout, testClip, testTimeline } from '../timeline/testTimeline';
import { applyTransition } from '../timeline/transitions';
import { addEdit, addEditAllTracks, addEditAt } from './addEdit';
import { insertFrameHoldSegment } from './frameHold';
import { nestClips } from './nesting';
import { closeGaps, deleteClips, extractInOut, liftInOut, rippleDeleteGap } from './removal';
import { slideClip, slipClip } from './slipAndSlide';
import { setClipSpeed } from './speed';
import { setSpeedKeyframe } from './timeRemapping';
import { asymmetricalTrim, trimClip, trimLinkedClips } from './trim';
import { extendEditToPlayhead, makeSplitEdit, trimEditToPlayhead } from './trimToPlayhead';

/**
 * Puts the id first and the fields after it, so tests can address clips by name. Two clips with
 * one id would make lookups by id ambiguous, which is why one test below renames its sounds after
 * building them.
 */
const clip = (id: string, start: number, end: number, fields: TestClip = {}) => testClip(start, end, { id, ...fields });
/**
 * Returns the label alone, while the trim itself stays in the context. Where nothing could be
 * trimmed the label is the bare 'Trim' instead of the name of the kind, and several tests use that
 * to see that an edit did not happen.
 */
const trim = (context: EditContext, clipId: string, side: TrimSide, delta: number, kind: TrimKind, rippleSyncLocked?: boolean) =>
  trimClip(context, { clipId, side, delta, kind, rippleSyncLocked }).label;

// The clip starts 10 frames behind its neighbour and has 20 frames of source before its in point.
// A normal trim to the left therefore stops at the gap, -10, while a ripple ignores the gap and
// stops at the source, -20. To the right, 200 - 20 - 50 leaves 130 frames. A clip of 50 frames can
// lose 49, since one must remain. Rolling gives 0 because no other clip touches either edge.
test.each<[TrimSide, TrimKind, number, number]>([
  ['in', 'normal', -30, -10], ['in', 'ripple', -30, -20], ['in', 'normal', 60, 49], ['out', 'normal', 500, 130],
  ['out', 'normal', -500, -49], ['in', 'rolling', -5, 0], ['out', 'rolling', 5, 0],
])('the %s edge, %s, by %i goes %i', (side, kind, delta, allowed) => {
  const { sequence } = testTimeline({ V1: [clip('prev', 60, 90), clip('a', 100, 150, { inPoint: 20, sourceDuration: 200 })] });
  const [track] = sequence.videoTracks;
  expect(trimLimit(track!, track!.clips[1]!, side, delta, kind)).toBe(allowed);
});

// The cut goes from 50 to 60 and then by -25 to 35, and the in point of the right clip follows it:
// 30 + 10 = 40, then 40 - 25 = 15. The dissolve stays centred, so its 20 frames start at 35 - 10 =
// 25.
test('a rolling trim keeps the cut closed and takes its transition along', () => {
  const context = testTimeline({ V1: [clip('a', 0, 50, { sourceDuration: 200 }), clip('b', 50, 100, { inPoint: 30 })] });
  const [track] = context.sequence.videoTracks;
  applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: track!.id, cutAt: 50, durationFrames: 20 });
  expect(trim(context, 'a', 'out', 10, 'rolling')).toBe('Rolling Trim');
  expect(layout(context, 'V1')).toEqual(['0-60@0', '60-100@40']);
  expect(trim(context, 'b', 'in', -25, 'rolling')).toBe('Rolling Trim');
  expect(layout(context, 'V1')).toEqual(['0-35@0', '35-100@15']);
  expect(track!.transitions).toMatchObject([{ cutAt: 35, start: 25, duration: 20 }]);
});

// The switch at 43 goes to the camera that is already on, so it is no visible change. It matters
// for the roll by +10: the cut then lies at 50, behind that switch, and the left piece has to show
// camera 0 up to there.
test.each([-10, 10])('an edit that was added where the camera changes rolls that change by %i', (delta) => {
  const switches = [[0, 0], [40, 1], [43, 1], [70, 2]].map(([time, angle]) => ({ time: time!, angle: angle! }));
  const context = testTimeline({ V1: [clip('cameras', 0, 100, { multicam: { angle: 0, angleCount: 3, switches } })] });
  const [track] = context.sequence.videoTracks;
  // Samples the camera at each of the 100 frames and keeps those where it differs from the frame
  // before. Frame 0 is listed too, since it is compared with undefined.
  const changes = () => Array.from({ length: 100 }, (_, frame) => multicamAngleAt(clipAt(track!, frame)!, frame)).flatMap((angle, at, all) => (angle === all[at - 1] ? [] : [at]));
  addEditAt(context, 40, track!.id);
  expect(changes()).toEqual([0, 40, 70]);
  trim(context, 'cameras', 'out', delta, 'rolling');
  expect(changes()).toEqual([0, 40 + delta, 70]);
});

// On A1 and A2 each sound is alone, so there is no cut on those tracks that could be rolled. The
// partner has to be found through the links and the common frame 50, whichever of the four clips
// is taken.
test.each<[string, TrimSide]>([['a', 'out'], ['b', 'in'], ['sound a', 'out'], ['sound b', 'in']])('a cut whose sounds lie on tracks of their own rolls with them, taken by clip %s', (clipId, side) => {
  const source = { inPoint: 100, sourceDuration: 400 };
  const [a, b] = [{ ...source, linkId: 'l' }, { ...source, linkId: 'm' }];
  const context = testTimeline({
    V1: [clip('a', 0, 50, a), clip('b', 50, 100, b)], A1: [clip('sound a', 0, 50, a)], A2: [clip('sound b', 50, 100, b)],
  });
  expect(trimLinkedClips(context, { clipId, side, delta: 10, kind: 'rolling' }).label).toBe('Rolling Trim');
  expect(['V1', 'A1', 'A2'].map((name) => layout(context, name))).toEqual([['0-60@100', '60-100@110'], ['0-60@100'], ['60-100@110']]);
  // From the cut at 60, the left shot can lose 59 frames at most, so -200 becomes -59 on all three
  // tracks. The right shot then starts at source frame 110 - 59 = 51.
  trimLinkedClips(context, { clipId, side, delta: -200, kind: 'rolling' });
  expect(['V1', 'A1', 'A2'].map((name) => layout(context, name))).toEqual([['0-1@100', '1-100@51'], ['0-1@100'], ['1-100@51']]);
});

// The sounds end before the cut, begin after it, or both, and both of their edges must move by the
// same delta so that the gap keeps its width. With 45, 55 and +10 the sounds become 0-55@100 and
// 65-100@115, around a picture cut at 60.
test.each<[end: number, start: number]>([[45, 50], [45, 55], [50, 55]])('a gap between the sounds of two shots, from %d to %d, goes with their cut', (end, start) => {
  const source = { inPoint: 100, sourceDuration: 400 };
  for (const [clipId, side] of [['a', 'out'], ['b', 'in'], ['sound a', 'out'], ['sound b', 'in']] as const) {
    for (const delta of [10, -10]) {
      const context = testTimeline({
        V1: [clip('a', 0, 50, { ...source, linkId: 'l' }), clip('b', 50, 100, { ...source, linkId: 'm' })],
        A1: [clip('sound a', 0, end, { ...source, linkId: 'l' }), clip('sound b', start, 100, { ...source, inPoint: 50 + start, linkId: 'm' })],
      });
      trimLinkedClips(context, { clipId, side, delta, kind: 'rolling' });
      expect(['V1', 'A1'].map((name) => layout(context, name))).toEqual([
        [`0-${50 + delta}@100`, `${50 + delta}-100@${100 + delta}`], [`0-${end + delta}@100`, `${start + delta}-100@${50 + start + delta}`],
      ]);
    }
  }
});

// The edit at 60 is made on the picture track alone, so the sound still runs to 100, where its
// shot ends. Shortening the piece before the cut must leave that end alone, even though picture
// and sound are linked. The two kinds differ in the picture: rolling moves the cut to 50, while
// normal leaves a gap from 50 to 60.
test.each<[TrimKind, string[]]>([['rolling', ['0-50@100', '50-100@150', '100-200@100']], ['normal', ['0-50@100', '60-100@160', '100-200@100']]])(
  'a sound that runs on below a cut picture ends where it did: %s', (kind, pictures) => {
    const source = { inPoint: 100, sourceDuration: 400 };
    const context = testTimeline({
      V1: [clip('a', 0, 100, { ...source, linkId: 'l' }), clip('b', 100, 200, { ...source, linkId: 'm' })],
      A1: [clip('sound a', 0, 100, { ...source, linkId: 'l' }), clip('sound b', 100, 200, { ...source, linkId: 'm' })],
    });
    addEditAt(context, 60, context.sequence.videoTracks[0]!.id);
    trimLinkedClips(context, { clipId: 'a', side: 'out', delta: -10, kind });
    expect(['V1', 'A1'].map((name) => layout(context, name))).toEqual([pictures, ['0-100@100', '100-200@100']]);
  },
);

// The sound reaches 12 frames beyond its picture, into a shot of just 15 frames. It is still taken
// as the sound of this edge and keeps its overhang: 100 becomes 90 and 112 becomes 102.
test('a sound that reaches over its cut into a short shot is trimmed with its picture', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100, { linkId: 'l' }), clip('b', 100, 115)], A1: [clip('sound a', 0, 112, { linkId: 'l' })] });
  trimLinkedClips(context, { clipId: 'a', side: 'out', delta: -10, kind: 'normal' });
  expect(['V1', 'A1'].map((name) => layout(context, name))).toEqual([['0-90@0', '100-115@0'], ['0-102@0']]);
});

test.each<[string, TrimSide | 'whole']>([['a', 'out'], ['b', 'in'], ['sound a', 'out'], ['tone', 'in'], ['sound b', 'in'], ['b', 'whole']])(
  'room tone between the sounds of two shots goes with their cut, however short its file is: taken by %s, %s', (clipId, side) => {
    const source = { inPoint: 100, sourceDuration: 400 };
    const context = testTimeline({
      V1: [clip('a', 0, 50, { ...source, linkId: 'l' }), clip('b', 50, 100, { ...source, linkId: 'm' })],
      A1: [
        clip('sound a', 0, 45, { ...source, linkId: 'l' }), clip('tone', 45, 55, { sourceDuration: 10 }),
        clip('sound b', 55, 100, { ...source, inPoint: 105, linkId: 'm' }),
      ],
    });
    if (side === 'whole') slideClip(context, clipId, -20);
    else trimLinkedClips(context, { clipId, side, delta: -20, kind: 'rolling' });
    const [shot, sound] = side === 'whole' ? ['30-80@100', '35-80@105'] : ['30-100@80', '35-100@85'];
    expect(['V1', 'A1'].map((name) => layout(context, name))).toEqual([['0-30@100', shot], ['0-25@100', '25-35@0', sound]]);
  },
);

/** A shot of an interview that a cutaway parts from 40 to 60, and the next one. Its sound may come from a recorder. */
function partedByCutaway(heard = 'talk') {
  // The in point is always 100 + start, so both pieces and the sound show source frame 100 + t at
  // timeline frame t. Any edit that breaks this relation between picture and sound puts the lips
  // out of step. All three share one link, while the cutaway has none. With another value for
  // heard, the sound no longer shares its itemId with the pictures, so the link has to be enough.
  const take = (id: string, start: number, end: number, linkId: string) => clip(id, start, end, { itemId: 'talk', inPoint: 100 + start, sourceDuration: 900, linkId });
  const next = { itemId: 'talk', inPoint: 300, sourceDuration: 900, linkId: 'next' };
  return testTimeline({
    V1: [take('piece', 0, 40, 'l'), clip('over', 40, 60), take('later piece', 60, 100, 'l'), clip('next', 100, 200, next)],
    A1: [{ ...take('sound', 0, 100, 'l'), itemId: heard, kind: 'audio' }, clip('next sound', 100, 200, { ...next, kind: 'audio' })],
  });
}

// A frame that leaves a picture must leave the sound at the same place. Ten frames off the end of
// 'piece' remove source 130 to 140 from the sound: 0-30@100 is followed by 30-90@140, which
// reaches source 160 at frame 50, just where the later piece now starts. Making 'piece' longer is
// refused with one warning and nothing moves.
test.each<[string, TrimSide, number, string[], string[], number?]>([
  ['later piece', 'out', -10, ['0-40@100', '40-60@0', '60-90@160', '90-190@300'], ['0-90@100', '90-190@300']],
  ['later piece', 'out', 10, ['0-40@100', '40-60@0', '60-110@160', '110-210@300'], ['0-110@100', '110-210@300']],
  ['later piece', 'in', 10, ['0-40@100', '40-60@0', '60-90@170', '90-190@300'], ['0-60@100', '60-90@170', '90-190@300']],
  ['sound', 'out', -10, ['0-40@100', '40-60@0', '60-90@160', '90-190@300'], ['0-90@100', '90-190@300']],
  ['piece', 'out', -10, ['0-30@100', '30-50@0', '50-90@160', '90-190@300'], ['0-30@100', '30-90@140', '90-190@300']],
  ['piece', 'out', 10, ['0-40@100', '40-60@0', '60-100@160', '100-200@300'], ['0-100@100', '100-200@300'], 1],
])('lips stay in step when a shot with a cutaway in it is trimmed with a ripple: %s, its %s by %d', (clipId, side, delta, pictures, sounds, warned) => {
  const context = partedByCutaway();
  const { warnings } = trimLinkedClips(context, { clipId, side, delta, kind: 'ripple' });
  expect([layout(context, 'V1'), layout(context, 'A1'), warnings?.length]).toEqual([pictures, sounds, warned]);
});

// Whichever part is taken, both pictures and the one sound get the same 10 frames: 100 becomes 110
// and 160 becomes 170. The cutaway and the next shot keep their source. The second argument of
// expect names the case in a failure, since the loop runs two of them in one test.
test.each(['piece', 'later piece', 'sound'])('a shot that a cutaway parts slips as a whole, with its sound: taken by its %s', (clipId) => {
  for (const heard of ['talk', 'recorder']) {
    const context = partedByCutaway(heard);
    slipClip(context, clipId, 10);
    expect(['V1', 'A1'].map((name) => layout(context, name)), heard)
      .toEqual([['0-40@110', '40-60@0', '60-100@170', '100-200@300'], ['0-100@110', '100-200@300']]);
  }
});

// Each of these edits would pull or push the later piece, while the sound below runs through
// without a cut. The piece therefore stays at 60-100@160, the sound keeps its full length, and
// exactly one warning is returned.
test.each<[string, (context: EditContext) => EditResult, string?]>([
  ['cutaway is deleted', (context) => deleteClips(context, ['over'], true), 'The sound below goes on'],
  ['cutaway is trimmed to the playhead', (context) => trimEditToPlayhead(context, 'next'), 'The sound below goes on'],
  ['cutaway plays faster', (context) => setClipSpeed(context, ['over'], { speed: 2, rippleTrailing: true })],
  ['cutaway stands still', (context) => insertFrameHoldSegment(context, 'over', 10)],
  ['gap of a cutaway is closed', (context) => {
    // The first delete works without a ripple and leaves a hole from 40 to 60. Frame 50 then
    // points into that hole, so that it is the gap being closed, not the deletion, that has to
    // give the warning.
    deleteClips(context, ['over'], false);
    return rippleDeleteGap(context, context.sequence.videoTracks[0]!.id, 50);
  }, 'The sound below goes on'],
])('an interview goes on in step, and one is told why, when a %s, though nothing follows its sound', (_, edit, reason = '') => {
  const context = partedByCutaway();
  // Without the next shot nothing is left behind the sound that could hold a ripple back, so the
  // refusal has to come from the sound's own link to the later piece.
  deleteClips(context, ['next', 'next sound'], false);
  context.sequence.playhead = 50;
  expect(edit(context).warnings).toEqual([expect.stringContaining(reason)]);
  expect([layout(context, 'V1').at(-1), layout(context, 'A1')]).toEqual(['60-100@160', ['0-100@100']]);
});

test.each(['talk', 'recorder'])('behind a cutaway, two cuts take a passage out of an interview, with its sound from the %s', (heard) => {
  const context = partedByCutaway(heard);
  for (const frame of [70, 80]) addEditAllTracks(context, frame);
  const passage = clipAt(context.sequence.videoTracks[0]!, 70)!;
  expect(deleteClips(context, expandSelection(context.sequence, [passage.id]), true).warnings).toBeUndefined();
  expect([layout(context, 'V1'), layout(context, 'A1')])
    .toEqual([['0-40@100', '40-60@0', '60-70@160', '70-90@180', '90-190@300'], ['0-70@100', '70-90@180', '90-190@300']]);
});

// Deleting the group of the first piece takes the first 40 frames of the sound with it, not the
// whole clip. The rest is 0-60@140 after the ripple and reaches source 160 at frame 20, where the
// later piece then begins.
test('what is heard below a later piece stays with that, also where the first piece and the sound were grouped', () => {
  const context = partedByCutaway();
  const group = expandSelection(context.sequence, ['piece']);
  for (const id of group) findClip(context.sequence, id)!.groupId = 'group';
  deleteClips(context, expandSelection(context.sequence, ['piece']), true);
  // Two clips mean that the later piece still brings its sound along, though the sound's earlier
  // part was deleted as a member of a group.
  expect(expandSelection(context.sequence, ['later piece'])).toHaveLength(2);
  expect(layout(context, 'A1')).toEqual(['0-60@140', '60-160@300']);
});

// The cutaway has no link to the shot, yet it moves by the same 10 frames, since it lies between
// the two pieces. The next shot and its sound give up 10 frames at their head, 300 becoming 310,
// and a gap is left before frame 10.
test.each(['piece', 'later piece', 'sound'])('a shot that a cutaway parts slides as a whole, with its sound: taken by its %s', (clipId) => {
  const context = partedByCutaway();
  slideClip(context, clipId, 10);
  expect(['V1', 'A1'].map((name) => layout(context, name)))
    .toEqual([['10-50@100', '50-70@0', '70-110@160', '110-200@310'], ['10-110@100', '110-200@310']]);
});

// Deleting the first piece takes source 100 to 140 out of the sound, and what is heard below the
// cutaway stays. Deleting the later piece without a ripple leaves the sound whole, since the first
// piece still owns it. With a ripple the sound is cut at 60, so that the next shot can move up to
// there.
test.each<[string, boolean, string[], string[]]>([
  ['piece', false, ['40-60@0', '60-100@160', '100-200@300'], ['40-100@140', '100-200@300']],
  ['piece', true, ['0-20@0', '20-60@160', '60-160@300'], ['0-60@140', '60-160@300']],
  ['later piece', false, ['0-40@100', '40-60@0', '100-200@300'], ['0-100@100', '100-200@300']],
  ['later piece', true, ['0-40@100', '40-60@0', '60-160@300'], ['0-60@100', '60-160@300']],
])('who deletes the %s of a shot that a cutaway parts leaves the others their sound, also with a ripple: %s', (clipId, ripple, pictures, sounds) => {
  for (const heard of ['talk', 'recorder']) {
    const context = partedByCutaway(heard);
    deleteClips(context, expandSelection(context.sequence, [clipId]), ripple);
    expect(['V1', 'A1'].map((name) => layout(context, name)), heard).toEqual([pictures, sounds]);
    const last = expandSelection(context.sequence, ['later piece']);
    // After the first piece is gone, the later one still finds its sound, which makes two. Where
    // the later piece itself was deleted, its id comes back alone, as nothing in the sequence is
    // linked to it any more.
    expect(last, heard).toHaveLength(clipId === 'piece' ? 2 : 1);
  }
});

// With the cutaway gone as well, the words below it have no picture left over them, so they go
// too. For 'piece' that is source 100 to 160, and the sound goes on with 0-40@160. Grouping the
// two clips first must not change the outcome.
test.each<[string, string[], string[]]>([
  ['piece', ['0-40@160', '40-140@300'], ['0-40@160', '40-140@300']],
  ['later piece', ['0-40@100', '40-140@300'], ['0-40@100', '40-140@300']],
])('with the %s of a shot and the cutaway beside it goes all that is said there, also when they were grouped', (clipId, pictures, sounds) => {
  for (const isGrouped of [false, true]) {
    const context = partedByCutaway();
    if (isGrouped) groupClips(context, [clipId, 'over']);
    deleteClips(context, expandSelection(context.sequence, [clipId, 'over']), true);
    expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([pictures, sounds]);
  }
});

// One picture alone is handed over, and the sound is split so that just its part below that
// picture is sped up. For 'piece' the sound takes 0-20 at double speed and then goes on from
// source 140 at its old speed, which brings it to 160 at frame 40, in step with the later piece.
test.each<[string, string[], string[]]>([
  ['piece', ['0-20@100', '20-40@0', '40-80@160', '80-180@300'], ['0-20@100', '20-80@140', '80-180@300']],
  ['later piece', ['0-40@100', '40-60@0', '60-80@160', '80-180@300'], ['0-60@100', '60-80@160', '80-180@300']],
])('who lets the %s of a shot that a cutaway parts play faster hears it faster, too, and the others as they were', (clipId, pictures, sounds) => {
  const context = partedByCutaway();
  setClipSpeed(context, [clipId], { speed: 2, rippleTrailing: true });
  expect(['V1', 'A1'].map((name) => layout(context, name))).toEqual([pictures, sounds]);
});

// If the cutaway is not chosen it keeps its 20 frames, so the words below it play at their old
// speed: 20-40@140 reaches source 160 exactly when the later piece begins. If it is chosen it
// shrinks to 10 frames, and the sound runs through at double speed: 30 frames from 140 reach
// source 200.
test('an interview that plays faster with all its pieces goes on without a pause below its cutaway, chosen or not', () => {
  const faster = (ids: string[]) => {
    const context = partedByCutaway();
    setClipSpeed(context, ids, { speed: 2, rippleTrailing: true });
    return [layout(context, 'V1'), layout(context, 'A1')];
  };
  expect(faster(['piece', 'sound', 'later piece'])).toEqual([['0-20@100', '20-40@0', '40-60@160', '60-160@300'], ['0-20@100', '20-40@140', '40-60@160', '60-160@300']]);
  expect(faster(['piece', 'over', 'later piece', 'sound'])).toEqual([['0-20@100', '20-30@0', '30-50@160', '50-150@300'], ['0-20@100', '20-50@140', '50-150@300']]);
});

// Turning targeting off on the audio tracks makes the lift take the first picture only, from 0 to
// 40. The sound keeps its full length, and the later piece must still select it.
test.each(['talk', 'recorder'])('an interview whose first piece gives way to another picture stays linked to its sound, from %s', (heard) => {
  const context = partedByCutaway(heard);
  Object.assign(context.sequence, { inPoint: 0, outPoint: 40 });
  for (const track of context.sequence.audioTracks) track.targeted = false;
  liftInOut(context);
  expect(expandSelection(context.sequence, ['later piece'])).toEqual(['later piece', 'sound']);
});

// Both shots cover the same frames, so time alone cannot tell which sound belongs to which
// picture. Cutting out 50 to 60 makes two pieces of each sound, and both must keep the linkId they
// had, or a later selection would bring the wrong picture.
test('where a noise is taken out of the sounds of two shots that are seen at once, each still goes with its own picture', () => {
  const shots = ['one', 'other'].map((linkId) => ['picture', 'sound'].map((part) => clip(`${linkId} ${part}`, 0, 100, { linkId, kind: part === 'sound' ? 'audio' : 'video' })));
  const [[picture, sound], [otherPicture, otherSound]] = shots as [[Clip, Clip], [Clip, Clip]];
  const context = testTimeline({ V1: [picture], V2: [otherPicture], A1: [sound], A2: [otherSound] });
  Object.assign(context.sequence, { inPoint: 50, outPoint: 60 });
  for (const track of context.sequence.videoTracks) track.targeted = false;
  for (const track of context.sequence.audioTracks) track.targeted = true;
  liftInOut(context);
  expect(context.sequence.audioTracks.map(({ clips }) => clips.map(({ linkId }) => linkId))).toEqual([['one', 'one'], ['other', 'other']]);
});

// The nested sequence gets only the part of the sound that lies below the chosen piece, and its
// clip starts at source 0. The rest of the sound stays outside with its old source: 40-100@140
// after the first piece, or 0-60@100 before the later one.
test.each([['piece', '0-40@0', ['0-40@0', '40-100@140']], ['later piece', '60-100@0', ['0-60@100', '60-100@0']]])(
  'the %s of a shot that a cutaway parts is nested with its own words', (clipId, picture, sounds) => {
    const context = partedByCutaway();
    nestClips(context, expandSelection(context.sequence, [clipId]));
    expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([expect.arrayContaining([picture]), [...sounds, '100-200@300']]);
  });

test('an interview with two microphones, of which one was cut below a cutaway, slips as a whole', () => {
  const context = partedByCutaway();
  const { videoTracks: [picture], audioTracks } = context.sequence;
  // The second track is a copy with an id of its own, and its clip gets a new id as well but keeps
  // the linkId. That makes it another sound of the same shot.
  const [first, second] = [audioTracks[0]!, { ...audioTracks[0]!, id: 'second', clips: [{ ...audioTracks[0]!.clips[0]!, id: 'other microphone' }] }];
  audioTracks.push(second);
  addEdit(context, 50, [first.id]);
  slipClip(context, 'other microphone', 10);
  expect([picture, second].map((track) => track!.clips.filter(({ itemId, start }) => itemId && start < 100).map(({ inPoint }) => inPoint))).toEqual([[110, 170], [110]]);
});

// The sound has a cut of its own at 20, which no picture shares. Without a ripple, deleting the
// later piece must not be taken as deleting the second piece of sound, which also runs below the
// first picture from 20 to 40. Both pieces of sound stay.
test('where only the sound of an interview was cut, who deletes a later piece leaves the earlier one all that it says', () => {
  for (const heard of ['talk', 'recorder']) {
    const context = partedByCutaway(heard);
    addEdit(context, 20, [context.sequence.audioTracks[0]!.id]);
    deleteClips(context, expandSelection(context.sequence, ['later piece']), false);
    expect(layout(context, 'A1').slice(0, 2), heard).toEqual(['0-20@100', '20-100@120']);
  }
});

// The picture already has a cut at frame 40, so nothing moves there, while an edge of the long
// sound is brought to the playhead. Sound and picture then no longer match, and the warning says
// so.
test('who extends the sound of an interview alone, since its picture has a cut at the playhead, is told', () => {
  const context = partedByCutaway();
  context.sequence.playhead = 40;
  expect(extendEditToPlayhead(context).warnings).toEqual([expect.stringContaining('was trimmed, too')]);
});

// The later piece is 40 frames long and can lose 39, though its sound could lose 99. The smaller
// limit counts for both tracks: the cut stops at 61, and the next shot starts at source 300 - 39 =
// 261 in picture and sound.
test('the end of a shot that a cutaway parts rolls with its sound, as far as both can go', () => {
  const context = partedByCutaway();
  trimLinkedClips(context, { clipId: 'later piece', side: 'out', delta: -70, kind: 'rolling' });
  expect(['V1', 'A1'].map((name) => layout(context, name)))
    .toEqual([['0-40@100', '40-60@0', '60-61@160', '61-200@261'], ['0-61@100', '61-200@261']]);
});

test.each<[number, 'next' | 'previous', string[], string[]]>([
  [20, 'next', ['0-20@100', '20-40@0', '40-80@160', '80-180@300'], ['0-20@100', '20-80@140', '80-180@300']],
  [80, 'next', ['0-40@100', '40-60@0', '60-80@160', '80-180@300'], ['0-80@100', '80-180@300']],
  [60, 'next', ['0-40@100', '40-60@0', '60-160@300'], ['0-60@100', '60-160@300']],
  [80, 'previous', ['0-40@100', '40-60@0', '60-80@180', '80-180@300'], ['0-60@100', '60-80@180', '80-180@300']],
])('lips stay in step when a shot with a cutaway in it is trimmed to the playhead at %d, its %s edit', (playhead, which, pictures, sounds) => {
  const context = partedByCutaway();
  context.sequence.playhead = playhead;
  const { warnings } = trimEditToPlayhead(context, which);
  expect([layout(context, 'V1'), layout(context, 'A1'), warnings]).toEqual([pictures, sounds, undefined]);
});

test('the last words of an interview are shortened before a cutaway that lies over its end', () => {
  for (const edit of [(context: EditContext) => trimEditToPlayhead(context, 'next'), (context: EditContext) => trimLinkedClips(context, { clipId: 'later piece', side: 'out', delta: -10, kind: 'ripple' })]) {
    const context = partedByCutaway();
    const [track] = context.sequence.videoTracks;
    // Shortening the piece to 30 frames makes room from 90 to 100 for another cutaway, so the
    // sound of the interview outlasts its last picture by these 10 frames.
    findClip(context.sequence, 'later piece')!.duration = 30;
    // Index 3 puts the new clip between the later piece and the next shot, which keeps the clips
    // of the track in order of time.
    track!.clips.splice(3, 0, clip('last', 90, 100));
    context.sequence.playhead = 80;
    expect(edit(context).warnings).toBeUndefined();
    // What is lost are the words below the removed pictures, source 180 to 190. The last 10 frames
    // from source 190 stay below the cutaway, and the next shot follows at 90 on both tracks.
    expect([layout(context, 'V1').slice(2), layout(context, 'A1')]).toEqual([['60-80@160', '80-90@0', '90-190@300'], ['0-80@100', '80-90@190', '90-190@300']]);
  }
});

// The cut of the sounds lies 20 frames into the cutaway and has to stay there. With 'next' at 60,
// source 160 to 180 is taken out of sound a, its last 20 frames move to 60-80@180, and the sounds
// then change at 80, again 20 frames behind the start of the cutaway at 60.
test.each<['next' | 'previous', number, string[], string[]]>([
  ['next', 60, ['0-60@100', '60-100@100', '100-180@120'], ['0-60@100', '60-80@180', '80-180@100']],
  ['previous', 140, ['0-80@100', '80-120@100', '120-180@140'], ['0-100@100', '100-120@100', '120-180@140']],
])('what is said below a cutaway stays when the shot beside it is trimmed to the playhead: %s at %d', (which, playhead, pictures, sounds) => {
  const context = cutBelowCutaway();
  context.sequence.playhead = playhead;
  trimEditToPlayhead(context, which);
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([pictures, sounds]);
  // A second, fresh timeline repeats the edit with the ripple tool: 20 frames off the end of a, or
  // off the head of b. Both ways must give the same layout, so a change to one of them has to be
  // made to the other as well.
  const [byTool, clipId, side] = [cutBelowCutaway(), ...which === 'next' ? ['a', 'out'] as const : ['b', 'in'] as const];
  trimLinkedClips(byTool, { clipId, side, delta: which === 'next' ? -20 : 20, kind: 'ripple' });
  expect([layout(byTool, 'V1'), layout(byTool, 'A1')], 'by the ripple tool').toEqual([pictures, sounds]);
});

// In a reversed clip the in point is the lowest source frame, which is seen at the clip's end. The
// piece from 0 to 40 therefore has in point 260 and the later one 200, and it is 300 - end that
// keeps the pieces and the sound in step. The slip adds 10 to all three.
test('a reversed shot that a cutaway parts slips as a whole, too', () => {
  const take = (id: string, start: number, end: number) => clip(id, start, end, { itemId: 'talk', inPoint: 300 - end, sourceDuration: 900, linkId: 'l', reverse: true });
  const context = testTimeline({ V1: [take('piece', 0, 40), clip('over', 40, 60), take('later piece', 60, 100)], A1: [take('sound', 0, 100)] });
  slipClip(context, 'sound', 10);
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['0-40@270', '40-60@0', '60-100@210'], ['0-100@210']]);
});

/** Two shots of an interview, and a shot over their cut from 80 to 120. Their sounds lie on one track, or on two. */
const cutBelowCutaway = (second = 'A1') => {
  const source = { inPoint: 100, sourceDuration: 400 };
  const sounds = [clip('sound a', 0, 100, { ...source, linkId: 'l' }), clip('sound b', 100, 200, { ...source, linkId: 'm' })];
  return testTimeline({
    V1: [clip('a', 0, 80, { ...source, linkId: 'l' }), clip('over', 80, 120, source), clip('b', 120, 200, { ...source, inPoint: 120, linkId: 'm' })],
    ...(second === 'A1' ? { A1: sounds } : { A1: [sounds[0]!], [second]: [sounds[1]!] }),
  });
};

// The nearest cuts on the two tracks are 20 frames apart and belong to different clips, because
// the cutaway lies on one side of each picture cut. Rolling the picture takes 10 frames from a and
// gives them to the cutaway or to b, and the sounds stay. Rolling the sounds leaves the pictures.
test.each<[string, TrimSide, string[], string[]]>([
  ['a', 'out', ['0-70@100', '70-120@90', '120-200@120'], ['0-100@100', '100-200@100']],
  ['b', 'in', ['0-80@100', '80-110@100', '110-200@110'], ['0-100@100', '100-200@100']],
  ['sound a', 'out', ['0-80@100', '80-120@100', '120-200@120'], ['0-90@100', '90-200@90']],
])('a cutaway and the cut of the sounds below it roll each by itself: %s', (clipId, side, pictures, sounds) => {
  const context = cutBelowCutaway();
  trimLinkedClips(context, { clipId, side, delta: -10, kind: 'rolling' });
  expect(['V1', 'A1'].map((name) => layout(context, name))).toEqual([pictures, sounds]);
});

// Both shots grow by 20 frames into the hole from 80 to 120 and meet at 100, where their sounds
// already change. The sounds are linked to these pictures but must not grow along, since they
// would then run into each other and past what the pictures show.
test('where a cutaway over a cut was deleted, both pictures fill the hole above the sounds that they have there already', () => {
  const context = cutBelowCutaway();
  deleteClips(context, ['over'], false);
  trimLinkedClips(context, { clipId: 'a', side: 'out', delta: 20, kind: 'normal' });
  trimLinkedClips(context, { clipId: 'b', side: 'in', delta: -20, kind: 'normal' });
  expect(['V1', 'A1'].map((name) => layout(context, name))).toEqual([['0-100@100', '100-200@100'], ['0-100@100', '100-200@100']]);
});

// Here neither sound touches another on its own track, so both would be free to move. They still
// stay, because their ends at 100 do not belong to the cut at 80.
test('a cutaway rolls without the sounds below it where those lie on two tracks, too', () => {
  const context = cutBelowCutaway('A2');
  trimLinkedClips(context, { clipId: 'a', side: 'out', delta: -10, kind: 'rolling' });
  expect(['V1', 'A1', 'A2'].map((name) => layout(context, name))).toEqual([['0-70@100', '70-120@90', '120-200@120'], ['0-100@100'], ['100-200@100']]);
});

// The head of a reversed clip shows its highest source frames, so taking 5 frames off there leaves
// the in point at 100. Its end shows the lowest ones: 5 more frames at rate 2 need 10 frames of
// source, and the in point drops to 90.
test('trimmed reversed clips take their source from the other end', () => {
  const context = testTimeline({ V1: [clip('a', 0, 50, { inPoint: 100, rate: 2, reverse: true })] });
  trim(context, 'a', 'in', 5, 'normal');
  expect(layout(context, 'V1')).toEqual(['5-50@100']);
  trim(context, 'a', 'out', 5, 'normal');
  expect(layout(context, 'V1')).toEqual(['5-55@90']);
});

// On A1 the second clip can move left by 4 frames before it meets the first, so all of the ripple
// is cut from 10 to 4. The track without sync lock stays where it is and would not hold the others
// back either.
test('a ripple trim moves the sync-locked tracks by the same amount, as far as all have room', () => {
  const timeline = () => testTimeline({
    V1: [clip('a', 0, 100), clip('b', 100, 150)], V2: [clip('free', 120, 130)], A1: [clip('x', 0, 100), clip('y', 104, 150)], A2: [clip('z', 104, 120)],
  });
  const context = timeline();
  context.sequence.audioTracks[1]!.syncLock = false;
  expect(trim(context, 'a', 'out', -10, 'ripple')).toBe('Ripple Trim');
  expect(['V1', 'V2', 'A1', 'A2'].map((name) => layout(context, name).at(-1))).toEqual(['96-146@0', '116-126@0', '100-146@0', '104-120@0']);
  // With rippleSyncLocked set to false the ripple stays on its own track. The film closes by 10
  // frames, and A1 keeps its clips and its gap.
  const alone = timeline();
  trim(alone, 'a', 'in', 10, 'ripple', false);
  expect([layout(alone, 'V1'), layout(alone, 'A1')]).toEqual([['0-90@10', '90-140@0'], ['0-100@0', '104-150@0']]);
});

// A2 has a gap of 3 frames and A1 one of 30, so the trim by 10 ends after 3 and the warning names
// A2.
test('a ripple that goes no further says which track is in the way', () => {
  const music = [clip('music', 0, 80), clip('more', 83, 200)];
  const context = testTimeline({ V1: [clip('a', 0, 50), clip('b', 50, 100)], A1: [clip('hum', 0, 30), clip('birds', 60, 90)], A2: music });
  const shorten = () => trimLinkedClips(context, { clipId: 'a', side: 'out', delta: -10, kind: 'ripple' });
  expect(shorten().warnings).toEqual(['Clips on A2 are in the way. Make room there, or trim with the Selection Tool.']);
  expect(['V1', 'A1', 'A2'].map((name) => layout(context, name))).toEqual([['0-47@0', '47-97@0'], ['0-30@0', '57-87@0'], ['0-80@0', '80-197@0']]);
  // Shortening the music by 10 frames opens the gap that was missing, so the same ripple now runs
  // without a warning.
  trimLinkedClips(context, { clipId: 'music', side: 'out', delta: -10, kind: 'normal' });
  expect(shorten().warnings).toBeUndefined();
});

// The music begins at frame 0 together with the trimmed clip. It neither moves nor loses its head,
// whereas everything that starts later comes 10 frames forward, including the next piece of music,
// which has a gap of 40 frames before it.
test('a ripple shortens the first clip at its head under music that begins with it, and titles stay over their pictures', () => {
  const context = testTimeline({
    V1: [clip('a', 0, 100), clip('b', 100, 150)], V2: [clip('title', 120, 130)], A2: [clip('music', 0, 500), clip('next', 540, 600)],
  });
  expect(trim(context, 'a', 'in', 10, 'ripple')).toBe('Ripple Trim');
  expect(['V1', 'V2', 'A2'].map((name) => layout(context, name))).toEqual([['0-90@10', '90-140@0'], ['110-120@0'], ['0-500@0', '530-590@0']]);
});

// Thirty frames go from the head of b, and both the name and the credits come 30 frames forward
// with the pictures they were placed over or behind. The name moves although the cutaway on V2
// covers both the cut and the name's first frames.
test('a name over a cutaway’s end follows a ripple, as credits behind the last picture do', () => {
  const trimmed = (title: Clip) => {
    const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 300)], V2: [clip('cutaway', 80, 145)], V3: [title] });
    const { warnings } = trimLinkedClips(context, { clipId: 'b', side: 'in', delta: 30, kind: 'ripple' });
    return [layout(context, 'V1').at(-1), layout(context, 'V3')[0], warnings?.length];
  };
  expect(trimmed(clip('name', 140, 190))).toEqual(['170-270@0', '110-160@0', undefined]);
  expect(trimmed(clip('credits', 300, 400))).toEqual(['170-270@0', '270-370@0', undefined]);
});

test('linked clips are ripple trimmed as one, and others follow once', () => {
  const context = testTimeline({
    V1: [clip('a', 0, 100, { linkId: 'l' }), clip('b', 100, 200, { linkId: 'm' })],
    V2: [clip('title', 120, 140)],
    A1: [clip('c', 0, 110, { linkId: 'l' }), clip('d', 110, 200, { linkId: 'm' })],
  });
  // trimClip handles the one clip it is given. The ripple would also have to move b together with
  // its linked sound d, and d touches c, which is not trimmed here. No frame can be taken, and the
  // bare 'Trim' shows it.
  expect(trim(context, 'a', 'out', -10, 'ripple')).toBe('Trim');
  // With both linked edges trimmed at once, c makes room for d, and the ripple goes through. The
  // title comes forward by 10, not by 10 for each trimmed edge.
  asymmetricalTrim(context, linkedEdges(context.sequence, { clipId: 'a', side: 'out' }), -10, 'ripple');
  expect(layout(context, 'V1')).toEqual(['0-90@0', '90-190@0']);
  expect(layout(context, 'A1')).toEqual(['0-100@0', '100-190@0']);
  expect(layout(context, 'V2')).toEqual(['110-130@0']);
  // Here two neighbouring shots and their sounds grow together. The second one moves by 5 and
  // grows by 5, so 90-190 becomes 95-200. The title lies over the second shot and moves by the 5
  // frames of the first shot alone.
  const all = ['a', 'b'].flatMap((clipId) => linkedEdges(context.sequence, { clipId, side: 'out' }));
  asymmetricalTrim(context, all, 5, 'ripple');
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['0-95@0', '95-200@0'], ['0-105@0', '105-200@0']]);
  expect(layout(context, 'V2')).toEqual(['115-135@0']);
});

// Both the title and the shot below it would ripple by the delta, and adding the two up would move
// the rest by 10. The later title moves by 5 once. The trimmed title itself still begins at 50,
// also when frames are taken from or given to its head.
test.each([
  ['out', 5, ['0-105@20', '105-205@0'], ['50-85@0', '125-145@0']], ['out', -5, ['0-95@20', '95-195@0'], ['50-75@0', '115-135@0']],
  ['in', 5, ['0-95@25', '95-195@0'], ['50-75@5', '115-135@0']], ['in', -5, ['0-105@15', '105-205@0'], ['50-85@0', '125-145@0']],
] as const)('the film moves once when a shot is ripple trimmed together with a title over it: %s by %d', (side, delta, pictures, titles) => {
  const context = testTimeline({ V1: [clip('a', 0, 100, { inPoint: 20 }), clip('b', 100, 200)], V2: [clip('title', 50, 80), clip('later', 120, 140)] });
  asymmetricalTrim(context, ['title', 'a'].map((clipId) => ({ clipId, side })), delta, 'ripple');
  expect([layout(context, 'V1'), layout(context, 'V2')]).toEqual([pictures, titles]);
});

// After the trim, clip b has 12 frames left for two transitions of 40. They share it without
// overlapping: the first runs from 80 to 104, the second from 104 to 112.
test('a transition stays touching its cut and inside its clips, or goes with the cut', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200)] });
  const [track] = context.sequence.videoTracks;
  const dissolve = (cutAt: number) =>
    applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: track!.id, cutAt, durationFrames: 40 });
  dissolve(100);
  dissolve(200);
  trim(context, 'b', 'out', -88, 'normal');
  expect(track!.transitions).toMatchObject([{ cutAt: 100, start: 80, duration: 24 }, { cutAt: 112, start: 104, duration: 8 }]);
  deleteClips(context, ['b'], false);
  // With nothing behind the cut any more, the dissolve keeps its 24 frames but is moved so that it
  // ends at 100, inside the clip that remains. It disappears when that clip goes too.
  expect(track!.transitions).toMatchObject([{ cutAt: 100, start: 76, duration: 24 }]);
  deleteClips(context, ['a'], false);
  expect(track!.transitions).toEqual([]);
});

// The source is 20 + 80 * rate frames long and the clip uses 50 * rate of them. At rate 1 the in
// point can reach 100 - 50 = 50, at rate 2 it can reach 180 - 100 = 80, so a slip by 100 stops
// there.
test('slip changes the source, slide the neighbours', () => {
  const slipped = (rate: number) => {
    const context = testTimeline({ V1: [clip('a', 0, 50, { inPoint: 20, rate, sourceDuration: 20 + 80 * rate })] });
    slipClip(context, 'a', 100);
    return layout(context, 'V1')[0];
  };
  expect([slipped(1), slipped(2)]).toEqual(['0-50@50', '0-50@80']);
  // A slide is limited by the neighbour that gets shorter, which must keep one frame: clip a
  // allows -19 and clip c +9. The slid clip keeps its 30 frames and its source, and the gap that
  // would open behind it is filled by the other neighbour.
  const slid = (delta: number) => {
    const context = testTimeline({ V1: [clip('a', 0, 20), clip('b', 20, 50), clip('c', 50, 60)] });
    slideClip(context, 'b', delta);
    return layout(context, 'V1');
  };
  expect([slid(-50), slid(50)]).toEqual([['0-1@0', '1-31@0', '31-60@0'], ['0-29@0', '29-59@0', '59-60@9']]);
});

// The sound of the slid shot lies on A2, those of its neighbours on A1, so they have to be found
// through their links. The sound of a ends 5 frames before the cut and still does afterwards, at
// 55 before a cut at 60.
test('a shot slides between its neighbours and their sounds, wherever those lie', () => {
  const source = { inPoint: 100, sourceDuration: 400 };
  const [a, b, c] = ['l', 'm', 'n'].map((linkId) => ({ ...source, linkId }));
  const context = testTimeline({
    V1: [clip('a', 0, 50, a), clip('b', 50, 100, b), clip('c', 100, 150, c)],
    A1: [clip('sound a', 0, 45, a), clip('sound c', 100, 150, c)], A2: [clip('sound b', 50, 100, b)],
  });
  slideClip(context, 'b', 10);
  expect(['V1', 'A1', 'A2'].map((name) => layout(context, name)))
    .toEqual([['0-60@100', '60-110@100', '110-150@110'], ['0-55@100', '110-150@110'], ['60-110@100']]);
});

// Frame 20 is the first frame of the sound on A1, so that clip cannot be split there, and one new
// clip is created, on V1.
test('an edit is added on unlocked tracks, nowhere at a clip\'s own edge', () => {
  const context = testTimeline({ V1: [clip('a', 0, 50)], V2: [clip('b', 0, 50)], A1: [clip('c', 20, 50)] });
  expect(addEdit(context, 20).created).toHaveLength(1);
  expect(layout(context, 'V1')).toEqual(['0-20@0', '20-50@20']);
  context.sequence.videoTracks[1]!.locked = true;
  // A locked track gives no new clip even when it is named directly. With the last argument set,
  // the edit at 30 goes through V1 and A1 but leaves the locked V2 whole, which makes two.
  expect([addEditAt(context, 30, context.sequence.videoTracks[1]!.id).created.length, addEditAt(context, 30, '', true).created.length]).toEqual([0, 2]);
});

// A1 is not targeted but has sync lock, and A2 has no sync lock. A lift therefore leaves A1 alone,
// while an extract has to take the range out of it as well, or it would fall out of step with the
// film.
test('lift leaves a gap, extract closes it on every sync-locked track', () => {
  const timeline = (inPoint: number | null) => {
    const context = testTimeline({ V1: [clip('a', 0, 300)], V2: [clip('t', 250, 300)], A1: [clip('b', 50, 300)], A2: [clip('m', 0, 300)] });
    context.sequence.audioTracks[0]!.targeted = false;
    context.sequence.audioTracks[1]!.syncLock = false;
    return Object.assign(context, { sequence: Object.assign(context.sequence, { inPoint, outPoint: 200 }) });
  };
  // An In point of null is not read as frame 0: nothing is lifted, and the user is asked for both
  // points.
  expect(liftInOut(timeline(null)).warnings).toEqual(['Set an In and Out point in the sequence first.']);
  const lifted = timeline(100);
  expect(liftInOut(lifted).removed).toMatchObject([{ start: 100, duration: 100 }]);
  expect([layout(lifted, 'V1'), layout(lifted, 'A1')]).toEqual([['0-100@0', '200-300@200'], ['50-300@0']]);
  const extracted = timeline(100);
  expect(extractInOut(extracted).removed).toHaveLength(2);
  expect(['V1', 'V2', 'A1', 'A2'].map((name) => layout(extracted, name)))
    .toEqual([['0-100@0', '100-200@200'], ['150-200@0'], ['50-100@0', '100-200@150'], ['0-300@0']]);
  // After an extract the marked range no longer exists, so both points are cleared and the
  // playhead goes to the place where the two sides now meet.
  expect(extracted.sequence).toMatchObject({ playhead: 100, inPoint: null, outPoint: null });
});

// The picture keeps source 0 to 50 and the sound source 50 to 100, so they have no moment in
// common any more. The link has to end, or selecting the picture would bring along a sound that
// has nothing to do with it.
test('a picture\'s head and its sound\'s tail part when the range between them is taken out', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100, { linkId: 'l' })], A1: [clip('b', 50, 150, { linkId: 'l' })] });
  Object.assign(context.sequence, { inPoint: 50, outPoint: 100 });
  extractInOut(context);
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['0-50@0'], ['50-100@50']]);
  expect(expandSelection(context.sequence, ['a'])).toEqual(['a']);
});

// The gap is 10 frames on V1 and 8 on A1, and b and d are linked, so both can come 8 frames
// forward. The music that runs across the gap does not block it. Asked for on V1, this leaves 2
// frames open and gives a warning.
test('a gap closes on every sync-locked track, or as far as all can', () => {
  const timeline = (musicEnd: number) => testTimeline({
    V1: [clip('a', 0, 50), clip('b', 60, 100, { linkId: 'l' })], V2: [clip('title', 70, 90)], A2: [clip('music', 0, musicEnd)],
    A1: [clip('c', 0, 50, { kind: 'audio' }), clip('d', 58, 100, { linkId: 'l', kind: 'audio' })],
  });
  const one = timeline(1000);
  expect(rippleDeleteGap(one, one.sequence.videoTracks[0]!.id, 55)).toEqual({ created: [], removed: [], label: 'Close Gap', warnings: [expect.any(String)] });
  expect(['V1', 'V2', 'A1', 'A2'].map((name) => layout(one, name).at(-1))).toEqual(['52-92@0', '62-82@0', '50-92@0', '0-1000@0']);
  const shared = timeline(50);
  // Without a track the gap is the part that the tracks have in common, 50 to 58. It closes
  // completely, so there is nothing to warn about.
  expect(rippleDeleteGap(shared, undefined, 55).warnings).toBeUndefined();
  expect([layout(shared, 'V1').at(-1), layout(shared, 'A1').at(-1)]).toEqual(['52-92@0', '50-92@0']);
  // Frame 70 now lies inside clips, and a place without a gap gives an empty result without a
  // warning.
  expect(rippleDeleteGap(shared, undefined, 70)).toEqual({ created: [], removed: [], label: 'Close Gap' });
});

// The deleted clips have different lengths, 50 and 60 frames, and the id 'gone' is not in the
// sequence and is skipped. All tracks come forward by 50, the length of the hole in the picture,
// so A1 keeps a gap of 10 frames instead of running ahead. The music across the hole is neither
// cut nor moved.
test('a ripple delete closes each hole once, keeps all tracks in step and takes only what was chosen', () => {
  const context = testTimeline({
    V1: [clip('a', 0, 100), clip('b', 100, 150), clip('c', 150, 200)],
    V2: [clip('t1', 110, 140), clip('t2', 160, 180)],
    A1: [clip('d', 0, 95), clip('e', 95, 155), clip('f', 155, 200)],
    A2: [clip('music', 0, 1000)],
  });
  context.sequence.rippleMarkers = true;
  context.sequence.markers = [120, 170].map((start) => ({ start }) as never);
  const result = deleteClips(context, ['b', 'e', 'gone'], true);
  expect([result.label, result.removed.map(({ id }) => id)]).toEqual(['Ripple Delete', ['b', 'e']]);
  expect(['V1', 'V2', 'A1', 'A2'].map((name) => layout(context, name)))
    .toEqual([['0-100@0', '100-150@0'], ['60-90@0', '110-130@0'], ['0-95@0', '105-150@0'], ['0-1000@0']]);
  // The marker at 120 stood over the deleted clip and stays, and the one at 170 comes 50 forward
  // onto the same frame.
  expect(context.sequence.markers.map(({ start }) => start)).toEqual([120, 120]);
});

// The longer title reaches 30 frames beyond the scene and the sound is shorter than it, yet the
// ripple is the scene's own 100 frames. Were it measured by one of the others, the next shot would
// not land at 100.
test('a ripple delete of a scene and the titles over it leaves no black', () => {
  const context = testTimeline({
    V1: [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 300)],
    V2: [clip('title', 110, 150), clip('longer', 160, 230), clip('next', 240, 280)],
    A1: [clip('shorter', 120, 190), clip('sound', 200, 300)],
  });
  expect(deleteClips(context, ['b', 'title', 'longer', 'shorter'], true).warnings).toBeUndefined();
  expect(['V1', 'V2', 'A1'].map((name) => layout(context, name))).toEqual([['0-100@0', '100-200@0'], ['140-180@0'], ['100-200@0']]);
});

// The next song can move by the gap before it: 50 frames if the first one ends at 150, which is
// just enough, and 30 if it ends at 170. In the second case the film closes by 30, starts at 20,
// and one warning is given.
test('a ripple delete says so when other tracks leave no room to close its hole', () => {
  const remove = (songEnd: number) => {
    const context = testTimeline({ V1: [clip('a', 0, 50), clip('b', 50, 100)], A1: [clip('song', 0, songEnd), clip('next', 200, 300)] });
    return [deleteClips(context, ['a'], true).warnings?.length, layout(context, 'V1')[0], layout(context, 'A1')[1]];
  };
  expect(remove(150)).toEqual([undefined, '0-50@0', '150-250@0']);
  expect(remove(170)).toEqual([1, '20-70@0', '170-270@0']);
});

test('gaps close on their tracks, and markers move once', () => {
  const context = testTimeline({ V1: [clip('a', 10, 20), clip('b', 30, 40)], A1: [clip('c', 10, 20)] });
  context.sequence.rippleMarkers = true;
  context.sequence.markers = [{ start: 35 } as never];
  // With a track and a frame, the one gap around that frame is closed. The gap before the first
  // clip stays, and the marker goes from 35 to 25.
  closeGaps(context, context.sequence.videoTracks[0]!.id, 25);
  expect(layout(context, 'V1')).toEqual(['10-20@0', '20-30@0']);
  // Without arguments every track closes its gaps. Both have one of 10 frames at the head, but the
  // marker moves by 10 once, from 25 to 15.
  closeGaps(context);
  expect([layout(context, 'V1'), layout(context, 'A1'), context.sequence.markers[0]!.start]).toEqual([['0-10@0', '10-20@0'], ['0-10@0'], 15]);
});

// The cut at 50 rolls back to 45, which gives b five more frames of source, 40 - 5 = 35. The sound
// has no neighbour at 40 and is simply made 5 frames longer.
test('edits go to the playhead', () => {
  const context = testTimeline({ V1: [clip('a', 0, 50), clip('b', 50, 100, { inPoint: 40 })], A1: [clip('c', 0, 40)] });
  context.sequence.playhead = 45;
  extendEditToPlayhead(context);
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['0-45@0', '45-100@35'], ['0-45@0']]);
  context.sequence.playhead = 55;
  // Clip b loses the 10 frames before the playhead and begins with source frame 45, so the
  // playhead has to go back from 55 to 45 with it.
  trimEditToPlayhead(context, 'previous');
  // The frame that is seen stays under the playhead.
  expect([layout(context, 'V1'), context.sequence.playhead]).toEqual([['0-45@0', '45-90@45'], 45]);
  context.sequence.playhead = 55;
  trimEditToPlayhead(context, 'next');
  expect(layout(context, 'V1')).toEqual(['0-45@0', '45-55@45']);
});

// The whole sequence is compared as JSON, because a trim by 0 frames could leave the layout alone
// and still rewrite the keyframes of the speed ramp.
test('nothing changes where the playhead stands at the edge to trim, not even in a speed ramp', () => {
  const context = testTimeline({ V1: [clip('a', 0, 50)] });
  setSpeedKeyframe(context.sequence.videoTracks[0]!.clips[0]!, 0, 50);
  const before = JSON.stringify(context.sequence);
  trimEditToPlayhead(context, 'previous');
  expect(JSON.stringify(context.sequence)).toBe(before);
});

// The title covers the playhead and stays at 120. The recorder begins within the removed 40 frames
// and moves as a whole to 70, before the shot itself begins, because it has to stay in step with
// the pictures behind the playhead.
test('when a shot loses its beginning, titles stay over it, and sounds without a link in step with it', () => {
  const context = testTimeline({
    V1: [clip('a', 0, 100), clip('b', 100, 300)], V2: [clip('title', 120, 170), clip('later', 310, 320)], A2: [clip('recorder', 110, 300)],
  });
  context.sequence.playhead = 140;
  trimEditToPlayhead(context, 'previous');
  expect(['V1', 'V2', 'A2'].map((name) => layout(context, name))).toEqual([['0-100@0', '100-260@40'], ['120-170@0', '270-280@0'], ['70-260@0']]);
});

// The grade starts on the very frame where the shot does. It keeps that start and its length,
// though it now ends 8 frames before the shot instead of 20, and the title over the next shot
// comes forward by 12.
test('a title or a grade that begins with a shot still does when a ripple takes frames off its head', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 300)], V2: [clip('grade', 100, 180), clip('title', 230, 250)] });
  trim(context, 'b', 'in', 12, 'ripple');
  expect(['V1', 'V2'].map((name) => layout(context, name))).toEqual([['0-100@0', '100-188@12', '188-288@0'], ['100-180@0', '218-238@0']]);
});

// The marker at 100 stands on the cut. It goes with the cut when the end before it moves, to 90,
// 110 or 80, but stays when the head behind it is trimmed, because the cut does not move then.
// Without a ripple no marker moves.
test.each<[string, (context: EditContext) => unknown, number[]]>([
  ['its end is shortened', (context) => trim(context, 'a', 'out', -10, 'ripple'), [40, 90, 140]],
  ['its end is lengthened', (context) => trim(context, 'a', 'out', 10, 'ripple'), [40, 110, 160]],
  ['its head is shortened', (context) => trim(context, 'b', 'in', 10, 'ripple'), [40, 100, 140]],
  ['it is shortened alone, without a ripple', (context) => trim(context, 'a', 'out', -10, 'normal'), [40, 100, 150]],
  ['it is trimmed to the playhead', (context) => trimEditToPlayhead(context, 'next'), [40, 80, 130]],
])('chapters that ripple stay with their scenes when %s', (_name, edit, starts) => {
  const context = testTimeline({ V1: [clip('a', 0, 100, { sourceDuration: 300 }), clip('b', 100, 200)] });
  Object.assign(context.sequence, { rippleMarkers: true, playhead: 80, markers: [40, 100, 150].map((start) => createMarker({ start })) });
  edit(context);
  expect(context.sequence.markers.map(({ start }) => start)).toEqual(starts);
});

test('a clip that begins at the playhead goes as a whole when its end is trimmed there: no single frame is left', () => {
  const pair = (id: string, start: number, end: number) => clip(id, start, end, { linkId: id });
  const context = testTimeline({ V1: [pair('a', 0, 50), pair('b', 50, 100), pair('c', 100, 150)], A1: [pair('a', 0, 42), pair('b', 42, 100), pair('c', 100, 150)], V2: [clip('title', 110, 120)] });
  // pair uses one name for the id and the link, so picture and sound would share an id. The new
  // ids keep them apart, and the links stay as they are.
  for (const track of [context.sequence.audioTracks[0]!]) for (const sound of track.clips) sound.id = `${sound.id} sound`;
  context.sequence.playhead = 50;
  // The playhead stands on the first frame of b, while its sound has been running for 8 frames.
  // Both are removed instead of being cut down to what lies before frame 50. The next shot starts
  // at 50 on both tracks, and the gap of 8 frames before it stays.
  expect(trimEditToPlayhead(context, 'next')).toMatchObject({ removed: [{ id: 'b' }, { id: 'b sound' }] });
  expect(['V1', 'A1', 'V2'].map((name) => layout(context, name))).toEqual([['0-50@0', '50-100@0'], ['0-42@0', '50-100@0'], ['60-70@0']]);
  expect(context.sequence.playhead).toBe(50);
});

// The scene and the cutaway over it are trimmed by different amounts, and what follows moves by
// the amount of the scene. With 'next' at 140 the scene loses 60 frames and the cutaway 40, so the
// title goes from 270 to 210. With 'previous' at 140 the scene loses 40 and the cutaway 20.
test.each([
  ['next', 140, ['0-100@0', '100-140@0', '140-240@0'], ['120-140@0', '210-230@0']],
  ['previous', 140, ['0-100@0', '100-160@40', '160-260@0'], ['100-140@20', '230-250@0']],
  ['previous', 120, ['0-100@0', '100-180@20', '180-280@0'], ['100-160@0', '250-270@0']],
  ['previous', 100, ['0-100@0', '100-200@0', '200-300@0'], ['120-180@0', '270-290@0']],
] as const)('titles stay over their scenes when a shot is trimmed to the playhead together with what lies over it: %s at %d', (which, playhead, pictures, above) => {
  const context = testTimeline({
    V1: [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 300)], V2: [clip('cutaway', 120, 180), clip('title', 270, 290)],
  });
  // V2 is targeted explicitly, so that the cutaway is trimmed along and not merely moved.
  context.sequence.videoTracks[1]!.targeted = true;
  context.sequence.playhead = playhead;
  trimEditToPlayhead(context, which);
  expect([layout(context, 'V1'), layout(context, 'V2')]).toEqual([pictures, above]);
});

// The camera loses 100 frames in all cases, but the recorder loses just what it has within them.
// Stopped at 950 it loses 50, and started at 50 it begins at 0 with source 50. Started at 150 it
// loses nothing and moves to 50, still 50 frames behind the words.
test.each([
  ['was stopped before the camera', 'next', 900, [[0, 950]], ['0-900@0']],
  ['was stopped before the camera, and the next shot has a later sound, too', 'next', 900, [[0, 950], [1030, 1900]], ['0-900@0', '930-1800@0']],
  ['ran on behind the camera', 'next', 900, [[0, 1050]], ['0-900@0']],
  ['was started after the camera', 'previous', 100, [[50, 1000]], ['0-900@50']],
  ['was started after the words', 'previous', 100, [[150, 1000]], ['50-900@0']],
] as const)('a recorder that %s is trimmed to the playhead as its camera is (%s)', (_when, which, playhead, sounds, left) => {
  const context = testTimeline({
    V1: [clip('camera', 0, 1000, { linkId: 'l' }), ...sounds.length > 1 ? [clip('b', 1000, 2000, { linkId: 'm' })] : []],
    A1: sounds.map(([start, end], i) => clip(`recorder ${i}`, start, end, { linkId: i ? 'm' : 'l', kind: 'audio' })),
  });
  context.sequence.playhead = playhead;
  trimEditToPlayhead(context, which);
  expect([layout(context, 'V1')[0], layout(context, 'A1')]).toEqual([which === 'next' ? '0-900@0' : '0-900@100', left]);
});

// The second sound begins 10 frames before its picture, and the first one ends there. Both tracks
// give up the same 20 frames, so the sounds now change at 70 and the pictures at 80.
test('the next one is still heard early, and alone, when a shot is trimmed to the playhead and their sounds lie on two tracks', () => {
  const context = testTimeline({
    V1: [clip('a', 0, 100, { linkId: 'l' }), clip('b', 100, 200, { linkId: 'm' })],
    A1: [clip('a sound', 0, 90, { linkId: 'l', kind: 'audio' })], A2: [clip('b sound', 90, 200, { linkId: 'm', kind: 'audio' })],
  });
  context.sequence.playhead = 80;
  trimEditToPlayhead(context, 'next');
  expect(['V1', 'A1', 'A2'].map((name) => layout(context, name))).toEqual([['0-80@0', '80-180@0'], ['0-70@0'], ['70-180@0']]);
});

// The clip b is linked to the trimmed shot but ends at 200, long before the playhead. It must not
// be stretched to 900, nor shortened by the 100 frames that the shot loses, and there is nothing
// to warn about.
test('a second camera above keeps the pieces that lie before the playhead when all is trimmed there', () => {
  const context = testTimeline({
    V1: [clip('a', 0, 1000, { linkId: 'l' })],
    V2: [clip('b', 0, 200, { linkId: 'l' }), clip('b later', 400, 600, { linkId: 'm', inPoint: 400 })],
  });
  context.sequence.playhead = 900;
  expect(trimEditToPlayhead(context, 'next').warnings).toBeUndefined();
  expect([layout(context, 'V1'), layout(context, 'V2')]).toEqual([['0-900@0'], ['0-200@0', '400-600@400']]);
});

// The sound runs 10 frames ahead of its picture. Both lose 50 frames, so it ends at 140 below a
// picture that ends at 150, and the head start stays the same for the next shot too.
test('linked clips lose as much as their picture when it is trimmed to the playhead', () => {
  const timeline = (soundEnd: number) => {
    const context = testTimeline({
      V1: [clip('a', 100, 200, { linkId: 'l' }), clip('b', 200, 300, { linkId: 'm' })],
      A1: [clip('x', 0, 90), clip('c', 90, soundEnd, { linkId: 'l' }), clip('d', 190, 300, { linkId: 'm' })],
      V2: [clip('title', 260, 280)],
    });
    context.sequence.playhead = 150;
    return context;
  };
  const previous = timeline(190);
  trimEditToPlayhead(previous, 'previous');
  expect([layout(previous, 'V1'), layout(previous, 'A1')]).toEqual([['100-150@50', '150-250@0'], ['0-90@0', '90-140@50', '140-250@0']]);
  const next = timeline(190);
  trimEditToPlayhead(next, 'next');
  expect([layout(next, 'V1'), layout(next, 'A1')]).toEqual([['100-150@0', '150-250@0'], ['0-90@0', '90-140@0', '140-250@0']]);
  expect([previous, next].map((context) => layout(context, 'V2'))).toEqual([['210-230@0'], ['210-230@0']]);
  // This sound is 40 frames long and would have to lose 50, so it is removed completely. The next
  // sound still moves by 50, which leaves a gap from 90 to 140.
  const short = timeline(130);
  expect(trimEditToPlayhead(short, 'previous').removed).toMatchObject([{ id: 'c' }]);
  expect([layout(short, 'V1'), layout(short, 'A1')]).toEqual([['100-150@50', '150-250@0'], ['0-90@0', '140-250@0']]);
});

// At 97 shot a is still seen while the sound of b is heard, so a loses its last 3 frames and its
// sound loses 3 as well, ending at 92. At 203 shot c is seen below the end of b's sound, and c
// loses its first 3. At 200 the playhead is already at the head of c, so nothing changes.
test.each([
  ['next', 97, ['0-97@50', '97-197@50', '197-297@50'], ['0-92@50', '92-202@45', '202-297@55']],
  ['previous', 203, ['0-100@50', '100-200@50', '200-297@53'], ['0-95@50', '95-205@45', '205-297@58']],
  ['previous', 200, ['0-100@50', '100-200@50', '200-300@50'], ['0-95@50', '95-205@45', '205-300@55']],
] as const)('the shot that is seen is trimmed to the playhead (%s, at %d), not one that is still heard, or already', (which, playhead, pictures, sounds) => {
  const pictureOf = (id: string, start: number, end: number) => clip(id, start, end, { linkId: id, inPoint: 50 });
  const soundOf = (id: string, start: number, end: number, inPoint: number) => clip(`${id} sound`, start, end, { linkId: id, inPoint, kind: 'audio' });
  const context = testTimeline({
    V1: [pictureOf('a', 0, 100), pictureOf('b', 100, 200), pictureOf('c', 200, 300)],
    A1: [soundOf('a', 0, 95, 50), soundOf('b', 95, 205, 45), soundOf('c', 205, 300, 55)],
  });
  context.sequence.playhead = playhead;
  expect(trimEditToPlayhead(context, which).warnings).toBeUndefined();
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([pictures, sounds]);
});

// The voice from 20 to 290 belongs to no single shot, so cutting it along with b is worth a
// warning. The one from 100 to 204 nearly matches b and is trimmed without one.
test.each([['next', 20, 290, true], ['previous', 20, 290, true], ['next', 100, 204, false]] as const)(
  'one is told when a voice that goes on below the shots is trimmed with one of them: %s, from %d to %d', (which, from, to, isTold) => {
    const voice = clip('voice', from, to, { name: 'Story.wav', kind: 'audio' });
    const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 300)], A1: [voice] });
    context.sequence.playhead = 150;
    const told = trimEditToPlayhead(context, which).warnings?.[0] ?? '';
    expect(told.startsWith('Story.wav on A1 was trimmed, too.')).toBe(isTold);
    context.sequence.audioTracks[0]!.targeted = false;
    // This second edit runs on the timeline that was already trimmed. With A1 not targeted, the
    // voice cannot be trimmed along, so no warning may come.
    expect(trimEditToPlayhead(context, which).warnings).toBeUndefined();
  },
);

// For the picture the nearest edit is the cut at 100, which rolls 10 frames. For the voice it is
// its beginning at 10, far away, so it loses 100 frames and starts with source frame 100. The
// warning names the clip and its track.
test('one is told when a voice below the shots loses its beginning to an edit that is extended', () => {
  const shots = [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 600)];
  const context = testTimeline({ V1: shots, A1: [clip('voice', 10, 500, { name: 'Story.wav', kind: 'audio' })] });
  context.sequence.playhead = 110;
  expect(extendEditToPlayhead(context).warnings).toEqual([expect.stringContaining('Story.wav on A1 was trimmed, too.')]);
  expect([layout(context, 'V1')[0], layout(context, 'A1')]).toEqual(['0-110@0', ['110-500@100']]);
});

// At 75 the picture cut moves by 5 frames and the sound cut by 25, and these are two different
// cuts. At 190 the nearest edit is the end at 200 on both tracks, where picture and sound of b end
// together, so there is nothing to tell.
test('one is told when the cut of the sounds below a cutaway goes to the playhead with that', () => {
  const context = cutBelowCutaway();
  context.sequence.playhead = 75;
  expect(extendEditToPlayhead(context).warnings).toEqual([expect.stringContaining('was trimmed, too.')]);
  context.sequence.playhead = 190;
  expect(extendEditToPlayhead(context).warnings).toBeUndefined();
});

// At 105 the picture track is empty, and the sound of b has begun at 100. The shot counts by its
// picture, which starts at 110, so neither of the two clips is trimmed or removed.
test('a shot whose sound alone has begun at the playhead, over black, is left as it is', () => {
  const context = testTimeline({ V1: [clip('a', 0, 50), clip('b', 110, 200, { linkId: 'b' })], A1: [clip('b sound', 100, 200, { linkId: 'b', kind: 'audio' })] });
  context.sequence.playhead = 105;
  expect(trimEditToPlayhead(context, 'next').removed).toEqual([]);
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['0-50@0', '110-200@0'], ['100-200@0']]);
});

// The gap left by the title cannot close, because the film runs on below it. A warning is worth
// giving only if a later clip on that track was meant to move up.
test('a title that goes leaves no gap that anybody has to be told of, unless something follows it', () => {
  const removing = (V2: ReturnType<typeof clip>[]) => deleteClips(testTimeline({ V1: [clip('a', 0, 100), clip('c', 100, 150)], V2 }), ['title'], true).warnings?.length;
  expect([removing([clip('title', 20, 60)]), removing([clip('title', 20, 60), clip('b', 70, 80)])]).toEqual([undefined, 1]);
});

// With sync lock on V1 the shot over the hole holds the ripple back, and the gap from 100 to 120
// is not used up in its place, so the other title stays at 150. Without the lock V1 counts for
// nothing, and the title comes forward by 40.
test.each([[true, ['0-100@0', '120-200@0'], '150-170@0'], [false, ['0-100@0', '120-200@0'], '110-130@0']])(
  'a title that is cut out leaves the gaps of the film below it alone; that track has sync lock: %s', (syncLock, below, later) => {
    const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 120, 200)], V2: [clip('title', 40, 80), clip('other', 150, 170)] });
    context.sequence.videoTracks[0]!.syncLock = syncLock;
    deleteClips(context, ['title'], true);
    expect([layout(context, 'V1'), layout(context, 'V2')]).toEqual([below, [later]]);
  },
);

// The title starts before the deleted shot and ends after it, so it neither moves nor blocks the
// ripple. The title further on belongs to the next shot and moves from 150 to 110 with it.
test('a shot goes from under a title that covers it, and what follows closes up', () => {
  const context = testTimeline({ V1: [clip('a', 0, 40), clip('b', 40, 80), clip('c', 80, 200)], V2: [clip('title', 30, 90), clip('other', 150, 170)] });
  deleteClips(context, ['b'], true);
  expect([layout(context, 'V1'), layout(context, 'V2')]).toEqual([['0-40@0', '40-160@0'], ['30-90@0', '110-130@0']]);
});

// Each shot overlaps the next by 4 frames on the other track. When b goes, c can come forward only
// to the end of a, from 196 to 104, so the ripple is 92 and not the 100 frames of b. Everything
// behind and the marker move by the same 92, 250 becoming 158, and the overlap of c and d stays at
// 4.
test.each<[name: string, edit: (context: EditContext) => unknown, lower: string[], upper: string[], marker: number]>([
  ['goes', (context) => deleteClips(context, ['b'], true), ['0-104@0', '104-212@0', '304-408@0'], ['208-308@0'], 158],
  ['ends earlier', (context) => trim(context, 'b', 'out', -10, 'ripple'), ['0-104@0', '186-294@0', '386-490@0'], ['100-190@0', '290-390@0'], 240],
  ['ends later', (context) => trim(context, 'b', 'out', 10, 'ripple'), ['0-104@0', '206-314@0', '406-510@0'], ['100-210@0', '310-410@0'], 260],
  ['is trimmed to the playhead', (context) => {
    context.sequence.playhead = 150;
    // The last argument names the tracks to trim. Without it, which clip is trimmed would depend
    // on the targeting of the tracks instead of being b for certain.
    trimEditToPlayhead(context, 'next', [context.sequence.videoTracks[1]!.id]);
  }, ['0-104@0', '146-254@0', '346-450@0'], ['100-150@0', '250-350@0'], 200],
  ['plays faster', (context) => setClipSpeed(context, ['b'], { speed: 2, rippleTrailing: true }), ['0-104@0', '146-254@0', '346-450@0'], ['100-150@0', '250-350@0'], 200],
])('shots that overlap on two tracks still follow each other when one of them %s', (_name, edit, lower, upper, marker) => {
  const context = testTimeline({ V1: [clip('a', 0, 104), clip('c', 196, 304), clip('e', 396, 500)], V2: [clip('b', 100, 200), clip('d', 300, 400)] });
  Object.assign(context.sequence, { rippleMarkers: true, markers: [createMarker({ start: 250 })] });
  edit(context);
  expect([layout(context, 'V1'), layout(context, 'V2'), context.sequence.markers[0]!.start]).toEqual([lower, upper, marker]);
});

// The sound is linked but begins near the end of the picture and runs on below the next shot. The
// picture alone gets 5 frames shorter, and the sound is neither trimmed nor moved.
test('a shot gets another end by itself, though its sound begins late and goes on', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100, { linkId: 'a' }), clip('b', 100, 200)], A1: [clip('sound', 90, 180, { linkId: 'a', kind: 'audio' })] });
  trim(context, 'a', 'out', -5, 'ripple');
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['0-95@0', '95-195@0'], ['90-180@0']]);
});

// The title lies within the shot, reaches over its end or begins near it and ends far behind. The
// ripple is the shot's 40 frames in all three cases, so the other title goes from 110 to 70 and
// the marker from 45 to 5.
test.each([[10, 30], [10, 60], [30, 90]])('a shot that goes together with a title and a sound in it leaves no gap, and markers behind it move along: from %d to %d', (from, to) => {
  const context = testTimeline({
    V1: [clip('a', 0, 40), clip('b', 40, 100), clip('c', 100, 200)], V2: [clip('title', from, to), clip('other', 110, 120)], A1: [clip('bell', 20, 25)],
  });
  Object.assign(context.sequence, { rippleMarkers: true, markers: [createMarker({ start: 45 })] });
  expect(deleteClips(context, ['a', 'title', 'bell'], true).warnings).toBeUndefined();
  expect([layout(context, 'V1'), layout(context, 'V2'), context.sequence.markers[0]!.start]).toEqual([['0-60@0', '60-160@0'], ['70-80@0'], 5]);
});

test('a trim to the playhead leaves a gap where other sync-locked tracks have no room', () => {
  const context = testTimeline({ V1: [clip('a', 0, 100), clip('b', 100, 200)], A2: [clip('one', 0, 95), clip('two', 100, 200)] });
  context.sequence.playhead = 40;
  expect(trimEditToPlayhead(context, 'previous').warnings).toHaveLength(1);
  expect([layout(context, 'V1'), layout(context, 'A2')]).toEqual([['35-95@40', '95-195@0'], ['0-95@0', '95-195@0']]);
  // With the sync lock of A2 switched off the next trim can ripple by its full 40 frames, and A2
  // stays where the first trim left it.
  context.sequence.audioTracks[1]!.syncLock = false;
  context.sequence.playhead = 60;
  expect(trimEditToPlayhead(context, 'next').warnings).toBeUndefined();
  expect([layout(context, 'V1'), layout(context, 'A2')]).toEqual([['35-60@40', '60-160@0'], ['0-95@0', '95-195@0']]);
});

// The title ends at 100. Shot b starts behind that and is pushed by 10, and its sound d goes along
// although it already begins at 90. In the other direction b would have to move into a, which ends
// at 110, so nothing is done and the label is the bare 'Trim'.
test('a ripple takes along what is linked to the clips that it moves, or goes only as far as all can', () => {
  const timeline = () => testTimeline({
    V1: [clip('a', 0, 110, { linkId: 'l' }), clip('b', 110, 200, { linkId: 'm' })],
    A1: [clip('c', 0, 90, { linkId: 'l' }), clip('d', 90, 200, { linkId: 'm' })],
    V2: [clip('title', 50, 100)],
  });
  const longer = timeline();
  expect(trim(longer, 'title', 'out', 10, 'ripple')).toBe('Ripple Trim');
  expect([layout(longer, 'V1'), layout(longer, 'A1')]).toEqual([['0-110@0', '120-210@0'], ['0-90@0', '100-210@0']]);
  const shorter = timeline();
  expect(trim(shorter, 'title', 'out', -10, 'ripple')).toBe('Trim');
});

test('a tool trims linked clips by one common amount, under its own name', () => {
  const context = testTimeline({
    V1: [clip('a', 0, 100, { linkId: 'l', sourceDuration: 200 })], A1: [clip('b', 0, 90, { linkId: 'l', sourceDuration: 105 })],
  });
  // The calls run one after the other on the same timeline, so each result starts from the one
  // before it.
  const tool = (kind: TrimKind, delta: number) =>
    [trimLinkedClips(context, { clipId: 'a', side: 'out', delta, kind }).label, layout(context, 'V1')[0], layout(context, 'A1')[0]];
  // The sound's file has 105 frames and the clip already uses 90, so the asked 30 frames become 15
  // for both, 115 and 105.
  expect(tool('normal', 30)).toEqual(['Trim', '0-115@0', '0-105@0']);
  expect(tool('ripple', -5)).toEqual(['Ripple Trim', '0-110@0', '0-100@0']);
  // Neither clip touches another one at its end, so there is no cut to roll, and the layout stays.
  expect(tool('rolling', -5)).toEqual(['Trim', '0-110@0', '0-100@0']);
  // In this row two linked clips lie on one track. The second is moved by the ripple and also
  // linked to the trimmed clip, yet it moves by 5 once.
  const row = testTimeline({ V1: [clip('c', 0, 50, { linkId: 'l' }), clip('d', 50, 100, { linkId: 'l' }), clip('e', 100, 150)] });
  trimLinkedClips(row, { clipId: 'c', side: 'out', delta: 5, kind: 'ripple' });
  expect(layout(row, 'V1')).toEqual(['0-55@0', '55-105@0', '105-155@0']);
});

// There are 5 frames of source before the in point, so the J cut of 12 reaches back to 95 only,
// while the L cut gets its full 12 frames and ends at 212. The picture keeps its edges both times.
test('a split edit lets the sound begin before its picture or end after it', () => {
  const timeline = (previousEnd: number) => testTimeline({
    V1: [clip('a', 100, 200, { inPoint: 5, linkId: 'l' })],
    A1: [clip('x', 0, previousEnd), clip('b', 100, 200, { inPoint: 5, sourceDuration: 300, linkId: 'l' })],
  });
  const free = timeline(50);
  makeSplitEdit(free, 'a', 'j-cut', 12);
  makeSplitEdit(free, 'a', 'l-cut', 12);
  expect([layout(free, 'V1'), layout(free, 'A1')]).toEqual([['100-200@5'], ['0-50@0', '95-212@0']]);
  // Where another sound touches the clip, that sound gives way: it ends at 97, and the clip starts
  // there with source frame 2.
  const touching = timeline(100);
  expect(makeSplitEdit(touching, 'a', 'j-cut', 3).label).toBe('J Cut');
  expect(layout(touching, 'A1')).toEqual(['0-97@0', '97-200@2']);
});

// The in point is 0, so the sound cannot begin earlier, and the user is told instead of getting an
// edit without effect. The L cut works on the file's end and is not affected by that.
test('a split edit says when the file has no sound left to begin earlier with', () => {
  const context = testTimeline({ V1: [clip('a', 100, 200, { linkId: 'l' })], A1: [clip('x', 0, 100), clip('b', 100, 200, { sourceDuration: 300, linkId: 'l' })] });
  const told = (['j-cut', 'l-cut'] as const).map((cut) => makeSplitEdit(context, 'a', cut, 12).warnings);
  expect([told, layout(context, 'A1')]).toEqual([[['There is no more sound that could reach over this cut.'], undefined], ['0-100@0', '100-212@0']]);
});

// A timeline with a locked track and an id that does not exist goes through the editing functions
// in turn. None may throw or change a field, which the comparison as JSON shows. The gap from 50
// to 60 is there so that closeGaps would have something to close.
test('locked tracks and missing clips are left alone', () => {
  const context = testTimeline({ V1: [clip('a', 0, 50), clip('b', 60, 90)] });
  context.sequence.videoTracks[0]!.locked = true;
  const before = JSON.stringify(context.sequence);
  for (const id of ['a', 'gone']) {
    for (const kind of ['normal', 'ripple', 'rolling'] as const) expect(trim(context, id, 'out', 5, kind)).toBe('Trim');
    slipClip(context, id, 5);
    slideClip(context, id, 5);
    deleteClips(context, [id], true);
    makeSplitEdit(context, id, 'l-cut', 5);
  }
  closeGaps(context);
  expect(JSON.stringify(context.sequence)).toBe(before);
});

// Keyframe times count from the clip's start, so every way of moving the head has to shift them.
// The dip at 50 to 65 lies at 150 to 165 on the timeline and must stay there, while the fades have
// to follow the new ends.
test.each<[string, (context: EditContext) => unknown]>([
  ['trimmed', (context) => trim(context, 'a', 'in', 20, 'normal')],
  ['extended', (context) => trim(context, 'a', 'in', -20, 'normal')],
  ['cut, and the cut rolled', (context) => {
    addEdit(context, 130);
    // The first roll brings the cut to 105, into the fade at the head, and the second one takes it
    // out again to 145. The fade must survive being squeezed and come back in full.
    trim(context, 'a', 'out', -25, 'rolling');
    trim(context, 'a', 'out', 40, 'rolling');
  }],
])('a cough that was turned down stays so, and fades stay at the ends, when a sound is %s', (_way, edit) => {
  const ride = [[50, 0], [55, -30], [60, -30], [65, 0]].map(([time, value]) => ({ time: time!, value: value!, interpolation: 'linear' as const }));
  const level = { ...newEffect('volume'), params: { level: { animated: true, value: 0, keyframes: ride } } };
  const context = testTimeline({ A1: [clip('a', 100, 250, { kind: 'audio', inPoint: 100, sourceDuration: 900, effects: [level] })] });
  const [track] = context.sequence.audioTracks;
  setOwnFades(context.sequence, track!.clips[0]!, { fadeIn: 1, fadeOut: 1 });
  edit(context);
  // Looks up the clip at that frame first, because after a cut the frames belong to two clips,
  // each with keyframe times of its own.
  const levelAt = (frame: number) => {
    const { start, effects } = clipAt(track!, frame)!;
    return evalParam(effects[0]!.params.level, frame - start);
  };
  const [start] = track!.clips.map((each) => each.start);
  expect([start!, start! + 25, 149, 155, 160, 165, 225].map(levelAt)).toEqual([SILENCE, 0, 0, -30, -30, 0, 0]);
});

// The cut at 110 falls into a fade of 25 frames, and deleting the first piece removes the
// beginning of that fade. Made 30 frames longer, the piece must start its fade at its new first
// frame: opacity 0 at time 0 and 100 at time 25, with nothing held at 0 before that.
test('a picture that was cut within its fade has all of that when it is made longer again, and no black before it; one keyframe stays one', () => {
  const context = testTimeline({ V1: [clip('a', 100, 250, { inPoint: 200, sourceDuration: 900, effects: [newEffect('opacity')] })] });
  const [track] = context.sequence.videoTracks;
  const opacity = () => keysOf(track!.clips[0]!.effects[0]!.params.opacity).map(({ time, value }) => [time, value]);
  setOwnFades(context.sequence, track!.clips[0]!, { fadeIn: 1, fadeOut: 0 });
  addEdit(context, 110);
  deleteClips(context, ['a'], false);
  trim(context, track!.clips[0]!.id, 'in', -30, 'normal');
  expect(opacity()).toEqual([[0, 0], [25, 100]]);

  setOwnFades(context.sequence, track!.clips[0]!, { fadeIn: 0, fadeOut: 0 });
  // A single keyframe has no neighbour to be interpolated with. Taking 10 frames off the head
  // moves it from 40 to 30, and no second one may be added at the edge.
  track!.clips[0]!.effects[0]!.params.opacity = animated([40, 60]);
  trim(context, track!.clips[0]!.id, 'in', 10, 'normal');
  expect(opacity()).toEqual([[30, 60]]);
});

// Value and time are equal in both curves, so the value at the first frame tells directly how far
// a curve was shifted. The clip starts at source frame 20, which makes the stabilizer value right
// as long as it is the source frame minus 20.
test('a steadied picture stays steady, and a tracked mask on its face, whichever way the clip begins elsewhere', () => {
  const keyframes = Array.from({ length: 100 }, (_, time) => ({ time, value: time, interpolation: 'linear' as const }));
  const steadied = { ...newEffect('warp-stabilizer'), params: { offsetX: { animated: true, value: 0, keyframes } } };
  const grown = { ...newEffect('motion'), params: { rotation: { animated: true, value: 0, keyframes } } };
  const context = testTimeline({ V1: [clip('a', 0, 100, { inPoint: 20, sourceDuration: 300, effects: [steadied, grown] })] });
  const own = () => context.sequence.videoTracks[0]!.clips[0]!;
  /** The value at the clip's first frame, and the source frame that is seen there. */
  const first = () => [evalParam(own().effects[0]!.params.offsetX, 0), own().inPoint, evalParam(own().effects[1]!.params.rotation, 0)];
  trim(context, 'a', 'in', 30, 'normal');
  expect(first()).toEqual([30, 50, 30]);
  trim(context, 'a', 'in', 10, 'ripple');
  expect(first()).toEqual([40, 60, 40]);
  // This is where the two curves part. A slip changes the source below the clip, so the
  // stabilizer, which belongs to the picture's content, goes on to 45. The rotation was set for
  // the clip's own time and stays at 40.
  slipClip(context, 'a', 5);
  expect(first()).toEqual([45, 65, 40]);
  clearRange(context.sequence.videoTracks[0]!, 0, own().start + 5, false);
  expect(first()).toEqual([50, 70, 45]);
  // The clip now shows source 70 to 125, which is 110 frames at half speed. Reversed, it starts
  // near source 125, behind the last keyframe, where the value holds at 99. Frame 108 is 54 source
  // frames further back, at 70, and 70 - 20 gives 50.
  setClipSpeed(context, ['a'], { speed: 0.5, reverse: true });
  expect([0, 108].map((time) => evalParam(own().effects[0]!.params.offsetX, time))).toEqual([99, 50]);
});

// Two shots, their sounds and the song all get 10 more frames at their heads. The first of the two
// shots grows to 100-160, and the second is pushed by 10 and grows by 10, to 160-220. The song
// starts within one shot and ends after the last, and must not add a shift of its own that would
// open a gap.
test('shots stay together when all of them get longer at once with a song that outlasts the film', () => {
  const shots = (kind: 'video' | 'audio') => [0, 100, 150].map((start, i) => testClip(start, [100, 150, 200][i]!, { id: `${kind} ${i}`, linkId: `${i}`, kind, inPoint: 50 }));
  const context = testTimeline({ V1: shots('video'), A1: shots('audio'), A2: [testClip(143, 276, { id: 'song', kind: 'audio', inPoint: 50 })] });
  const edges = ['video 1', 'audio 1', 'video 2', 'audio 2', 'song'].map((clipId) => ({ clipId, side: 'in' as const }));
  asymmetricalTrim(context, edges, -10, 'ripple');
  expect(layout(context, 'V1')).toEqual(['0-100@50', '100-160@40', '160-220@40']);
});
