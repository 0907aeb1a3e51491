import { onStripsDrawnAnew } from '../../../../media/strips/drawnAnew';
import { Moments } from '../../../../media/strips/moments';
import { requestThumbnail } from '../../../../media/strips/thumbnails';
import type { Queued } from '../../../../media/strips/workQueue';
import { WorkQueue } from '../../../../media/strips/workQueue';
import type { Sprite } from './pixels';

/** Which end of a clip a picture stands at: there it is whole, and fades towards the middle. "tile": one of many. */
export type StripPlace = 'head' | 'tail' | 'tile';

export interface StripRequest {
  path: string;
  seconds: number;
  /** Of the picture's pixels. */
  height: number;
  /** The colour of the clip's box, which shines through. */
  ground: string;
  /** Of the clip, 0 to 1. */
  opacity: number;
  place: StripPlace;
}

const OPACITY = 0.55;
/** Share of the width from which on it fades. */
const WHOLE = 0.7;

const queue = new WorkQueue<Sprite>(6, { bytes: 24 << 20, sizeOf: ({ colors }) => colors.byteLength });

/** After the last turn of the wheel. Milliseconds. */
const REST = 120;

/** While a hand scrolls and zooms, the nearest pictures stand in: making new ones would hold up what it sees. */
export const restStrips = (): void => queue.rest(REST);

/** All but the time, and both. */
const lookOf = ({ path, height, ground, opacity, place }: StripRequest) => `${height} ${ground} ${opacity} ${place} ${path}`;
const keyAt = (look: string, seconds: number) => `${seconds.toFixed(2)} ${look}`;
const keyOf = (request: StripRequest) => keyAt(lookOf(request), request.seconds);

const made = new Moments((look, seconds) => queue.known(keyAt(look, seconds)));

onStripsDrawnAnew(() => {
  queue.clear();
  made.clear();
});

async function spriteOf(request: StripRequest): Promise<Sprite | null> {
  const { path, seconds, height, ground, opacity, place } = request;
  const url = await requestThumbnail(path, seconds).value;
  if (url === null) return null;
  const image = new Image();
  image.src = url;
  await image.decode();
  const width = Math.max(1, Math.round(height * image.width / image.height));
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = ground;
  context.fillRect(0, 0, width, height);
  context.globalAlpha = OPACITY * opacity;
  context.drawImage(image, 0, 0, width, height);
  if (place !== 'tile') {
    const [from, to] = place === 'head' ? [width * WHOLE, width] : [width * (1 - WHOLE), 0];
    const fade = context.createLinearGradient(from, 0, to, 0);
    fade.addColorStop(0, `${ground}00`);
    fade.addColorStop(1, ground);
    context.globalAlpha = 1;
    context.fillStyle = fade;
    context.fillRect(0, 0, width, height);
  }
  made.add(lookOf(request), seconds);
  return { width, height, colors: new Uint32Array(context.getImageData(0, 0, width, height).data.buffer) };
}

/** A thumbnail as it looks in a clip's box; null for a file without pictures. */
export const requestStripSprite = (request: StripRequest): Queued<Sprite | null> => queue.ask(keyOf(request), () => spriteOf(request));

/** A thumbnail that is there already; undefined when it has to be asked for. */
export const knownStripSprite = (request: StripRequest): Sprite | null | undefined => queue.known(keyOf(request));

/** The thumbnail that stands in for one until that is there: the nearest of the same film. */
export const nearestStripSprite = (request: StripRequest): Sprite | null => made.nearest(lookOf(request), request.seconds);
