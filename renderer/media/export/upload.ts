import type { PlanarPicture } from '../../../src/core/export/planes';
import type { MixedFrame } from './mixPlanes';
import type { SentFrame, Upload } from './upload.worker';

let worker: Worker | undefined;
/** The titles of the frame sent last, which the worker has, by their numbers. */
let sentTitles = new Map<PlanarPicture, number>();
let lastTitle = 0;

function withKnownTitles({ titles, ...frames }: MixedFrame): SentFrame {
  const before = sentTitles;
  sentTitles = new Map(titles.map(({ picture }) => [picture, before.get(picture) ?? ++lastTitle]));
  return { ...frames, titles: titles.map(({ picture, opacity }) => ({ id: sentTitles.get(picture)!, opacity, ...!before.has(picture) && { picture } })) };
}

/**
 * Sends bytes, or the planes of a picture, to the main process, which waits for them under this name. A thread of its own puts
 * the picture together and sends it: the window would stand still for each. Frames are given away.
 */
export function upload(name: string, content: Uint8Array<ArrayBuffer> | MixedFrame): void {
  worker ??= new Worker(new URL('./upload.worker.ts', import.meta.url), { type: 'module' });
  if (content instanceof Uint8Array) worker.postMessage({ name, content } satisfies Upload);
  else worker.postMessage({ name, content: withKnownTitles(content) } satisfies Upload, [content.frame, ...content.incoming ? [content.incoming.frame] : []]);
}
