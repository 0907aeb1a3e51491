import { readFileSync } from 'node:fs';
import path from 'node:path';
import { freeze } from 'immer';
import { expect, test } from 'vitest';
import { createProject } from '../../../../src/core/model/project';
import { applyEdit } from '../../../model/store/edit';
import { allTracks, clipEnd } from '../../../model/timeline/lookup';
import type { TimelineImport } from '../shared/fileItems';
import { writeCompoundFile } from './compound/writeCompoundFile';
import type { Cut } from './fixtures/listing';
import { clipText, markerText, readListing, transitionText } from './fixtures/listing';
import { decodeAafFile } from './objects/aafFile';
import { AafObject } from './objects/aafObject';
import { serializeAafTree } from './objects/aafTree';
import { AafImportError, readAaf } from './readAaf';
import { componentsOf, isA } from './reading/aafContent';

const fixture = (name: string) => readFileSync(path.join(import.meta.dirname, 'fixtures', name));
const read = (name: string) => readAaf(createProject(), fixture(`${name}.aaf`));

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
    expect({ ...cut, markers: cut.markers.toSorted(), tracks: cut.tracks.map((track) => track.toSorted()) })
      .toEqual({ ...listed, markers: listed.markers.toSorted(), tracks: listed.tracks.map((track) => track.toSorted()) });
  },
);

test('files are found by their foreign addresses, and what is left out is told once', () => {
  expect(read('soundOnly').missing).toEqual(['c:\\Users\\user\\localshare\\aaf\\الفوضى\\PT_UTF8_EsszxcxBYZCdpbxHBBB.wav']);
  expect(read('fades').skipped).toEqual(['Effect Audio Channel Combiner was left out']);
  expect(read('gains').skipped).toEqual(['Keyframes of Audio Gain were left out']);
});

test('files have the timecode and the length of the tapes that they are from, by which trimmed ones are found', () => {
  const project = createProject();
  readAaf(project, fixture('fades.aaf'));
  const files = Object.values(project.items).flatMap(({ media, durationFrames }) => (media ? [[media.startTimecode, durationFrames]] : []));
  // 108,000 frames at 29.97 a second.
  expect(files).toEqual([['00:00:00:00', 90], ['01:00:03.600', 60]]);
});

test('clips inside a segment of another kind, such as a choice of cameras, are told where they leave a gap', () => {
  const { root, mobs } = decodeAafFile(fixture('soundOnly.aaf'));
  const components = mobs.find((mob) => isA(mob, 'CompositionMob'))!.objs('Slots').map(componentsOf)
    .find((list) => list.some((component) => isA(component, 'OperationGroup'))) as AafObject[];
  const at = components.findIndex((component) => isA(component, 'OperationGroup'));
  const clip = components[at]!;
  components[at] = new AafObject('Selector').weak('DataDefinition', clip.get('DataDefinition') as Uint8Array)
    .set('Length', clip.get('Length') as number).strong('Selected', clip);
  expect(() => readAaf(createProject(), writeCompoundFile(serializeAafTree(root)))).toThrow('A clip whose media could not be found was left out');
});

test('an edit brings in a sequence, with items only for files that the project lacks', () => {
  let project = freeze(createProject(), true);
  const imports = [0, 1].map(() => {
    let result: TimelineImport | undefined;
    project = applyEdit(project, (draft) => { result = readAaf(draft, fixture('gains.aaf')); })!;
    return result!;
  });
  expect(imports.map(({ missing }) => missing.length)).toEqual([2, 0]);
  const [first, second] = imports.map(({ sequence }) => project.sequences[sequence.id]!.audioTracks[0]!.clips[0]!.itemId);
  expect(first).toBe(second);
  const kinds = project.items[project.rootBinId]!.children!.map((id) => project.items[id]!.kind);
  expect(kinds).toEqual(['media', 'media', 'sequence', 'sequence']);
});

test('a damaged file comes in or is refused with the reason, and leaves the project as it was', () => {
  const file = fixture('sampleRate.aaf');
  const random = steadyRandom();
  const cuts = Array.from({ length: 30 }, (_, i) => file.subarray(0, Math.floor(file.length * i / 30)));
  const changed = Array.from({ length: 90 }, () => {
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
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor(state / 2 ** 32 * limit);
  };
}
