/*
 * Builds sounds whose pauses or offsets are known beforehand, and checks that the pause finder and
 * the offset searches report them. An offset is the second at which the second sound begins within
 * the first, so swapping the two turns its sign. Long recordings go through `onsetsOf` before
 * `longOffset` compares them, while `audioSyncOffset` takes samples. Random numbers start from
 * fixed seeds and are drawn in order, so one more draw changes all sounds made after it in that
 * test.
 */
import { expect, test } from 'vitest';
import { runFilter } from '../../audio/testing/ffmpeg';
import { audioSyncOffset, longOffset, onsetsOf } from './audioSyncOffset';
import { onsetStrength } from './onsets';
import { findSilences } from './silences';

const RATE = 8000;

/** Sound that is loud in some ranges of seconds and hums softly otherwise. */
function speech(seconds: number, ...loud: [from: number, to: number][]): Float32Array {
  // The hum is 200 times weaker than the loud parts, which is 46 dB and so well past the 30 dB
  // that a pause needs by default.
  return Float32Array.from({ length: seconds * RATE }, (_, i) => {
    const isLoud = loud.some(([from, to]) => i >= from * RATE && i < to * RATE);
    return (isLoud ? 0.4 : 0.002) * Math.sin(i * 0.3);
  });
}

// Windows last 0.02 s, so 0.6 s makes exactly the 30 that are needed, and 0.56 s only 28. Padding
// of 0.12 s turns 2 to 2.6 into 2.12 to 2.48, but is left out at the ends of a recording. Silence
// alone has no pause because it is measured against its own level. The uneven length leaves 100
// samples after 250 full windows, and they still count towards the end.
test.each<[string, Float32Array, [number, number][]]>([
  ['nothing', new Float32Array(0), []],
  ['silence alone', new Float32Array(3 * RATE), []],
  ['a pause of 0.6 s between words', speech(4, [0, 2], [2.6, 4]), [[2.12, 2.48]]],
  ['a shorter one', speech(4, [0, 2], [2.56, 4]), []],
  ['silence at both ends', speech(5, [1, 4]), [[0, 0.88], [4.12, 5]]],
  ['silence at the end of an uneven length', speech(5.0125, [0, 4]), [[4.12, 5.01]]],
])('pauses in %s', (_, samples, expected) => {
  const found = findSilences(samples, RATE);
  expect(found.flat().map((seconds) => Math.round(seconds * 100) / 100)).toEqual(expected.flat());
});

test('the pauses of a speaker are those that FFmpeg hears', () => {
  const say = (text: string, pause: number, name: string) =>
    `flite=text='${text}':voice=slt,aresample=${RATE},apad=pad_dur=${pause}[${name}]`;
  const words = [
    say('We went sailing in the morning.', 1.5, 'a'), say('Then we had dinner on the beach.', 0.8, 'b'), say('It was lovely.', 1, 'c'),
  ];
  const { samples, log } = runFilter(`${words.join(';')};[a][b][c]concat=n=3:v=0:a=1,silencedetect=n=-45dB:d=0.6`, []);
  // FFmpeg reports bare edges, so they are moved inwards by the padding that `findSilences`
  // applies. The edge at the end of the sound stays, as it gets no padding there either.
  const heard = [...log.matchAll(/silence_(start|end): ([\d.]+)/g)].map(([, edge, seconds]) => {
    const isAtEnd = Math.abs(Number(seconds) - samples.length / RATE) < 0.03;
    const pad = edge === 'start' ? 0.12 : -0.12;
    return Number(seconds) + (isAtEnd ? 0 : pad);
  });
  const found = findSilences(samples, RATE).flat();
  // A pause after each of three sentences gives six edges. Both counts must hold before edges are
  // compared by index.
  expect(heard).toHaveLength(6);
  expect(found).toHaveLength(6);
  for (const [i, seconds] of found.entries()) expect(Math.abs(seconds - heard[i]!)).toBeLessThan(0.08);
});

test('two recordings of the same events find each other', () => {
  let state = 5;
  // The product stays below 2 ** 53, so the remainder is exact and every run gets the same
  // numbers. A seed of 0 would stay 0.
  const random = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647;
  // The last event can begin at 18 s; with the delay of 1.5 s and its 0.1 s of sound it still fits
  // into 20 s.
  const events = Array.from({ length: 40 }, () => [random() * 18, 0.2 + random()] as const);
  const recording = (delay: number, loudness: number) => {
    const samples = Float32Array.from({ length: 20 * RATE }, () => 0.02 * (random() - 0.5));
    for (const [at, strength] of events) {
      for (let k = 0; k < 800; k++) samples[Math.round((at + delay) * RATE) + k]! += loudness * strength * Math.exp(-k / 200) * Math.sin(k * 0.7);
    }
    return samples;
  };
  const [late, early] = [recording(1.5, 0.2), recording(0, 0.9)];
  const found = audioSyncOffset(late, early, RATE);
  expect([found.offsetSeconds, found.confidence > 20]).toEqual([1.5, true]);
  expect(audioSyncOffset(early, late, RATE).offsetSeconds).toBe(-1.5);
  // Complete silence has nothing to match, and must give zeros instead of a chance offset or NaN.
  expect(audioSyncOffset(early, recording(0, 0).fill(0), RATE)).toMatchObject({ offsetSeconds: 0, confidence: 0, isClear: false });
});

