/*
 * Puts questions to DecodedMedia over a real HTTP server, with films and photos made by FFmpeg in
 * a temporary folder. One film, one MediaFiles and one DecodedMedia serve all the tests, so what
 * is known of a file and the open streams carry over from one test to the next. Tests that count
 * starts of FFmpeg therefore use run names or files of their own, and clear their counters or
 * begin with a fresh one.
 */
import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { MessageError } from '../../../../packages/app-core/i18n/messageError';
import { markMessage } from '../../../../packages/app-core/i18n/translator';
import * as programs from '../../../../packages/app-core/media/programs';
import { MediaFiles } from '../../../../packages/app-core/pages/media';
import { makeShot, SHOTS } from '../../../../test/footage';
import { DecodedMedia } from './decodedMedia';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-decoded-'));
const files = new MediaFiles('http://editor');
const decoded = new DecodedMedia(files);
const server = http.createServer((request, reply) => void (async () => {
  // A request holds only path and query, so a base is needed to parse it. It is the one that
  // MediaFiles was given.
  const url = new URL(request.url ?? '', 'http://editor');
  // False means that the question was left to others. Nobody else listens here, so it becomes a
  // 404.
  if (!await decoded.serveDecoded(request, url, reply)) reply.writeHead(404).end();
})());

