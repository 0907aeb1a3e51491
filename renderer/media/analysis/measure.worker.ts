import type { Measures } from './measures';
import { MEASURES } from './measures';

export type MeasureRequest = {
  [Kind in keyof Measures]: { kind: Kind; asked: Measures[Kind]['asked'] };
}[keyof Measures];

/** How far the work has come, 0 to 1, or how it ended. */
export type MeasureNews = { share: number } | { found: unknown } | { error: string };

/** Milliseconds between two shares: nobody reads them with every picture, and the window would be busy with them. */
const SHARES_MS = 50;

const tell = (news: MeasureNews) => self.postMessage(news);

self.onmessage = async ({ data: { kind, asked } }: MessageEvent<MeasureRequest>) => {
  const measure = MEASURES[kind] as (asked: unknown, report: (share: number) => void) => unknown;
  let last = 0;
  const report = (share: number) => {
    const now = performance.now();
    if (now - last < SHARES_MS) return;
    last = now;
    tell({ share });
  };
  try {
    tell({ found: await measure(asked, report) });
  } catch (error) {
    tell({ error: error instanceof Error ? error.message : String(error) });
  }
};
