import type { EncodedPacket, InputTrack } from 'mediabunny';
import { BufferTarget, EncodedAudioPacketSource, EncodedPacketSink, EncodedVideoPacketSource, Mp4OutputFormat, MpegTsOutputFormat, Output, WebMOutputFormat } from 'mediabunny';
import { expect, test, vi } from 'vitest';
import { pretendMain } from '../../bridge/testing';
import { addressOf, numberOn, readFile, serveFile } from '../testing/files';
import { MediaFile } from './mediaFile';
import { MediaReader } from './mediaReader';
import { mediaSource } from './mediaSource';
import { answerSound } from './soundFile';
import { readPeaks, readSamples } from './soundService';
import { useHardwareDecoding } from './videoSamples';

const open = async (name: string) => MediaReader.open(await addressOf(name));

test.each([
  ['numbered.mp4', { duration: 2, width: 160, height: 90, frameRate: 25, videoCodec: 'avc', audioCodec: 'aac', channels: 2, decodable: true }],
  ['turned.mp4', { duration: 0.56, hasAudio: false, width: 90, height: 160, audioCodec: null, sampleRate: 0, decodable: true }],
  ['cut.mp4', { duration: 0.88, hasAudio: false, decodable: true }],
  ['recorded.mp4', { duration: 1.6, hasAudio: true, decodable: true }],
  ['voice.webm', { hasVideo: false, width: 0, frameRate: 30, videoCodec: null, audioCodec: 'opus', sampleRate: 48_000, channels: 1 }],
  ['hour.flac', { duration: 3600, hasVideo: false, audioCodec: 'flac', sampleRate: 8000, decodable: true }],
  ['microphones.webm', { sounds: [{ codec: 'opus', channels: 1, sampleRate: 48_000 }, { codec: 'opus', channels: 1, sampleRate: 48_000 }] }],
  ['foreign.mp4', { hasVideo: true, decodable: false }],
  ['hdr.webm', { hasVideo: true, decodable: false }],
  ['camcorder.mp4', { duration: 7, hasVideo: true, decodable: false }],
])('the facts of %s', async (name, facts) => {
  const found = (await open(name)).facts;
  expect({ ...found, duration: Number(found.duration.toFixed(2)) }).toMatchObject(facts);
});

test('files that hold no media, or don\'t exist, can\'t be opened', async () => {
  await expect(MediaReader.open(import.meta.url)).rejects.toThrow();
  await expect(MediaReader.open('/nowhere.mp4')).rejects.toThrow();
});

const FOREIGN_VIDEO = { width: 720, height: 576, pixelAspect: { num: 64, den: 45 }, frameRate: { num: 25, den: 1 }, codec: 'mpeg2video' };
const FOREIGN_SOUND = { codec: 'mp2', channels: 2, sampleRate: 48_000 };

/** Beside each file: what the window reads of it, and what FFmpeg finds. */
test.each([
  ['a film whose picture the window overlooks', 'old.mpg', 'old.mpg', { video: FOREIGN_VIDEO, audio: [FOREIGN_SOUND] }, { hasVideo: true, width: 1024, height: 576, decodable: false }],
  ['a film ending on a song', 'song.mpg', 'old.mpg', { audio: [FOREIGN_SOUND] }, { hasVideo: false, audioCodec: 'mp3', decodable: true }],
  ['a film that FFmpeg can\'t read either', 'old.mpg', 'old.mpg', undefined, 'FFmpeg can\'t read it'],
  ['a song', 'song.mp3', 'old.mpg', undefined, { hasVideo: false, decodable: true }],
  ['a silent film whose tracks are listed', 'silent.mp4', 'turned.mp4', undefined, { hasVideo: true, hasAudio: false, decodable: true }],
  ['a film in which moving things would have combs', 'fields.mp4', 'fields.mp4', { video: { ...FOREIGN_VIDEO, fieldOrder: 'upper-first' }, audio: [] }, { hasVideo: true, videoCodec: 'avc', decodable: false }],
  ['a film of whole pictures that is stored like those', 'whole.mp4', 'fields.mp4', { video: { ...FOREIGN_VIDEO, fieldOrder: 'progressive' }, audio: [] }, { hasVideo: true, decodable: true }],
  ['a file of which the window understands nothing', 'film.mxf', '', { video: FOREIGN_VIDEO, audio: [] }, { hasVideo: true, hasAudio: false, decodable: false }],
])('imports know what is in %s', async (_, name, read, info, expected) => {
  const file = read ? await (await fetch(await addressOf(read))).blob() : new Blob(['unheard of']);
  const url = serveFile(file, name, info && { durationSeconds: 2, ...info });
  pretendMain({ 'media:url': () => url });
  const found = await mediaSource.readFacts(name).catch(({ message }: Error) => message);
  if (typeof expected === 'string') expect(found).toBe(expected);
  else expect(found).toMatchObject(expected);
});

