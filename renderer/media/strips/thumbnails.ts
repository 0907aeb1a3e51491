import { useSyncExternalStore } from 'react';
import type { ProjectItem } from '../../../src/core/model/project';
import { openMediaUrl } from '../../bridge/files';
import { kindOf } from '../../model/media/media';
import { useLoaded } from '../../ui';
import { Undecided } from '../reading/foreignFacts';
import { mediaReaderFor } from '../reading/mediaReaders';
import { decodePhoto } from '../reading/photo';
import { drawStripsAnew, useStripKey } from './drawnAnew';
import { Moments } from './moments';
import type { Queued } from './workQueue';
import { WorkQueue } from './workQueue';

const HEIGHT = 108;
const NARROWEST = 0.4;
const WIDEST = 2.4;
const QUALITY = 0.78;
/** Seconds before a file's end at which its last picture is looked for. */
const BEFORE_END = 0.05;

const watchers = new Set<() => void>();

/** Small pictures are kept as text, a byte a letter. */
const queue = new WorkQueue<string>(3, {
  bytes: 32 << 20, sizeOf: ({ length }) => length, kept: () => { for (const watcher of watchers) watcher(); },
});

/** How many times as wide as it is high a picture's thumbnail is. */
export const thumbnailShape = (width: number, height: number): number => Math.min(WIDEST, Math.max(NARROWEST, width / height));

/** A picture as a small JPEG. Very wide and very narrow ones are squeezed. */
export function drawThumbnail(
  image: CanvasImageSource, imageWidth: number, imageHeight: number, canvas = document.createElement('canvas'), height = HEIGHT,
): string {
  canvas.height = height;
  canvas.width = Math.round(height * thumbnailShape(imageWidth, imageHeight));
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', QUALITY);
}

async function photoThumbnail(path: string): Promise<string> {
  const url = await openMediaUrl(path);
  const { image: photo } = await decodePhoto(url, { resizeHeight: HEIGHT, resizeQuality: 'medium' }, { width: 0, height: HEIGHT });
  const thumbnail = drawThumbnail(photo, photo.width, photo.height);
  photo.close();
  return thumbnail;
}

async function filmThumbnail(path: string, seconds: number): Promise<string | null> {
  const reader = await mediaReaderFor(path);
  if (!reader.showsPicture) return null;
  const time = Math.min(Math.max(0, seconds), Math.max(0, reader.facts.duration - BEFORE_END));
  const frame = await reader.frameAt(time, { width: 0, height: HEIGHT });
  if (!frame) return null;
  const thumbnail = drawThumbnail(frame, frame.displayWidth, frame.displayHeight);
  frame.close();
  return thumbnail;
}

const MOVING_PHOTO = /\.gif$/i;

/** Whether the file's one picture is asked for, or the first of a moving one. */
const isPhoto = (path: string, seconds: number): boolean => kindOf(path) === 'photo' && (seconds === 0 || !MOVING_PHOTO.test(path));

const keyOf = (path: string, seconds: number): string => (isPhoto(path, seconds) ? path : `${path}@${seconds.toFixed(2)}`);

const made = new Moments((path, seconds) => queue.known(keyOf(path, seconds)));

async function make(path: string, seconds: number): Promise<string | null> {
  const picture = isPhoto(path, seconds) ? await photoThumbnail(path) : await filmThumbnail(path, seconds);
  if (picture !== null) made.add(path, seconds);
  return picture;
}

/** A file's picture at a time as the address of a small JPEG; null for one without a picture that can be decoded. */
export const requestThumbnail = (path: string, seconds: number): Queued<string | null> => queue.ask(keyOf(path, seconds), () => make(path, seconds));

export function forgetThumbnails(): void {
  queue.clear();
  made.clear();
  drawStripsAnew();
}

export const thumbnailAt = (path: string, seconds = 1): Promise<string | null> => requestThumbnail(path, seconds).value;

async function isDamaged(path: string): Promise<boolean> {
  if (await thumbnailAt(path) !== null) return false;
  // The queue doesn't tell why there is none: an FFmpeg may have been killed.
  return photoThumbnail(path).then(() => false, (error: unknown) => !(error instanceof Undecided));
}

/** The photos among items of which nothing can be seen, such as those whose download broke off. Those that wait for their copy aren't meant. */
export async function damagedPhotos(items: readonly ProjectItem[]): Promise<ProjectItem[]> {
  const photos = items.filter(({ media }) => media?.still && media.decodable !== false);
  const damaged = await Promise.all(photos.map(({ media, proxyPath }) => isDamaged(proxyPath ?? media!.path)));
  return photos.filter((_, n) => damaged[n]);
}

/** A file's picture for a component; null until it is there. Pictures that nobody looks at any more are not made. */
export const useThumbnail = (path: string | null | undefined, seconds = 1): string | null =>
  useLoaded(useStripKey(path ? `${path}@${seconds.toFixed(2)}` : null), () => requestThumbnail(path ?? '', seconds));

const watch = (watcher: () => void) => {
  watchers.add(watcher);
  return () => { watchers.delete(watcher); };
};
const watchNothing = () => () => undefined;

/** A file's picture for a component, with the nearest one of the file standing in until it is there; null without any. */
export function useNearestThumbnail(path: string | null | undefined, seconds = 1): string | null {
  const own = useThumbnail(path, seconds);
  return useSyncExternalStore(own ? watchNothing : watch, () => own ?? made.nearest(path ?? '', seconds));
}
