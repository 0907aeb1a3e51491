import { afterEach, expect, test, vi } from 'vitest';
import type { FrameSource } from '../../../src/core/model/frameGraph';
import type { MediaInfo } from '../../../src/core/model/media';
import { SoundMixer } from '../../audio/soundMixer';
import { applyEdit } from '../../model/store/edit';
import { addTestItem, testClip, testTimeline } from '../../model/timeline/testTimeline';
import { createGraphic, createLayer } from '../../model/titles/graphic';
import { placeTitle } from '../../model/titles/placeTitle';
import { GpuCompositor } from '../../render/compositor';
import { drawn, graph, layer, options } from '../../render/testing/graphs';
import type { Way } from '../reading/forwardFrames';
import { addressOf, filmOf, numberOn, serveFile, testCache } from '../testing/files';
import { CanvasScreen } from './canvasScreen';
import { FrameFeed } from './frameFeed';
import type { Screen } from './framePlayer';
import { FramePlayer, nextPaint } from './framePlayer';
import { FrameRequestStream } from './frameRequestStream';
import { PreviewEngine } from './previewEngine';
import { SourceFrameCache } from './sourceFrameCache';
import { decodeStill } from './stillPicture';

const WIDTH = 64;
const HEIGHT = 32;
const FRAME_BYTES = WIDTH * HEIGHT * 1.5;

const videoFrame = () => new VideoFrame(new Uint8Array(FRAME_BYTES), { format: 'I420', codedWidth: WIDTH, codedHeight: HEIGHT, timestamp: 0 });
const source = (path: string, sourceFrame: number): FrameSource => ({ itemId: 'item', path, sourceFrame });
const isClosed = (frame: VideoFrame) => frame.format === null;

test('over its bytes the cache closes what was used least, and nothing that is held', () => {
  const cache = testCache(3 * FRAME_BYTES);
  const frames = Array.from({ length: 6 }, videoFrame);
  const release = cache.hold([SourceFrameCache.keyFor(source('a', 1))!]);
  for (const [i, frame] of frames.slice(0, 3).entries()) cache.put('a', i, frame);
  cache.frameFor(source('a', 0));
  for (const [i, frame] of frames.slice(3, 5).entries()) cache.put('b', i, frame);
  expect(frames.map(isClosed)).toEqual([true, false, true, false, false, false]);
  release();
  cache.put('b', 9, frames[5]!);
  expect(frames.map(isClosed)).toEqual([true, true, true, false, false, false]);

  const second = videoFrame();
  cache.put('b', 9, second);
  expect([isClosed(second), isClosed(frames[5]!)]).toEqual([true, false]);
  expect(cache.nearestTo(source('b', 5))).toMatchObject({ distance: 4 });
  cache.dispose();
  expect(frames.every(isClosed)).toBe(true);
});

/** A stream over a numbered film that tells how many decoders it started. */
async function openStream() {
  const reader = await testCache().reader('numbered.mp4');
  const forwardFrames = vi.fn(() => reader.forwardFrames());
  const stream = new FrameRequestStream({ forwardFrames });
  const ask = async (...times: number[]) => Promise.all(times.map(async (time) => {
    const frame = await stream.request(time);
    const number = frame ? numberOn(frame) : null;
    frame?.close();
    return number;
  }));
  return { stream, ask, forwardFrames };
}

test('requests are answered in any order, at any number of places, by few decoders', async () => {
  const { stream, ask, forwardFrames } = await openStream();
  expect(await ask(1.5, 0.5, 1.54, 0.54, 0.5)).toEqual([37, 12, 38, 13, 12]);
  expect(await ask(1.58, 0.58)).toEqual([39, 14]);
  expect(forwardFrames.mock.calls.length).toBeLessThanOrEqual(2);
  expect(await ask(0.4, 0.36, 0.32, 0.28)).toEqual([10, 9, 8, 7]);
  expect(await ask(50)).toEqual([49]);

  const forgotten = ask(1, 1.2);
  expect(stream.has(1)).toBe(true);
  stream.forget(1);
  expect(await forgotten).toEqual([null, 30]);
  const waiting = ask(0.1);
  stream.close();
  expect([await waiting, await ask(0.1)]).toEqual([[null], [null]]);
});

