/*
 * Runs whole exports of small timelines and reads the results back with OmfReader. FFmpeg makes
 * two WAV files once, before the first test; film puts clips of them on tracks, written exports
 * the timeline into memory, and listing puts each track into short lines to compare. Where the
 * sound itself matters, its samples are compared with what FFmpeg reads of the same media.
 * Timelines have 25 frames a second and sound has 48,000 samples, so a frame is 1920 samples in
 * the expected numbers.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createMarker } from '../../../../src/core/model/clip';
import type { ProjectItem } from '../../../../src/core/model/project';
import { rational } from '../../../../src/core/time/rational';
import { mixerHere } from '../../../audio/testing/films';
import type { ReadSound } from '../../../audio/types';
import { newEffect } from '../../../model/effects/effects';
import type { EditContext } from '../../../model/timeline/edit';
import type { TestClip } from '../../../model/timeline/testTimeline';
import { addTestItem, testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { applyTransition } from '../../../model/timeline/transitions';
import { OmfReader } from './testOmfReader';
import type { OmfResult, OmfRun } from './writeOmf';
import { writeOmf } from './writeOmf';

const RATE = 48_000;
const folder = mkdtempSync(path.join(tmpdir(), 'omf-'));
const [music, voice] = ['music.wav', 'voice.wav'].map((name) => path.join(folder, name)) as [string, string];

/**
 * Raw samples come back through standard output, and execFileSync throws when that outgrows
 * maxBuffer.
 */
const ffmpeg = (...args: string[]): Buffer => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { maxBuffer: 2 ** 28 });

beforeAll(() => {
  // A rising tone with some noise sounds different at each moment, so sound from the wrong place
  // or channel can't match by chance. The peak stays near 0.45, far from clipping.
  const sweep = (hz: number) => `0.4*sin(2*PI*(${hz}+200*t)*t)+0.1*(random(0)-0.5)`;
  ffmpeg('-f', 'lavfi', '-i', `aevalsrc=${sweep(300)}|${sweep(500)}:s=${RATE}:d=6`, music);
  ffmpeg('-f', 'lavfi', '-i', `aevalsrc=${sweep(900)}:s=${RATE}:d=4`, voice);
});
afterAll(() => rmSync(folder, { recursive: true }));

/** What FFmpeg reads of a file's channel, as 16-bit samples, through a filter. */
const samplesOf = (file: string, channel: number, filter = 'anull'): Int16Array => {
  // Picks the one channel before the filter runs, so that a filter here works on mono sound.
  const bytes = ffmpeg('-i', file, '-af', `pan=mono|c0=c${channel},${filter}`, '-ar', `${RATE}`, '-f', 's16le', '-');
  // Copies the bytes into a buffer of their own, because a Buffer may start at an odd place of a
  // shared one, where Int16Array throws.
  return new Int16Array(bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.length));
};

/**
 * Whole channels by path and number, kept across the tests, so that FFmpeg decodes each one once
 * for the mixer.
 */
const decoded = new Map<string, Float32Array>();

/** Reads by FFmpeg, so that the mixer hears what it does. */
const read: ReadSound = async ({ path: file, channels, startSample, length }) => channels.map((channel) => {
  const key = `${file} ${channel}`;
  // Dividing by 32,768 brings 16-bit samples into the range from -1 to below 1.
  const samples = decoded.get(key) ?? Float32Array.from(samplesOf(file, channel), (sample) => sample / 32_768);
  decoded.set(key, samples);
  return samples.slice(startSample, startSample + length);
});

const soundItem = (file: string, channels: number, durationSeconds: number): Partial<ProjectItem> & { id: string } => {
  const fileName = path.basename(file);
  const audio = [{ index: 0, codec: 'pcm', channels, sampleRate: RATE, layout: '', durationSeconds }];
  // The file name is the id as well, which is how clips refer to the music and the voice.
  return { id: fileName, media: { path: file, fileName, container: 'wav', sizeBytes: 1, durationSeconds, audio } };
};

/** Clips of the music, 6 s long, at 25 frames a second. */
function film(tracks: Record<string, [start: number, end: number, fields?: TestClip][]>) {
  const clips = Object.entries(tracks).map(([name, list]) =>
    [name, list.map(([start, end, fields]) => testClip(start, end, { itemId: 'music.wav', sourceDuration: 150, kind: 'audio', ...fields }))] as const);
  const timeline = testTimeline(Object.fromEntries(clips));
  addTestItem(timeline, soundItem(music, 2, 6));
  addTestItem(timeline, soundItem(voice, 1, 4));
  // An item without sound, for clips that have nothing to send.
  addTestItem(timeline, { id: 'title', kind: 'graphic' });
  return timeline;
}

