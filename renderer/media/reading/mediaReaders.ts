import { openMediaUrl } from '../../bridge/files';
import type { MediaReader } from './mediaReader';
import { forgetSounds } from './soundService';

const readers = new Map<string, Promise<MediaReader>>();

/** The code for all kinds of files is large, and no screen waits for it. */
export async function openReader(path: string): Promise<MediaReader> {
  const [url, { MediaReader }] = await Promise.all([openMediaUrl(path), import('./mediaReader')]);
  return MediaReader.open(url);
}

/** Lets every file be opened anew. Whoever reads one comes to an end, after which it closes by itself: a picture in the making would never come. */
export function forgetReaders(): void {
  forgetSounds();
  readers.clear();
}

/** The reader of a file, kept for as long as the window is open. One that couldn't be opened is tried anew. */
export function mediaReaderFor(path: string): Promise<MediaReader> {
  const known = readers.get(path);
  if (known) return known;
  const opening = openReader(path);
  readers.set(path, opening);
  opening.catch(() => { if (readers.get(path) === opening) readers.delete(path); });
  return opening;
}
