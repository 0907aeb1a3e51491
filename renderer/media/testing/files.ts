import type { Clip } from '../../../src/core/model/clip';
import { createClip } from '../../../src/core/model/clip';
import { rational } from '../../../src/core/time/rational';
import type { Film } from '../../audio/soundMixer';
import { importMedia } from '../../model/media/media';
import { newProject } from '../../model/simple/project';
import type { ExportSink } from '../export/outputFormat';
import { SourceFrameCache } from '../frames/sourceFrameCache';
import { MediaReader } from '../reading/mediaReader';

/**
 * Small films made with FFmpeg. `numbered.mp4`: 160 × 90, two seconds at 25 frames a second, a key frame every 20 frames.
 * Each frame shows its number as eight blocks, the lowest bit on the left, white for 1; left and right sound at 441 and
 * 882 Hz. `turned.mp4`: its first frames, stored on their side. `late.mkv`: its first 0.6 s, on a clock that begins at
 * 5 s. `cut.mp4`: its picture alone, in a file that lost its end. `recorded.mp4`: as the screen is recorded, cut off by a
 * full disk. `voice.webm`: its sound. `radio.m4a`: a second of a tone, copied from a stream.
 * `speech.webm`: two seconds of somebody talking. `hour.flac`: the first seconds of an hour of silence. `centre.flac`: surround sound from
 * the middle speaker alone. `clear.webm`: red, its left half transparent. `foreign.mp4`: a codec that browsers
 * don't decode. `camcorder.mp4`: its key frames but the first lean on frames before them. `fields.mp4`: made as if odd and even lines had been filmed at
 * different moments. `hdr.webm`: light beyond others' white. `old.mpg`: a film that looks like a song to the window.
 * `oblong.mp4`: 64 × 32 pixels, each seen twice as wide as high; red on the left, blue on the right.
 * `vp8.webm`: one grey frame of 720 lines. `microphones.webm`: a second of sound in two tracks, one after the other. `game.webm`: two tracks at once, in stereo.
 * `target24.mp4` and its neighbours: a coloured square of 48 pixels on a wavy way over a grey picture, at so many frames a
 * second. `target-phone.mp4`: the one with 25, of which two in three come 12 ms late.
 */
const FILES: Record<string, string> = {
  'numbered.mp4': new URL('./numbered.mp4', import.meta.url).href,
  'turned.mp4': new URL('./turned.mp4', import.meta.url).href,
  'late.mkv': new URL('./late.mkv', import.meta.url).href,
  'cut.mp4': new URL('./cut.mp4', import.meta.url).href,
  'recorded.mp4': new URL('./recorded.mp4', import.meta.url).href,
  'hour.flac': new URL('./hour.flac', import.meta.url).href,
  'centre.flac': new URL('./centre.flac', import.meta.url).href,
  'voice.webm': new URL('./voice.webm', import.meta.url).href,
  'radio.m4a': new URL('./radio.m4a', import.meta.url).href,
  'speech.webm': new URL('./speech.webm', import.meta.url).href,
  'microphones.webm': new URL('./microphones.webm', import.meta.url).href,
  'game.webm': new URL('./game.webm', import.meta.url).href,
  'clear.webm': new URL('./clear.webm', import.meta.url).href,
  'vp8.webm': new URL('./vp8.webm', import.meta.url).href,
  'hdr.webm': new URL('./hdr.webm', import.meta.url).href,
  'oblong.mp4': new URL('./oblong.mp4', import.meta.url).href,
  'old.mpg': new URL('./old.mpg', import.meta.url).href,
  'target24.mp4': new URL('./target24.mp4', import.meta.url).href,
  'target25.mp4': new URL('./target25.mp4', import.meta.url).href,
  'target50.mp4': new URL('./target50.mp4', import.meta.url).href,
  'target-phone.mp4': new URL('./target-phone.mp4', import.meta.url).href,
  'camcorder.mp4': new URL('./camcorder.mp4', import.meta.url).href,
  'fields.mp4': new URL('./fields.mp4', import.meta.url).href,
  'foreign.mp4': new URL('./foreign.mp4', import.meta.url).href,
};