async function written({ project, sequence }: EditContext, run: Partial<OmfRun> = {}): Promise<{ omf: OmfReader; result: OmfResult; writes: number[] }> {
  let file = new Uint8Array();
  const writes: number[] = [];
  const mixer = mixerHere(read, 1);
  try {
    const sink: OmfRun['sink'] = {
      write: async (position, bytes) => {
        // Takes writes at any place: the file grows to the end of the farthest one, and what was
        // skipped stays zero until it is written.
        if (position + bytes.length > file.length) {
          const longer = new Uint8Array(position + bytes.length);
          longer.set(file);
          file = longer;
        }
        file.set(bytes, position);
        writes.push(bytes.length);
      },
    };
    // What a test passes comes last and replaces the mixer or the sink made here. With another
    // sink the file stays empty and the check of its size can't hold, so that suits exports that
    // fail.
    const result = await writeOmf(project, sequence, { company: 'Movri', mixer, sink, ...run });
    expect(result.size).toBe(file.length);
    return { omf: new OmfReader(file), result, writes };
  } finally {
    // Disposes the mixer made here, also after a failure; a test that passes its own has to
    // dispose that one itself.
    mixer.dispose();
  }
}

/**
 * Tracks are keyed by name, so two of the same name would leave one line.
 */
const listing = (omf: OmfReader) => Object.fromEntries(omf.tracks().map(({ name, components }) => [name, components.map((id) => omf.describe(id))]));

test('tracks hold clips, gaps, dissolves, fades and gains, one track for each channel', async () => {
  const timeline = film({
    A1: [[10, 40, { gainDb: -3 }], [40, 80, { inPoint: 60 }], [80, 90, { enabled: false }], [90, 100, { itemId: 'voice.wav', sourceDuration: 100 }], [100, 110, { itemId: 'title' }]],
    A2: [[0, 25, { itemId: 'voice.wav', sourceDuration: 100, inPoint: 5 }]],
    A3: [[0, 25]],
  });
  const { sequence } = timeline;
  sequence.audioTracks[2]!.muted = true;
  const [first, second] = sequence.audioTracks.map(({ id }) => id) as [string, string];
  sequence.audioTracks[1]!.volumeDb = 6;
  // At 40 two clips meet, which makes a cross-fade. At 10 nothing lies before the clip and at 25
  // nothing after it, so these become a fade in and a fade out.
  for (const [trackId, cutAt, durationFrames, effectId] of [
    [first, 40, 10, 'constant-power'], [first, 10, 12, 'constant-gain'], [second, 25, 5, 'constant-power'],
  ] as const) applyTransition(sequence, { effectId, trackId, cutAt, durationFrames });
  const { omf, result } = await written(timeline);
  // The cross-fade of 10 frames lies half on each side of the cut. The first clip runs from 10 to
  // 45, which is 35 frames or 67,200 samples; the second starts 5 frames early, at source frame 55
  // or sample 105,600. The gain of −3 dB is 0.708 × 65,536 = 46,396. The disabled clip and the
  // title leave gaps of their length.
  const channel = (name: string) => [
    'gap 19200', `music.wav ${name} 67200 from 0 in 23040 type 1 × 46396/65536`, 'dissolve 19200 cut 9600', `music.wav ${name} 86400 from 105600`,
    'gap 19200', 'voice.wav 19200 from 0', 'gap 19200',
  ];
  expect(listing(omf)).toEqual({
    'A1 L': channel('L'), 'A1 R': channel('R'), A2: ['voice.wav 48000 from 9600 out 9600 type 2 × 130762/65536'], A3: [],
  });
  // A dissolve overlaps both neighbours and counts negatively: 10 + 35 − 10 + 45 + 10 + 10 + 10 =
  // 110 frames. The muted track stays, with nothing in it.
  expect(omf.tracks().map(({ length }) => length)).toEqual([110 * 1920, 110 * 1920, 48_000, 0]);
  // The clip count is 4 although the stereo clips stand on two tracks each.
  expect(result).toMatchObject({ tracks: 4, clips: 4, notes: ['Left out: 2 disabled clips'] });
  // Each file's sound is there once, however many clips play it.
  expect(omf.references(omf.head, 'HEAD:MediaData').length).toBe(3);
});

