import type { CubeLut } from '../../../src/core/color/cubeLut';
import { MessageError } from '../../../packages/app-core/i18n/messageError';
import type { LutNews } from './lut.worker';

/** Colour tables by the path of their `.cube` or look file. */
const tables = new Map<string, CubeLut>();
const listeners = new Set<() => void>();

/** Tells when a table has come, perhaps for what was drawn without it, or has changed. Answers how to listen no longer. */
export function onLutFileChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Large tables have millions of numbers: a worker reads them. */
async function tableIn(file: Blob): Promise<CubeLut> {
  const worker = new Worker(new URL('./lut.worker.ts', import.meta.url), { type: 'module' });
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<LutNews>) => {
        if ('lut' in data) resolve(data.lut);
        else reject(new MessageError(data.message, data.values));
      };
      worker.onerror = ({ message }) => reject(new Error(message || 'The colour table could not be read.'));
      worker.postMessage(file);
    });
  } finally {
    worker.terminate();
  }
}

/** Reads a colour table or look file; fails with what is wrong with it. */
export async function registerLutFile(path: string, file: Blob): Promise<void> {
  tables.set(path, await tableIn(file));
  for (const listener of listeners) listener();
}

export const lutFile = (path: string): CubeLut | undefined => tables.get(path);

export const releaseLutFiles = (): void => tables.clear();
