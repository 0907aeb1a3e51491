import { ALL_FORMATS, BlobSource, EncodedPacketSink, Input } from 'mediabunny';
import type { MockInstance } from 'vitest';
import { expect, test, vi } from 'vitest';
import { effectById } from '../../../src/core/catalogue/effectRegistry';
import { createEffectInstance } from '../../../src/core/model/effects';
import { rational } from '../../../src/core/time/rational';
import type { Film } from '../../audio/soundMixer';
import { pretendMain } from '../../bridge/testing';
import { addText } from '../../model/simple/titles/simpleText';
import { nestClips } from '../../model/reshaping/nesting';
import { applyTransition } from '../../model/timeline/transitions';
import { GpuCompositor } from '../../render/compositor';
import { createMask } from '../../render/masks/mask';
import { drawnAs, graphOfShot } from '../frames/shot';
import { filmOf, MemorySink, numberOn, readFile, testCache } from '../testing/files';
import type { VideoExportOptions } from './exportVideo';
import { exportVideo } from './exportVideo';
import { withCopies } from './editingCopies';
import { exportWav } from './exportWav';
import { stretchesOf } from './encodedFilm';
import { CopyingCamera } from './copyingCamera';
import { FilmCamera } from './filmCamera';
import { filmedBy, filmedFrames } from './filmedFrames';
import { PixelCamera } from './pixelCamera';

async function numbersIn(file: Blob, count: number, fps = 25): Promise<number[]> {
  const numbers: number[] = [];
  const reader = await readFile(file);
  for await (const frame of reader.framesAt(Array.from({ length: count }, (_, i) => (i + 0.5) / fps))) {
    numbers.push(frame ? numberOn(frame) : -1);
    frame?.close();
  }
  return numbers;
}

async function exported(film: Film, options: VideoExportOptions, cache = testCache()) {
  const sink = new MemorySink();
  const progress: number[] = [];
  const result = await exportVideo(film, { audioCodec: 'aac', ...options }, {
    frames: cache, sink, onProgress: ({ frame }) => progress.push(frame),
  });
  return { sink, progress, result };
}

/** Changes nothing, and has to be drawn all the same. */
const idleTint = () => createEffectInstance(effectById('tint')!, { params: { amount: 0 } });

const from = (first: number, count: number) => Array.from({ length: count }, (_, i) => first + i);

test.each<[string, VideoExportOptions]>([
  ['mp4', {}],
  ['webm', { container: 'webm', videoCodec: 'vp9', audioCodec: 'opus' }],
])('a film in %s shows every frame in its place, drawn or as decoded, and its sound is as long', async (container, options) => {
  const cache = testCache();
  const film = await filmOf(cache,
    { name: 'numbered.mp4', duration: 20 },
    { name: 'numbered.mp4', inPoint: 30, duration: 15, effects: [createEffectInstance(effectById('motion')!), idleTint()] },
    { name: 'numbered.mp4', inPoint: 5, duration: 10 });
  const { sink, progress, result } = await exported(film, { startFrame: 3, endFrame: 43, ...options }, cache);
  expect(result.frames).toBe(40);
  expect(progress).toEqual(from(1, 40));
  expect(await numbersIn(sink.blob, 40)).toEqual([...from(3, 17), ...from(30, 15), ...from(5, 8)]);
  const { facts } = await readFile(sink.blob);
  expect(facts).toMatchObject({ width: 160, height: 90, frameRate: 25, sampleRate: 48_000, channels: 2 });
  expect(facts.duration).toBeCloseTo(1.6, container === 'mp4' ? 4 : 1);
});

test.each<VideoExportOptions>([{}, { container: 'webm', videoCodec: 'vp9' }])('players show oblong pixels as wide as they are', async (options) => {
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4', duration: 2 });
  film.sequence.settings.pixelAspect = rational(4, 3);
  const { sink } = await exported(film, { ...options, audioCodec: null }, cache);
  expect((await readFile(sink.blob)).facts).toMatchObject({ width: 160 * 4 / 3 | 0, height: 90 });
});

