/*
 * Creates masks with default settings and finds where their points lie at a given time. Points and
 * offsets are both fractions of the layer, so they simply add up; the rasterizer turns the sums
 * into pixels.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import type { Mask, MaskKind } from '../../../src/core/model/effects';
import { newId } from '../../../src/core/model/ids';
import { interpolateKeyframes } from '../../../src/core/model/keyframes';

type Point = [x: number, y: number];

const FREEHAND: Point[] = [[0.4, 0.35], [0.6, 0.35], [0.65, 0.6], [0.5, 0.7], [0.35, 0.6]];
/**
 * Two opposite corners, which also bound an ellipse.
 */
const BOX: Point[] = [[0.35, 0.3], [0.65, 0.7]];

function maskName(kind: MaskKind): string {
  if (kind === 'ellipse') return t('Ellipse mask');
  return kind === 'rectangle' ? t('Rectangle mask') : t('Freehand mask');
}

export function createMask(kind: MaskKind, points?: Point[]): Mask {
  // Defaults are copied point by point, since editing a mask would otherwise change the constants;
  // points passed in are kept as they are.
  const shape = points ?? (kind === 'bezier' ? FREEHAND : BOX).map(([x, y]): Point => [x, y]);
  return {
    id: newId('mask'), name: maskName(kind), kind, points: shape,
    feather: 10, opacity: 100, expansion: 0, inverted: false,
  };
}

/** How far tracking has moved the mask at a time in frames from the clip's start, in fractions of the layer. */
export function maskOffsetAt(mask: Pick<Mask, 'keyframes'>, clipTime: number): Point {
  // Without keyframes, or with an axis missing from the value, the offset is 0.
  const [dx = 0, dy = 0] = interpolateKeyframes(mask.keyframes?.offset ?? [], clipTime) ?? [];
  return [dx, dy];
}

export function maskPointsAt(mask: Pick<Mask, 'keyframes' | 'points'>, clipTime: number): Point[] {
  const [dx, dy] = maskOffsetAt(mask, clipTime);
  return mask.points.map(([x, y]) => [x + dx, y + dy]);
}
