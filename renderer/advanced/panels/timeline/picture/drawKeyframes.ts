import type { Keyframe } from '../../../../../src/core/model/animation';
import { levelLine } from '../../../../model/effects/soundLevel';
import { boxOfLane, heightOf, keyLanesOf, keyValue } from '../keyframes/lanes';
import type { Row } from '../rows';
import type { LanesView } from './lanesView';
import type { Palette } from './palette';

/** Pixels: half of a keyframe's width, and a line's. */
const SIZE = 4.5;
const LINE = 1.25;
const DASHES = [4, 3];

interface Place { x: number; y: number }

/** How high the line through some points lies at a place. It goes on level beyond both ends. */
function lineAt(points: readonly Place[], x: number): number {
  const after = points.findIndex((point) => point.x > x);
  if (after <= 0) return points.at(after)!.y;
  const [a, b] = [points[after - 1]!, points[after]!];
  return a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x);
}

/** The values of a row's clips or of its track, as lines from keyframe to keyframe. Without at least two they rest on a dashed one. */
export function drawKeyframes(context: CanvasRenderingContext2D, palette: Palette, view: LanesView, row: Row, ratio: number): void {
  const lanes = row.kind === 'caption' ? [] : keyLanesOf(view.sequence, row);
  if (row.kind === 'caption' || !lanes.length) return;
  const [lines, resting, keys] = [new Path2D(), new Path2D(), new Path2D()];
  for (const lane of lanes) {
    const { left, top, width, height } = boxOfLane(view, row, lane);
    if (left > view.width || left + width < 0 || (lane.clip && view.lifted.has(lane.clip.id))) continue;
    const [from, to] = [Math.max(0, left), Math.min(view.width, left + width)];
    const down = (value: number) => top - view.top + heightOf(lane.view, value) * height;
    const placeOf = (key: Pick<Keyframe, 'time' | 'value'>) => ({ x: left + key.time / lane.duration * width, y: down(keyValue(key)) });
    const points = lane.keys.map(placeOf);
    if (points.length > 1) {
      const line = lane.clip && lane.view === 'volume' ? levelLine(lane.keys).map(placeOf) : points;
      // A clip that was cut has keyframes beyond its ends, over its neighbours.
      lines.moveTo(from, lineAt(line, from));
      for (const { x, y } of line) if (x > from && x <= to) lines.lineTo(x, y);
      lines.lineTo(to, lineAt(line, to));
    } else {
      resting.moveTo(from, down(lane.resting));
      resting.lineTo(to, down(lane.resting));
    }
    for (const { x, y } of points) {
      if (x < -SIZE || x > view.width + SIZE || (lane.clip && (x < left || x > left + width))) continue;
      keys.moveTo(x, y - SIZE);
      for (const [dx, dy] of [[SIZE, 0], [0, SIZE], [-SIZE, 0]] as const) keys.lineTo(x + dx, y + dy);
      keys.closePath();
    }
  }
  context.save();
  context.scale(ratio, ratio);
  context.beginPath();
  context.rect(0, row.top - view.top, view.width, row.height);
  context.clip();
  Object.assign(context, { strokeStyle: palette.token('text'), lineWidth: LINE });
  context.stroke(lines);
  context.setLineDash(DASHES);
  context.stroke(resting);
  context.setLineDash([]);
  Object.assign(context, { fillStyle: palette.token('text'), strokeStyle: palette.token('sunken'), lineWidth: 2 });
  context.stroke(keys);
  context.fill(keys);
  context.restore();
}