test('a film that several encoders make is whole: every frame once, in its place, with key frames no farther apart than two seconds', async () => {
  vi.spyOn(navigator, 'hardwareConcurrency', 'get').mockReturnValue(8);
  const cache = testCache();
  const inPoints = from(0, 6).flatMap((inPoint) => [inPoint, inPoint]);
  const film = await filmOf(cache, ...inPoints.map((inPoint) => ({ name: 'numbered.mp4', inPoint, duration: 44 })));
  const { sink, progress } = await exported(film, { startFrame: 5 }, cache);
  expect(progress).toEqual(from(1, 523));
  expect(await numbersIn(sink.blob, 523)).toEqual(inPoints.flatMap((inPoint) => from(inPoint, 44)).slice(5));
  const input = new Input({ source: new BlobSource(sink.blob), formats: ALL_FORMATS });
  const track = (await input.getPrimaryVideoTrack())!;
  const keys: number[] = [];
  for await (const { type, timestamp } of new EncodedPacketSink(track).packets()) if (type === 'key') keys.push(Math.round(timestamp * 25));
  expect(keys).toEqual([0, 87, 174, 262, 349, 436].flatMap((first) => [first, first + 50]));
  vi.restoreAllMocks();
});

test.each<[VideoExportOptions['videoCodec'], number]>([['avc', 24], ['avc', 60], ['vp9', 60]])('a grainy film in %s is as large as was asked for, at %i frames a second', async (videoCodec, fps) => {
  const cache = testCache();
  const grain = () => createEffectInstance(effectById('noise')!, { params: { amount: 20 } });
  const film = await filmOf(cache, ...from(0, 5).map(() => ({ name: 'numbered.mp4', duration: 48, effects: [grain()] })));
  film.sequence.settings.timebase = rational(fps);
  const videoBitrate = 160 * 90 * fps;
  const { sink } = await exported(film, { videoCodec, videoBitrate, audioCodec: null }, cache);
  const share = sink.blob.size * 8 / (240 / fps) / videoBitrate;
  expect(share).toBeGreaterThan(0.85);
  expect(share).toBeLessThan(1.2);
});

test('a range is divided among encoders evenly, into stretches that are neither long nor tiny', () => {
  const lengths = (frames: number) => stretchesOf({ start: 7, end: 7 + frames }, 30, 3).map(({ start, end }) => end - start);
  expect(lengths(20)).toEqual([20]);
  expect(lengths(150)).toEqual([75, 75]);
  expect(lengths(1800)).toEqual(Array.from({ length: 12 }, () => 150));
  expect(stretchesOf({ start: 7, end: 1000 }, 30, 3).reduce((at, { start, end }) => (start === at ? end : NaN), 7)).toBe(1000);
});

test.each([
  ['', undefined, 250], [', also where few pictures fit into memory', 1_270_000, 450],
])('a reversed film is not decoded anew for every frame%s', async (_, bytes, most) => {
  const cache = testCache(bytes);
  const film = await filmOf(cache, { name: 'target25.mp4', duration: 50 });
  film.sequence.videoTracks[0]!.clips[0]!.speed.reverse = true;
  const decoded = vi.spyOn(VideoDecoder.prototype, 'decode');
  for await (const frame of filmedFrames({ ...film, width: 160, height: 90 }, { start: 0, end: 50 }, cache)) frame.close();
  expect(decoded.mock.calls.length).toBeLessThan(most);
  decoded.mockRestore();
});

test('frames that are mixed look like those that are drawn', async () => {
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4', duration: 25 }, { name: 'numbered.mp4', inPoint: 8, duration: 25 });
  applyTransition(film.sequence, { effectId: 'cross-dissolve', trackId: film.sequence.videoTracks[0]!.id, cutAt: 25, durationFrames: 10 });
  const { effects } = addText(film.project, 'lower-line', 15, 30, 'Above the fjord');
  effects.push(createEffectInstance(effectById('opacity')!, { params: { opacity: 60 } }));
  const frames = async () => {
    const pictures: Uint8ClampedArray[] = [];
    for await (const frame of filmedFrames({ ...film, width: 160, height: 90 }, { start: 18, end: 32 }, cache)) {
      const context = new OffscreenCanvas(160, 90).getContext('2d')!;
      context.drawImage(frame, 0, 0);
      pictures.push(context.getImageData(0, 0, 160, 90).data);
      frame.close();
    }
    return pictures;
  };
  const mixed = await frames();
  for (const clip of film.sequence.videoTracks[0]!.clips) clip.effects.push(idleTint());
  const drawn = await frames();
  expect(mixed.length).toBe(14);
  mixed.forEach((picture, i) => {
    const difference = picture.reduce((sum, value, at) => sum + Math.abs(value - drawn[i]![at]!), 0) / picture.length;
    expect(difference).toBeLessThan(1);
  });
});