test('two long talks that have nothing in common match no more clearly than short ones', () => {
  let state = 7;
  const random = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647;
  // Both talks draw from the same running generator, so their bursts of 60 ms fall at different
  // times.
  const talk = (seconds: number) => {
    const samples = new Float32Array(seconds * 1000);
    for (let at = 0; at < samples.length; at += Math.round(100 + 300 * random())) samples.fill(0.1 + random(), at, at + 60);
    return samples;
  };
  expect(audioSyncOffset(talk(600), talk(500), 1000).confidence).toBeLessThan(8);
});

// `least` is the confidence to be exceeded. With the tick it is 0, because a sound that recurs
// each second makes other offsets look alike too.
test.each([
  ['', 0, 0, 10], [' and a loud one ticks in both', 4, 0, 0], [' and the later one hears but a plug at first', 0, 150, 10],
])('long recordings find each other though their clocks drift apart%s', (_, tick, silence, least) => {
  let state = 7;
  const random = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647;
  const words = Array.from({ length: 3000 }, () => ({ at: 900 * random(), level: 0.1 + random() }));
  // A clock that ticks is as alike at every second.
  if (tick) for (let at = 0.5; at < 900; at++) words.push({ at, level: tick });
  // A door that slams is the loudest sound, as the plug is in the silence.
  if (silence) words.push({ at: 700, level: 3.5 });
  const recording = (from: number, clock: number) => {
    const samples = Float32Array.from({ length: (900 - from) * 1000 }, () => 0.3 * random());
    // Words before `from` must be skipped: `fill` counts a negative index from the end, and would
    // put them there.
    for (const { at, level } of words) if (at > from) samples.fill(level, Math.round((at - from) * clock * 1000), Math.round((at - from) * clock * 1000) + 60);
    // This comes after the words, so it wipes out those of the first 150 s and leaves a single
    // click at 30 s.
    if (from > 0 && silence > 0) samples.fill(0, 0, silence * 1000).fill(1, 30_000, 30_060);
    return onsetsOf(samples, 1000);
  };
  const [early, late] = [recording(0, 1), recording(400, 1.0002)];
  const [found, turned] = [longOffset(early, late, 1000, 100), longOffset(late, early, 1000, 100)];
  // Over the 500 s that both share, the clocks drift apart by 0.1 s. No single offset is exact, so
  // fifths of a second are compared.
  expect([found.offsetSeconds, turned.offsetSeconds].map((seconds) => Math.round(seconds * 5) / 5)).toEqual([400, -400]);
  expect(Math.min(found.confidence, turned.confidence)).toBeGreaterThan(least);
});

test('two stretches of a concert with a steady beat tell where it lies, one alone doesn\'t', () => {
  let state = 7;
  const random = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647;
  const concert = Float32Array.from({ length: 600_000 }, () => 0.1 * random());
  for (let beat = 0; beat < 1199; beat++) if (random() < 0.3) concert.fill(0.5 + random(), beat * 500, beat * 500 + 60);
  const whole = onsetsOf(concert, 1000);
  // Both stretches start at 40 s and last 100 and 200 s. The place is right for both, but only the
  // longer one may be called clear.
  const found = [100, 200].map((seconds) => longOffset(whole, onsetsOf(concert.slice(40_000, (40 + seconds) * 1000), 1000), 1000, 100));
  expect(found).toMatchObject([{ offsetSeconds: 40, isClear: false }, { offsetSeconds: 40, isClear: true }]);
  // A door that shut in the empty hall is most like the loudest bang of the concert, but that tells nothing.
  const early = new Float32Array(300_000);
  // The concert's second 40 lies at second 100 here, hence -60. Matching the two bangs would give
  // 500 - 50 = 450 instead.
  early.fill(1, 50_000, 50_060).set(concert.subarray(40_000, 240_000), 100_000);
  concert.fill(6, 500_000, 500_060);
  expect(longOffset(onsetsOf(concert, 1000), onsetsOf(early, 1000), 1000, 100)).toMatchObject({ offsetSeconds: -60, isClear: true });
});

test('a take is found in a song of equal bars, though the phone heard none of its loud bass drum', () => {
  let state = 5;
  const random = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647;
  // The drum sets in at 8 s, on every other quarter of a second, at five times the level of a
  // note. The take from 14 s therefore lies wholly where the song has drums that it lacks.
  const quarters = Array.from({ length: 120 }, (_, i) => ({ at: i / 4, note: random() < 0.4 ? 0 : 0.1, drum: i >= 32 && i % 2 === 0 ? 1 : 0 }));
  const play = (from: number, to: number, drumLevel: number) => {
    const samples = new Float32Array((to - from) * RATE);
    for (const { at, note, drum } of quarters.filter((quarter) => quarter.at >= from && quarter.at < to)) {
      const first = Math.round((at - from) * RATE);
      for (let k = 0; k < 1500; k++) samples[first + k]! += note * Math.exp(-k / 300) * Math.sin(k * 0.9) + drumLevel * drum * Math.exp(-k / 300) * Math.sin(k * 0.05);
    }
    return samples;
  };
  const song = play(0, 30, 0.5);
  for (const from of [0, 3, 14]) expect(audioSyncOffset(song, play(from, from + 12, 0), RATE).offsetSeconds).toBeCloseTo(from, 1);
});

