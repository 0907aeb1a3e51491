import { expect, test } from 'vitest';
import type { Keyframe } from '../../../src/core/model/animation';
import { defaultClipSpeed } from '../../../src/core/model/clip';
import type { Transition } from '../../../src/core/model/transitions';
import { rational } from '../../../src/core/time/rational';
import { effect, filmOf } from '../testing/films';
import { AUTOMATION_MODES, isAutomationWriteMode, writeAutomationPoint } from './automation';
import { buildMixGraph } from './mixGraph';

const keys = (...points: [time: number, value: number][]): Keyframe[] =>
  points.map(([time, value]) => ({ time, value, interpolation: 'linear' }));

const transition = (fields: Partial<Transition>): Transition => ({
  id: 'tr', effectId: 'constant-power', trackId: '', kind: 'audio', start: 0, duration: 10, alignment: 'center-at-cut',
  side: 'both', params: {}, cutAt: 0, startSlider: 0, endSlider: 100, showActualSources: false, borderWidth: 0,
  borderColor: '#000000', antiAliasQuality: 'off', reverse: false, ...fields,
});

test('ranges that meet in frames meet in samples, also after an hour', () => {
  const settings = { timebase: rational(30_000, 1001), audioSampleRate: 44_100 };
  const { project, sequence } = filmOf([[{ duration: 200_000 }]], settings);
  let end = 0;
  for (const frame of [0, 1, 2, 17, 107_892, 107_893]) {
    const { startSample, lengthSamples } = buildMixGraph(project, sequence, frame, 1);
    expect(startSample).toBe(Math.round(frame * 1471.47));
    if (frame < 3) expect(startSample).toBe(end);
    end = startSample + lengthSamples;
  }
});

test.each([
  ['forwards', {}, 60],
  ['faster', { rate: 1.25 }, 60],
  // Of 125 source frames it begins with the last.
  ['backwards', { rate: 1.25, reverse: true }, 60 + 125],
])('a clip that runs %s begins at its exact place in the source', (_, speed, frame) => {
  const film = filmOf([[{ start: 100, duration: 100, inPoint: 60, speed: { ...defaultClipSpeed(), ...speed } }]]);
  const [source] = buildMixGraph(film.project, film.sequence, 130, 10).sources;
  expect(source!.clip.sourceStartSeconds).toBeCloseTo(frame / 30, 9);
  expect(source).toMatchObject({ offsetSamples: 0, durationSamples: 16_000 });
  expect(source!.clip).toMatchObject({ offsetSamples: 48_000, lengthSamples: 160_000 });
});

test('footage interpreted at another rate runs at that speed', () => {
  const film = filmOf([[{ duration: 100, inPoint: 30 }]]);
  const item = film.project.items.tone!;
  item.media!.video = {
    index: 0, codec: 'h264', width: 1, height: 1, frameRate: rational(60), pixelAspect: rational(1),
    fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 100,
  };
  item.interpret = { frameRate: rational(30) };
  expect(buildMixGraph(film.project, film.sequence, 0, 10).sources[0])
    .toMatchObject({ speed: 0.5, clip: { sourceStartSeconds: 0.5 } });
});

test('only enabled clips that reach into the range sound, each where it begins', () => {
  const starts = [{ start: 0 }, { start: 10 }, { start: 25 }, { start: 40, enabled: false }];
  const { project, sequence } = filmOf([starts.map((clip) => ({ ...clip, duration: 10 }))]);
  const { sources } = buildMixGraph(project, sequence, 15, 15);
  expect(sources.map(({ offsetSamples, durationSamples }) => [offsetSamples, durationSamples]))
    .toEqual([[0, 8000], [16_000, 8000]]);
  expect(buildMixGraph(project, sequence, 36, 100).sources).toEqual([]);
});

test('a muted track of pictures silences their own sound, and nothing else', () => {
  const { project, sequence } = filmOf([[{ duration: 10, linkId: 'shot' }], [{ duration: 10, linkId: 'shot', itemId: 'song' }, { start: 10, duration: 10 }]]);
  const heard = () => buildMixGraph(project, sequence, 0, 20).sources.length;
  const [pictures] = sequence.videoTracks;
  pictures!.clips = [{ ...sequence.audioTracks[0]!.clips[0]!, id: 'picture', kind: 'video' }];
  expect(heard()).toBe(3);
  pictures!.muted = true;
  expect(heard()).toBe(2);
});

