import type { FrameScaling } from '../../../src/core/model/clip';

export interface Size {
  width: number;
  height: number;
}

/** The pixels that something is drawn on. */
export interface FrameShape extends Size {
  /** Pixels of this frame for each pixel at full size. */
  scale: number;
  /** How wide a pixel is seen for its height; absent: as wide as high. */
  pixelAspect?: number;
}

/** How wide a frame or a picture is seen for its height. */
export const aspectOf = ({ width, height, pixelAspect = 1 }: Size & Pick<FrameShape, 'pixelAspect'>): number =>
  width * pixelAspect / Math.max(1, height);

/**
 * Where a picture lies in the frame. `x` and `y` give the place in the picture for a place in the frame, as factors of
 * the frame's x and y and an offset. All places are fractions from the top left.
 */
export interface Placement {
  x: readonly [x: number, y: number, offset: number];
  y: readonly [x: number, y: number, offset: number];
  /** The part of the picture that shows. */
  window: readonly [left: number, top: number, right: number, bottom: number];
}

const WHOLE = [0, 0, 1, 1] as const;

export const FILLING: Placement = { x: [1, 0, 0], y: [0, 1, 0], window: WHOLE };

/** Fractions that differ by less than a fiftieth of a pixel of any picture. */
const EPSILON = 1e-6;

/** The size of a picture in a frame, in fractions of the frame. `scale`: pixels of the frame for each full-size one. */
function sizeInFrame(source: Size, frame: Size, scaling: FrameScaling | undefined, scale: number): [number, number] {
  const frameAspect = frame.width / Math.max(1, frame.height);
  const sourceAspect = source.width / Math.max(1, source.height);
  if (scaling === 'none') return [source.width * scale / frame.width, source.height * scale / frame.height];
  // Frames have whole pixels. Within a thousandth, or one of them, the shapes count as the same: no hairline of background at an edge.
  const isRounded = Math.abs(frame.width / sourceAspect - frame.height) <= 1 || Math.abs(frame.height * sourceAspect - frame.width) <= 1;
  if (isRounded || Math.abs(sourceAspect - frameAspect) < 0.001) return [1, 1];
  const wider = sourceAspect > frameAspect;
  const across = sourceAspect / frameAspect;
  if (scaling === 'fill-frame') return wider ? [across, 1] : [1, 1 / across];
  return wider ? [1, 1 / across] : [across, 1];
}

/** Lies a picture in the middle of the frame, by its own size in pixels. */
export function placed(source: Size, frame: Size, scaling: FrameScaling | undefined, scale: number): Placement {
  const [width, height] = sizeInFrame(source, frame, scaling, scale);
  return { x: [1 / width, 0, 0.5 - 0.5 / width], y: [0, 1 / height, 0.5 - 0.5 / height], window: WHOLE };
}

/** Lies a part of a picture in the frame as if it were all of it, by `turn` on its side or mirrored. */
export function partPlaced(
  source: Size, part: Placement['window'], frame: FrameShape, scaling?: FrameScaling, turn = FILLING,
): Placement {
  const [left, top, right, bottom] = part;
  const [width, height] = [Math.max(0.001, right - left), Math.max(0.001, bottom - top)];
  const size = uprightSize({ width: source.width * width, height: source.height * height, placement: turn });
  const upright = within(placed(size, frame, scaling, frame.scale), turn);
  return within(upright, { x: [width, 0, left], y: [0, height, top], window: part });
}

/**
 * How an upright picture lies in one that is stored turned: by `rotation` clockwise degrees to set it upright, and then
 * mirrored.
 */
export function stored(rotation: number, isMirrored: boolean): Placement {
  const quarter = Math.round(rotation / 90) & 3;
  const [x, y] = ([
    [[1, 0, 0], [0, 1, 0]], [[0, 1, 0], [-1, 0, 1]], [[-1, 0, 1], [0, -1, 1]], [[0, -1, 1], [1, 0, 0]],
  ] as const)[quarter] ?? [FILLING.x, FILLING.y];
  const placement: Placement = { x, y, window: WHOLE };
  return isMirrored ? mirrored(placement, 'x') : placement;
}

/** The frame's picture seen in a mirror, its sides or its top and bottom exchanged. */
export function mirrored({ x, y, window }: Placement, axis: 'x' | 'y'): Placement {
  const turn = ([across, down, offset]: Placement['x']) =>
    (axis === 'x' ? [-across, down, offset + across] as const : [across, -down, offset + down] as const);
  return { x: turn(x), y: turn(y), window };
}

