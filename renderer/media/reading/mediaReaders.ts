import { openMediaUrl } from '../../bridge/files';
import { MediaReader } from './mediaReader';

const readers = new Map<string, Promise<MediaReader>>();

/** Lets every file be opened anew. */
export function forgetReaders(): void {
  for (const opening of readers.values()) opening.then((reader) => reader.dispose(), () => undefined);
  readers.clear();
}

/** The reader of a file, kept for as long as the window is open. One that couldn't be opened is tried anew. */
export function mediaReaderFor(path: string): Promise<MediaReader> {
  const known = readers.get(path);
  if (known) return known;
  const opening = openMediaUrl(path).then((url) => MediaReader.open(url));
  readers.set(path, opening);
  opening.catch(() => readers.delete(path));
  return opening;
}
