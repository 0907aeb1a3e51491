import type { MeasureNews } from './measure.worker';
import type { Measures } from './measures';

/** How long work is followed. */
export interface Watch {
  /** Called with the share that is done, 0 to 1. */
  report?: (share: number) => void;
  /** Asked with every step. Once it answers true the work ends. */
  isStopped?: () => boolean;
}

/** Measures pictures or sound in a thread of its own, to which samples are handed over. Nothing when it was stopped. */
export async function measure<Kind extends keyof Measures>(
  kind: Kind, asked: Measures[Kind]['asked'], { report, isStopped }: Watch = {},
): Promise<Measures[Kind]['found'] | undefined> {
  const worker = new Worker(new URL('./measure.worker.ts', import.meta.url), { type: 'module' });
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<MeasureNews>) => {
        if (isStopped?.()) resolve(undefined);
        else if ('share' in data) report?.(data.share);
        else if ('error' in data) reject(new Error(data.error));
        else resolve(data.found as Measures[Kind]['found']);
      };
      worker.onerror = ({ message }) => reject(new Error(message || 'The analysis stopped.'));
      worker.postMessage({ kind, asked }, 'samples' in asked ? [asked.samples.buffer] : []);
    });
  } finally {
    worker.terminate();
  }
}
