import { pictureBytes } from '../../../../packages/app-core/media/decodeArgs';
import type { Pieces } from '../../../../packages/app-core/pages/uploads';
import type { PlanarPicture, Planes } from '../../../core/export/planes';
import { cover, dissolve, picturesInBytes } from '../../../core/export/planes';
import type { FilePictures, FileStretch } from '../../../core/host/renderRequest';
import type { DrawnFilm, ExportHooks } from './exportHooks';
import type { WantedPictures } from './runningFiles';
import { RunningFiles } from './runningFiles';

/** Pictures on their way to FFmpeg, one right behind the other. */
export interface ComingPictures {
  count: number;
  bytes: AsyncIterable<Uint8Array> | Iterable<Uint8Array>;
  /** Fails if what they were taken from is gone. */
  check?(): Promise<void>;
}

/** Answers that are asked for before the last one has come. */
const ON_THEIR_WAY = 3;

/** A promise whose failure is met when it is its turn. */
function metLater<Result>(promise: Promise<Result>): Promise<Result> {
  promise.catch(() => undefined);
  return promise;
}

/** The pictures of an export in their order: those that the window draws, and those that are put together here from files. */
export class FilmPictures {
  private readonly files: RunningFiles;
  private asked: number;
  private readonly answers: Promise<Pieces | FileStretch | null>[] = [];
  /** Those that were named before their turn, by the number of pictures before them. */
  private readonly named = new Map<number, Promise<ComingPictures>>();

  constructor(
    private readonly hooks: Pick<ExportHooks, 'renderFrame' | 'renderTitles'>, private readonly film: DrawnFilm,
    private readonly start: number, private readonly end: number, private readonly signal: AbortSignal,
  ) {
    this.files = new RunningFiles(film);
    this.asked = start;
  }

  /** Each is opened while the one before is read. Earlier, there might be many at once. */
  async* inOrder(): AsyncGenerator<ComingPictures> {
    const close = () => this.files.close();
    // A file whose disk no longer answers would be waited for.
    this.signal.addEventListener('abort', close);
    let next = metLater(this.picturesAt(0));
    try {
      for (let place = 0; place < this.end - this.start;) {
        const pictures = await next;
        this.files.closeUnwanted();
        place += pictures.count;
        next = metLater(this.picturesAt(place));
        yield pictures;
      }
    } finally {
      this.signal.removeEventListener('abort', close);
      close();
    }
  }

  private async picturesAt(place: number): Promise<ComingPictures> {
    const known = this.named.get(place);
    this.named.delete(place);
    if (known) return known;
    while (this.asked < this.end && this.answers.length < ON_THEIR_WAY) this.answers.push(metLater(this.hooks.renderFrame(this.asked++)));
    const answer = await this.answers.shift() ?? [];
    if (!('frames' in answer)) return { count: 1, bytes: answer };
    if (!answer.after) return this.open(answer);
    this.named.set(place + answer.after, metLater(this.open(answer)));
    return this.picturesAt(place);
  }

  private async open(stretch: FileStretch): Promise<ComingPictures> {
    const { frames: count, incoming, titles } = stretch;
    const [shown, above, drawn] = await Promise.all([
      this.files.want(stretch, stretch.count ?? count),
      incoming && this.files.want(incoming, incoming.count ?? count),
      titles && this.hooks.renderTitles(titles.like).then((bytes = []) => Buffer.concat(bytes)),
    ]);
    // Behind a buffer of Node's own, numbers wouldn't lie on whole words.
    const pictures = drawn ? picturesInBytes(new Uint8Array(drawn)) : [];
    const isPlain = !above && pictures.length === 0 && (stretch.count ?? count) === count;
    return {
      count,
      bytes: !isPlain ? this.mix(stretch, shown, above, pictures) : shown.pieces(),
      async check() { await Promise.all([shown.check(), above?.check()]); },
    };
  }

  /** Puts pictures together, each in the same memory: whoever takes one is done with the one before. */
  private async* mix(stretch: FileStretch, shown: WantedPictures, above: WantedPictures | undefined, titles: readonly PlanarPicture[]): AsyncGenerator<Uint8Array> {
    const { frames, incoming } = stretch;
    const size = pictureBytes(this.film);
    const planes = (): Planes => ({ ...this.film, data: new Uint8Array(Math.ceil(size / 4) * 4) });
    const [below, over, mixed] = [planes(), planes(), planes()];
    const isNew = ({ count = frames, wait = 0 }: FilePictures, frame: number) => frame === 0 || frame > wait && frame < wait + count;
    for (let i = 0; i < frames; i++) {
      await Promise.all([isNew(stretch, i) && shown.fill(below.data), incoming && isNew(incoming, i) && above!.fill(over.data)]);
      // One that stands is needed again as it is.
      const picture = isNew(stretch, i + 1) ? below : mixed;
      if (picture === mixed) mixed.data.set(below.data);
      if (incoming) dissolve(picture, over, incoming.shares[i]!);
      titles.forEach((title, at) => cover(picture, title, stretch.titles!.opacities[i]![at] ?? 1));
      yield picture.data.subarray(0, size);
    }
  }
}