test('whoever leaves before a film is open starts no decoder', async () => {
  const cache = testCache();
  const { project, sequence } = await filmOf(cache, { name: 'numbered.mp4' });
  const started = vi.spyOn(FrameRequestStream.prototype, 'request');
  const feed = new FrameFeed(cache);
  feed.show({ project, sequence, width: 160, height: 90 });
  const { arrival } = feed.want(5);
  feed.close();
  await arrival;
  expect(started).not.toHaveBeenCalled();
  started.mockRestore();
});

test('a picture that grows while its film opens comes as large as it is by then', async () => {
  const cache = testCache();
  const { project, sequence } = await filmOf(cache, { name: 'numbered.mp4' });
  vi.spyOn(await cache.reader(project.items[sequence.videoTracks[0]!.clips[0]!.itemId!]!.media!.path), 'savesPixels', 'get').mockReturnValue(true);
  const asked = vi.spyOn(FrameRequestStream.prototype, 'request');
  const feed = new FrameFeed(cache);
  feed.show({ project, sequence, width: 2, height: 2 });
  feed.want(5);
  feed.show({ project, sequence, width: 160, height: 90 });
  await feed.want(5).arrival;
  expect(asked.mock.lastCall![1]!.width).toBeGreaterThanOrEqual(160);
  feed.close();
  asked.mockRestore();
});

test('a picture that is wanted larger while a small one is on its way comes in the larger size', async () => {
  const sizes: (number | undefined)[] = [];
  const at = async (_: number, { detail }: Way) => {
    sizes.push(detail?.width);
    if (sizes.length === 1) {
      stream.forget(0);
      larger = stream.request(0, { width: 640, height: 360 });
    }
    return videoFrame();
  };
  let larger: Promise<VideoFrame | undefined> | undefined;
  const stream = new FrameRequestStream({ forwardFrames: () => ({ at, position: 0, close: () => undefined }) as never });
  expect(await stream.request(0, { width: 64, height: 36 })).toBeUndefined();
  (await larger)?.close();
  expect(sizes).toEqual([64, 640]);
  stream.close();
});

test('a damaged frame is the one before, but a file that is gone has none', async () => {
  const frame = videoFrame();
  const at = vi.fn().mockResolvedValueOnce(frame.clone()).mockRejectedValueOnce(new DOMException('damaged', 'EncodingError')).mockRejectedValue(new Error('404'));
  const stream = new FrameRequestStream({ forwardFrames: () => ({ at, position: 0, close: () => undefined }) as never });
  const first = await stream.request(0);
  const second = await stream.request(0.04);
  expect(second?.codedWidth).toBe(WIDTH);
  expect(await stream.request(0.08)).toBeUndefined();
  for (const one of [frame, first, second]) one?.close();
  stream.close();
});

test('each place of a film that is shown at once has a decoder, which only runs forwards, and one that is run through fast has few', async () => {
  let leaps = 0;
  const forwardFrames = vi.fn(() => {
    let position = -Infinity;
    const at = async (time: number) => {
      if (time < position || time > position + 1) leaps += 1;
      position = time;
      return videoFrame();
    };
    return { at, get position() { return position; }, close: () => undefined };
  });
  const ask = async (stream: FrameRequestStream, times: number[]) => {
    for (const picture of await Promise.all(times.map((time) => stream.request(time)))) picture?.close();
  };
  const [grid, timelapse] = [new FrameRequestStream({ forwardFrames }), new FrameRequestStream({ forwardFrames })];
  for (let frame = 0; frame < 30; frame += 2) await ask(grid, [0, 12, 24, 36, 48].flatMap((place) => [place + frame / 30, place + (frame + 1) / 30]));
  expect([leaps, forwardFrames.mock.calls.length]).toEqual([5, 5]);
  await ask(timelapse, Array.from({ length: 9 }, (_, frame) => 1.5 * frame));
  expect(forwardFrames.mock.calls.length).toBeLessThanOrEqual(5 + 3);
  grid.close();
  timelapse.close();
});