test('an export names what files have already, and films all else', async () => {
  const cache = testCache();
  const take = { name: 'numbered.mp4', duration: 50 };
  const madeOf = async (start: number, change: (film: Film) => void = () => undefined) => {
    const film = await filmOf(cache, take, take);
    change(film);
    const shot = { ...film, width: 160, height: 90 };
    const found: unknown[] = [];
    for await (const picture of filmedBy(new CopyingCamera(shot, cache), shot, [{ start, end: 100 }], cache)) {
      if ('frame' in picture) for (const { frame } of [picture, ...picture.incoming ? [picture.incoming] : []]) frame.close();
      found.push('frame' in picture ? 'filmed' : picture);
    }
    return found;
  };
  const filmed = (count: number) => Array.from({ length: count }, () => 'filmed');
  const path = 'numbered.mp4';
  const whole = { path, start: 0, count: 50, wait: 0, frames: 50, after: 0 };
  const clips = ({ sequence }: Film) => sequence.videoTracks[0]!.clips;
  expect(await madeOf(2)).toEqual([{ ...whole, start: 2, count: 48, frames: 48 }, whole]);
  // Early, so that the file is open in time.
  expect(await madeOf(0, (film) => { clips(film)[0]!.effects.push(idleTint()); })).toEqual([{ ...whole, after: 50 }, ...filmed(50)]);
  expect(await madeOf(0, (film) => { clips(film)[1]!.speed.reverse = true; })).toEqual([whole, ...filmed(50)]);
  // A scene is what it is made of, unless something is done to it.
  const nested = (film: Film) => { nestClips(film, clips(film).map(({ id }) => id)); };
  expect(await madeOf(2, nested)).toEqual([{ ...whole, start: 2, count: 48, frames: 48 }, whole]);
  expect(await madeOf(0, (film) => { nested(film); clips(film)[0]!.effects.push(idleTint()); })).toEqual(filmed(100));
  // Too short to be worth it.
  expect(await madeOf(10, ({ project }) => { addText(project, 'lower-line', 50, 20, 'Above the fjord'); })).toEqual(filmed(90));

  const dissolve = ({ sequence }: Film, cutAt: number, durationFrames: number) => {
    applyTransition(sequence, { effectId: 'cross-dissolve', trackId: sequence.videoTracks[0]!.id, cutAt, durationFrames });
  };
  const dissolved = await madeOf(0, (film) => dissolve(film, 50, 4));
  // Neither clip has more pictures than it shows: its last or first one stands.
  const incoming = { path, start: 0, count: 2, wait: 2, shares: [expect.closeTo(0, 0), expect.closeTo(0.3, 0), expect.closeTo(0.6, 0), expect.closeTo(1, 0)] as number[] };
  expect(dissolved).toEqual([
    { ...whole, count: 48, frames: 48 }, { ...whole, start: 48, count: 2, frames: 4, incoming }, { ...whole, start: 2, count: 48, frames: 48 },
  ]);
  const running = await madeOf(0, (film) => {
    Object.assign(clips(film)[0]!, { duration: 49, sourceDuration: 50 });
    Object.assign(clips(film)[1]!, { start: 49, inPoint: 1, duration: 49, sourceDuration: 50 });
    dissolve(film, 49, 2);
  });
  expect(running).toEqual([
    { ...whole, count: 48, frames: 48 },
    { ...whole, start: 48, count: 2, frames: 2, incoming: { path, start: 0, count: 2, wait: 0, shares: [expect.closeTo(0), expect.closeTo(0.5)] } },
    { ...whole, start: 2, count: 48, frames: 48 }, ...filmed(2),
  ]);
  const titled = (isMoving: boolean, isNested = false) => madeOf(0, (film) => {
    const { project, sequence } = film;
    addText(project, 'lower-line', 0, 50, 'Above the fjord');
    for (const { layers } of Object.values(project.graphics)) for (const layer of layers) if (!isMoving) delete layer.keyframes;
    if (isNested) nestClips(film, sequence.videoTracks.flatMap((track) => track.clips.map(({ id }) => id)));
  });
  expect(await titled(false, true)).toEqual(await titled(false));
  expect(await titled(false)).toEqual([{ ...whole, titles: { like: 0, opacities: Array.from({ length: 50 }, () => [1]) } }, whole]);
  expect(await titled(true)).toEqual([{ ...whole, after: 50 }, ...filmed(50)]);
});