test('a volume that fades in and out goes as fades of the clip at its level; one that moves in other ways is told', async () => {
  const volume = (...keys: [time: number, value: number][]) => {
    const effect = newEffect('volume');
    // Times are frames from the start of the clip; they may lie before it or behind its end.
    effect.params.level = { animated: true, value: 0, keyframes: keys.map(([time, value]) => ({ time, value, interpolation: 'linear' })) };
    return { itemId: 'voice.wav', effects: [effect] };
  };
  // A trim cut off what moved in the last one.
  const faded = await written(film({
    A1: [[0, 50, volume([0, -96], [10, -6], [45, -6], [50, -96])], [50, 75, volume([0, 3])], [75, 100, volume([-30, -96], [-20, -6], [40, -6], [50, 0])]],
  }));
  // The first clip rises over 10 frames, 19,200 samples, and falls over 5, with its level of −6 dB
  // as the gain: 0.501 × 65,536 = 32,846. The last clip has 25 frames, and between its keys at −20
  // and 40 the level rests, so no fade is written.
  expect([listing(faded.omf), faded.result.notes]).toEqual([
    { A1: ['voice.wav 96000 from 0 in 19200 type 1 out 9600 type 1 × 32846/65536', 'voice.wav 48000 from 0 × 92572/65536', 'voice.wav 48000 from 0 × 32846/65536'] }, [],
  ]);
  // After the rise the level goes on climbing from −6 to 0 dB and has no rest to take as the gain.
  // The clip then goes in without gain and fades, and a note tells it.
  const moving = await written(film({ A1: [[0, 50, volume([0, -96], [10, -6], [45, 0])]] }));
  expect([listing(moving.omf), moving.result.notes.length]).toEqual([{ A1: ['voice.wav 96000 from 0'] }, 1]);
});

test('channels that lie on tracks of their own stay so', async () => {
  // A clip with one channel needs one track, which keeps its plain name. With two, the order of
  // the map counts: [1, 0] puts the right channel on the track L.
  const { omf } = await written(film({ A1: [[0, 25, { channelMap: [0] }]], A2: [[0, 25, { channelMap: [1] }]], A3: [[0, 25, { channelMap: [1, 0] }]] }));
  expect(listing(omf)).toEqual({
    A1: ['music.wav L 48000 from 0'], A2: ['music.wav R 48000 from 0'], 'A3 L': ['music.wav R 48000 from 0'], 'A3 R': ['music.wav L 48000 from 0'],
  });
});

test('a file’s sound is there once, also where its microphones and subclips are items of their own', async () => {
  const timeline = film({ A1: [[0, 25, { channelMap: [0] }]], A2: [[0, 25, { itemId: 'right', channelMap: [1] }]], A3: [[0, 25, { itemId: 'part', inPoint: 50 }]] });
  const { media } = timeline.project.items['music.wav']!;
  addTestItem(timeline, { id: 'right', name: 'music.wav [2]', media });
  // The clip's in point of 50 counts from the start of the file, not of the subclip, hence 50 ×
  // 1920 = 96,000 in the listing.
  addTestItem(timeline, { id: 'part', name: 'Refrain', kind: 'subclip', subclipIn: 60, subclipOut: 90, media });
  const { omf } = await written(timeline);
  // Two sounds for the two channels, since all three items have the same media path.
  expect(omf.references(omf.head, 'HEAD:MediaData').length).toBe(2);
  expect(listing(omf)).toEqual({
    A1: ['music.wav L 48000 from 0'], A2: ['music.wav R 48000 from 0'], 'A3 L': ['music.wav L 48000 from 96000'], 'A3 R': ['music.wav R 48000 from 96000'],
  });
});

/** The largest difference between the samples of a WAV file and others. */
function farthest(wav: Buffer, expected: Int16Array, from = 0, to = expected.length): number {
  // Checks the header before the samples: the rate at 24, and at 40 the length of the data, which
  // is the file without its 44 bytes of header.
  expect([wav.toString('latin1', 0, 4), wav.readUInt32LE(24), wav.readUInt32LE(40)]).toEqual(['RIFF', RATE, wav.length - 44]);
  let most = 0;
  // Bounds are samples, two bytes each. A file that is too short makes the read throw instead of
  // passing.
  for (let i = from; i < to; i++) most = Math.max(most, Math.abs(wav.readInt16LE(44 + 2 * i) - expected[i]!));
  return most;
}

