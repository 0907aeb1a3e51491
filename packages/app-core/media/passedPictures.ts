import type { PictureSource } from './pictureSource';

type Picture = Promise<Buffer<ArrayBuffer>>;

/** Where somebody reads a film. An export has several such places in one clip. */
interface Place {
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
/** Places that are remembered, and for how many milliseconds after a picture was last asked for. */
const MOST_PLACES = 6;
const IDLE_MS = 5000;

/**
 * FFmpeg runs forwards. For a clip that plays backwards it begins some frames earlier, and the pictures that it passes are kept for
 * the questions that come next, whichever decoder gets them.
 */
class PassedPictures {
  /** The last that was asked for comes first. */
  private places: Place[] = [];
  private forgetting: ReturnType<typeof setTimeout> | undefined;

  /** The picture of a frame, if it is kept. Else, whoever goes backwards gets the frames that are to be decoded with it. */
  ask(source: PictureSource, key: string, frame: number, bytes: number): { picture?: Picture; stretch?: Stretch } {
    const place = this.placeOf(source, key, frame) ?? { source, key, last: -1, first: -1, pictures: new Map() };
    this.places = [place, ...this.places.filter((other) => other !== place)].slice(0, MOST_PLACES);
    clearTimeout(this.forgetting);
    this.forgetting = setTimeout(() => { this.places = []; }, IDLE_MS).unref();
    // Several decoders may be asked at once, the lowest frame first.
    const isBefore = (other: number) => other > frame && other - frame <= STEP;
    const to = isBefore(place.first) ? place.first : frame + 1;
    const isGoingBack = isBefore(place.first) || isBefore(place.last);
    place.last = frame;
    const picture = place.pictures.get(frame);
    place.pictures.delete(frame);
    return picture || !isGoingBack ? { picture } : { stretch: { from: Math.max(0, frame - Math.min(MOST, Math.floor(MOST_BYTES / bytes))), to } };
  }

  /** Keeps the pictures of a stretch, in place of those before, for whoever asked for a frame of it. */
  keep(source: PictureSource, key: string, frame: number, first: number, pictures: Map<number, Picture>): void {
    // Their decoder may be needed elsewhere: whoever asks for them then has them decoded anew.
    for (const picture of pictures.values()) picture.catch(() => undefined);
    const place = this.placeOf(source, key, frame);
    if (place) Object.assign(place, { first, pictures });
  }

  private placeOf(source: PictureSource, key: string, frame: number): Place | undefined {
    return this.places.find((place) => place.source === source && place.key === key && Math.abs(place.last - frame) <= MOST);
  }
}

export const passedPictures = new PassedPictures();