test('a small film that doesn\'t tell how its colours are stored is named, too: FFmpeg brings them to those of others, and what is filmed here is drawn', async () => {
  const cache = testCache();
  const film = await filmOf(cache, { name: 'target25.mp4', duration: 50 });
  Object.assign(film.sequence.settings, { frameWidth: 320, frameHeight: 180 });
  const shot = { ...film, width: 320, height: 180 };
  const { value: first } = await filmedBy(new CopyingCamera(shot, cache), shot, [{ start: 0, end: 50 }], cache).next();
  expect(first).toEqual({ path: 'target25.mp4', start: 0, count: 50, wait: 0, frames: 50, after: 0 });
  const camera = new FilmCamera(shot, cache);
  const colorSpace = { matrix: 'smpte170m', primaries: 'bt709', transfer: 'bt709', fullRange: false } as const;
  // Recorded calls are larger, and stored alike.
  for (const [frameWidth, frameHeight] of [[320, 180], [1280, 720]] as const) {
    Object.assign(film.sequence.settings, { frameWidth, frameHeight });
    for (const { media } of Object.values(film.project.items)) Object.assign(media?.video ?? {}, { width: frameWidth, height: frameHeight });
    const frame = new VideoFrame(new Uint8Array(frameWidth * frameHeight * 1.5), { format: 'I420', codedWidth: frameWidth, codedHeight: frameHeight, timestamp: 0, colorSpace });
    const graph = graphOfShot({ ...shot, width: frameWidth, height: frameHeight }, 0);
    const frameFor = () => ({ data: new Uint8Array(0), image: frame, width: frameWidth, height: frameHeight, at: 0 });
    expect([false, true].map((isRead) => Boolean(camera.mixOf(graph, frameFor, isRead)))).toEqual([false, true]);
    frame.close();
  }
  camera.dispose();
});

test('what can\'t be had fails the export by its name, and a cancelled one stops', async () => {
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4' });
  const run = { frames: cache, sink: new MemorySink() };
  const drawn: number[] = [];
  await expect(exportVideo(film, { audioCodec: 'aac' }, {
    ...run, onProgress: ({ frame }) => drawn.push(frame), isCancelled: () => drawn.length === 10,
  })).rejects.toThrow(/^cancelled$/);
  expect(drawn).toEqual(from(1, 10));
  await expect(exportVideo(film, {}, { ...run, sink: { write: async () => { throw new Error('no space left'); } } }))
    .rejects.toThrow('no space left');

  const foreign = await filmOf(cache, { name: 'foreign.mp4', duration: 5 });
  pretendMain({ 'media:missing': () => [] });
  await expect(exportVideo(foreign, {}, run)).rejects.toThrow('foreign.mp4 gives no picture');
  // Its disk was pulled out meanwhile.
  pretendMain({ 'media:missing': (paths: string[]) => paths });
  await expect(exportVideo(foreign, {}, run)).rejects.toThrow("foreign.mp4 can't be opened: The file or its folder is not there any more.");
  const [item] = Object.values(film.project.items).filter(({ media }) => media);
  for (const [name, still] of [['lost.mp4', false], ['lost.jpg', true]] as const) {
    const lost = { ...item!, media: { ...item!.media!, path: `/${name}`, still } };
    const project = { ...film.project, items: { ...film.project.items, lost } };
    await expect(exportVideo({ ...film, project }, {}, run)).rejects.toThrow(`${name} can't be opened: there is no /${name}`);
  }
});

