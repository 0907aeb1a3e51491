import type { MediaInfo } from '../../../../src/core/model/media';
import { WorkQueue } from '../../../media/strips/workQueue';
import { host } from '../../core/host/hostAdapter';
import { getState } from '../../core/store/store';

/** Seconds of film in each copy, and how long before its end the next one is made. */
const PIECE = 30;
const AHEAD = 20;
/** A film with no more pixels is read itself. */
const SMALL = 640 * 360;

/** A film small enough to be decoded beside many others. */
export interface SmallFilm {
  path: string;
  /** Seconds of the original at which it begins. */
  start: number;
}

/** Made one at a time, what somebody looks at first. Paths are few letters: they may all stay. */
const copies = new WorkQueue<string>(1, { bytes: Infinity, sizeOf: ({ length }) => length });

/** Has files looked at again that may have changed. Copies of those that haven't are found where they are. */
export const forgetCameraCopies = (): void => copies.clear();

async function makeCopy({ path }: MediaInfo, start: number): Promise<string> {
  const { cacheLocation } = getState().prefs.mediaCache;
  const file = `${cacheLocation}/Cameras/${await host.media.stamp(path)}-${start}.mp4`;
  if (await host.media.exists(file)) return file;
  const trim = { startSeconds: start, durationSeconds: PIECE + 1 };
  return host.media.transcode(path, file, { format: 'h264', width: 320, height: 180, targetBitrateMbps: 0.4 }, trim);
}

function copyOf(media: MediaInfo, start: number): string | null | undefined {
  const key = `${media.path} ${start}`;
  const known = copies.known(key);
  if (known === undefined) void copies.ask(key, () => makeCopy(media, start));
  return known;
}

/**
 * A small copy of a film around a moment, if there is one by now. Nine cameras can't be decoded at their full size in time;
 * their copies are made in the background, piece by piece, for as long as somebody asks.
 */
export function smallFilmAt(media: MediaInfo, seconds: number): SmallFilm | undefined {
  const { video, durationSeconds } = media;
  if (!video || video.width * video.height <= SMALL) return { path: media.path, start: 0 };
  const start = Math.floor(seconds / PIECE) * PIECE;
  const path = copyOf(media, start);
  if (path && seconds > start + PIECE - AHEAD && start + PIECE < durationSeconds) copyOf(media, start + PIECE);
  return path ? { path, start } : undefined;
}
