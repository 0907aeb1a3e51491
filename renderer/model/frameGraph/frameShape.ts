import type { SequenceSettings } from '../../../src/core/model/sequence';
import type { Rational } from '../../../src/core/time/rational';
import type { FrameShape } from './placement';

export type FrameSize = Pick<SequenceSettings, 'frameWidth' | 'frameHeight' | 'pixelAspect'>;

/** How wide a frame is seen for its height: its pixels needn't be square. */
export const frameShape = ({ frameWidth, frameHeight, pixelAspect }: FrameSize): number =>
  (frameWidth * pixelAspect.num) / (frameHeight * pixelAspect.den);

/** A copy that outlives the sequence. */
export const frameSize = ({ frameWidth, frameHeight, pixelAspect }: SequenceSettings): FrameSize => ({ frameWidth, frameHeight, pixelAspect: { ...pixelAspect } });

/** A frame at its full size, for whoever draws on it. */
export const fullFrame = ({ frameWidth, frameHeight, pixelAspect }: FrameSize): FrameShape =>
  ({ width: frameWidth, height: frameHeight, scale: 1, pixelAspect: pixelAspect.num / pixelAspect.den });

/** By how much a picture of such pixels grows when they become square and none may be lost: narrow ones are made as high as they are wide. */
export const squareGrowth = ({ num, den }: Rational): number => Math.max(1, den / num);

/** The size of a frame in square pixels. */
export const squareSize = (settings: SequenceSettings): { width: number; height: number } =>
  ({ width: settings.frameHeight * frameShape(settings), height: settings.frameHeight });