test('an export that lacks the outline of a removed background names the clip, not the file that nobody has seen', async () => {
  pretendMain({ 'media:missing': (paths: string[]) => paths });
  const cache = testCache();
  const matte = { file: '/mattes/item_1-0-9.mvmt', width: 1, height: 1, rate: 6, start: 0, count: 1 };
  const film = await filmOf(cache, { name: 'numbered.mp4', effects: [{ ...createEffectInstance(effectById('alpha-adjust')!), masks: [{ ...createMask('matte'), matte }] }] });
  await expect(exportVideo(film, {}, { frames: cache, sink: new MemorySink() })).rejects.toThrow('The background of numbered.mp4 is back. Remove it again');
});

/** Takes the graphics card from whoever draws first, and gives it back a little later. */
function resetCard(contexts: MockInstance<OffscreenCanvas['getContext']>): void {
  const drawing = contexts.mock.results.map(({ value }) => value as unknown).find((value) => value instanceof WebGL2RenderingContext);
  const card = drawing?.getExtension('WEBGL_lose_context');
  drawing?.canvas.addEventListener('webglcontextlost', () => setTimeout(() => card?.restoreContext(), 50), { once: true });
  card?.loseContext();
}

test('an export waits for a graphics card that is reset, and has every frame', async () => {
  const contexts = vi.spyOn(OffscreenCanvas.prototype, 'getContext');
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4', effects: [idleTint()] });
  const sink = new MemorySink();
  const lose = ({ frame }: { frame: number }) => { if (frame === 5 || frame === 20) resetCard(contexts); };
  // Decoders hand out what they had made before, and that is gone.
  const put = cache.put.bind(cache);
  vi.spyOn(cache, 'put').mockImplementation((path, at, frame, detail) => {
    const isLost = contexts.mock.results.some(({ value }) => value instanceof WebGL2RenderingContext && value.isContextLost());
    if (!isLost) return put(path, at, frame, detail);
    const { codedWidth, codedHeight, timestamp } = frame;
    frame.close();
    put(path, at, new VideoFrame(new Uint8Array(codedWidth * codedHeight * 4), { format: 'RGBA', codedWidth, codedHeight, timestamp }), detail);
  });
  await exportVideo(film, { endFrame: 40, videoBitrate: 8e6 }, { frames: cache, sink, onProgress: lose });
  contexts.mockRestore();
  expect(await numbersIn(sink.blob, 40)).toEqual(from(0, 40));
});

test('where one of several encoders of an export loses the graphics card, the others go on', async () => {
  const cores = vi.spyOn(navigator, 'hardwareConcurrency', 'get').mockReturnValue(8);
  const contexts = vi.spyOn(OffscreenCanvas.prototype, 'getContext');
  const cache = testCache();
  const film = await filmOf(cache, ...from(0, 4).map(() => ({ name: 'numbered.mp4', duration: 50, effects: [idleTint()] })));
  const sink = new MemorySink();
  await exportVideo(film, { videoBitrate: 8e6 }, { frames: cache, sink, onProgress: ({ frame }) => { if (frame === 30) resetCard(contexts); } });
  for (const spy of [cores, contexts]) spy.mockRestore();
  expect(await numbersIn(sink.blob, 200)).toEqual(from(0, 4).flatMap(() => from(0, 50)));
});

test.each([[2, 'goes on'], [Infinity, 'fails and says so']])('where the graphics card is reset %d times at one frame, an export %s', async (times) => {
  const contexts = vi.spyOn(OffscreenCanvas.prototype, 'getContext');
  const film = GpuCompositor.prototype.film;
  let resets = 0;
  const drawing = vi.spyOn(GpuCompositor.prototype, 'film').mockImplementation(function draw(this: GpuCompositor, graph, ...rest) {
    if (graph.frame === 5 && resets++ < times) resetCard(contexts);
    return film.call(this, graph, ...rest);
  });
  const cache = testCache();
  const tinted = await filmOf(cache, { name: 'numbered.mp4', effects: [idleTint()] });
  const sink = new MemorySink();
  const made = exportVideo(tinted, { endFrame: 10, videoBitrate: 8e6 }, { frames: cache, sink }).then(() => numbersIn(sink.blob, 10));
  await (times === 2 ? expect(made).resolves.toEqual(from(0, 10)) : expect(made).rejects.toThrow('graphics card'));
  drawing.mockRestore();
  contexts.mockRestore();
});

