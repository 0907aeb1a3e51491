import { beforeEach, expect, test } from 'vitest';
import { createProject } from '../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { rational } from '../../../src/core/time/rational';
import { replaceProject } from '../core/store/edits';
import { getState, set } from '../core/store/store';
import { seek } from './transport';

const playheads = () => [getState().playhead, getState().source.playhead];

beforeEach(() => {
  const project = createProject('Film');
  const sequence = createSequence('Cut', defaultSequenceSettings());
  project.sequences[sequence.id] = sequence;
  project.activeSequenceId = sequence.id;
  project.items.clip = {
    id: 'clip', kind: 'media', name: 'clip', parentId: project.rootBinId, createdAt: 0, durationFrames: 100, frameRate: rational(50),
    media: { path: '/clip.wav', fileName: 'clip.wav', container: 'wav', sizeBytes: 1, durationSeconds: 2, audio: [{ index: 0, codec: '', channels: 1, sampleRate: 48_000, layout: '', durationSeconds: 2 }] },
  };
  replaceProject(project);
  set({ source: { ...getState().source, itemId: 'clip' }, monitor: { ...getState().monitor, gang: false } });
});

test('the program goes beyond its last clip, the source stops on its last frame', () => {
  seek(40.6);
  seek(1000, 'source');
  expect(playheads()).toEqual([41, 99]);
  seek(-5);
  seek(Number.NaN, 'source');
  expect(playheads()).toEqual([0, 99]);
});

test('ganged playheads move by the same number of frames', () => {
  seek(40);
  seek(90, 'source');
  set({ monitor: { ...getState().monitor, gang: true } });
  seek(45);
  expect(playheads()).toEqual([45, 95]);
  seek(60);
  expect(playheads()).toEqual([60, 99]);
  seek(89, 'source');
  expect(playheads()).toEqual([50, 89]);
  set({ source: { ...getState().source, itemId: 'gone' } });
  seek(10);
  expect(getState().playhead).toBe(10);
});
