import fc from 'fast-check';
import { freeze } from 'immer';
import { expect, test } from 'vitest';
import { createClip, defaultClipSpeed } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { linkedEdges } from '../inStep/linkedEdges';
import { applyEdit } from '../store/edit';
import { playedSpan } from '../time/curve';
import { sourceFrameAt } from '../time/sourceMoment';
import type { EditContext } from '../timeline/edit';
import { allTracks, clipEnd } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { testTimeline } from '../timeline/testTimeline';
import { applyTransition, clipsAtCut } from '../timeline/transitions';
import { addEdit, addEditAllTracks } from './addEdit';
import { insertFrameHoldSegment } from './frameHold';
import { closeGaps, deleteClips, extractInOut, liftInOut } from './removal';
import { slideClip, slipClip } from './slipAndSlide';
import { setClipSpeed } from './speed';
import { asymmetricalTrim, trimClip } from './trim';
import { extendEditToPlayhead, makeSplitEdit, trimEditToPlayhead } from './trimToPlayhead';

/** What an edit may do to the frames that a track shows one after the other. */
type Effect = 'keeps, adds or takes frames' | 'takes frames' | 'shows others';

interface Step {
  clip: number;
  delta: number;
  frame: number;
  side: 'in' | 'out';
}

/** The clip that a step is about, and the next one. */
function chosen({ sequence }: EditContext, { clip }: Step): string[] {
  const ids = allTracks(forReading(sequence)).flatMap((track) => track.clips.map(({ id }) => id));
  return ids.length ? [ids[clip % ids.length]!, ids[(clip + 1) % ids.length]!] : ['none'];
}

const mark = ({ sequence }: EditContext, { frame, delta }: Step) =>
  Object.assign(sequence, { inPoint: frame, outPoint: frame + Math.abs(delta) + 1 });

const EDITS: Record<string, [Effect, (context: EditContext, step: Step) => unknown]> = {
  'add edit': ['keeps, adds or takes frames', (context, step) => addEdit(context, step.frame)],
  'add edit everywhere': ['keeps, adds or takes frames', (context, step) => addEditAllTracks(context, step.frame)],
  'normal trim': ['keeps, adds or takes frames', (context, step) => trimClip(context, { clipId: chosen(context, step)[0]!, kind: 'normal', ...step })],
  'ripple trim': ['keeps, adds or takes frames', (context, step) => trimClip(context, { clipId: chosen(context, step)[0]!, kind: 'ripple', ...step })],
  'linked ripple trim': ['keeps, adds or takes frames', (context, step) =>
    asymmetricalTrim(context, linkedEdges(context.sequence, { clipId: chosen(context, step)[0]!, ...step }), step.delta, 'ripple')],
  'rolling trim': ['shows others', (context, step) => trimClip(context, { clipId: chosen(context, step)[0]!, kind: 'rolling', ...step })],
  'trim to playhead': ['takes frames', (context) => trimEditToPlayhead(context, 'next')],
  'extend edit': ['shows others', (context) => extendEditToPlayhead(context)],
  'split edit': ['shows others', (context, step) => makeSplitEdit(context, chosen(context, step)[0]!, 'l-cut', step.delta)],
  slip: ['shows others', (context, step) => slipClip(context, chosen(context, step)[0]!, step.delta)],
  slide: ['shows others', (context, step) => slideClip(context, chosen(context, step)[0]!, step.delta)],
  lift: ['takes frames', (context, step) => { mark(context, step); liftInOut(context); }],
  extract: ['takes frames', (context, step) => { mark(context, step); extractInOut(context); }],
  clear: ['takes frames', (context, step) => deleteClips(context, chosen(context, step), false)],
  'ripple delete': ['takes frames', (context, step) => deleteClips(context, chosen(context, step), true)],
  'close gaps': ['takes frames', (context) => closeGaps(context)],
  'insert hold': ['keeps, adds or takes frames', (context, step) => insertFrameHoldSegment(context, chosen(context, step)[0]!, 5)],
  speed: ['shows others', (context, step) => setClipSpeed(context, chosen(context, step), { speed: 1 + (step.clip % 3), rippleTrailing: step.side === 'in' })],
};

interface ClipSketch {
  gap: number;
  duration: number;
  rate: number;
  reverse: boolean;
}

/** Two tracks of each kind; clips at the same place of V1 and A1 are linked. Every clip has an item of its own. */
function timelineOf(sketches: ClipSketch[][]): EditContext {
  const tracks = sketches.map((clips, row) => {
    let end = 0;
    return clips.map(({ gap, duration, rate, reverse }, i) => {
      const start = end + Math.max(0, gap);
      end = start + duration;
      return createClip({
        id: `${row}-${i}`, itemId: `${row}-${i}`, start, duration, inPoint: 60, sourceDuration: 120 + Math.round(duration * rate),
        speed: { ...defaultClipSpeed(), rate, reverse }, ...row % 2 ? {} : { linkId: `link ${i}` },
      });
    });
  });
  const context = testTimeline({ V1: tracks[0]!, V2: tracks[1]!, A1: tracks[2]!, A2: tracks[3]! });
  for (const track of allTracks(context.sequence)) {
    for (const clip of track.clips) {
      applyTransition(context.sequence, { effectId: 'cross-dissolve', trackId: track.id, cutAt: clipEnd(clip), durationFrames: 6 });
    }
  }
  context.sequence.playhead = 25;
  context.sequence.audioTracks[1]!.targeted = true;
  return context;
}

