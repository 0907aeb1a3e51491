/*
 * Checks the search for the loudest level against a plain maximum over random lists, and which
 * file and channels a clip's waveform is drawn from.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { AudioStreamInfo } from '../../../src/core/model/media';
import { addTestItem, testClip, testTimeline } from '../../model/timeline/testTimeline';
import { drawnSound, SoundLevels } from './soundLevels';

test('the loudest moment of any stretch is found, also beyond the ends', () => {
  const levels = fc.array(fc.integer({ min: 1, max: 99 }), { minLength: 1, maxLength: 300 });
  fc.assert(fc.property(levels, fc.integer({ min: -20, max: 320 }), fc.nat(340), (list, from, length) => {
    // Both ends are held at 0 or above, since slice would count negative ones from the list's end.
    // The extra 0 is the answer for a stretch that touches no level.
    const loudest = Math.max(0, ...list.slice(Math.max(0, from), Math.max(0, from + length)));
    expect(new SoundLevels(Float32Array.from(list)).between(from, from + length)).toBe(loudest);
  }));
});

const stream = (channels: number): AudioStreamInfo => ({ index: 0, codec: 'pcm_s16le', sampleRate: 48_000, channels, layout: '', durationSeconds: 2 });

// Channels are numbered on through all streams: with [2, 1], channel 2 is the second stream's only
// one. A map of both channels of a lone stereo stream gives undefined.
test.each([
  ['a track of a mixing desk', [8], [3], [3], 's'], ['a camera\'s left microphone', [2], [0], [0], 'copy'], ['a whole song', [2], [0, 1], undefined, 'copy'],
  ['a sound that says nothing else', [8], undefined, undefined, 's'], ['all tracks of a game', [2, 1], [0, 1, 2], [0, 1, 2], 's'],
])('%s is drawn by its own channels, of the editing copy where that has them', (_, streams, channelMap, channels, path) => {
  const context = testTimeline({ A1: [testClip(0, 50, { itemId: 'sound', ...channelMap && { channelMap } })] });
  const item = addTestItem(context, { id: 'sound', media: { path: 's', fileName: 's', container: 'wav', sizeBytes: 1, durationSeconds: 2, audio: streams.map(stream) } });
  expect(drawnSound({ ...item, proxyPath: 'copy' }, context.sequence.audioTracks[0]!.clips[0]!)).toEqual({ path, channels });
});