test('a film that doesn\'t tell how its colours are stored has those of its size or its codec, as in exports', async () => {
  const matrixOf = async (name: string) => {
    const frame = (await (await open(name)).frameAt(0)) as VideoFrame;
    const { matrix } = frame.colorSpace;
    frame.close();
    return matrix;
  };
  expect([await matrixOf('target25.mp4'), await matrixOf('vp8.webm'), await matrixOf('numbered.mp4')]).toEqual(['smpte170m', 'smpte170m', 'bt709']);
});

test('the frame on screen is found at any time, forwards and backwards', async () => {
  const reader = await open('numbered.mp4');
  const times = [0.5, 0.54, 0.579, 0.581, 1.9, 0, -1, 0.98, 99, 1.2];
  const shown: number[] = [];
  for await (const frame of reader.framesAt(times)) {
    shown.push(frame ? numberOn(frame) : -1);
    frame?.close();
  }
  expect(shown).toEqual([12, 13, 14, 14, 47, 0, 0, 24, 49, 30]);
  await expect((await open('voice.webm')).frameAt(0)).rejects.toThrow('no picture');
});

test('the graphics card decodes unless somebody wants the processor to', async () => {
  const configured = vi.spyOn(VideoDecoder.prototype, 'configure');
  const seen: unknown[] = [];
  for (const isWanted of [true, false]) {
    useHardwareDecoding(isWanted);
    const frame = (await (await open('numbered.mp4')).frameAt(0.5))!;
    seen.push(configured.mock.lastCall![0].hardwareAcceleration, numberOn(frame));
    frame.close();
  }
  useHardwareDecoding(true);
  configured.mockRestore();
  expect(seen).toEqual([undefined, 12, 'prefer-software', 12]);
});

test('a film whose clock begins late begins at 0 like all others', async () => {
  const late = await open('late.mkv');
  expect(Math.abs(late.facts.duration - 0.6)).toBeLessThan(0.1);
  const shown: number[] = [];
  for await (const frame of late.framesAt([0, 0.21, 0.5])) {
    shown.push(frame ? numberOn(frame) : -1);
    frame?.close();
  }
  expect(shown).toEqual([0, 5, 12]);
  const [sound] = await late.pcm(-0.1, 0.5, 48_000, 1);
  expect(Math.abs(sound!.findIndex((sample) => Math.abs(sample) > 0.1) / 48_000 - 0.1)).toBeLessThan(0.002);
  expect((await readPeaks({ url: late.url, peakSeconds: 0.02 })).length).toBeLessThan(34);
});

const upTo = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, i) => first + i);

async function openDamaged(place: number, length: number): Promise<MediaReader> {
  const bytes = new Uint8Array(await (await fetch(await addressOf('numbered.mp4'))).arrayBuffer());
  return readFile(new Blob([bytes.fill(0, place, place + length)]));
}

