import type { Measures } from './measures';
import { MEASURES } from './measures';

export type MeasureRequest = {
  [Kind in keyof Measures]: { kind: Kind; asked: Measures[Kind]['asked'] };
}[keyof Measures];

/** How far the work has come, 0 to 1, or how it ended. */
export type MeasureNews = { share: number } | { found: unknown } | { error: string };

const tell = (news: MeasureNews) => self.postMessage(news);

self.onmessage = async ({ data: { kind, asked } }: MessageEvent<MeasureRequest>) => {
  const measure = MEASURES[kind] as (asked: unknown, report: (share: number) => void) => unknown;
  try {
    tell({ found: await measure(asked, (share) => tell({ share })) });
  } catch (error) {
    tell({ error: error instanceof Error ? error.message : String(error) });
  }
};