/** How a moved picture lies, to the nearest quarter turn. */
export function nearestTurn({ x, y }: Placement): Placement {
  const along = (factor: number) => (factor < 0 ? [-1, 1] as const : [1, 0] as const);
  const isOnSide = isTurned({ x, y, window: WHOLE });
  const [across, acrossOffset] = along(isOnSide ? x[1] : x[0]);
  const [down, downOffset] = along(isOnSide ? y[0] : y[1]);
  return isOnSide
    ? { x: [0, across, acrossOffset], y: [down, 0, downOffset], window: WHOLE }
    : { x: [across, 0, acrossOffset], y: [0, down, downOffset], window: WHOLE };
}

export const isUpright = ({ x, y }: Placement): boolean => x[1] === 0 && y[0] === 0;

/** Whether the picture lies on its side. */
export const isTurned = ({ x }: Placement): boolean => Math.abs(x[1]) > Math.abs(x[0]);

/** The size at which a picture of another one lies inside a frame, never larger than its own. */
export function insideFrame({ width, height }: Size, frame: Size): Size {
  const factor = Math.min(1, frame.width / width, frame.height / height);
  return { width: Math.max(1, Math.round(width * factor)), height: Math.max(1, Math.round(height * factor)) };
}

/** The pixels of a picture as it is seen. */
export const uprightSize = ({ width, height, placement }: Size & { placement?: Placement }): Size =>
  (placement && isTurned(placement) ? { width: height, height: width } : { width, height });

export const intersection = (a: Placement['window'], b: Placement['window']): Placement['window'] =>
  [Math.max(a[0], b[0]), Math.max(a[1], b[1]), Math.min(a[2], b[2]), Math.min(a[3], b[3])];

const at = ([across, down, offset]: Placement['x'], x: number, y: number) => across * x + down * y + offset;

/** The part of a stored picture that a window of its upright form shows. */
export function windowIn(
  { x, y, window }: Placement, [left, top, right, bottom]: Placement['window'],
): Placement['window'] {
  const [x1, x2] = [at(x, left, top), at(x, right, bottom)];
  const [y1, y2] = [at(y, left, top), at(y, right, bottom)];
  return intersection([Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)], window);
}

/**
 * Places a picture that is itself only a part, or a turned form, of a stored one. Unless the outer one covers the
 * frame, the inner one must lie along the same sides.
 */
export function within({ x, y, window }: Placement, inner: Placement): Placement {
  const through = (row: Placement['x']): Placement['x'] =>
    [row[0] * x[0] + row[1] * y[0], row[0] * x[1] + row[1] * y[1], at(row, x[2], y[2])];
  const isOpen = coversFrame({ x, y, window });
  return { x: through(inner.x), y: through(inner.y), window: isOpen ? inner.window : windowIn(inner, window) };
}

export interface Motion {
  position: readonly [x: number, y: number];
  anchor: readonly [x: number, y: number];
  /** Factors. */
  scale: readonly [x: number, y: number];
  /** Radians, clockwise. */
  rotation: number;
}

/** The part of an upright picture that lies in the frame. */
function partInFrame({ x: [across, , left], y: [, down, top], window }: Placement): Placement['window'] {
  return intersection(window, [Math.min(left, across + left), Math.min(top, down + top), Math.max(left, across + left), Math.max(top, down + top)]);
}

/** Whether some of an upright picture lies outside the frame. */
export const exceedsFrame = (placement: Placement): boolean =>
  partInFrame(placement).some((side, i) => Math.abs(side - placement.window[i]!) > EPSILON);

/**
 * Moves the picture in the frame: `placement` must lie upright. `aspect`: how wide the frame is seen for its height. What lay
 * outside the frame comes into sight, unless only the frame's own content is moved.
 */
export function moved(
  placement: Placement, { position, anchor, scale, rotation }: Motion, aspect: number, what: 'picture' | 'frame' = 'frame',
): Placement {
  const cos = Math.cos(rotation);
  const sin = Math.sin(rotation);
  const [sx, sy] = scale.map((factor) => Math.max(0.0001, factor)) as [number, number];
  // A place in the moved frame, to the place in the frame before.
  const across: [number, number] = [cos / sx, sin / sx / aspect];
  const down: [number, number] = [-sin / sy * aspect, cos / sy];
  const x0 = anchor[0] - across[0] * position[0] - across[1] * position[1];
  const y0 = anchor[1] - down[0] * position[0] - down[1] * position[1];
  const { x: [fx, , ox], y: [, fy, oy] } = placement;
  return {
    x: [across[0] * fx, across[1] * fx, x0 * fx + ox],
    y: [down[0] * fy, down[1] * fy, y0 * fy + oy],
    window: what === 'picture' ? placement.window : partInFrame(placement),
  };
}