test('what a decoder passes after its stream was closed is closed, too, and shown to nobody', async () => {
  const passed = [videoFrame(), videoFrame()];
  const kept: VideoFrame[] = [];
  const at = async (_: number, { onPassed }: Way) => {
    onPassed?.(passed[0]!, 0);
    stream.close();
    onPassed?.(passed[1]!, 0.2);
  };
  const stream = new FrameRequestStream({ forwardFrames: () => ({ at, position: 0, close: () => undefined }) as never }, (frame) => kept.push(frame));
  await stream.request(1);
  expect(kept).toEqual([passed[0]]);
  expect(passed.map(isClosed)).toEqual([false, true]);
  passed[0]!.close();
});

const players: FramePlayer[] = [];
afterEach(() => {
  for (const player of players.splice(0)) {
    player.dispose();
    player.screen.dispose();
  }
});

async function openPlayer(bytes?: number) {
  const cache = testCache(bytes);
  const film = await filmOf(cache, { name: 'numbered.mp4' }, { name: 'numbered.mp4', inPoint: 10, duration: 20 });
  const canvas = new OffscreenCanvas(160, 90);
  const player = new FramePlayer(cache, new GpuCompositor(canvas));
  players.push(player);
  player.setShot({ ...film, width: 160, height: 90 });
  return { player, canvas, film, cache };
}

test('the picture ends on the newest wish, and follows an edit at once', async () => {
  const { player, canvas, film } = await openPlayer();
  for (const frame of [40, 3, 22, 17]) void player.show(frame);
  await player.show(31);
  expect(numberOn(canvas)).toBe(31);
  await player.show(55);
  expect(numberOn(canvas)).toBe(15);

  const { project, sequence } = film;
  const [lane, ...others] = sequence.videoTracks;
  const clips = lane!.clips.map((clip) => ({ ...clip, inPoint: clip.inPoint + 7 }));
  player.setShot({ project, sequence: { ...sequence, videoTracks: [{ ...lane!, clips }, ...others] }, width: 160, height: 90 });
  await player.show(55);
  expect(numberOn(canvas)).toBe(22);
});

test('an edit that leaves the picture as it is draws nothing, but a lost picture is drawn again', async () => {
  const { player, film: { project, sequence } } = await openPlayer();
  const edited = (name: string) => {
    const [lane, ...others] = sequence.videoTracks;
    const clips = lane!.clips.map((clip) => ({ ...clip, id: `${name} ${clip.id}`, name }));
    player.setShot({ project, sequence: { ...sequence, videoTracks: [{ ...lane!, clips }, ...others] }, width: 160, height: 90 });
  };
  await player.show(31);
  const drawn = player.pictures;
  edited('cut');
  await player.show(31);
  expect(player.pictures).toBe(drawn);
  await player.show(31);
  expect(player.pictures).toBe(drawn + 1);
  edited('named');
  await player.show(32);
  expect(player.pictures).toBe(drawn + 2);
});

test('while a picture stands, the first one behind it that is not there yet is fetched, below a logo too: playing on misses none', async () => {
  const { player, cache, film } = await openPlayer();
  const urlFor = vi.spyOn(cache, 'urlFor');
  const logo = new OffscreenCanvas(8, 8);
  logo.getContext('2d');
  const url = URL.createObjectURL(await logo.convertToBlob());
  urlFor.mockImplementation(async (path) => (path === 'logo.png' ? url : addressOf(path)));
  film.sequence.videoTracks[1]!.clips = [testClip(0, 50, { itemId: 'logo' })];
  addTestItem(film, { id: 'logo', media: { path: 'logo.png', still: true } as MediaInfo });
  for (const frame of [20, 21, 22]) cache.put('numbered.mp4', frame, videoFrame());
  await player.show(20);
  await expect.poll(() => cache.nearestTo(source('numbered.mp4', 23))).toMatchObject({ distance: 0 });
});