test('the sound in the file is what FFmpeg reads of the media: forwards, backwards, and at half speed', async () => {
  // Four seconds on the timeline at half speed use two of the voice, from frame 25 on: seconds 1
  // to 3.
  const slow = { rate: 0.5, itemId: 'voice.wav', sourceDuration: 100, inPoint: 25 };
  const timeline = film({ A1: [[0, 50], [50, 75, { reverse: true, inPoint: 100 }], [100, 200, slow]] });
  // Lets the pitch fall with the speed, as it does in the FFmpeg filter that this clip is compared
  // with.
  timeline.sequence.audioTracks[0]!.clips[2]!.speed.maintainAudioPitch = false;
  // An editing copy is for the window alone.
  timeline.project.items['music.wav']!.proxyPath = voice;
  const { omf, result } = await written(timeline);
  // The second track is the right channel of A1, so the music is compared with channel 1. The
  // voice is mono and has no letter behind its name.
  const clips = omf.tracks()[1]!.components.filter((id) => omf.classOf(id) === 'SCLP').map((id) => omf.sound(id));
  expect(clips.map(({ name }) => name)).toEqual(['music.wav R', 'music.wav (100%) R', 'voice.wav (50%)']);
  const [whole, backwards, half] = clips.map(({ wav }) => wav) as [Buffer, Buffer, Buffer];
  // The whole file travels, all 6 s in samples of two bytes, although the clip plays just 2 s of
  // it.
  expect(whole.length).toBe(44 + 2 * 6 * RATE);
  expect(farthest(whole, samplesOf(music, 1))).toBeLessThanOrEqual(1);
  // Frames 100 to 125 are the seconds 4 to 5. A difference of 1 leaves room for rounding to 16
  // bits.
  expect(farthest(backwards, samplesOf(music, 1, 'atrim=start=4:end=5,areverse'))).toBeLessThanOrEqual(1);
  // Half of the rate is half of the speed. Resamplers differ a little, most at their ends.
  const expected = samplesOf(voice, 0, `atrim=start=1:end=3,asetrate=${RATE / 2},aresample=${RATE}:filter_size=64`);
  // Leaves out 1000 samples at each end; 330 is about 1% of the full range.
  expect(farthest(half, expected, 1000, expected.length - 1000)).toBeLessThan(330);
  expect(result.notes).toEqual(['Clips at another speed went in as they sound.']);
});

test('what the mixer does to a track is told', async () => {
  const timeline = film({ A1: [[0, 50]] });
  timeline.sequence.audioTracks[0]!.inserts = [newEffect('highpass')];
  // An effect on the track leads to the same note as one on a clip.
  expect((await written(timeline)).result.notes).toEqual(['Audio effects (EQ, compression and the like) do not travel in OMF; the sound goes in without them.']);
});

test('footage that is read at half its rate, and brought back to its own speed, goes in as it is heard', async () => {
  // At 25 frames a second the file of 50 lasts twice as long, so the clip's rate of 2 brings it
  // back to its own speed. Its in point of 25 frames is then 0.5 s into the file, and its 50
  // frames play 2 s, up to 2.5.
  const timeline = film({ A1: [[0, 50, { rate: 2, inPoint: 25 }]] });
  const { media } = timeline.project.items['music.wav']!;
  media!.video = { index: 1, codec: '', width: 1, height: 1, frameRate: rational(50), pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 6 };
  timeline.project.items['music.wav']!.interpret = { frameRate: rational(25) };
  const { omf } = await written(timeline);
  const { wav } = omf.sound(omf.tracks()[0]!.components[0]!);
  expect(farthest(wav, samplesOf(music, 0, 'atrim=start=0.5:end=2.5'))).toBeLessThanOrEqual(1);
});

test('what stays behind is told', async () => {
  const timeline = film({
    V1: [[0, 10, { itemId: 'title', kind: 'video' }]],
    A1: [
      [0, 40, { effects: [newEffect('highpass')], markers: [createMarker()] }], [30, 50], [60, 100, { rate: 2 }], [100, 110, { inPoint: 3 }], [110, 150, { inPoint: 110 }],
      [150, 160, { nestedSequenceId: 'other' }],
    ],
  });
  const { sequence } = timeline;
  // Half of the 8 frames lies before each cut. At 100 the next clip has just 3 frames before its
  // in point and needs 4, so this one becomes a cut. At 110 there is enough on both sides.
  for (const cutAt of [100, 110]) applyTransition(sequence, { effectId: 'constant-power', trackId: sequence.audioTracks[0]!.id, cutAt, durationFrames: 8 });
  const { omf, result } = await written(timeline);
  // The order of the notes is checked too.
  expect(result.notes).toEqual([
    'Clips at another speed went in as they sound.',
    'Cross-fades without media beyond the clips became cuts.',
    'Clips that overlap others were left out.',
    'The sound of nested sequences does not travel in OMF.',
    'Audio effects (EQ, compression and the like) do not travel in OMF; the sound goes in without them.',
    'Markers do not travel in OMF.',
    'OMF carries the sound only; send the picture as a video file or an AAF.',
  ]);
  // The cross-fade at 110 is the one left: 8 frames are 15,360 samples, with the cut in their
  // middle.
  expect(listing(omf)['A1 L']!.filter((line) => line.startsWith('dissolve'))).toEqual(['dissolve 15360 cut 7680']);
});