/** The address of a test film by its name, wherever a path says it is. */
export async function addressOf(path: string): Promise<string> {
  const url = FILES[path.split('/').at(-1) ?? ''];
  if (!url) throw new Error(`there is no ${path}`);
  return url;
}

export const testCache = (bytes?: number): SourceFrameCache => new SourceFrameCache(addressOf, bytes);

/**
 * The address of a file in the page's own memory, which serves ranges, and what FFmpeg finds in it: without anything it
 * can't read the file.
 */
export function serveFile(file: Blob, name = 'film', info?: unknown): string {
  const { fetch } = globalThis;
  // Workers find it too.
  const url = `${URL.createObjectURL(file)}#/${name}`;
  globalThis.fetch = async (input, init) => {
    if (typeof input === 'string' && input.startsWith(`${url}?facts=`)) return info ? Response.json(info) : new Response('FFmpeg can\'t read it', { status: 422 });
    if (input === url && init?.method === 'HEAD') return new Response(null, { headers: { 'Content-Length': String(file.size) } });
    return fetch(input, init);
  };
  return url;
}

export const readFile = (file: Blob): Promise<MediaReader> => MediaReader.open(serveFile(file));

/** The number that a picture of a numbered film shows. */
export function numberOn(picture: CanvasImageSource): number {
  const context = new OffscreenCanvas(160, 90).getContext('2d')!;
  context.drawImage(picture, 0, 0, 160, 90);
  const { data } = context.getImageData(0, 45, 160, 1);
  return Array.from({ length: 8 }, (_, bit) => (data[(bit * 20 + 10) * 4]! > 127 ? 1 << bit : 0)).reduce((sum, value) => sum + value);
}

/** Red, green and blue, 0 to 255, in the middle of a picture. */
export function middleOf(picture: CanvasImageSource): number[] {
  const context = new OffscreenCanvas(3, 3).getContext('2d')!;
  context.imageSmoothingEnabled = false;
  context.drawImage(picture, 0, 0, 3, 3);
  return [...context.getImageData(1, 1, 1, 1).data].slice(0, 3);
}

/** Clips on the main lane with their sound, each named after its file, in a frame of 160 × 90 at 25 frames a second. */
export async function filmOf(cache: SourceFrameCache, ...clips: (Partial<Clip> & { name: string })[]): Promise<Film> {
  const project = newProject('Film', '16:9');
  const sequence = project.sequences[project.activeSequenceId!]!;
  Object.assign(sequence.settings, { timebase: rational(25), frameWidth: 160, frameHeight: 90 });
  await importMedia(project, clips.map(({ name }) => name), {
    readFacts: async (path) => (await cache.reader(path)).facts,
    fingerprints: async () => [],
  });
  let start = 0;
  for (const fields of clips) {
    const item = Object.values(project.items).find(({ name }) => name === fields.name)!;
    const placed = { start, duration: 50, itemId: item.id, ...fields };
    sequence.videoTracks[0]!.clips.push(createClip({ kind: 'video', ...placed }));
    sequence.audioTracks[0]!.clips.push(createClip({ kind: 'audio', ...placed }));
    start += placed.duration;
  }
  return { project, sequence };
}

/** Keeps an exported file in memory. */
export class MemorySink implements ExportSink {
  private bytes = new Uint8Array(0);

  async write(position: number, piece: Uint8Array): Promise<void> {
    if (position + piece.length > this.bytes.length) {
      const longer = new Uint8Array(position + piece.length);
      longer.set(this.bytes);
      this.bytes = longer;
    }
    this.bytes.set(piece, position);
  }

  get blob(): Blob {
    return new Blob([this.bytes]);
  }
}
