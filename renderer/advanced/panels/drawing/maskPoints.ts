type Point = [x: number, y: number];

/** Fewer don't enclose anything. */
const LEAST_POINTS = 3;

/** Nothing where too few would be left. */
export const withoutPoint = (points: readonly Point[], at: number): Point[] | undefined =>
  (points.length > LEAST_POINTS ? points.filter((_, i) => i !== at) : undefined);

/** The outline with a new point on the side whose middle is nearest to it. */
export function withPointAt(points: readonly Point[], [x, y]: Point): Point[] {
  const distances = points.map((from, i) => {
    const to = points[(i + 1) % points.length]!;
    return Math.hypot((from[0] + to[0]) / 2 - x, (from[1] + to[1]) / 2 - y);
  });
  return points.toSpliced(distances.indexOf(Math.min(...distances)) + 1, 0, [x, y]);
}
