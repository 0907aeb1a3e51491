/*
 * Replaces files of items in a film built in memory, and checks what their clips, marks and
 * effects keep and which losses are told. `replaceFile` changes the project in place, so tests
 * about losses take a deep copy first, with which `lossesByFiles` compares the result.
 * Fingerprints stand for the contents of files: where an old and a new one differ, the item has
 * got another file.
 */
import { expect, test } from 'vitest';
import { deepCopy } from '../../../src/core/model/copy';
import { createMarker } from '../../../src/core/model/clip';
import type { MediaInfo } from '../../../src/core/model/media';
import { rational } from '../../../src/core/time/rational';
import { newEffect } from '../../model/effects/effects';
import { addItem } from '../../model/simple/addItem';
import { seqOf } from '../../model/simple/lanes';
import { newProject } from '../../model/simple/project';
import { testItem } from '../../model/simple/testFilm';
import { createMask } from '../../render/masks/mask';
import { lossesByFiles } from './lossesByFiles';
import { forgetOldPictures, replaceFile } from './replacedFiles';

// The old voice is 300 frames long. A clip of 300 plays all of it, so a take of 12 seconds is told
// as longer, while one of 10.1 passes as padded. A clip of 200 left a part unheard before, and
// nothing is told even with 12 seconds.
test.each([['all of the old one', 300, 12, true], ['all, with some padding', 300, 10.1, false], ['a part of the old one', 200, 12, false]])(
  'a new take of a voice that is longer than its clip is told where that played %s', (_, duration, seconds, isTold) => {
    const project = newProject('Film', '16:9');
    const item = testItem(project, 'voice', { length: 300 });
    item.media = { ...item.media!, video: undefined };
    const [clip] = addItem(project, item);
    clip!.duration = duration;
    const before = deepCopy(project);
    replaceFile(project, item.id, { media: { ...item.media, path: '/take 2.wav', fingerprint: '9:two', durationSeconds: seconds } });
    expect(lossesByFiles(before, project).join(' ').includes('longer')).toBe(isTold);
  });

// 300 frames last ten seconds here, so a picture of seven counts as other footage, while a sound
// of 10.2 seconds changes nothing as long as the picture lasts ten. A photo has no length to
// compare: `forgetOldPictures` takes a still with a new fingerprint for another one.
test.each([
  // Frames of the old one; seconds of the new picture, and of all of it.
  ['another take', 300, 7, 7, ['gaussian-blur', 'warp-stabilizer']],
  ['the same take, graded', 300, 10, 10, ['gaussian-blur', 'warp-stabilizer', 'alpha-adjust']],
  ['the same take with a longer sound', 300, 10, 10.2, ['gaussian-blur', 'warp-stabilizer', 'alpha-adjust']],
  ['another photo', 0, 5, 5, ['gaussian-blur', 'warp-stabilizer']],
])('an outline and a steady camera stay only with the pictures that they were measured on: %s', (_, length, seconds, durationSeconds, kept) => {
  const project = newProject('Film', '16:9');
  const item = testItem(project, 'a', { length });
  // `forgetOldPictures` passes over an item whose old or new media lacks a fingerprint, so the old
  // one needs its own here.
  const before: MediaInfo = Object.assign(item.media!, { path: '/week 1/a.mp4', fingerprint: '9:one' });
  const [clip] = addItem(project, item);
  const matte = { file: '/mattes/a.mvmt', rate: 6, start: 0, count: 12, width: 16, height: 9 };
  const offsetX = { animated: true, value: 0, keyframes: [0, 1].map((time) => ({ time, value: time / 100, interpolation: 'linear' as const })) };
  clip!.effects.push(newEffect('gaussian-blur'), { ...newEffect('warp-stabilizer'), params: { offsetX } }, { ...newEffect('alpha-adjust'), masks: [{ ...createMask('rectangle'), kind: 'matte', matte }] });
  // Copied once the effects are there and before the file changes: the copy must hold both the old
  // fingerprint and the measurements whose loss is told.
  const unchanged = deepCopy(project);
  const video = { ...before.video!, durationSeconds: seconds };
  replaceFile(project, item.id, { media: { ...before, path: '/week 2/a.mp4', fingerprint: '9:two', durationSeconds, video } });
  // Has to follow `replaceFile`: until the fingerprints of project and copy differ, it would skip
  // the item.
  forgetOldPictures(project, unchanged);
  expect(clip!.effects.map(({ effectId }) => effectId)).toEqual(kept);
  const told = lossesByFiles(unchanged, project).join(' ');
  // The stabilizer stays among the effects even when its measured path is gone, so the list above
  // can't show that loss. Two kept effects mean that both words are told, three that neither is.
  expect(['background', 'stabilise'].map((word) => told.includes(word))).toEqual(Array(2).fill(kept.length === 2));
});