test('once the cache was emptied, pictures are decoded anew', async () => {
  const { player, canvas, cache } = await openPlayer();
  await player.show(27);
  cache.dispose();
  await player.show(45);
  expect(numberOn(canvas)).toBe(45);
  cache.dispose();
  await player.show(45);
  expect(numberOn(canvas)).toBe(45);
});

const afterMilliseconds = (milliseconds: number) => () => new Promise((wait) => { setTimeout(wait, milliseconds); });

/** Lets every picture wait before it is decoded. */
async function slowDown(cache: SourceFrameCache, wait: () => Promise<unknown>): Promise<void> {
  const reader = await cache.reader('numbered.mp4');
  const forwardFrames = reader.forwardFrames.bind(reader);
  vi.spyOn(reader, 'forwardFrames').mockImplementation(() => {
    const frames = forwardFrames();
    const at = frames.at.bind(frames);
    return Object.assign(frames, { at: async (...asked: Parameters<typeof at>) => {
      await wait();
      return at(...asked);
    } });
  });
}

test('while a picture is on its way, another stands in, with what was measured on that', async () => {
  const { player, cache } = await openPlayer();
  await slowDown(cache, afterMilliseconds(300));
  const draws: [measured: number, shown: number][] = [];
  const render = player.screen.render.bind(player.screen);
  vi.spyOn(player.screen, 'render').mockImplementation((drawn, how) => {
    const { source } = drawn.layers[0]!;
    draws.push([Math.floor(source.sourceSeconds! * 25 + 0.01), numberOn(how.frameFor(source)!.image!)]);
    return render(drawn, how);
  });
  await player.show(5);
  await expect.poll(() => cache.nearestTo({ itemId: '', path: 'numbered.mp4', sourceFrame: 6 })?.distance).toBe(0);
  await player.show(30);
  expect(draws.filter(([measured, shown]) => measured !== shown)).toEqual([]);
  expect([draws.some(([, shown]) => shown > 5 && shown < 30), draws.at(-1)]).toEqual([true, [30, 30]]);
});

test('edits that follow a hand are seen on the way, though decoders are slower than the hand', async () => {
  const { player, canvas, film: { project, sequence }, cache } = await openPlayer();
  await slowDown(cache, afterMilliseconds(40));
  const [lane, ...others] = sequence.videoTracks;
  const seen = new Set<number>();
  for (let inPoint = 0; inPoint < 40; inPoint++) {
    const clips = lane!.clips.map((clip) => ({ ...clip, inPoint }));
    player.setShot({ project, sequence: { ...sequence, videoTracks: [{ ...lane!, clips }, ...others] }, width: 160, height: 90 });
    void player.show(0);
    await new Promise((wait) => { setTimeout(wait, 20); });
    seen.add(numberOn(canvas));
  }
  expect(seen.size).toBeGreaterThan(3);
  await expect.poll(() => numberOn(canvas)).toBe(39);
});

test('a film plays by its clock and stops where it is told', async () => {
  const { player, canvas, cache } = await openPlayer();
  const frames: number[] = [];
  let passed = 0;
  const clock = () => passed;
  const playing = player.play({ start: 10, end: 40 }, { clock, onFrame: (due) => frames.push(due) });
  await expect.poll(() => numberOn(canvas)).toBe(10);
  passed = 1.9;
  await expect.poll(() => numberOn(canvas)).toBe(11);
  // A picture that a decoder is at when its time passes is shown late: here all are there before the film leaps on.
  await expect.poll(() => cache.nearestTo(source('numbered.mp4', 17))?.distance).toBe(0);
  passed = 20;
  await expect.poll(() => numberOn(canvas)).toBe(30);
  passed = 30;
  expect(await playing).toMatchObject({ shown: 3, dropped: 18 });
  expect(frames).toEqual([10, 11, 30]);
  expect(player.isPlaying).toBe(false);
});

