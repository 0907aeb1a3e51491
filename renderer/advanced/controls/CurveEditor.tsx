import type { CSSProperties, KeyboardEvent, PointerEvent } from 'react';
import type { CurvePoints } from '../../../src/core/color/curves';
import { IDENTITY_CURVE, pointsOf, sampleCurve } from '../../../src/core/color/curves';
import type { LiveValueProps } from '../../ui';
import { classes, useDrag, useLiveValue } from '../../ui';
import { arrowStep } from './arrowStep';
import './picking.css';
import { useTaken } from './useTaken';

export interface CurveEditorProps extends LiveValueProps<CurvePoints> {
  label: string;
  /** Pixels. */
  width?: number;
  height?: number;
  channel?: 'master' | 'red' | 'green' | 'blue' | 'hue';
  /** What a double-click restores. */
  usual?: CurvePoints;
  /** Runs straight from point to point. */
  isStraight?: boolean;
  /** Both ends are the same place, as red is in the circle of hues: they move together. */
  isRound?: boolean;
  /** What the three lines of each direction stand for, from the left and from below. */
  scale?: Readonly<Record<'across' | 'up', readonly string[]>>;
}

type Point = readonly [x: number, y: number];

const FLAT: CurvePoints = [0, 0.5, 0.5, 0.5, 1, 0.5];
const LINES = [0.25, 0.5, 0.75];
/** How near to a point a press takes it, in the unit square. */
const REACH = 0.06;
/** Points never stand above each other. */
const APART = 0.001;

/** The first and the last point stay. */
const isInner = (points: readonly Point[], index: number) => index > 0 && index < points.length - 1;
const unit = (value: number) => Math.min(1, Math.max(0, value));

function nearest(points: readonly Point[], [x, y]: Point): number {
  const distances = points.map((point) => Math.hypot(point[0] - x, point[1] - y));
  const least = Math.min(...distances);
  return least < REACH ? distances.indexOf(least) : -1;
}

/** The curve with a point elsewhere: between its neighbours, and the first and the last at their ends. */
function movePoint(points: readonly Point[], index: number, [x, y]: Point): CurvePoints {
  const [before, after] = [points[index - 1], points[index + 1]];
  const place = before && after ? Math.min(after[0] - APART, Math.max(before[0] + APART, x)) : points[index]![0];
  return points.with(index, [place, y]).flat();
}

/** The curve of a circle with a point at its other end, too. */
const closed = (curve: CurvePoints): CurvePoints => (curve.at(-2)! < 1 ? [...curve, 1, curve[1]!] : curve);

/** The end that moved takes the other one along. */
function joinEnds(curve: CurvePoints, before: CurvePoints): CurvePoints {
  const height = curve.at(-1) === before.at(-1) ? curve[1]! : curve.at(-1)!;
  return curve.with(1, height).with(-1, height);
}

/** A curve with one more point: halfway from the one at `index` to the next, or before the last. */
function splitBehind(curve: CurvePoints, index: number, isStraight = false): CurvePoints {
  const points = pointsOf(curve);
  const at = Math.min(index + 1, points.length - 1);
  const [before, after] = [points[at - 1]!, points[at]!];
  const x = (before[0] + after[0]) / 2;
  return points.toSpliced(at, 0, [x, isStraight ? (before[1] + after[1]) / 2 : sampleCurve(curve, x)]).flat();
}

/**
 * A curve in the unit square. A press adds a point or takes the one under it, Alt or Delete removes it, a double-click resets all. By
 * keyboard, arrow keys move a point and Enter adds one behind it.
 */
export function CurveEditor({
  label, width = 220, height = 150, channel = 'master', usual = channel === 'hue' ? FLAT : IDENTITY_CURVE, isStraight, isRound, scale, ...value
}: CurveEditorProps) {
  const live = useLiveValue(value);
  const follow = useDrag();
  const before = isRound ? closed(live.shown) : live.shown;
  const changed = (curve: CurvePoints) => (isRound ? joinEnds(curve, before) : curve);
  const remove = (index: number) => {
    const points = pointsOf(before);
    if (isInner(points, index)) live.commitAt(changed(points.toSpliced(index, 1).flat()));
  };
  const [taken, take] = useTaken(remove);

  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return;
    const box = event.currentTarget.getBoundingClientRect();
    const placeAt = (at: { x: number; y: number }): Point => [unit((at.x - box.x) / box.width), unit(1 - (at.y - box.y) / box.height)];
    const pressed = placeAt({ x: event.clientX, y: event.clientY });
    let points = pointsOf(before);
    let index = nearest(points, pressed);
    if (event.altKey && isInner(points, index)) {
      remove(index);
      return;
    }
    if (index < 0) {
      points = [...points, pressed].sort((a, b) => a[0] - b[0]);
      index = points.indexOf(pressed);
      live.move(changed(points.flat()));
    }
    take(index);
    follow(event, { onMove: (at) => live.move(changed(movePoint(points, index, placeAt(at)))), onEnd: (last) => (last ? live.commit() : live.drop()) });
  };

  const key = (event: KeyboardEvent, index: number) => {
    const points = pointsOf(before);
    const [x, y] = points[index]!;
    const step = arrowStep(event);
    if (step) live.commitAt(changed(movePoint(points, index, [unit(x + step.dx), unit(y - step.dy)])));
    else if (event.key === 'Delete' && isInner(points, index)) remove(index);
    else if (event.key === 'Enter') live.commitAt(splitBehind(before, index, isStraight));
    else return;
    event.preventDefault();
  };

  const drawn = isStraight ? pointsOf(live.shown) : Array.from({ length: width + 1 }, (_, x): Point => [x / width, sampleCurve(live.shown, x / width)]);
  return (
    <div className={`curve-editor is-${channel}`} style={{ '--width': `${width}px` } as CSSProperties}>
      <div onPointerDown={press} onDoubleClick={() => live.commitAt(usual)}>
        <svg viewBox={`0 0 ${width} ${height}`} role="group" aria-label={label}>
          {LINES.map((at) => <path key={at} d={`M${at * width} 0V${height}M0 ${at * height}H${width}`} />)}
          {scale?.across.map((text, index) => <text key={text} x={LINES[index]! * width - 3} y={height - 4} textAnchor="end">{text}</text>)}
          {scale?.up.map((text, index) => <text key={text} x={3} y={(1 - LINES[index]!) * height - 3}>{text}</text>)}
          <polyline points={drawn.map(([x, y]) => `${x * width},${(1 - y) * height}`).join(' ')} />
          {pointsOf(live.shown).map(([x, y], index) => (
            <circle
              key={index} className={classes(index === taken && 'is-taken')} cx={x * width} cy={(1 - y) * height} r={3.5} tabIndex={0} role="slider" aria-label={`${label}, ${Math.round(x * 100)}%`}
              aria-valuenow={Math.round(y * 100)} aria-valuemin={0} aria-valuemax={100} aria-keyshortcuts="Enter Delete" onKeyDown={(event) => key(event, index)}
            />
          ))}
        </svg>
      </div>
      <span>{label}</span>
    </div>
  );
}
