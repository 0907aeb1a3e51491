import { t } from '../../../packages/app-core/i18n/translator';
import type { CubeLut } from '../../../src/core/color/cubeLut';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { DecodedFrame, FrameGraph, FrameSource } from '../../../src/core/model/frameGraph';
import { drawnSides } from '../../model/frameGraph/sides';
import type { CarriedPicture } from './carriedPicture';
import { carried, closeAll } from './carriedPicture';
import type { DrawnPixels } from './laid';
import type { DisplayOptions } from './renderFrame';
import type { SoftwareAnswer, SoftwareJob } from './software.worker';

/** Like `FrameProvider`, but it may also answer later. One that fails ends the drawing with its error. */
export type PictureProvider = (source: FrameSource) => DecodedFrame | undefined | Promise<DecodedFrame | undefined>;

const isFetched = ({ nested, generator }: FrameSource) => !nested && (!generator || generator === 'graphic');

/** The pictures of a graph, by its sources. */
async function carriedPictures(graph: FrameGraph, pictureFor: PictureProvider): Promise<Map<FrameSource, CarriedPicture>> {
  const pictures = new Map<FrameSource, CarriedPicture>();
  const sources = new Set(drawnSides(graph).map(({ side }) => side.source).filter(isFetched));
  const asked = await Promise.allSettled(Array.from(sources, async (source) => {
    const picture = await pictureFor(source);
    if (picture) pictures.set(source, carried(picture));
  }));
  const failure = asked.find((each) => each.status === 'rejected');
  if (!failure) return pictures;
  closeAll(pictures);
  throw failure.reason;
}

/** Draws frame graphs with the processor alone, in a worker of its own. */
export class SoftwareRenderer {
  private readonly worker = new Worker(new URL('./software.worker.ts', import.meta.url), { type: 'module' });
  private readonly waiting = new Set<(error: Error) => void>();
  private failure?: Error;

  constructor() {
    this.worker.onerror = () => this.fail(t('The software renderer stopped. Start the program again.'));
  }

  /** The graph's picture at its size: red, green, blue and alpha in bytes, not multiplied by alpha, rows from the top. */
  async render(graph: FrameGraph, pictureFor: PictureProvider, options: DisplayOptions): Promise<DrawnPixels> {
    const pictures = await carriedPictures(graph, pictureFor);
    try {
      return await this.ask({ graph, pictures, options }, Array.from(pictures.values(), ({ frame }) => frame));
    } finally {
      closeAll(pictures);
    }
  }

  /** What a grade does to colours, as a table for other programs. It holds what `applyRuzudodSoftware` draws. */
  lookLut(grade: EffectInstance, title: string, workingColorSpace?: string): Promise<CubeLut> {
    return this.ask({ grade, title, workingColorSpace });
  }

  dispose(): void {
    this.worker.terminate();
    this.fail('The software renderer was closed.');
  }

  private fail(message: string): void {
    this.failure = new Error(message);
    for (const reject of this.waiting) reject(this.failure);
    this.waiting.clear();
  }

  private async ask<Done extends DrawnPixels | CubeLut>(job: SoftwareJob, handedOver: Transferable[] = []): Promise<Done> {
    if (this.failure) throw this.failure;
    const { port1, port2 } = new MessageChannel();
    return new Promise((resolve, reject) => {
      this.waiting.add(reject);
      port1.onmessage = ({ data }: MessageEvent<SoftwareAnswer>) => {
        this.waiting.delete(reject);
        port1.close();
        if ('error' in data) reject(new Error(data.error));
        else resolve(data.done as Done);
      };
      this.worker.postMessage(job, [port2, ...handedOver]);
    });
  }
}