// Places are those of the frames' packets in the file.
test.each([
  ['frame that no other is made from', 6199, 28, [...upTo(0, 10), 10, ...upTo(12, 49)]],
  ['frame that others are made from', 5646, 42, [...upTo(0, 10), ...Array<number>(9).fill(10), ...upTo(20, 49)]],
  ['key frame', 10_255, 84, [...upTo(0, 19), ...Array<number>(20).fill(19), ...upTo(40, 49)]],
])('a damaged %s repeats the one before until there is a good one', async (_, place, length, expected) => {
  const reader = await openDamaged(place, length);
  const shown: number[] = [];
  for await (const frame of reader.framesAt(upTo(0, 49).map((number) => (number + 0.5) / 25))) {
    shown.push(frame ? numberOn(frame) : -1);
    frame?.close();
  }
  expect(shown).toEqual(expected);
});

/** A broadcast of four seconds with a damaged spot near its end. Of it, FFmpeg shows white pictures and hears a level of 9. */
async function damagedBroadcast(): Promise<string> {
  const target = new BufferTarget();
  await new MediaFile(await addressOf('numbered.mp4')).read(async (input) => {
    const output = new Output({ format: new MpegTsOutputFormat(), target });
    const [pictures, sounds] = [new EncodedVideoPacketSource('avc'), new EncodedAudioPacketSource('aac')];
    output.addVideoTrack(pictures);
    output.addAudioTrack(sounds);
    await output.start();
    const [video, audio] = [(await input.getPrimaryVideoTrack())!, (await input.getPrimaryAudioTrack())!];
    const meta = { video: { decoderConfig: (await video.getDecoderConfig())! }, audio: { decoderConfig: (await audio.getDecoderConfig())! } };
    const copy = async (track: InputTrack, add: (packet: EncodedPacket) => Promise<void>) => {
      for (const start of [0, 2]) {
        for await (const packet of new EncodedPacketSink(track).packets()) await add(packet.clone({ timestamp: Math.max(0, packet.timestamp) + start }));
      }
    };
    await Promise.all([copy(video, (packet) => pictures.add(packet, meta.video)), copy(audio, (packet) => sounds.add(packet, meta.audio))]);
    await output.finalize();
  });
  const packet = 188;
  const film = new Blob([target.buffer!]);
  const spot = packet * Math.floor(film.size / packet * 0.9);
  // Packets that only fill up, as on the air: the window finds the end of a long file without all that comes before.
  const filler = new Uint8Array(packet * 30_000).map((_, i) => [0x47, 0x1f, 0xff, 0x10][i % packet] ?? 0xff);
  const video = { ...FOREIGN_VIDEO, width: 160, height: 90, pixelAspect: { num: 1, den: 1 }, durationSeconds: 4 };
  const url = serveFile(new Blob([film.slice(0, spot), new Uint8Array(packet), filler, film.slice(spot)]), 'film.ts', { durationSeconds: 4, video, audio: [FOREIGN_SOUND] });
  const { fetch } = globalThis;
  globalThis.fetch = async (input, init) => {
    if (String(input).includes('?sound=')) return new Response(new Float32Array(480).fill(9));
    if (String(input).includes('?frame=')) return new Response(new Uint8Array(160 * 90 * 1.5).fill(235));
    return fetch(input, init);
  };
  return url;
}

test('FFmpeg takes over where a damaged broadcast can\'t be read on', async () => {
  const url = await damagedBroadcast();
  const shown: number[] = [];
  for await (const frame of (await MediaReader.open(url)).framesAt([0, 0.2, 3.9])) {
    shown.push(frame ? numberOn(frame) : -1);
    frame?.close();
  }
  expect(shown).toEqual([0, 5, 255]);
  const levels = await Promise.all([0.1, 3.9].map(async (seconds) => {
    const [sound] = await answerSound({ url, channels: [0], sampleRate: 48_000, startSample: seconds * 48_000, length: 480 });
    return Math.max(...sound!);
  }));
  expect(levels.map((level) => level === 9)).toEqual([false, true]);
});