// From 25 to 50 frames a second each position doubles: 40 to 90 becomes 80 to 180. At 25.02 frame
// 90 would be 90.07, and positions stay whole frames, so nothing moves. An out point that isn't
// set stays null.
test.each([[50, [80, 180, 100], 100], [25.02, [40, 90, 50], 50]])('a subclip, marks and a marker tell the same moments in a file of %i frames a second', (fps, range, at) => {
  const project = newProject('Film', '16:9');
  const item = testItem(project, 'take', { fps: 25 });
  Object.assign(item, { kind: 'subclip', subclipIn: 40, subclipOut: 90, durationFrames: 50, inPoint: 50, outPoint: null, markers: [createMarker({ start: 50 })] });
  // Thousandths keep 25.02 as 25020/1000; the rounding removes what floating point adds to the
  // product.
  const video = { ...item.media!.video!, frameRate: rational(Math.round(fps * 1000), 1000) };
  replaceFile(project, item.id, { media: { ...item.media!, path: '/graded.mp4', fingerprint: '9:two', video } });
  expect([item.subclipIn, item.subclipOut, item.durationFrames]).toEqual(range);
  expect([item.inPoint, item.outPoint, item.markers![0]!.start]).toEqual([at, null, at]);
});

// Channels are counted through all tracks, two for each here. With one track left, channels 2 to 5
// are gone, which mutes the second and third sound. In the last row a lone sound asks for 2 and 3,
// which are gone too, yet it stays heard.
test.each([[1, 3, [true, false, false]], [3, 3, [true, true, true]], [1, 1, [true]]])('a file with %i sound tracks for %i sounds beside each other mutes those that it lacks, says so, and they come back with a whole one', (tracks, sounds, heard) => {
  const project = newProject('Film', '16:9');
  const item = testItem(project, 'stream');
  const audio = (count: number) => Array.from({ length: count }, (_, i) => ({ ...item.media!.audio[0]!, index: i + 1 }));
  Object.assign(item.media!, { fingerprint: '9:one', audio: audio(3) });
  const [, sound] = addItem(project, item);
  // The microphone alone, or with the game and the chat.
  const clips = Array.from({ length: sounds }, (_, i) => ({ ...sound!, id: `sound ${i}`, channelMap: sounds === 1 ? [2, 3] : [2 * i, 2 * i + 1] }));
  for (const [i, clip] of clips.entries()) seqOf(project).audioTracks[i]!.clips = [clip];
  const before = deepCopy(project);
  replaceFile(project, item.id, { media: { ...item.media!, fingerprint: '9:two', audio: audio(tracks) } });
  const areHeard = () => seqOf(project).audioTracks.flatMap((track) => track.clips.map(({ enabled }) => enabled));
  expect([areHeard(), lossesByFiles(before, project).join(' ').includes('fewer sound tracks')]).toEqual([heard, heard.includes(false)]);
  // The fingerprint is the one that the item has by now, so the tracks alone bring the sounds
  // back.
  replaceFile(project, item.id, { media: { ...item.media!, audio: audio(3) } });
  expect(areHeard()).toEqual(heard.map(() => true));
});

// The second sound is off before any file changes. One track mutes the third as well; three tracks
// bring back the third but not the second, so the two reasons for silence must be kept apart.
test('a sound that was muted by hand stays so, whatever tracks its file has meanwhile', () => {
  const project = newProject('Film', '16:9');
  const item = testItem(project, 'stream');
  const audio = (count: number) => Array.from({ length: count }, (_, i) => ({ ...item.media!.audio[0]!, index: i + 1 }));
  Object.assign(item.media!, { fingerprint: '9:one', audio: audio(3) });
  const [, sound] = addItem(project, item);
  const clips = [true, false, true].map((enabled, i) => ({ ...sound!, id: `sound ${i}`, enabled, channelMap: [2 * i, 2 * i + 1] }));
  for (const [i, clip] of clips.entries()) seqOf(project).audioTracks[i]!.clips = [clip];
  // The order matters: the file with fewer tracks comes first, so that there is something to bring
  // back from the second.
  for (const [tracks, heard] of [[1, [true, false, false]], [3, [true, false, true]]] as const) {
    replaceFile(project, item.id, { media: { ...item.media!, fingerprint: `9:${tracks}`, audio: audio(tracks) } });
    expect(seqOf(project).audioTracks.flatMap((track) => track.clips.map(({ enabled }) => enabled))).toEqual(heard);
  }
});