test.each([
  ['', undefined, 250],
  [', also one whose frames are so large that memory has room for eleven', 1_300_000, 600],
])('a reversed film plays without its decoder starting anew for every frame%s', async (_, bytes, most) => {
  const { player, cache } = await openPlayer(bytes);
  const film = await filmOf(cache, { name: 'target25.mp4', duration: 50 });
  film.sequence.videoTracks[0]!.clips[0]!.speed.reverse = true;
  player.setShot({ ...film, width: 160, height: 90 });
  const decoded = vi.spyOn(VideoDecoder.prototype, 'decode');
  // Each frame is due once the one before was seen.
  const { shown } = await player.play({ start: 0, end: 50 }, { clock: () => player.pictures });
  expect(shown).toBe(50);
  expect(decoded.mock.calls.length).toBeLessThan(most);
  decoded.mockRestore();
});

test('a logo that is shown smaller than its file has no dark rim', async () => {
  const disc = new OffscreenCanvas(64, 64);
  const context = disc.getContext('2d')!;
  context.fillStyle = 'white';
  context.arc(32, 32, 28, 0, 7);
  context.fill();
  const logo = await decodeStill(URL.createObjectURL(await disc.convertToBlob()), { width: 64, height: 64 });
  const white = { data: new Uint8Array(4).fill(255), width: 1, height: 1, at: 0 };
  const compositor = new GpuCompositor(new OffscreenCanvas(16, 16));
  for (const side of [64, 40, 26, 9]) {
    const layers = [layer('back', { placement: 'fill-frame' }), layer('logo')];
    drawn(compositor, graph(side, side, layers), options({ logo, back: white }));
    expect([side, Math.min(...compositor.readPixels())]).toEqual([side, 255]);
  }
  compositor.dispose();
});

test('a scanned photo that FFmpeg decodes has the pixels that are wanted, and is asked for anew only while there are more', async () => {
  const video = {
    index: 0, codec: 'tiff', width: 800, height: 600, frameRate: { num: 25, den: 1 }, pixelAspect: { num: 1, den: 1 }, fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 0,
  };
  const url = serveFile(new Blob(['II*']), 'scan.tif', { video, audio: [] });
  const { fetch } = globalThis;
  const asked: number[] = [];
  vi.stubGlobal('fetch', async (input: string, init?: RequestInit) => {
    const question = new URLSearchParams(input.split('?')[1]);
    if (!question.has('photo')) return fetch(input, init);
    const width = Number(question.get('width'));
    asked.push(width);
    const photo = new OffscreenCanvas(width, width * 3 / 4);
    photo.getContext('2d');
    return new Response(await photo.convertToBlob());
  });
  const cache = new SourceFrameCache(() => Promise.resolve(url));
  for (const wanted of [{ width: 96, height: 54 }, { width: 90, height: 60 }, { width: 390, height: 200 }, { width: Infinity, height: Infinity }, { width: 5000, height: 9 }]) {
    await cache.still('scan.tif', wanted);
  }
  expect(asked).toEqual([100, 400, 800]);
  cache.dispose();
  vi.unstubAllGlobals();
});

test('a large photo is decoded with the pixels that are wanted, lying on its side too', async () => {
  const canvas = new OffscreenCanvas(1600, 800);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#ff0000';
  context.fillRect(0, 0, 800, 800);
  const photo = await canvas.convertToBlob({ type: 'image/jpeg' });
  const exif = Uint8Array.from('ffe100224578696600004d4d002a00000008000101120003000000010006000000000000'.match(/../g)!, (byte) => Number.parseInt(byte, 16));
  const turned = new Blob([photo.slice(0, 2), exif, photo.slice(2)]);
  const decoded = vi.spyOn(globalThis, 'createImageBitmap');
  const seen = async (file: Blob, width: number, height: number) => {
    const still = await decodeStill(URL.createObjectURL(file), { width, height });
    const pixels = new OffscreenCanvas(2, 2).getContext('2d')!;
    pixels.drawImage(still.image, 0, 0, 2, 2);
    const red = Array.from({ length: 4 }, (_, i) => (pixels.getImageData(0, 0, 2, 2).data[4 * i]! > 200 ? 'red' : 'black')).join(' ');
    return `${still.width} × ${still.height} ${red}`;
  };
  expect(await seen(photo, 180, 90)).toBe('200 × 100 red black red black');
  expect(await seen(turned, 90, 180)).toBe('90 × 180 red red black black');
  expect(await seen(turned, 180, 90)).toBe('200 × 400 red red black black');
  const made = await Promise.all(decoded.mock.results.map(({ value }) => value as Promise<ImageBitmap>));
  expect(Math.max(...made.map(({ width }) => width))).toBe(200);
  expect(await seen(photo, 1500, 90)).toBe('1600 × 800 red black red black');
  decoded.mockRestore();
});