test('damaged sound is a short silence', async () => {
  const { url } = await openDamaged(13_138, 269);
  const question = { channels: [0], sampleRate: 44_100, startSample: 0, length: 88_200 };
  // Read on this thread: no other knows the damaged file.
  const [sound] = await answerSound({ url, ...question });
  const [whole] = await answerSound({ url: await addressOf('numbered.mp4'), ...question });
  const wrong = upTo(0, 88_199).filter((at) => Math.abs(sound![at]! - whole![at]!) > 0.01);
  expect(wrong.length).toBeGreaterThan(0);
  expect(wrong.at(-1)! - wrong[0]!).toBeLessThan(0.1 * 44_100);
  const [peaks] = await answerSound({ url, peakSeconds: 0.2 });
  expect(peaks!.every((peak) => peak > 0.4)).toBe(true);
});

/** The sound of a file whose recorder left out half a second. */
async function interrupted(name: string, codec: 'aac' | 'opus'): Promise<string> {
  const file = new MediaFile(await addressOf(name));
  const target = new BufferTarget();
  await file.read(async (input) => {
    const track = (await input.getPrimaryAudioTrack())!;
    const source = new EncodedAudioPacketSource(codec);
    const output = new Output({ format: codec === 'aac' ? new Mp4OutputFormat() : new WebMOutputFormat(), target });
    output.addAudioTrack(source);
    await output.start();
    const meta = { decoderConfig: await track.getDecoderConfig() ?? undefined };
    for await (const packet of new EncodedPacketSink(track).packets()) {
      await source.add(packet.clone({ timestamp: Math.max(0, packet.timestamp) + (packet.timestamp < 0.2 ? 0 : 0.5) }), meta);
    }
    await output.finalize();
  });
  return serveFile(new Blob([target.buffer!]));
}

/** The loudest samples of a tenth of a second from each of these moments on. What FFmpeg is asked for has a level of 9. */
async function levelsAt(url: string, ...moments: number[]): Promise<number[]> {
  const { fetch } = globalThis;
  const asked = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) =>
    (String(input).includes('?sound=') ? new Response(new Float32Array(4800).fill(9)) : fetch(input, init)));
  const levels = await Promise.all(moments.map(async (seconds) => {
    const [sound] = await answerSound({ url, channels: [0], sampleRate: 48_000, startSample: seconds * 48_000, length: 4800 });
    return Math.max(...sound!);
  }));
  asked.mockRestore();
  return levels;
}

test.each([['numbered.mp4', 'aac'], ['voice.webm', 'opus']] as const)('where %s has a gap, FFmpeg brings what follows at its time', async (name, codec) => {
  const levels = await levelsAt(await interrupted(name, codec), 0, 0.4, 0.75, 1.3);
  expect(levels.map((level) => (level === 9 ? 'FFmpeg' : level > 0.1))).toEqual([true, 'FFmpeg', 'FFmpeg', true]);
});

test('FFmpeg reads the sound of streams that have more samples than they tell', async () => {
  expect(await levelsAt(await addressOf('radio.m4a'), 0.3)).toEqual([9]);
});

test('a picture stored on its side is upright', async () => {
  const frame = (await (await open('turned.mp4')).frameAt(0.3))!;
  expect([frame.displayWidth, frame.displayHeight]).toEqual([90, 160]);
  const lying = new OffscreenCanvas(160, 90);
  const context = lying.getContext('2d')!;
  context.rotate(Math.PI / 2);
  context.drawImage(frame, 0, -160);
  frame.close();
  expect(numberOn(lying)).toBe(7);
});

test('a film with transparency keeps it, without the workers that the program\'s pages refuse', async () => {
  const refused = vi.spyOn(URL, 'createObjectURL').mockImplementation(() => { throw new Error('refused'); });
  const frame = (await (await open('clear.webm')).frameAt(0))!;
  refused.mockRestore();
  const context = new OffscreenCanvas(64, 32).getContext('2d')!;
  context.drawImage(frame, 0, 0);
  frame.close();
  const alphaAt = (x: number) => context.getImageData(x, 16, 1, 1).data[3]!;
  expect([alphaAt(8) < 20, alphaAt(56) > 235]).toEqual([true, true]);
});