test('all volume effects make one level, whatever else is between them', () => {
  const ducking = { animated: true, value: 0, keyframes: keys([0, 0], [10, -12]) };
  const { project, sequence } = filmOf([[{
    duration: 100,
    effects: [
      effect('volume', { level: -6 }, { fixed: true }),
      effect('delay'),
      effect('volume', { level: ducking }, { name: 'Ducking' }),
      effect('volume', { level: 9, bypass: true }),
      effect('volume', { level: 9 }, { enabled: false }),
    ],
  }]]);
  const [source] = buildMixGraph(project, sequence, 5, 10).sources;
  const times = [5, 6, 7, 8, 9, 10, 10, 10, 10, 10, 10];
  expect([...source!.levelEnvelope!]).toEqual(times.map((time) => Math.fround(-6 - time * 1.2)));
  expect(source!.effects.map(({ dsp }) => dsp)).toEqual(['delay']);
});

test.each([-96, -288])('a fade between %i dB and a volume is even in loudness: after half its time 6 dB are missing', (silence) => {
  const level = { animated: true, value: 0, keyframes: keys([0, silence], [8, -6], [16, -12], [24, silence]) };
  const { project, sequence } = filmOf([[{ duration: 24, effects: [effect('volume', { level })] }]]);
  const envelope = buildMixGraph(project, sequence, 0, 24).sources[0]!.levelEnvelope!;
  const levels = [2, 4, 6, 8, 10, 12, 16, 20, 22].map((frame) => Math.round(envelope[frame]! * 10) / 10);
  expect(levels).toEqual([-18, -12, -8.5, -6, -7.5, -9, -12, -18, -24]);
  expect([envelope[0], envelope[24]].every((end) => end! <= -95.9)).toBe(true);
});

test('what every clip has follows the effects that were added to it', () => {
  const fixed = [effect('panner', { balance: 50 }, { fixed: true }), effect('channel-volume', {}, { fixed: true })];
  const { project, sequence } = filmOf([[{ duration: 10, effects: [...fixed, effect('highpass')] }]]);
  const [source] = buildMixGraph(project, sequence, 0, 1).sources;
  expect(source!.effects).toEqual([
    { dsp: 'highpass', params: { cutoff: 80, q: 0.707 } },
    { dsp: 'pan', params: { balance: 50 } },
    { dsp: 'channel-gain', params: { bypass: false, left: 0, right: 0 } },
  ]);
});

test('a cross-fade hands over at the cut, a fade arrives where its clip ends', () => {
  const { project, sequence } = filmOf([[{ duration: 100 }, { start: 100, duration: 100 }]]);
  sequence.audioTracks[0]!.transitions = [
    transition({ start: 90, duration: 20, cutAt: 100 }),
    transition({ start: 180, duration: 20, cutAt: 200, effectId: 'constant-gain' }),
  ];
  const gains = buildMixGraph(project, sequence, 80, 120).sources.map((source) => source.transitionEnvelope!);
  const at = (clip: number, frame: number) => gains[clip]![frame - [80, 100][clip]!];
  expect([at(0, 80), at(0, 90)]).toEqual([1, 1]);
  expect(at(0, 100)).toBeCloseTo(Math.SQRT1_2, 6);
  expect(at(1, 100)).toBeCloseTo(Math.SQRT1_2, 6);
  expect([at(1, 110), at(1, 180), at(1, 190), at(1, 200)]).toEqual([1, 1, 0.5, 0]);
});

test('a song that ends within its cross-fade has faded by then', () => {
  const { project, sequence } = filmOf([[{ duration: 100, sourceDuration: 110 }, { start: 100, duration: 100 }]]);
  sequence.audioTracks[0]!.transitions = [transition({ start: 100, duration: 40, cutAt: 100, effectId: 'constant-gain' })];
  const [leaving, coming] = buildMixGraph(project, sequence, 100, 140).sources.map((source) => source.transitionEnvelope!);
  expect([leaving![0], leaving![5], leaving!.at(-1), leaving!.length]).toEqual([1, 0.5, 0, 11]);
  expect([coming![0], coming![5], coming![10]]).toEqual([0, 0.5, 1]);
});

