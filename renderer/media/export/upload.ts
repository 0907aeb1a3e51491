import type { Upload } from './upload.worker';

let worker: Worker | undefined;

/**
 * Sends bytes, or the planes of a picture, to the main process, which waits for them under this name. A thread of its own does
 * it: the window would stand still for each picture. Frames are given away.
 */
export function upload(name: string, content: Upload['content']): void {
  worker ??= new Worker(new URL('./upload.worker.ts', import.meta.url), { type: 'module' });
  worker.postMessage({ name, content } satisfies Upload, content instanceof VideoFrame ? [content] : []);
}
