import type { PictureSource } from './pictureSource';

type Picture = Promise<Buffer<ArrayBuffer>>;

interface Film {
  source: PictureSource;
  /** Names the size and the rate of its pictures. */
  key: string;
  /** The frame that was asked for last. */
  last: number;
  /** The first frame that was decoded for whoever goes backwards. */
  first: number;
  pictures: Map<number, Picture>;
}

/** Frames from one up to another, which isn't among them. */
interface Stretch {
  from: number;
  to: number;
}

/** Frames by which whoever goes backwards goes at once, at most. */
const STEP = 8;
/** Pictures before a frame that are decoded with it, and the bytes that they take at most. */
const MOST = 24;
const MOST_BYTES = 64 << 20;
/** Films that are remembered, and for how many milliseconds after their last picture was asked for. */
const MOST_FILMS = 3;
const IDLE_MS = 5000;

/**
 * FFmpeg runs forwards. For a clip that plays backwards it begins some frames earlier, and the pictures that it passes are kept for
 * the questions that come next, whichever decoder gets them.
 */
class PassedPictures {
  /** The last that was asked for comes first. */
  private films: Film[] = [];
  private forgetting: ReturnType<typeof setTimeout> | undefined;

  /** The picture of a frame, if it is kept. Else, whoever goes backwards gets the frames that are to be decoded with it. */
  ask(source: PictureSource, key: string, frame: number, bytes: number): { picture?: Picture; stretch?: Stretch } {
    const film = this.films.find((other) => other.source === source && other.key === key) ?? { source, key, last: -1, first: -1, pictures: new Map() };
    this.films = [film, ...this.films.filter((other) => other !== film)].slice(0, MOST_FILMS);
    clearTimeout(this.forgetting);
    this.forgetting = setTimeout(() => { this.films = []; }, IDLE_MS).unref();
    // Several decoders may be asked at once, the lowest frame first.
    const isBefore = (other: number) => other > frame && other - frame <= STEP;
    const to = isBefore(film.first) ? film.first : frame + 1;
    const isGoingBack = isBefore(film.first) || isBefore(film.last);
    film.last = frame;
    const picture = film.pictures.get(frame);
    film.pictures.delete(frame);
    return picture || !isGoingBack ? { picture } : { stretch: { from: Math.max(0, frame - Math.min(MOST, Math.floor(MOST_BYTES / bytes))), to } };
  }

  /** Keeps the pictures of a stretch, in place of those before. */
  keep(source: PictureSource, key: string, first: number, pictures: Map<number, Picture>): void {
    // Their decoder may be needed elsewhere: whoever asks for them then has them decoded anew.
    for (const picture of pictures.values()) picture.catch(() => undefined);
    const film = this.films.find((other) => other.source === source && other.key === key);
    if (film) Object.assign(film, { first, pictures });
  }
}

export const passedPictures = new PassedPictures();