test('a cross-fade that plays backwards still ends with the sound that comes', () => {
  const { project, sequence } = filmOf([[{ duration: 100 }, { start: 100, duration: 100 }]]);
  sequence.audioTracks[0]!.transitions = [transition({ start: 90, duration: 20, cutAt: 100, effectId: 'exponential-fade', reverse: true })];
  const gains = buildMixGraph(project, sequence, 80, 120).sources.map((source) => source.transitionEnvelope!);
  expect([gains[0]![10], gains[0]![20], gains[1]![0], gains[1]![10]]).toEqual([1, 0.75, 0.25, 1]);
});

test('solo mutes the other tracks, and centres its own unless it plays in place', () => {
  const { project, sequence } = filmOf([[], [], []]);
  const [first, second] = sequence.audioTracks;
  Object.assign(first!, { solo: true, pan: 40 });
  second!.keyframes = { mute: keys([0, 0]) };
  const strips = () => buildMixGraph(project, sequence, 0, 10).strips;
  expect(strips().map((strip) => [strip.muted, strip.muteEnvelope, strip.pan]))
    .toEqual([[false, undefined, 40], [true, undefined, 0], [true, undefined, 0]]);
  sequence.master.soloInPlace = false;
  expect(strips()[0]!.pan).toBe(0);
});

test('automation moves a track unless it is off', () => {
  const { project, sequence } = filmOf([[]]);
  const [track] = sequence.audioTracks;
  Object.assign(track!, { volumeDb: -3, keyframes: { volume: keys([0, 0], [10, -10]) } });
  expect([...buildMixGraph(project, sequence, 2, 3).strips[0]!.volumeEnvelope!]).toEqual([-2, -3, -4, -5]);
  track!.automationMode = 'off';
  expect(buildMixGraph(project, sequence, 2, 3).strips[0]).toMatchObject({ volumeDb: -3, volumeEnvelope: undefined });
});

test.each(['pan', 'balance'])('keyframes for a track’s %s lead its sound from side to side', (lane) => {
  const { project, sequence } = filmOf([[]]);
  sequence.audioTracks[0]!.keyframes = { [lane]: keys([0, -100], [4, 100]) };
  expect([...buildMixGraph(project, sequence, 0, 4).strips[0]!.panEnvelope!]).toEqual([-100, -50, 0, 50, 100]);
});

test('keyframes mute a track or don’t, however near to either end a hand has put them', () => {
  const { project, sequence } = filmOf([[]]);
  sequence.audioTracks[0]!.keyframes = { mute: keys([0, 0.1], [4, 0.9]) };
  const strip = () => buildMixGraph(project, sequence, 0, 4).strips[0]!;
  expect([...strip().muteEnvelope!]).toEqual([0, 0, 1, 1, 1]);
  sequence.audioTracks[0]!.muted = true;
  expect([strip().muted, strip().muteEnvelope]).toEqual([true, undefined]);
});

test('channels are those that the clip plays, or all of a surround sound', () => {
  const { project, sequence } = filmOf([[{ duration: 10, channelMap: [3, 3] }, { start: 10, duration: 10 }]]);
  const channels = () => buildMixGraph(project, sequence, 0, 20).sources.map((source) => source.channels);
  expect(channels()).toEqual([{ wanted: [3] }, { wanted: [0, 1] }]);
  project.items.tone!.media!.audio[0]!.channels = 6;
  expect(channels()[1]).toEqual({ wanted: [0, 1, 2, 3, 4, 5], speakers: 'LRCBlr' });
});

test('moving a control records it only on a track that is written', () => {
  const [track] = filmOf([[]]).sequence.audioTracks;
  writeAutomationPoint(track!, 'volume', 10, 0);
  expect(track!.keyframes).toEqual({});
  track!.automationMode = 'touch';
  writeAutomationPoint(track!, 'volume', 20, -6);
  writeAutomationPoint(track!, 'volume', 20, -5);
  writeAutomationPoint(track!, 'volume', 10, 0);
  writeAutomationPoint(track!, 'volume', 30, 3, { touchRelease: true });
  expect(track!.keyframes!.volume).toEqual(keys([10, 0], [20, -5], [30, 3], [31, -5]));
  // A held control overwrites what it passes, and needs no points where it rests.
  for (const [frame, since] of [[12, 10], [15, 12], [22, 15]] as const) writeAutomationPoint(track!, 'volume', frame, 0, { since });
  expect(track!.keyframes!.volume).toEqual(keys([10, 0], [22, 0], [30, 3], [31, -5]));
  expect(AUTOMATION_MODES.map(({ id }) => id).filter(isAutomationWriteMode)).toEqual(['latch', 'touch', 'write']);
});
