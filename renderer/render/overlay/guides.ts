/*
 * Strokes thin lines over a picture, first the dashed margins and a centre cross if asked for,
 * then the given guides, and leaves the context's state as it was.
 */
import type { Context } from './canvas';

export interface Guide {
  orientation: 'vertical' | 'horizontal';
  /** Fraction of the frame. */
  position: number;
}

export interface GuideOptions {
  width: number;
  height: number;
  safeMargins: boolean;
  /** Percent of the frame that lies outside, both sides together. */
  actionSafePercent?: number;
  titleSafePercent?: number;
  guides?: readonly Guide[];
}

export function drawGuides(context: Context, options: GuideOptions): void {
  const { width, height, actionSafePercent = 10, titleSafePercent = 20, guides = [] } = options;
  const line = (x1: number, y1: number, x2: number, y2: number) => {
    context.beginPath();
    context.moveTo(x1, y1);
    context.lineTo(x2, y2);
    context.stroke();
  };
  context.save();
  context.lineWidth = 1;
  if (options.safeMargins) {
    context.strokeStyle = 'rgba(255, 255, 255, 0.55)';
    context.setLineDash([4, 4]);
    // The percentage covers both sides together, so half of it, as a fraction, is the inset of one
    // side: 10 gives 0.05, which on a width of 400 starts the rectangle at 20 and makes it 360
    // wide.
    for (const inset of [actionSafePercent / 200, titleSafePercent / 200]) {
      context.strokeRect(width * inset, height * inset, width * (1 - 2 * inset), height * (1 - 2 * inset));
    }
    // The dashes would otherwise carry over to the centre lines and the guides.
    context.setLineDash([]);
    context.strokeStyle = 'rgba(255, 255, 255, 0.25)';
    line(width / 2, 0, width / 2, height);
    line(0, height / 2, width, height / 2);
  }
  context.strokeStyle = 'rgba(100, 200, 255, 0.7)';
  for (const { orientation, position } of guides) {
    if (orientation === 'vertical') line(position * width, 0, position * width, height);
    else line(0, position * height, width, position * height);
  }
  context.restore();
}
