/*
 * Draws a shape layer with the origin moved to the top left corner of its box: first the
 * background, then the fill with its shadow, then the enabled strokes in their order. Shadow, fill
 * and strokes all take their outline from one tracing function, which begins a new path on each
 * call, so no step relies on a path left by another.
 */
import type { GraphicDrawItem } from '../../model/titles/layout';
import { titleScale } from '../../../src/core/model/titleScale';
import type { Context } from './canvas';
import { applyFill, castShadow, drawBackground, radians, rotateAbout, withShadow } from './canvas';
import { tracePathData } from './pathData';

/** Draws a rectangle, an ellipse, a polygon or a path on a frame of this size. */
export function drawShapeLayer(context: Context, item: GraphicDrawItem, frameWidth: number, frameHeight: number): void {
  const scale = titleScale(frameWidth, frameHeight);
  const box = { x: 0, y: 0, w: Math.max(1, item.width * frameWidth), h: Math.max(1, item.height * frameHeight) };
  const { appearance, opacity } = item;
  const trace = () => traceShape(context, item, box.w, box.h, scale);
  context.save();
  context.translate(item.x * frameWidth, item.y * frameHeight);
  rotateAbout(context, box, item.rotation);
  context.globalAlpha = opacity;
  drawBackground(context, appearance, box, scale, opacity);
  if (appearance.fillEnabled) {
    // A shadow larger than the shape is cast separately, from an outline that is filled and also
    // stroked 2 × grow wide, which adds grow on each side. The fill then gets a copy of the
    // appearance with the shadow off, or it would cast a second one.
    const grows = appearance.shadowEnabled && appearance.shadowSize > 0;
    if (grows) {
      castShadow(context, appearance, scale, box, (shadow, grow) => {
        traceShape(shadow, item, box.w, box.h, scale);
        shadow.fill();
        shadow.lineWidth = 2 * grow;
        shadow.lineJoin = 'round';
        shadow.stroke();
      });
    }
    applyFill(context, appearance, box);
    withShadow(context, grows ? { ...appearance, shadowEnabled: false } : appearance, scale, () => {
      trace();
      context.fill();
    });
  }
  for (const { enabled, width, color, alignment } of appearance.strokes) {
    if (!enabled || width <= 0) continue;
    // Restoring after each stroke lifts its clip, which would otherwise cut a centred stroke that
    // follows.
    context.save();
    trace();
    // The band lies inside the shape: half of a line twice as wide.
    if (alignment !== 'center') context.clip();
    context.strokeStyle = color;
    context.lineWidth = width * scale * (alignment === 'center' ? 1 : 2);
    context.stroke();
    context.restore();
  }
  context.restore();
}

function traceShape(context: Context, item: GraphicDrawItem, width: number, height: number, scale: number): void {
  context.beginPath();
  if (item.kind === 'ellipse') {
    context.ellipse(width / 2, height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI);
  } else if (item.kind === 'polygon') {
    const corners = Math.max(3, item.polygonSides ?? 5);
    for (let i = 0; i < corners; i++) {
      // The first corner is at the top: -90° gives the point (width / 2, 0).
      const angle = radians((i / corners) * 360 - 90);
      context.lineTo((width / 2) * (1 + Math.cos(angle)), (height / 2) * (1 + Math.sin(angle)));
    }
    context.closePath();
  } else if (item.kind === 'path') {
    tracePathData(context, item.pathData ?? '', width / 100, height / 100);
  } else {
    // The radius stops at half the shorter side: 30 on a box of 100 × 40 becomes 20.
    context.roundRect(0, 0, width, height, Math.min((item.cornerRadius ?? 0) * scale, width / 2, height / 2));
  }
}