let film = '';
beforeAll(async () => {
  film = await makeShot(folder, { ...SHOTS.master, size: [320, 180], seconds: 1 });
  // Port 0 lets the system choose a free one; ask reads it back from the server.
  await new Promise<void>((resolve) => { server.listen(0, '127.0.0.1', resolve); });
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

async function ask(file: string, question: string): Promise<Response> {
  // Only the path of the address is kept, as its host exists in name alone.
  const { pathname } = new URL((await files.mediaUrl(file))!);
  return fetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}${pathname}${question}`);
}

/**
 * 30000/1001 is about 29.97 pictures a second.
 */
const SIZE = 'width=160&height=90&num=30000&den=1001';

test('the address of a film answers what it holds and how it looks', async () => {
  expect(await (await ask(film, '?facts=')).json()).toMatchObject({ video: { codec: 'prores', width: 320 }, audio: [{ codec: 'pcm_s24le' }] });
  const picture = await ask(film, `?frame=7&run=a&${SIZE}`);
  // Without alpha a picture is yuv420p, one and a half bytes a pixel: 160 × 90 × 1.5 = 21,600.
  // With alpha it is rgba, four bytes a pixel: 57,600.
  expect([picture.headers.get('x-content-type-options'), (await picture.arrayBuffer()).byteLength]).toEqual(['nosniff', 160 * 90 * 1.5]);
  expect((await (await ask(film, `?frame=8&run=a&alpha=&${SIZE}`)).arrayBuffer()).byteLength).toBe(160 * 90 * 4);
  expect((await ask(film, '?end=a')).status).toBe(200);

  // Sample 24,000 at 48,000 a second is half a second in. Two channels of 4,800 samples lie one
  // after the other, which makes 9,600 numbers.
  const sound = new Float32Array(await (await ask(film, '?sound=0,1&rate=48000&start=24000&length=4800')).arrayBuffer());
  // The beep of the middle of a second, in both channels.
  expect([sound.length, Math.max(...sound.subarray(0, 4800)) > 0.2, Math.max(...sound.subarray(4800)) > 0.2]).toEqual([9600, true, true]);
  // One second with 200 spans, each with a lowest and a highest sample, gives about 400 numbers.
  // The precision of -1 allows a difference of less than 5.
  expect(new Float32Array(await (await ask(film, '?waveform=200')).arrayBuffer()).length).toBeCloseTo(400, -1);
});

// Each question breaks one rule: frames are whole and not negative, sides end at 16,384, channels
// are numbers, 44101 doesn't divide into whole pieces, a denominator is at least 1, and 90,000
// pictures a second lie above the limit of 1,000.
test.each([
  '?frame=-1&width=160&height=90&num=25&den=1', '?frame=1.5&width=160&height=90&num=25&den=1', '?frame=1&width=1e9&height=90&num=25&den=1',
  '?sound=0,x&rate=48000&start=0&length=9', '?sound=0&rate=44101&start=0&length=9',
  '?frame=1&width=160,crop&height=90&num=25&den=1', '?frame=1&width=160&height=90&num=25&den=0', '?frame=1&width=160&height=90&num=90000&den=1',
])('%s is refused', async (question) => {
  const reply = await ask(film, question);
  expect([reply.status, await reply.text()]).toEqual([422, expect.stringMatching(/^no such (frame|size|rate|channel)$/)]);
});

test('what can\'t be read says why; other questions and unknown addresses are left to others', async () => {
  const letter = path.join(folder, 'letter.mxf');
  writeFileSync(letter, 'Dear Anna');
  const reply = await ask(letter, '?facts=');
  expect([reply.status, await reply.text()]).toEqual([422, expect.stringMatching(/^ffprobe failed for letter.mxf: .*Invalid data/)]);
  // Without a query no file is looked up, and "other" is none of the known questions, so
  // serveDecoded returns false both times.
  expect([(await ask(film, '')).status, (await ask(film, '?other=')).status]).toEqual([404, 404]);
});

test('a picture whose FFmpeg was killed is no broken one, and comes at the next question', async () => {
  // The shell kills itself, so the decoder sees a program ended by a signal. Only the first start
  // is replaced; the second question reaches the real FFmpeg. A 503 instead of 422 marks a failure
  // that says nothing about the file.
  vi.spyOn(programs, 'startProgram').mockImplementationOnce(() => spawn('sh', ['-c', 'kill -9 $$'], { stdio: ['ignore', 'pipe', 'ignore'] }));
  const tries = async () => (await ask(film, `?frame=5&run=c&${SIZE}`)).status;
  expect([await tries(), await tries()]).toEqual([503, 200]);
});

test('nobody waits for all the pictures of a master that lie between two far ones', async () => {
  const starts = vi.spyOn(programs, 'startProgram');
  // Each run starts with a decoder of its own, so picture 0 costs one start. From there picture 20
  // comes out of the same stream, while 28 is far enough for a second start.
  const startsFor = async (run: string, frame: number) => {
    starts.mockClear();
    for (const wanted of [0, frame]) expect((await ask(film, `?frame=${wanted}&run=${run}&${SIZE}`)).status).toBe(200);
    return starts.mock.calls.length;
  };
  expect([await startsFor('near', 20), await startsFor('far', 28)]).toEqual([1, 2]);
});

test('a photo comes as a PNG with the profile of its colours; of a damaged one nothing is asked twice', async () => {
  const [photo, damaged] = [path.join(folder, 'photo.jpg'), path.join(folder, 'damaged.jpg')];
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=red:s=64x48', '-frames:v', '1', photo]);
  const bytes = readFileSync(photo);
  const profile = Buffer.from('ICC_PROFILE\0\x01\x01wide colours');
  // A JPEG segment for a colour profile: its marker, then its length in two bytes that count
  // themselves, here 26 + 2 = 28. It has to follow the first two bytes, which open every JPEG.
  const marker = Buffer.from([0xff, 0xe2, 0, profile.length + 2]);
  writeFileSync(photo, Buffer.concat([bytes.subarray(0, 2), marker, profile, bytes.subarray(2)]));
  const png = Buffer.from(await (await ask(photo, '?photo=&width=32')).arrayBuffer());
  // A PNG keeps its width at byte 16 and its height at byte 20. The photo of 64 × 48 asked for at
  // a width of 32 is 24 high.
  expect([png.readUInt32BE(16), png.readUInt32BE(20), png.includes('iCCP')]).toEqual([32, 24, true]);
  const scan = path.join(folder, 'scan.dpx');
  execFileSync('ffmpeg', ['-v', 'error', '-i', photo, scan]);
  expect(Buffer.from(await (await ask(scan, '?photo=&width=32')).arrayBuffer()).includes('gAMA')).toBe(false);
  // Cut where the scan begins: the headers are whole, but there is no picture data.
  writeFileSync(damaged, bytes.subarray(0, bytes.indexOf(Buffer.from([0xff, 0xda]))));
  const started = vi.spyOn(programs, 'runProgram');
  const tries = async () => (await ask(damaged, '?photo=&width=32')).status;
  started.mockRejectedValueOnce(new MessageError(markMessage('{program} ended unexpectedly'), { program: 'ffmpeg' }));
  // Three questions, two runs: the unexpected end isn't remembered, the failure of the file itself
  // is, and the third question is answered from it.
  expect([await tries(), await tries(), await tries(), started.mock.calls.length]).toEqual([503, 422, 422, 2]);
});

test('FFmpeg isn\'t started again for what failed, until the file changes or is given another try', async () => {
  const broken = path.join(folder, 'broken.mov');
  // Kept whole, since the damaged file is filled from a copy; these bytes repair it below.
  const bytes = readFileSync(film);
  // The pictures are gone, what tells of them is whole.
  writeFileSync(broken, Buffer.from(bytes).fill(0, bytes.indexOf('mdat') + 4, bytes.indexOf('moov') - 4));
  const started = vi.spyOn(programs, 'startProgram');
  const tries = async (question: string) => {
    started.mockClear();
    return [(await ask(broken, `?frame=3&run=b&${SIZE}${question}`)).status, started.mock.calls.length];
  };
  // A missing attempt counts as 0. The same question again starts nothing, a new attempt number
  // allows one more start, and its failure is remembered in turn.
  expect([await tries(''), await tries(''), await tries('&attempt=1'), await tries('&attempt=1')]).toEqual([[422, 1], [422, 0], [422, 1], [422, 0]]);
  // The repaired file is as long as the broken one, so its size alone couldn't show the change.
  writeFileSync(broken, bytes);
  expect(await tries('')).toEqual([200, 1]);
});
