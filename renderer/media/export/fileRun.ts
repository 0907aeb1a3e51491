import type { FilePicture } from '../../../src/core/export/exportJob';
import type { FilePictures, FileStretch } from '../../../src/core/host/renderRequest';

/** What a frame of a film is put together from, where files have it. */
export interface FileFrame {
  shown: FilePicture;
  incoming?: FilePicture & { share: number };
  /** `look`: one text for as long as all titles look the same, whatever their opacities. */
  titles?: { look: string; opacities: readonly number[] };
}

/** Pictures of a file, one after the other. Where a clip has no more of them, its first or last one stands. */
class Followed implements FilePictures {
  readonly path: string;
  readonly start: number;
  count = 1;
  wait = 0;
  private stands = false;

  constructor({ path, frame }: FilePicture) {
    this.path = path;
    this.start = frame;
  }

  /** The place behind the last one. */
  get end(): number {
    return this.start + this.count;
  }

  isFollowedBy({ path, frame }: FilePicture): boolean {
    return path === this.path && (frame === this.end - 1 || frame === this.end && !this.stands);
  }

  add({ frame }: FilePicture): void {
    if (frame === this.end) this.count++;
    else if (this.count === 1) this.wait++;
    else this.stands = true;
  }

  get pictures(): FilePictures {
    const { path, start, count, wait } = this;
    return { path, start, count, wait };
  }
}

/** Frames of a film, one after the other, whose pictures follow each other in the same files under the same titles. */
export class FileRun {
  private readonly shown: Followed;
  private readonly incoming: Followed | undefined;
  private readonly look: string | undefined;
  private readonly shares: number[] = [];
  private readonly opacities: (readonly number[])[] = [];
  private frames = 0;

  /** `at`: the first frame's place in the film. */
  constructor(first: FileFrame, private readonly at: number) {
    this.shown = new Followed(first.shown);
    this.incoming = first.incoming && new Followed(first.incoming);
    this.look = first.titles?.look;
    this.count(first);
  }

  get length(): number {
    return this.frames;
  }

  get hasTitles(): boolean {
    return this.look !== undefined;
  }

  /** Takes the next frame, if it goes on from the last one. */
  add(frame: FileFrame): boolean {
    const { shown, incoming, look } = this;
    // Pictures of one file alone needn't be put together, which they would have to be for one that stands behind others.
    const isSame = frame.shown.frame < shown.end && shown.count > 1;
    const goesOn = shown.isFollowedBy(frame.shown) && (!isSame || incoming !== undefined) && frame.titles?.look === look
      && (incoming && frame.incoming ? incoming.isFollowedBy(frame.incoming) : incoming === frame.incoming);
    if (!goesOn) return false;
    shown.add(frame.shown);
    if (frame.incoming) incoming!.add(frame.incoming);
    this.count(frame);
    return true;
  }

  /** Whether it begins where another run ends, and goes on in a file that that one has left. */
  continues(before: FileRun | undefined): boolean {
    const { shown: { path, start }, at } = this;
    return before !== undefined && before.at + before.frames === at
      && [before.shown, before.incoming].some((left) => left?.path === path && left.end === start);
  }

  /** As it is named at a frame before it, or at its first. */
  namedAt(frame: number): FileStretch {
    const { shown, incoming, look, at, frames, shares, opacities } = this;
    return {
      ...shown.pictures, frames, after: at - frame,
      ...incoming && { incoming: { ...incoming.pictures, shares } },
      ...look !== undefined && { titles: { like: at, opacities } },
    };
  }

  private count({ incoming, titles }: FileFrame): void {
    this.frames++;
    if (incoming) this.shares.push(incoming.share);
    if (titles) this.opacities.push(titles.opacities);
  }
}