/** A cache that takes every path for a small photo, and tells which were read. */
async function photoCache(): Promise<{ cache: SourceFrameCache; read: string[] }> {
  const canvas = new OffscreenCanvas(8, 8);
  canvas.getContext('2d');
  const photo = await canvas.convertToBlob();
  const read: string[] = [];
  const cache = new SourceFrameCache(async (path) => {
    read.push(path);
    return URL.createObjectURL(photo);
  });
  return { cache, read };
}

test('a film whose decoder is far too slow still moves', async () => {
  const { player, cache } = await openPlayer();
  // The film's frames and its decoder go by those of the display, which a busy computer delays as well.
  await slowDown(cache, async () => { for (let painted = 0; painted < 20; painted++) await nextPaint(); });
  let passed = 0;
  const { shown } = await player.play({ start: 0, end: 50 }, { clock: () => passed += 0.5 });
  expect(shown).toBeGreaterThan(2);
});

test('of many photos that are asked for at once, only those are decoded that somebody still wants when their turn comes', async () => {
  const { cache, read } = await photoCache();
  const size = { width: 8, height: 8 };
  let isLate = false;
  const all = Array.from('abcdefgh', (name) => cache.still(name, size, () => !isLate || name === 'g'));
  const again = cache.still('h', size);
  isLate = true;
  await Promise.all([...all, again]);
  expect(read.join('')).toBe('abcdgh');
  await cache.still('e', size);
  expect(read.join('')).toBe('abcdghe');
  cache.dispose();
});

test('who stops a film of photos and looks elsewhere doesn\'t wait for those that would have come', async () => {
  const { cache, read } = await photoCache();
  const names = Array.from({ length: 60 }, (_, i) => `${i}.png`);
  const film = testTimeline({ V1: names.map((itemId, i) => testClip(i, i + 1, { itemId })) });
  for (const id of names) addTestItem(film, { id, media: { path: id, still: true } as MediaInfo });
  const player = new FramePlayer(cache, new GpuCompositor(new OffscreenCanvas(8, 8)));
  players.push(player);
  player.setShot({ ...film, width: 8, height: 8 });
  void player.play({ start: 0, end: 60 }, { clock: () => 0 });
  player.stop();
  await player.show(59);
  expect(read).toEqual([...names.slice(0, 4), '59.png']);
});

