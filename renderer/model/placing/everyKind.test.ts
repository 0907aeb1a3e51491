import { expect, test } from 'vitest';
import type { Clip } from '../../../src/core/model/clip';
import type { FrameGraph } from '../../../src/core/model/frameGraph';
import { evalParam } from '../../../src/core/model/keyframes';
import type { ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { convertFrames, rational } from '../../../src/core/time/rational';
import { clearRange } from '../cutting/cutting';
import { animated, newEffect } from '../effects/effects';
import { buildFrameGraph } from '../frameGraph/buildFrameGraph';
import { addEditAllTracks } from '../reshaping/addEdit';
import { switchCameraAngle } from '../reshaping/cameraCuts';
import { flattenMulticam } from '../reshaping/flattenMulticam';
import { setFrameHold } from '../reshaping/frameHold';
import { createMulticamSequence } from '../reshaping/multicamSequence';
import { nestClips } from '../reshaping/nesting';
import { setClipSpeed } from '../reshaping/speed';
import { bendTogether, setSpeedKeyframe, smoothSpeedKeyframe } from '../reshaping/timeRemapping';
import { makeSplitEdit } from '../reshaping/trimToPlayhead';
import { freezeFrame } from '../simple/freeze';
import { normalise } from '../simple/normalise';
import { momentOf, sourceMoment } from '../time/sourceMoment';
import type { EditContext } from '../timeline/edit';
import { addSequence } from '../timeline/items';
import { allTracks, clipAt, findClip } from '../timeline/lookup';
import { addTestItem, testTimeline } from '../timeline/testTimeline';
import { createGraphic, createLayer } from '../titles/graphic';
import { addTitleItem } from '../titles/placeTitle';
import { mergeClips } from './mergeClips';
import { overwriteEdit } from './sourceEdit';

/** The clip lies at [START, END) of a film of 25 frames a second, between others. */
const [START, END] = [40, 80];
const RATE = rational(25);

function addFilm(context: EditContext, id: string, rate = RATE, fields: Partial<ProjectItem> = {}): void {
  addTestItem(context, { id, frameRate: rate, durationFrames: convertFrames(300, RATE, rate), ...fields, media: {
    path: id, fileName: id, container: 'mov', sizeBytes: 1, durationSeconds: 12,
    video: { index: 0, codec: '', width: 16, height: 9, frameRate: rate, pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 12 },
    audio: [{ index: 1, codec: '', channels: 2, sampleRate: 48_000, layout: '', durationSeconds: 12 }],
    ...fields.media,
  } });
}

/** Puts 40 frames of an item on the first tracks, from its 20th on. */
function put(context: EditContext, itemId: string, at = START): Clip {
  const { items, sequences } = context.project;
  const { media, sequenceId } = items[itemId]!;
  const rate = sequences[sequenceId ?? '']?.settings.timebase ?? media?.video?.frameRate ?? RATE;
  const [inPoint, outPoint] = [20, 20 + END - START].map((frame) => convertFrames(frame, RATE, rate));
  return overwriteEdit(context, { itemId, inPoint, outPoint, takeVideo: true, takeAudio: true }, { at }).created[0]!;
}

/** A film with an animated blur, changed afterwards. */
const filmWith = (change: (context: EditContext, clip: Clip) => unknown, itemId = 'a') => (context: EditContext): Clip => {
  const { id } = put(context, itemId);
  const clip = findClip(context.sequence, id)!;
  clip.effects.push(newEffect('gaussian-blur', undefined, { blurriness: animated([0, 0], [39, 39]) }));
  change(context, clip);
  return findClip(context.sequence, id)!;
};

function nestedFilm(context: EditContext, fps: number): Clip {
  const inner = createSequence('Inner', defaultSequenceSettings({ timebase: rational(fps) }));
  context.project.sequences[inner.id] = inner;
  for (const [i, id] of ['a', 'fast', 'b'].entries()) put({ ...context, sequence: inner }, id, i * 40);
  return put(context, addSequence(context, inner, 120).id);
}

const KINDS: Record<string, (context: EditContext) => Clip> = {
  film: filmWith(() => undefined),
  'fast film': filmWith(() => undefined, 'fast'),
  'film of 29.97 frames': filmWith(() => undefined, 'ntsc'),
  'film of 12 frames': filmWith(() => undefined, 'old'),
  'film of 12 frames backwards': filmWith((context, { id }) => setClipSpeed(context, [id], { reverse: true }), 'old'),
  'slow motion of 29.97 frames': filmWith((context, { id }) => setClipSpeed(context, [id], { speed: 0.25, keepsLength: true }), 'ntsc'),
  'slow motion of 29.97 frames backwards': filmWith((context, { id }) => setClipSpeed(context, [id], { speed: 0.4, keepsLength: true, reverse: true }), 'ntsc'),
  'slow cameras': (context) => {
    const { id } = put(context, createMulticamSequence(context, ['ntsc', 'old', 'fast'], { syncPoint: 'in-points' }).item.id);
    setClipSpeed(context, [id], { speed: 0.4, keepsLength: true });
    for (const [frame, angle] of [[52, 1], [67, 2]] as const) switchCameraAngle(context, id, frame, angle);
    return findClip(context.sequence, id)!;
  },
  photo: (context) => put(context, 'photo'),
  'colour matte': (context) => put(context, 'matte'),
  reversed: filmWith((context, { id }) => setClipSpeed(context, [id], { reverse: true })),
  'slow motion': filmWith((context, { id }) => setClipSpeed(context, [id], { speed: 0.5, keepsLength: true }), 'fast'),
  'speed ramp': filmWith(({ sequence }, clip) => bendTogether(sequence, clip, () => {
    for (const [time, percent] of [[0, 100], [15, 200], [30, 50]] as const) setSpeedKeyframe(clip, time, percent);
    smoothSpeedKeyframe(clip, 15, 10);
  })),
  held: filmWith((context, { id }) => setFrameHold(context, [id], { reference: 'in-point', holdFilters: false, deinterlace: false })),
  'sound before its picture': filmWith((context, { id }) => makeSplitEdit(context, id, 'j-cut', 8)),
  'nested sequence': (context) => nestedFilm(context, 25),
  'nested sequence of 50 frames': (context) => nestedFilm(context, 50),
  cameras(context) {
    const { id } = put(context, createMulticamSequence(context, ['a', 'fast', 'b'], { syncPoint: 'in-points' }).item.id);
    for (const [frame, angle] of [[52, 1], [67, 2]] as const) switchCameraAngle(context, id, frame, angle);
    return findClip(context.sequence, id)!;
  },
  'cameras in slow motion, held': (context) => {
    const { id } = put(context, createMulticamSequence(context, ['fast', 'b'], { syncPoint: 'in-points' }).item.id);
    setClipSpeed(context, [id], { speed: 0.5, keepsLength: true });
    context.sequence.playhead = 53;
    setFrameHold(context, [id], { reference: 'playhead', holdFilters: false, deinterlace: false });
    return findClip(context.sequence, id)!;
  },
  'merged clip': (context) => put(context, mergeClips(context, 'a', ['b']).item.id),
  title(context) {
    const graphic = createGraphic('Title');
    graphic.layers.push(createLayer('text'));
    return put(context, addTitleItem(context.project, graphic, { name: 'Title', duration: END - START, timebase: RATE }).id);
  },
};

function timeline(kind: string) {
  const context = testTimeline({ V1: [], V2: [], A1: [], A2: [] });
  for (const id of ['a', 'b']) addFilm(context, id);
  addFilm(context, 'fast', rational(50));
  addFilm(context, 'ntsc', rational(30_000, 1001));
  addFilm(context, 'old', rational(12));
  addFilm(context, 'photo');
  const photo = context.project.items.photo!;
  photo.media = { ...photo.media!, still: true, audio: [] };
  addTestItem(context, { id: 'matte', kind: 'color-matte', color: '#ff0000', frameRate: RATE, durationFrames: 125 });
  for (const at of [0, END]) put(context, 'b', at);
  const clip = KINDS[kind]!(context);
  return { ...context, id: clip.id };
}

/** What is seen, whichever sequences it lies in. */
const picture = ({ layers }: FrameGraph): unknown => layers.map(({ source, effects, clipTime }) => {
  const { path, generator, still, sourceFrame, titleFrame, titleDuration, nested } = source;
  const seen = effects.map(({ params }) => evalParam(params.blurriness, clipTime));
  return nested && seen.length === 0 ? picture(nested) : [path ?? generator, still || generator ? titleFrame?.toFixed(3) : sourceFrame, titleDuration, seen];
}).flat();

/** What is heard: files, and their frames. */
const sound = ({ project, sequence }: EditContext, frame: number): unknown[] => sequence.audioTracks.flatMap((track) => {
  const clip = clipAt(track, Math.floor(frame + 1e-6));
  if (!clip) return [];
  const { at, backwards } = sourceMoment(clip, momentOf(frame));
  const inner: Sequence | undefined = project.sequences[project.items[clip.itemId ?? '']?.sequenceId ?? ''];
  const pace = inner ? (inner.settings.timebase.num * sequence.settings.timebase.den) / (inner.settings.timebase.den * sequence.settings.timebase.num) : 1;
  return inner ? sound({ project, sequence: inner }, at * pace) : [[clip.itemId, (at * sequence.settings.timebase.den / sequence.settings.timebase.num).toFixed(4), backwards]];
});

const film = (context: EditContext, from = 0) => Array.from({ length: 120 - from }, (_, i) => (
  { picture: picture(buildFrameGraph(context.project, context.sequence, from + i)), sound: sound(context, from + i) }
));

/** Edits after which the film is the same from a frame on. */
const EDITS: Record<string, (context: EditContext, id: string) => number | void> = {
  'cuts': (context) => { for (const frame of [41, 58, 79]) addEditAllTracks(context, frame); },
  'a nest': (context, id) => { nestClips(context, [id]); },
  'cameras made clips of their own': (context, id) => { flattenMulticam(context, id); },
  'what is put over the beginning': ({ sequence }) => {
    for (const track of allTracks(sequence)) clearRange(track, START, 50, false);
    return 50;
  },
  'what is put over the middle': ({ sequence }) => {
    for (const track of allTracks(sequence)) clearRange(track, 45, 50, false);
    return 50;
  },
};

test.each(Object.keys(KINDS).flatMap((kind) => Object.keys(EDITS).map((edit) => [kind, edit] as const)))('%s: %s changes nothing else that is seen or heard', (kind, edit) => {
  const { id, ...context } = timeline(kind);
  const before = film(context);
  const from = EDITS[edit]!(context, id) ?? 0;
  expect(film(context, from)).toEqual(before.slice(from));
});

test.each(Object.keys(KINDS).filter((kind) => kind !== 'title'))('%s: stands still where the simple editor freezes it', (kind) => {
  const { id, ...context } = timeline(kind);
  const [before, frame, length] = [film(context), 58, 25];
  Object.assign(context.project, { movri: { advancedEdited: true } });
  normalise(context.project);
  freezeFrame(context.project, id, frame, length / 25);
  const pictures = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => picture(buildFrameGraph(context.project, context.sequence, from + i)));
  expect(pictures(frame, frame + length)).toEqual(Array.from({ length }, () => before[frame]!.picture));
  expect(pictures(frame + length, 120)).toEqual(before.slice(frame, 120 - length).map((each) => each.picture));
});