const sketch = fc.record({ gap: fc.integer({ min: -10, max: 8 }), duration: fc.integer({ min: 1, max: 30 }), rate: fc.constantFrom(1, 2, 3, 0.5, 0.75, 1 / 3, 1.3), reverse: fc.boolean() });
const timeline = fc.array(fc.array(sketch, { maxLength: 5 }), { minLength: 4, maxLength: 4 });
const step = fc.record({
  edit: fc.constantFrom(...Object.keys(EDITS)), clip: fc.nat(20), delta: fc.integer({ min: -25, max: 25 }), frame: fc.nat(90), side: fc.constantFrom('in' as const, 'out' as const),
});

/** Every frame that a track shows, in order. */
const framesOf = (track: Track): string[] => track.clips.flatMap((clip) =>
  Array.from({ length: clip.duration }, (_, i) => `${clip.itemId} ${sourceFrameAt(clip, clip.start + i)}`));

function isPartOf(few: readonly string[], many: readonly string[]): boolean {
  let found = 0;
  for (const frame of many) if (frame === few[found]) found++;
  return found === few.length;
}

function expectInOrder(sequence: Sequence): void {
  for (const track of allTracks(sequence)) {
    let end = 0;
    for (const clip of track.clips) {
      expect(clip.start).toBeGreaterThanOrEqual(end);
      expect(clip.duration).toBeGreaterThanOrEqual(1);
      if (!clip.frameHold) {
        expect(clip.inPoint).toBeGreaterThanOrEqual(0);
        // A length in whole frames may reach half a frame further.
        expect(clip.inPoint + playedSpan(clip)).toBeLessThan(clip.sourceDuration! + clip.speed.rate);
      }
      end = clipEnd(clip);
    }
    for (const { start, duration, cutAt } of track.transitions) {
      const { outgoing, incoming } = clipsAtCut(track, cutAt);
      expect(start).toBeLessThanOrEqual(cutAt);
      expect(start + duration).toBeGreaterThanOrEqual(cutAt);
      expect(start).toBeGreaterThanOrEqual(outgoing?.start ?? cutAt);
      expect(start + duration).toBeLessThanOrEqual(incoming ? clipEnd(incoming) : cutAt);
    }
  }
}

/** Without what differs each time: new ids are told apart only by when they were met. */
function withoutIds(project: Project): string {
  const met = new Map<string, number>();
  return JSON.stringify(project).replace(/(clip|link|tr|fx)_\w+/g, (id) => {
    if (!met.has(id)) met.set(id, met.size);
    return `new ${met.get(id)}`;
  });
}

test('random edits keep tracks in order and every kept frame what it was, on drafts as on records', () => {
  fc.assert(fc.property(timeline, fc.array(step, { minLength: 1, maxLength: 8 }), (sketches, steps) => {
    const start = timelineOf(sketches);
    let project = freeze(start.project, true);
    for (const { edit, ...given } of steps) {
      const [effect, run] = EDITS[edit]!;
      const before = JSON.stringify(project);
      const plain = deepCopy(project);
      const inside = (record: Project): EditContext => ({ project: record, sequence: record.sequences[start.sequence.id]! });
      run(inside(plain), given);
      const edited = applyEdit(project, (draft) => { run(inside(draft), given); })!;
      expect(withoutIds(edited)).toBe(withoutIds(plain));
      expect(JSON.stringify(project)).toBe(before);
      expectInOrder(inside(edited).sequence);
      for (const [i, track] of allTracks(inside(edited).sequence).entries()) {
        const [was, is] = [framesOf(allTracks(inside(project).sequence)[i]!), framesOf(track)];
        if (effect === 'takes frames') expect(isPartOf(is, was)).toBe(true);
        if (effect === 'keeps, adds or takes frames') expect(isPartOf(is, was) || isPartOf(was, is)).toBe(true);
      }
      project = edited;
    }
  }), { seed: 1, numRuns: 250 });
});

test('a clip cut at any speed goes on exactly where it was', () => {
  const rate = fc.double({ min: 0.05, max: 8, noNaN: true });
  fc.assert(fc.property(rate, fc.boolean(), fc.integer({ min: 2, max: 200 }), fc.array(fc.nat(199), { maxLength: 9 }), (speed, reverse, duration, cuts) => {
    const clip = createClip({ id: 'a', duration, inPoint: 7, speed: { ...defaultClipSpeed(), rate: speed, reverse } });
    const context = testTimeline({ V1: [clip] });
    const before = framesOf(context.sequence.videoTracks[0]!);
    for (const frame of cuts) addEdit(context, frame);
    expect(framesOf(context.sequence.videoTracks[0]!)).toEqual(before);
  }), { seed: 1, numRuns: 200 });
});
