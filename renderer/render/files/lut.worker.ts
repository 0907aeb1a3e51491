import type { SentFailure } from '../../../packages/app-core/i18n/messageError';
import { sentFailure } from '../../../packages/app-core/i18n/messageError';
import type { CubeLut } from '../../../src/core/color/cubeLut';
import { atlasReady, exceedsAtlas } from '../../../src/core/color/cubeLut';
import { readLookTable } from '../../../src/core/color/lookFile';

/** The table of a file, as large as it can be drawn, or what is wrong with the file. */
export type LutNews = { lut: CubeLut } | SentFailure;

async function read(file: Blob): Promise<LutNews> {
  try {
    const lut = readLookTable(await file.text());
    return { lut: exceedsAtlas(lut) ? atlasReady(lut) : lut };
  } catch (error) {
    return sentFailure(error);
  }
}

self.onmessage = async ({ data }: MessageEvent<Blob>) => self.postMessage(await read(data));