test('a title shows its pictures in their own proportions, vector drawings too, and another one as soon as it is chosen', async () => {
  const canvas = new OffscreenCanvas(8, 4);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#ff0000';
  context.fillRect(0, 0, 8, 4);
  const files: Record<string, Blob> = {
    '/red.png': await canvas.convertToBlob(),
    '/green.svg': new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="2" height="1"><path fill="#00ff00" d="M0 0h2v1H0z"/></svg>']),
  };
  const cache = new SourceFrameCache(async (path) => URL.createObjectURL(files[path]!));
  const { project, sequence } = testTimeline({ V1: [] });
  const layer = createLayer('file', { filePath: '/red.png', size: [0.5, 0.5] });
  placeTitle({ project, sequence }, { ...createGraphic('Logo'), layers: [layer] });
  const shown = new OffscreenCanvas(160, 90);
  const player = new FramePlayer(cache, new GpuCompositor(shown));
  players.push(player);
  const show = async (filePath: string) => {
    const edited = applyEdit(project, ({ graphics }) => { Object.values(graphics)[0]!.layers[0]!.filePath = filePath; })!;
    player.setShot({ project: edited, sequence: edited.sequences[sequence.id]!, width: 160, height: 90 });
    await player.show(0);
    const pixels = new OffscreenCanvas(160, 90).getContext('2d')!;
    pixels.drawImage(shown, 0, 0);
    // Twice as wide as high: 80 by 40 pixels in a box of 80 by 45.
    return [[80, 45], [42, 45], [38, 45], [80, 27], [80, 22]].map(([x, y]) => [...pixels.getImageData(x!, y!, 1, 1).data].slice(0, 3).join(' '));
  };
  expect(await show('/red.png')).toEqual(['255 0 0', '255 0 0', '0 0 0', '255 0 0', '0 0 0']);
  expect(await show('/green.svg')).toEqual(['0 255 0', '0 255 0', '0 0 0', '0 255 0', '0 0 0']);
});

test('a canvas shows its picture again once a lost graphics card is back', async () => {
  const picture = new ImageData(new Uint8ClampedArray([255, 0, 0, 255]), 1, 1);
  const screen = new CanvasScreen(() => ({ image: async () => picture, prepare: async () => undefined, isSoftware: true, compile: async () => undefined }));
  const canvas = document.createElement('canvas');
  const hide = screen.showOn(canvas);
  await screen.render(graph(1, 1, []), options({}));
  const context = canvas.getContext('2d')!;
  const redness = () => context.getImageData(0, 0, 1, 1).data[0];
  context.reset();
  expect(redness()).toBe(0);
  canvas.dispatchEvent(new Event('contextrestored'));
  expect(redness()).toBe(255);
  hide();
});

test('what a lost graphics card took along of titles and films is made anew', async () => {
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4' });
  placeTitle(film, { ...createGraphic('Title'), layers: [createLayer('text')] });
  let drawings: unknown[][] = [];
  const screen: Screen = {
    onRestored: undefined, prepare: async () => undefined, compile: async () => undefined, dispose: () => undefined,
    render: ({ layers }, { frameFor }) => { drawings = [...drawings, layers.map(({ source: shown }) => frameFor(shown)?.image)]; },
  };
  const engine = new PreviewEngine(screen, cache, new SoundMixer(async () => []));
  engine.setProject(film.project, film.sequence, 160, 90);
  await engine.show(5);
  const before = drawings.at(-1)!;
  expect(before.map((image) => image instanceof OffscreenCanvas)).toEqual([false, true]);
  drawings = [];
  screen.onRestored!();
  await expect.poll(() => drawings.at(-1)?.length).toBe(2);
  expect(drawings.flat().some((image) => before.includes(image))).toBe(false);
  engine.dispose();
  cache.dispose();
});

test('the screen stays on as long as a film plays', async () => {
  let held = 0;
  const lock = () => {
    held++;
    return Promise.resolve({ release: () => { held--; } } as unknown as WakeLockSentinel);
  };
  const asking = vi.spyOn(navigator.wakeLock, 'request').mockImplementation(lock);
  const cache = testCache();
  const film = await filmOf(cache, { name: 'numbered.mp4' });
  const screen: Screen = { onRestored: undefined, prepare: async () => undefined, compile: async () => undefined, dispose: () => undefined, render: () => undefined };
  const engine = new PreviewEngine(screen, cache, new SoundMixer(async () => []));
  engine.setProject(film.project, film.sequence, 160, 90);
  const playing = engine.play({ start: 0, end: 40 }, () => undefined);
  await expect.poll(() => held).toBe(1);
  // Whoever looked at another window meanwhile comes back to a film that plays on.
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(() => held).toBe(2);
  engine.stop();
  await playing;
  expect(held).toBe(0);
  engine.dispose();
  cache.dispose();
  asking.mockRestore();
});
