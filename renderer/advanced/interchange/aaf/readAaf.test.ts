/*
 * Checks how AAF bytes become a sequence in a project, from two kinds of input. Fixture files go
 * through `read` and are compared with text listings of the same cut, or with known paths, notes
 * and timecodes. Other cases start in `foreign`, which writes a small timeline, decodes it to
 * objects, lets the test rearrange these and serializes them again, so that structures which other
 * programs write can be tried without a file of theirs. The last cases import twice into one
 * project and feed in damaged bytes. `readAaf` writes into the project it is given, so tests that
 * look at the project keep hold of it.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { freeze } from 'immer';
import { expect, test } from 'vitest';
import { createProject } from '../../../../src/core/model/project';
import { rational } from '../../../../src/core/time/rational';
import { applyEdit } from '../../../model/store/edit';
import { allTracks, clipEnd } from '../../../model/timeline/lookup';
import { addTestItem, testClip, testTimeline } from '../../../model/timeline/testTimeline';
import type { TimelineImport } from '../shared/fileItems';
import { writeCompoundFile } from './compound/writeCompoundFile';
import type { Cut } from './fixtures/listing';
import { clipText, markerText, readListing, transitionText } from './fixtures/listing';
import { decodeAafFile } from './objects/aafFile';
import { AafObject } from './objects/aafObject';
import { serializeAafTree } from './objects/aafTree';
import { AafImportError, readAaf } from './readAaf';
import { isA } from './reading/aafContent';
import { aafIdentification, writeAaf } from './writeAaf';

const fixture = (name: string) => readFileSync(path.join(import.meta.dirname, 'fixtures', name));
/**
 * Each call gets a new, empty project, so no media is known beforehand and results don't depend on
 * the order of tests. The folder stays empty.
 */
const read = (name: string) => readAaf(createProject(), fixture(`${name}.aaf`));

/**
 * Turns an import into the same texts that the listing is made of, so that both can be compared as
 * plain data. Transitions follow the clips of their track here, whatever their times.
 */
function cutOf({ sequence }: ReturnType<typeof readAaf>): Cut {
  return {
    name: sequence.name,
    tracks: allTracks(sequence).map(({ clips, transitions }) => [
      ...clips.map((clip) => clipText(clip.name, clip.start, clipEnd(clip), clip.inPoint, clip.gainDb)),
      ...transitions.map(({ start, duration, cutAt }) => transitionText(start, start + duration, cutAt)),
    ]),
    markers: sequence.markers.map(({ start, duration, name, comment }) => markerText(start, duration, [name, comment].filter(Boolean).join(': '))),
  };
}

test.each([['fades', 0], ['gains', 30], ['markers', 0], ['subclips', 30], ['sampleRate', 0], ['soundOnly', 0]])(
  'another program lists the same of its own file: %s', (name, subclipStart) => {
    const listed = readListing(fixture(`${name}.txt`).toString(), subclipStart);
    // A file without pictures gets an empty track for them.
    if (name === 'soundOnly') listed.tracks.unshift([]);
    const cut = cutOf(read(name));
    // Sorting both sides makes the order within a track and among the markers irrelevant. The
    // order of the tracks themselves still counts.
    expect({ ...cut, markers: cut.markers.toSorted(), tracks: cut.tracks.map((track) => track.toSorted()) })
      .toEqual({ ...listed, markers: listed.markers.toSorted(), tracks: listed.tracks.map((track) => track.toSorted()) });
  },
);

test('files are found by their foreign addresses, and what is left out is told once', () => {
  expect(read('soundOnly').missing).toEqual(['c:\\Users\\user\\localshare\\aaf\\الفوضى\\PT_UTF8_EsszxcxBYZCdpbxHBBB.wav']);
  expect(read('fades').skipped).toEqual(['Effect Audio Channel Combiner was left out']);
  // The gain moves, so `steadyValue` finds no single number for it; the clip then stays at 0 dB
  // and the note names the effect.
  expect(read('gains').skipped).toEqual(['Keyframes of Audio Gain were left out']);
});