/** Times that a sound rises through zero in a second. */
const pitch = (samples: Float32Array, rate: number) =>
  samples.reduce((count, sample, i) => count + (i > 0 && samples[i - 1]! < 0 && sample >= 0 ? 1 : 0), 0) * rate / samples.length;

test('sound comes at any rate, and its pieces equal the whole', async () => {
  const reader = await open('numbered.mp4');
  const [left, right, repeated] = await reader.pcm(0.5, 1.5, 48_000, 3) as [Float32Array, Float32Array, Float32Array];
  expect(Math.abs(pitch(left, 48_000) - 441)).toBeLessThan(2);
  expect(Math.abs(pitch(right, 48_000) - 882)).toBeLessThan(2);
  expect(repeated).toEqual(right);

  const question = { url: reader.url, channels: [0], sampleRate: 48_000 };
  const [whole] = await readSamples({ ...question, startSample: 0, length: 72_000 });
  for (const [startSample, length] of [[1, 5000], [24_001, 999], [40_000, 32_000]] as const) {
    const [piece] = await readSamples({ ...question, startSample, length });
    const off = piece!.reduce((most, sample, i) => Math.max(most, Math.abs(sample - whole![startSample + i]!)), 0);
    expect(off).toBeLessThan(0.001);
  }
});

test('what a file doesn\'t have is silence of the right length', async () => {
  const [silent] = await (await open('turned.mp4')).pcm(0, 0.25, 8000, 1);
  expect([silent!.length, Math.max(...silent!)]).toEqual([2000, 0]);
  const [around] = await (await open('voice.webm')).pcm(-0.5, 2, 8000, 1);
  expect(around!.length).toBe(20_000);
  expect(Math.max(...around!.subarray(0, 3900), ...around!.subarray(12_300))).toBeLessThan(0.01);
  expect(Math.max(...around!.subarray(5000, 11_000))).toBeGreaterThan(0.2);
});

const OPUS = { codec: 'opus', channels: 1, sampleRate: 48_000 };

test.each([
  ['an old sound is a track like others', [OPUS, FOREIGN_SOUND]], ['a phone\'s spatial sound, which nobody can decode, is none', [OPUS]],
])('of tracks that the window can\'t name, %s', async (_, audio) => {
  const bytes = new Uint8Array(await (await fetch(await addressOf('microphones.webm'))).arrayBuffer());
  bytes.set(new TextEncoder().encode('A_NONE'), new TextDecoder('latin1').decode(bytes).lastIndexOf('A_OPUS'));
  const { facts } = await MediaReader.open(serveFile(new Blob([bytes]), 'film.webm', { audio }));
  expect(facts).toMatchObject({ audioCodec: 'opus', decodable: true, sounds: audio });
});

test('peaks show what was said into either of two microphones', async () => {
  const peaks = await readPeaks({ url: await addressOf('microphones.webm'), peakSeconds: 0.1 });
  expect([...peaks.subarray(1, 9)].map((peak) => peak > 0.1)).toEqual(Array(8).fill(true));
});

test('peaks of a clip that plays one of two tracks are that one\'s', async () => {
  const url = await addressOf('microphones.webm');
  const tracks = await Promise.all([[0], [1]].map((channels) => readPeaks({ url, channels, peakSeconds: 0.1 })));
  expect(tracks.map((peaks) => [2, 7].map((at) => peaks[at]! > 0.1))).toEqual([[true, false], [false, true]]);
});

test('peaks cover the whole file', async () => {
  const peaks = await readPeaks({ url: await addressOf('numbered.mp4'), peakSeconds: 0.02 });
  expect(Math.abs(peaks.length - 100)).toBeLessThanOrEqual(2);
  expect(Math.min(...peaks.subarray(2, 98))).toBeGreaterThan(0.4);
  expect((await readPeaks({ url: await addressOf('turned.mp4'), peakSeconds: 0.02 })).length).toBe(0);
});