const CORNERS = [[0, 0], [1, 0], [0, 1], [1, 1]] as const;

/** The window's sides widened without limit where they reach the frame's edge, so that no soft edge shows there. */
export function openWindow({ x, y, window }: Placement): [number, number, number, number] {
  const across = CORNERS.map(([u, v]) => x[0] * u + x[1] * v + x[2]);
  const down = CORNERS.map(([u, v]) => y[0] * u + y[1] * v + y[2]);
  return [
    Math.min(...across) >= window[0] - EPSILON ? -1e4 : window[0],
    Math.min(...down) >= window[1] - EPSILON ? -1e4 : window[1],
    Math.max(...across) <= window[2] + EPSILON ? 1e4 : window[2],
    Math.max(...down) <= window[3] + EPSILON ? 1e4 : window[3],
  ];
}

/** Whether every place in the frame shows the picture. */
export const coversFrame = (placement: Placement): boolean =>
  openWindow(placement).every((side) => Math.abs(side) >= 1e4);

/** Whether the picture's edges are the frame's. */
export const fillsFrame = ({ x, y }: Placement): boolean =>
  [x[0] - 1, x[1], x[2], y[0], y[1] - 1, y[2]].every((difference) => Math.abs(difference) < EPSILON);

/** How many of the picture's pixels lie along one pixel of the frame, across and down. */
export function density({ x, y }: Placement, picture: Size, frame: Size): [number, number] {
  return [
    picture.width * Math.hypot(x[0] / frame.width, x[1] / frame.height),
    picture.height * Math.hypot(y[0] / frame.width, y[1] / frame.height),
  ];
}

/** How many times as long what lies in a moved frame is as before. */
export const enlargement = ({ x, y }: Placement): number => 1 / Math.sqrt(Math.abs(x[0] * y[1] - x[1] * y[0]));

/** One filtered sample covers two pixels a side. Denser pictures take several, or fine detail would flicker. */
export const samplesASide = (placement: Placement, picture: Size, frame: Size): number =>
  Math.min(8, Math.max(1, Math.ceil(Math.max(...density(placement, picture, frame)) / 2 - 0.05)));

/** A place in the picture, for one in the frame. */
export const placeInPicture = ({ x, y }: Placement, [across, down]: readonly [number, number]): [x: number, y: number] =>
  [at(x, across, down), at(y, across, down)];

/** A place in the frame, for one in the picture. */
export function placeInFrame({ x, y }: Placement, [u, v]: readonly [number, number]): [x: number, y: number] {
  const determinant = x[0] * y[1] - x[1] * y[0];
  const [du, dv] = [(u - x[2]) / determinant, (v - y[2]) / determinant];
  return [du * y[1] - dv * x[1], dv * x[0] - du * y[0]];
}

/** How the frame lies in a picture that lies so in the frame. */
export function inverted(placement: Placement): Pick<Placement, 'x' | 'y'> {
  const [origin, across, down] = [placeInFrame(placement, [0, 0]), placeInFrame(placement, [1, 0]), placeInFrame(placement, [0, 1])];
  const row = (axis: 0 | 1) => [across[axis] - origin[axis], down[axis] - origin[axis], origin[axis]] as const;
  return { x: row(0), y: row(1) };
}

/** The frame's part that the picture touches: left, top, right and bottom in whole pixels. */
export function boundsInFrame(placement: Placement, frame: Size): [number, number, number, number] {
  const [left, top, right, bottom] = placement.window;
  const corners = ([[left, top], [right, top], [left, bottom], [right, bottom]] as const).map((corner) => placeInFrame(placement, corner));
  const across = corners.map(([x]) => x * frame.width);
  const down = corners.map(([, y]) => y * frame.height);
  // A pixel more on each side for soft edges.
  const clamp = (value: number, limit: number) => Math.min(limit, Math.max(0, value));
  return [
    clamp(Math.floor(Math.min(...across) - 1), frame.width),
    clamp(Math.floor(Math.min(...down) - 1), frame.height),
    clamp(Math.ceil(Math.max(...across) + 1), frame.width),
    clamp(Math.ceil(Math.max(...down) + 1), frame.height),
  ];
}
