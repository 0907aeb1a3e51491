/*
 * Opens the files that a small project's effects name, through blob addresses that are really
 * fetched and a worker that reads the colour tables. `openProjectFiles` fills the stores of tables
 * and mattes, and the checks then read those stores or draw from them. A second test only lists
 * the paths that a project depends on, without opening them.
 */
import { afterEach, expect, test } from 'vitest';
import { bakeLookLut, formatCubeLut, sampleCubeLut } from '../../../src/core/color/cubeLut';
import { createClip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { createProject } from '../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { newEffect } from '../../model/effects/effects';
import { createMask } from '../masks/mask';
import { effect, graph, layer } from '../testing/graphs';
import { lutFile, releaseLutFiles } from './lutFiles';
import { forgetMattePictures, matteFrameAt, releaseMattes } from './mattes';
import { graphMattesReady, openProjectFiles, otherFilesOf } from './projectFiles';

// Both stores outlive a test, and a path they already know is not opened again, so leftovers would
// hide a failed read.
afterEach(() => {
  releaseLutFiles();
  releaseMattes();
});

/**
 * Four bytes a picture. These sizes come from the effect's mask, not from the file's header, which
 * opening a matte never parses.
 */
const matte = { file: '/m.mvmt', rate: 6, start: 0, count: 3, width: 2, height: 2 };

function projectWith(effects: EffectInstance[]) {
  const project = createProject('Film');
  const sequence = createSequence('Main', defaultSequenceSettings());
  project.sequences[sequence.id] = sequence;
  sequence.videoTracks[1]?.clips.push(createClip({ effects }));
  return project;
}

test('a project brings its colour tables and mattes, and names what is missing', async () => {
  const files: Record<string, Blob> = {
    '/a.cube': new Blob([formatCubeLut(bakeLookLut((rgb) => rgb, 2, 'Plain'))]),
    // More points than can be drawn: it is made smaller where it is read, away from the page.
    '/fine.cube': new Blob([formatCubeLut(bakeLookLut(([red, green, blue]) => [blue, red, green], 65, 'Fine'))]),
    '/broken.cube': new Blob(['LUT_3D_SIZE 9']),
    '/m.mvmt': new Blob([new Uint8Array(20), Uint8Array.of(1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3)]),
  };
  const addressOf = (path: string) => {
    const file = files[path];
    return file ? Promise.resolve(URL.createObjectURL(file)) : Promise.reject(new Error('no such file'));
  };
  const grade = (choice: object) => effect('ruzudod', choice as never);
  const removal = effect('alpha-adjust', {}, { masks: [{ ...createMask('matte'), matte }] });
  // `/unused.cube` has no blob either, but its `look` is not `custom`, so it must not be asked for
  // or reported.
  const missing = await openProjectFiles(projectWith([
    grade({ inputLUT: 'custom', inputLUTFile: '/a.cube', look: 'none', lookFile: '/unused.cube' }),
    grade({ look: 'custom', lookFile: '/fine.cube' }),
    grade({ look: 'custom', lookFile: '/broken.cube' }),
    grade({ look: 'custom', lookFile: '/gone.cube' }),
    removal,
  ]), addressOf);
  // One fails while it is parsed, the other when its address is asked for. They are sorted because
  // failures are listed in the order they happen.
  expect(missing.sort()).toEqual(['/broken.cube', '/gone.cube']);
  expect(lutFile('/a.cube')?.title).toBe('Plain');
  const fine = lutFile('/fine.cube')!;
  expect(fine).toMatchObject({ title: 'Fine', size: 64 });
  // The table moves blue, red, green into the three channels, so a mix-up of axes while it is made
  // smaller would show in the order of these values.
  expect(sampleCubeLut(fine, [0.2, 0.5, 0.9]).map((value) => value.toFixed(3))).toEqual(['0.900', '0.200', '0.500']);

  const frame = graph(
    4, 4, [layer('x', { effects: [removal], source: { itemId: 'x', sourceFrame: 0, sourceSeconds: 0.25 } })],
  );
  // 0.25 s at 6 pictures a second is 1.5: between the values 2 and 3 that gives 2.5, which rounds
  // to 3.
  await graphMattesReady(frame);
  // Halfway from the second picture to the third.
  expect(Array.from(matteFrameAt(matte, 0.25) ?? [])).toEqual([3, 3, 3, 3]);

  // Of a file that was written anew they are read again by who still draws them.
  forgetMattePictures(matte.file);
  // The piece is gone but its reader is kept, so this drawing comes back empty and starts a new
  // read, which the next wait joins.
  expect(matteFrameAt(matte, 0.25)).toBeUndefined();
  await graphMattesReady(frame);
  expect(matteFrameAt(matte, 0.25)).toBeDefined();
});

test('the files of a project hold the recorded rooms of its sounds, wherever they are heard', () => {
  const project = projectWith([effect('ruzudod', { look: 'custom', lookFile: '/a.cube' } as never)]);
  const { audioTracks: [track], master } = Object.values(project.sequences)[0]!;
  const room = (impulse: string) => newEffect('convolution-reverb', undefined, { impulse });
  track!.clips.push(createClip({ kind: 'audio', effects: [room('/clip.wav'), room('')] }));
  // Empty slots in a list of inserts are null and have to be passed over.
  track!.inserts = [null, room('/track.wav')];
  master.inserts = [room('/master.wav')];
  // The order counts here: colour tables first, then rooms on clips, on tracks and on the master.
  expect(otherFilesOf(project)).toEqual(['/a.cube', '/clip.wav', '/track.wav', '/master.wav']);
});