test('files have the timecode and the length of the tapes that they are from, by which trimmed ones are found', () => {
  const project = createProject();
  readAaf(project, fixture('fades.aaf'));
  // Items without media, such as the sequence, give an empty array and so vanish. The second start
  // is 108,000 × 1001 / 30,000 = 3603.6 seconds, which is one hour and 3.6 seconds.
  const files = Object.values(project.items).flatMap(({ media, durationFrames }) => (media ? [[media.startTimecode, durationFrames]] : []));
  // 108,000 frames at 29.97 a second.
  expect(files).toEqual([['00:00:00:00', 90], ['01:00:03.600', 60]]);
});

/**
 * These are live parts of the decoded tree, not copies: what a test changes in them is what gets
 * serialized and read back.
 */
interface Film {
  /** The slots. */
  picture: AafObject;
  sound: AafObject;
  mobs: readonly AafObject[];
  dictionary: AafObject;
}

/** Brings in a film of two clips that `change` has made as other programs write it. */
function foreign(change: (film: Film) => void) {
  // The clips differ in start, length or speed, so a lost or swapped one shows in the texts. The
  // sound begins at 10, which puts a gap before its first clip.
  const context = testTimeline({ V1: [testClip(0, 50, { itemId: 'take', rate: 2 }), testClip(50, 80, { itemId: 'take' })], A1: [testClip(10, 50, { itemId: 'take', kind: 'audio' }), testClip(50, 80, { itemId: 'take', kind: 'audio' })] });
  const video = { index: 0, codec: '', width: 1, height: 1, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive' as const, bitDepth: 8, hasAlpha: false, durationSeconds: 60 };
  const audio = [{ index: 1, codec: '', channels: 1, sampleRate: 48_000, layout: '', durationSeconds: 60 }];
  addTestItem(context, { id: 'take', media: { path: '/take.mov', fileName: 'take.mov', container: 'mov', sizeBytes: 1, durationSeconds: 60, video, audio } });
  const { root, header, mobs } = decodeAafFile(writeAaf(context.project, context.sequence, aafIdentification('')).bytes);
  const [, picture, sound] = mobs.find((mob) => isA(mob, 'CompositionMob'))!.objs('Slots') as [AafObject, AafObject, AafObject];
  change({ picture, sound, mobs, dictionary: header.get('Dictionary') as AafObject });
  // A second project is needed: the one that was written from already has the item, and the file
  // would not be reported as missing.
  const project = createProject();
  const { sequence, missing, skipped } = readAaf(project, writeCompoundFile(serializeAafTree(root)), '/cut/');
  // A clip becomes start+duration, with the speed only where it isn't 1 and "off" only where it is
  // disabled, as in "0+50 x2".
  const tracks = allTracks(sequence).map(({ clips }) => clips.map(({ start, duration, speed, enabled }) => `${start}+${duration}${speed.rate === 1 ? '' : ` x${speed.rate}`}${enabled ? '' : ' off'}`));
  return { tracks, missing, skipped, project };
}

const segmentIn = (slot: AafObject) => slot.get('Segment') as AafObject;
/**
 * The wrapper takes over the data definition because `trackKindOf` reads it from the outermost
 * segment; without it the slot would count as neither picture nor sound. The length is taken over
 * because `partsOf` measures an effect by its own.
 */
const around = (cls: string, inner: AafObject) => new AafObject(cls).weak('DataDefinition', inner.get('DataDefinition') as Uint8Array).set('Length', inner.get('Length') as number);
/**
 * The operation is in no dictionary, so it has no name and the note falls back to the AUID. Its
 * length is that of the first input.
 */
const effect = (...inputs: AafObject[]) => around('OperationGroup', inputs[0]!).weak('Operation', 'a1b2c3d4-0000-0000-0000-000000000000').vector('InputSegments', inputs);
const [PICTURE, SOUND] = [['0+50 x2', '50+30'], ['10+40', '50+30']];

test('an effect around a whole track leaves its clips', () => {
  // Several parts at normal speed lie under the effect, so `partsOf` hands them on with their own
  // lengths instead of merging them into one clip.
  const { tracks, skipped } = foreign(({ sound }) => void sound.strong('Segment', effect(segmentIn(sound))));
  expect([tracks, skipped]).toEqual([[PICTURE, SOUND], ['Effect a1b2c3d4-0000-0000-0000-000000000000 was left out']]);
});

test('pictures in one scope come in on a track each, also what an effect lays over those below', () => {
  const { tracks } = foreign(({ picture }) => {
    const below = segmentIn(picture);
    // The scope reference comes first and is a gap, so the clip after it is taken. It is 30 long
    // by itself, but the effect has the 80 of the reference, hence "0+80".
    const inset = effect(around('ScopeReference', below).set('RelativeScope', 0).set('RelativeSlot', 1), below.objs('Components')[1]!);
    picture.strong('Segment', around('NestedScope', below).vector('Slots', [below, around('Sequence', below).vector('Components', [inset])]));
  });
  expect(tracks).toEqual([PICTURE, ['0+80'], SOUND]);
});

test('a clip that is one of several to choose from comes in as it is chosen, and off where nothing is', () => {
  const { tracks } = foreign(({ picture }) => {
    const [first, second] = segmentIn(picture).objs('Components') as [AafObject, AafObject];
    // A filler is selected while an alternate exists: that is how `partsOf` recognizes a clip that
    // is switched off, and it brings in the alternate as disabled.
    const off = around('Selector', second).strong('Selected', around('Filler', second)).vector('Alternates', [second]);
    segmentIn(picture).vector('Components', [around('Selector', first).strong('Selected', first).vector('Alternates', [second]), off]);
  });
  expect(tracks).toEqual([['0+50 x2', '50+30 off'], SOUND]);
});

test('pictures are linked to their sounds, also where these begin earlier, go on below another, or lie in files of their own', () => {
  // Linked clips below agree in in point minus start and overlap in time: "take" has 100 − 0 and
  // 200 − 100, "other" has 20 − 50 and 30 − 60. The last picture has 0 − 200, which no sound
  // shares.
  const take = (start: number, end: number, kind: 'video' | 'audio', inPoint: number, itemId = 'take') => testClip(start, end, { itemId, kind, inPoint, name: itemId });
  const context = testTimeline({
    V1: [take(0, 50, 'video', 100), take(50, 100, 'video', 20, 'other'), take(100, 140, 'video', 200), take(170, 200, 'video', 270), take(200, 250, 'video', 0)],
    A1: [take(0, 80, 'audio', 100), take(80, 200, 'audio', 180)], A2: [take(60, 90, 'audio', 30, 'other')], A3: [take(0, 250, 'audio', 7, 'music')],
  });
  const media = { container: 'mxf', sizeBytes: 1, durationSeconds: 60 };
  const video = { index: 0, codec: '', width: 1, height: 1, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive' as const, bitDepth: 8, hasAlpha: false, durationSeconds: 60 };
  const audio = [{ index: 1, codec: '', channels: 1, sampleRate: 48_000, layout: '', durationSeconds: 60 }];
  for (const id of ['take', 'other', 'music']) addTestItem(context, { id, name: id, media: { ...media, path: `/${id}.mxf`, fileName: `${id}.mxf`, video, audio } });
  const { root, mobs } = decodeAafFile(writeAaf(context.project, context.sequence, aafIdentification('')).bytes);
  for (const mob of mobs) {
    const descriptor = isA(mob, 'SourceMob') ? mob.get('EssenceDescription') as AafObject : undefined;
    // Gives the sound of each medium an address of its own, so that picture and sound no longer
    // share a file.
    if (isA(descriptor, 'PCMDescriptor')) descriptor.objs('Locator')[0]!.set('URLString', `file:///sound of ${String(mob.get('Name'))}`);
  }
  const { sequence, missing } = readAaf(createProject(), writeCompoundFile(serializeAafTree(root)));
  // Pictures of "take" and "other", and sounds of all three.
  expect(missing).toHaveLength(5);
  const links = [...new Set(allTracks(sequence).flatMap(({ clips }) => clips.flatMap(({ linkId }) => linkId ?? [])))];
  // Link ids are replaced by their order of first appearance. A clip without a link isn't in the
  // list, so it gives -1.
  expect(allTracks(sequence).map(({ clips }) => clips.map(({ linkId }) => links.indexOf(linkId!)))).toEqual([[0, 1, 2, 2, -1], [0, 2], [1], [-1]]);
});

test('speeds go by the map of frames, since others round the ratio', () => {
  const [auid, rationalType] = ['8d56827d-847e-11d5-935a-50f857c10000', '03010100-0000-0000-060e-2b3401040101'];
  const { tracks, skipped } = foreign(({ picture, dictionary }) => {
    // `speedOf` recognizes the map by the name of its definition, so the dictionary has to hold
    // one under this AUID.
    dictionary.addTo('ParameterDefinitions', new AafObject('ParameterDefinition').set('Identification', auid).set('Name', 'PARAM_SPEED_OFFSET_MAP_U').weak('Type', rationalType));
    // Frame 50 of the film shows frame 120 of the media: 120 / 50 = 2.4, which must win over the 2
    // that the ratio tells. Two points make a steady speed, so no keyframes are noted.
    const points = [[0, 0], [50, 120]].map(([frame, sourceFrame]) => new AafObject('ControlPoint')
      .set('Time', { Numerator: frame!, Denominator: 1 }).set('Value', { type: rationalType, value: { Numerator: sourceFrame!, Denominator: 1 } }));
    const map = new AafObject('VaryingValue').set('Definition', auid).weak('Interpolation', '5b6c85a4-0ede-11d3-80a9-006008143e6f').vector('PointList', points);
    segmentIn(picture).objs('Components')[0]!.addTo('Parameters', map);
  });
  expect([tracks, skipped]).toEqual([[['0+50 x2.4', '50+30'], SOUND], []]);
});

test('clips whose file is named nowhere wait for it offline', () => {
  const { tracks, missing } = foreign(({ mobs }) => {
    for (const mob of mobs) if (isA(mob, 'SourceMob')) (mob.get('EssenceDescription') as AafObject).props.delete('Locator');
  });
  // Only the name of the mob is left, and it is looked for in the folder given to `readAaf`.
  // Picture and sound share that one entry.
  expect([tracks, missing]).toEqual([[PICTURE, SOUND], ['/cut/take']]);
});

test('an edit brings in a sequence, with items only for files that the project lacks', () => {
  // Deeply frozen, so a write that bypasses the draft throws.
  let project = freeze(createProject(), true);
  const imports = [0, 1].map(() => {
    let result: TimelineImport | undefined;
    project = applyEdit(project, (draft) => { result = readAaf(draft, fixture('gains.aaf')); })!;
    return result!;
  });
  // The second import finds both files in the project that the first one left.
  expect(imports.map(({ missing }) => missing.length)).toEqual([2, 0]);
  const [first, second] = imports.map(({ sequence }) => project.sequences[sequence.id]!.audioTracks[0]!.clips[0]!.itemId);
  expect(first).toBe(second);
  const kinds = project.items[project.rootBinId]!.children!.map((id) => project.items[id]!.kind);
  expect(kinds).toEqual(['media', 'media', 'sequence', 'sequence']);
});

test('a damaged file comes in or is refused with the reason, and leaves the project as it was', () => {
  const file = fixture('sampleRate.aaf');
  const random = steadyRandom();
  // From no bytes at all up to 29/30 of the file, so never the whole.
  const cuts = Array.from({ length: 30 }, (_, i) => file.subarray(0, Math.floor(file.length * i / 30)));
  const changed = Array.from({ length: 90 }, () => {
    // A real copy, since a view would carry the damage over to the next rounds.
    const copy = Uint8Array.from(file);
    for (let i = 0; i < 40; i++) copy[random(copy.length)] = random(256);
    return copy;
  });
  const project = createProject();
  const before = JSON.stringify(project);
  const reasons = new Set<string>();
  for (const bytes of [...cuts, ...changed]) {
    const copy = JSON.parse(before) as typeof project;
    try {
      readAaf(copy, bytes);
    } catch (error) {
      // Compares the exact constructor, so a TypeError or RangeError from stumbling over bad data
      // fails the test. Importing without an error is fine too.
      expect([AafImportError, Error]).toContain((error as Error).constructor);
      expect(JSON.stringify(copy)).toBe(before);
      reasons.add((error as Error).message);
    }
  }
  expect([...reasons]).toEqual(expect.arrayContaining([
    'Not an AAF file: Not a compound file (AAF files are).', 'Not an AAF file: The file is cut short.',
  ]));
});

/** Whole numbers below a limit, the same on every run. */
function steadyRandom(): (limit: number) => number {
  let state = 1;
  return (limit) => {
    // `Math.imul` keeps the low 32 bits but may be negative; the unsigned shift brings the state
    // back to 0 up to 2 ** 32 − 1.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    // The quotient stays below 1, so the limit itself is never reached. The first call with 256
    // gives 60.
    return Math.floor(state / 2 ** 32 * limit);
  };
}
