import { t } from '../../../packages/app-core/i18n/translator';
import type { Keyframe } from '../../../src/core/model/animation';
import type { Mask, MaskKind } from '../../../src/core/model/effects';
import { newId } from '../../../src/core/model/ids';
import { interpolateKeyframes } from '../../../src/core/model/keyframes';

type Point = [x: number, y: number];

const FREEHAND: Point[] = [[0.4, 0.35], [0.6, 0.35], [0.65, 0.6], [0.5, 0.7], [0.35, 0.6]];
const BOX: Point[] = [[0.35, 0.3], [0.65, 0.7]];

function maskName(kind: MaskKind): string {
  if (kind === 'ellipse') return t('Ellipse mask');
  return kind === 'rectangle' ? t('Rectangle mask') : t('Freehand mask');
}

export function createMask(kind: MaskKind, points?: Point[]): Mask {
  const shape = points ?? (kind === 'bezier' ? FREEHAND : BOX).map(([x, y]): Point => [x, y]);
  return {
    id: newId('mask'), name: maskName(kind), kind, points: shape,
    feather: 10, opacity: 100, expansion: 0, inverted: false,
  };
}

/** How far tracking has moved the mask at a time in frames from the clip's start, in fractions of the layer. */
export function maskOffsetAt(mask: Pick<Mask, 'keyframes'>, clipTime: number): Point {
  const [dx = 0, dy = 0] = interpolateKeyframes(mask.keyframes?.offset ?? [], clipTime) ?? [];
  return [dx, dy];
}

export function maskPointsAt(mask: Pick<Mask, 'keyframes' | 'points'>, clipTime: number): Point[] {
  const [dx, dy] = maskOffsetAt(mask, clipTime);
  return mask.points.map(([x, y]) => [x + dx, y + dy]);
}

const holds = ({ interpolation }: Keyframe): boolean => interpolation === 'hold';

/**
 * What changes of a mask that a hand moves at a time. Each stretch in which it follows something moves by itself, and between them it
 * stands where it was put, as behind a cut to another camera.
 */
export function movedMask({ points, keyframes }: Pick<Mask, 'keyframes' | 'points'>, clipTime: number, [x, y]: Point): Partial<Mask> {
  const way = keyframes?.offset ?? [];
  const moved = ([left = 0, top = 0]: readonly number[]): Point => [left + x, top + y];
  const first = way.findLastIndex((key) => holds(key) && key.time < clipTime) + 1;
  const last = way.findIndex((key) => holds(key) && key.time >= clipTime);
  const stretch = way.slice(first, last < 0 ? undefined : last + 1);
  const isFollowing = stretch.length > 0 && stretch[0]!.time <= clipTime && clipTime <= stretch.at(-1)!.time;
  if (way.length === 0 || (isFollowing && stretch.length === way.length)) return { points: points.map(moved) };

  const shifted = stretch.map((key) => ({ ...key, value: moved(key.value) }));
  if (isFollowing) return { keyframes: { offset: [...way.slice(0, first), ...shifted, ...way.slice(first + stretch.length)] } };
  const before = way.filter(({ time }) => time < clipTime);
  const held = before.splice(-1).map((key) => ({ ...key, interpolation: 'hold' as const }));
  const here = { time: clipTime, value: moved(maskOffsetAt({ keyframes }, clipTime)), interpolation: 'hold' as const };
  return { keyframes: { offset: [...before, ...held, here, ...way.slice(before.length + held.length)] } };
}