test('an export that waits for a graphics card can be cancelled', async () => {
  const contexts = vi.spyOn(OffscreenCanvas.prototype, 'getContext');
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4', effects: [idleTint()] });
  let isLost = false;
  const made = exportVideo(film, {}, {
    frames: cache, sink: new MemorySink(), isCancelled: () => isLost,
    onProgress: ({ frame }) => {
      if (frame !== 5) return;
      const drawing = contexts.mock.results.map(({ value }) => value as unknown).find((value) => value instanceof WebGL2RenderingContext)!;
      drawing.canvas.addEventListener('webglcontextlost', () => setTimeout(() => { isLost = true; }, 500), { once: true });
      drawing.getExtension('WEBGL_lose_context')!.loseContext();
    },
  });
  await expect(made).rejects.toThrow(/^cancelled$/);
  contexts.mockRestore();
});

test('exports are made of originals, or of their editing copies where those are wanted', async () => {
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4', duration: 3 });
  for (const item of Object.values(film.project.items)) if (item.media) item.proxyPath = 'turned.mp4';
  const { sink } = await exported(film, { audioCodec: null }, cache);
  expect(await numbersIn(sink.blob, 3)).toEqual([0, 1, 2]);
  // The copy has no sound.
  const sound = new MemorySink();
  await exportWav(film, {}, { frames: cache, sink: sound });
  expect(new Int16Array(await sound.blob.slice(44).arrayBuffer()).some((sample) => sample > 1000)).toBe(true);
  for (const item of Object.values(film.project.items)) if (item.media) [item.proxyPath, item.media.path] = ['numbered.mp4', 'gone.mp4'];
  const copied = await exported({ ...film, project: withCopies(film.project) }, {}, cache);
  expect(await numbersIn(copied.sink.blob, 3)).toEqual([0, 1, 2]);
});

test('a film\'s sound is written as a WAV file at its loudness', async () => {
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4', duration: 50 });
  const sink = new MemorySink();
  const shares: number[] = [];
  await exportWav(film, { loudness: -20 }, { frames: cache, sink, onProgress: (share) => shares.push(share) });
  expect(sink.blob.size).toBe(44 + 2 * 48_000 * 4);
  expect(shares).toEqual([...new Set(shares)].sort((a, b) => a - b));
  expect(shares.at(-1)).toBeCloseTo(0.9, 6);
  const samples = new Int16Array(await sink.blob.slice(44).arrayBuffer());
  const level = 10 * Math.log10(samples.reduce((sum, sample) => sum + (sample / 32_768) ** 2, 0) / samples.length * 2);
  // Two steady tones measure about as loud as their power says.
  expect(Math.abs(level + 20)).toBeLessThan(1.5);
});

test('what a file holds is copied for formats that take pixels, and is what drawing it gives', async () => {
  const cache = testCache();
  const { project, sequence } = await filmOf(cache, { name: 'numbered.mp4' });
  addText(project, 'lower-line', 12, 20, 'Above the fjord');
  const shot = { project, sequence, width: 160, height: 90 };
  const drawer = new GpuCompositor(new OffscreenCanvas(2, 2));
  const image = vi.spyOn(drawer, 'image');
  let frame = 10;
  for await (const { data } of filmedBy(new PixelCamera(shot, cache, drawer, 'black'), shot, [{ start: frame, end: 14 }], cache)) {
    if (frame === 10) {
      const own = await new GpuCompositor(new OffscreenCanvas(2, 2)).image(graphOfShot(shot, frame), { frameFor: cache.frameFor, ...drawnAs(shot), background: 'black' });
      expect(data.join() === own.data.join()).toBe(true);
    }
    frame++;
  }
  expect(image.mock.calls.map(([graph]) => graph.frame)).toEqual([12, 13]);
});