test('a take from a room lies where its words are sung, not wherever the loop below them is repeated', () => {
  let state = 5;
  const random = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647;
  const song = new Float32Array(64 * RATE);
  const play = (at: number, seconds: number, pitch: number, level: number) => {
    // Notes near the end run past the song; writes beyond a typed array's length are ignored.
    for (let k = 0; k < seconds * RATE; k++) song[at * RATE + k]! += level * Math.min(1, k / 200) * Math.exp(-k / 3000) * Math.sin(k * pitch);
  };
  // The loop lasts 32 quarters of a second, so it comes back every 8 s. Takes of 10 s contain all
  // of it, and only the words, which begin at 16 s, tell the repeats apart.
  const loop = Array.from({ length: 32 }, () => 0.05 * 2 ** (random() * 4));
  for (let i = 0; i < 256; i++) {
    play(i / 4, 0.25, loop[i % 32]!, 0.3);
    if (i % 2 === 0) play(i / 4, 0.1, 0.05, 0.8);
    if (i >= 64 && random() < 0.6) play(i / 4, 1, 0.2 * 2 ** (random() * 2), 0.08);
  }
  for (const from of [20, 27, 34, 41, 48]) {
    const dry = song.slice(from * RATE, (from + 10) * RATE);
    const take = dry.map((sample) => sample + 0.1 * (random() - 0.5));
    // Echoes come 20 to 2419 samples late, weaker the later they are. They are read from `dry`, so
    // that no echo is echoed again.
    for (let echo = 0; echo < 60; echo++) {
      const [late, level] = [Math.floor(random() * 2400) + 20, random() - 0.5];
      for (let k = late; k < take.length; k++) take[k]! += level * Math.exp(-late / 900) * dry[k - late]!;
    }
    expect.soft(audioSyncOffset(song, take, RATE).offsetSeconds).toBeCloseTo(from, 1);
  }
});

test('a take is found in a song whose bars differ in their quiet melody alone, through noise', () => {
  let state = 5;
  const random = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647;
  const song = new Float32Array(40 * RATE);
  for (let at = 0; at < song.length; at += RATE / 2) {
    const pitch = 0.2 * 2 ** (Math.floor(random() * 8) / 4);
    // The sweep is the same in each half second and five times as loud as the melody, whose pitch
    // is one of eight.
    for (let k = 0; k < RATE / 2; k++) song[at + k] = Math.exp(-k / 600) * (0.1 * Math.sin(k * pitch) + 0.5 * Math.sin(k * k));
  }
  const take = song.slice(12 * RATE, 30 * RATE).map((sample) => Math.tanh(3 * sample) + 0.6 * (random() - 0.5));
  expect(audioSyncOffset(song, take, RATE).offsetSeconds).toBe(12);
});

test.each([6, 7, 8])('what is softer than the noise around it is found to the frame: %i', (seed) => {
  let state = seed;
  const random = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647;
  const calls = new Float32Array(20 * RATE);
  for (let call = 0; call < 10; call++) {
    const at = Math.floor(random() * 19 * RATE);
    for (let k = 0; k < 1600; k++) calls[at + k]! += 0.3 * Math.sign(Math.sin(k * k * 0.001));
  }
  // Before and after the calls the index misses the array, and `?? 0` leaves noise alone. That
  // noise is drawn anew for each recording, so only the calls can match.
  const recording = (later: number) => Float32Array.from({ length: 24 * RATE }, (_, i) => random() - 0.5 + (calls[i - later * RATE] ?? 0));
  expect(Math.abs(audioSyncOffset(recording(4), recording(0), RATE).offsetSeconds - 4)).toBeLessThan(0.01);
});

test('explosions are found through noise, though they are deeper than all bands that are compared', () => {
  let state = 3;
  const random = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647;
  const thuds = new Float32Array(30 * RATE);
  for (let thud = 0; thud < 30; thud++) {
    const at = Math.floor(random() * 29 * RATE);
    // A step of 0.06 a sample is about 76 Hz at this rate.
    for (let k = 0; k < 1500; k++) thuds[at + k]! += 2 * Math.sin(k * 0.06) * Math.exp(-k / 400);
  }
  const recording = (from: number, to: number) => thuds.slice(from * RATE, to * RATE).map((sample) => sample + 3 * (random() - 0.5));
  expect(audioSyncOffset(recording(0, 30), recording(9, 21), RATE).offsetSeconds).toBeCloseTo(9, 1);
});

// These samples last about 46 ms; the result must be empty, not an error.
test('too short a sound has no onsets', () => expect(onsetStrength(new Float32Array(1023), 22_050)).toHaveLength(0));
