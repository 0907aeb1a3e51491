import type { SequenceSettings } from '../../../src/core/model/sequence';

/** How wide a frame is seen for its height: its pixels needn't be square. */
export const frameShape = ({ frameWidth, frameHeight, pixelAspect }: SequenceSettings): number =>
  (frameWidth * pixelAspect.num) / (frameHeight * pixelAspect.den);

/** The size of a frame in square pixels. */
export const squareSize = (settings: SequenceSettings): { width: number; height: number } =>
  ({ width: settings.frameHeight * frameShape(settings), height: settings.frameHeight });