test('In and Out narrow the export, and the sound that goes with it', async () => {
  const timeline = film({ A1: [[0, 50], [50, 100, { inPoint: 60 }]], A2: [[0, 20, { itemId: 'voice.wav' }]], A3: [[40, 70, { itemId: 'voice.wav' }]] });
  const { sequence } = timeline;
  applyTransition(sequence, { effectId: 'constant-power', trackId: sequence.audioTracks[0]!.id, cutAt: 50, durationFrames: 10 });
  // Set after the cross-fade, which lies inside the range: it runs from 45 to 55.
  Object.assign(sequence, { inPoint: 40, outPoint: 60 });
  // A recorded fader that has come to rest before In.
  sequence.audioTracks[2]!.keyframes = { volume: [[0, 0], [30, -6]].map(([time, value]) => ({ time: time!, value: value!, interpolation: 'linear' })) };
  const { omf, result } = await written(timeline);
  expect(result.notes).toEqual(['Only the part between In and Out went in.']);
  // From the source's frames 40 to 70, and 10 more on both sides.
  expect(listing(omf)).toMatchObject({ 'A1 L': ['music.wav L 28800 from 19200', 'dissolve 19200 cut 9600', 'music.wav L 28800 from 48000'], A2: [], A3: ['voice.wav 38400 from 0 × 32846/65536'] });
  const [first, , last] = omf.tracks()[0]!.components as [number, number, number];
  const { wav } = omf.sound(first);
  // From source frame 30 to 80: 50 frames of two-byte samples behind the header.
  expect(wav.length).toBe(44 + 2 * 50 * 1920);
  expect(farthest(wav, samplesOf(music, 0).subarray(30 * 1920, 80 * 1920))).toBeLessThanOrEqual(1);
  // The very same Buffer, so both clips lead to one piece of media data.
  expect(omf.sound(last).wav).toBe(wav);
});

test('an hour of clips fills thousands of table entries, written in few pieces', async () => {
  // Clips follow each other without gaps and change place and gain, so each needs components of
  // its own.
  const { omf, writes } = await written(film({
    A1: Array.from({ length: 1000 }, (_, i) => [i * 30, i * 30 + 30, { inPoint: i % 100, gainDb: 1 + i % 5 }]),
  }));
  const lines = listing(omf)['A1 R']!;
  // The last clip has i = 999: its in point is 99 × 1920 = 190,080, and its gain of 5 dB is 1.778
  // × 65,536 = 116,541.
  expect([lines.length, lines[999]]).toEqual([1000, 'music.wav R 57600 from 190080 × 116541/65536']);
  expect(writes.length).toBeLessThan(20);
});

test('more sound than the format holds is refused before any is read', async () => {
  const timeline = film({ A1: [[0, 50]] });
  // 11,520 s × 48,000 samples × 2 bytes × 2 channels are about 2.21 billion bytes, above 2 ** 31.
  // One channel alone would fit.
  timeline.project.items['music.wav']!.media!.durationSeconds = 3.2 * 3600;
  // Throws at the first write with another message, so the expected one proves that nothing had
  // been written.
  const write = () => expect.fail('something was written');
  await expect(written(timeline, { sink: { write } })).rejects.toThrow('more than 2 GB');
  // The same long file goes through once In and Out leave 10 frames, because then just the used
  // part and its margin travel.
  Object.assign(timeline.sequence, { inPoint: 0, outPoint: 10 });
  expect((await written(timeline)).result.clips).toBe(1);
});

test('a file that can’t be heard ends the export and is named; a cancelled one ends too', async () => {
  const timeline = film({ A1: [[0, 50]] });
  // Stands in for a file that can't be decoded; the reason it gives has to come back behind the
  // name of the file.
  const mixer = mixerHere(() => Promise.reject(new Error('damaged')), 1);
  await expect(written(timeline, { mixer })).rejects.toThrow("The sound of music.wav can't be read: damaged");
  mixer.dispose();
  const cancelling = new AbortController();
  const shares: number[] = [];
  const onProgress = (share: number) => {
    shares.push(share);
    // Cancels at the first report of progress, while the export is still running.
    cancelling.abort(new Error('cancelled'));
  };
  await expect(written(timeline, { signal: cancelling.signal, onProgress })).rejects.toThrow('cancelled');
  // At most one more report may follow the one that cancelled.
  expect(shares.length).toBeLessThan(3);
});
