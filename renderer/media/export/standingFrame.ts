import type { EffectInstance } from '../../../src/core/model/effects';
import type { FrameGraph } from '../../../src/core/model/frameGraph';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import type { FramePicturesOfGraph } from '../frames/framePictures';

/** Effects that look the same at any time while their values do. */
const TIMELESS = new Set(['opacity', 'motion', 'crop', 'ruzudod', 'node-grade', 'time-remapping']);

const isStanding = ({ effectId, params, masks }: EffectInstance): boolean =>
  TIMELESS.has(effectId) && !masks?.length && !Object.values(params).some((param) => isAnimatedParam(param) && param.animated);

/**
 * All that a frame is drawn from, if none of it moves by itself: two frames of the same parts look the same. Nothing for
 * every other frame.
 */
export function standingParts({ layers }: FrameGraph, { frameFor, overlay }: FramePicturesOfGraph): unknown[] | undefined {
  const isStill = layers.every(({ transition, adjustments, source, effects }) =>
    !transition && adjustments.length === 0 && !source.nested && !source.blendWith && source.generator !== 'counting-leader' && effects.every(isStanding));
  return isStill ? [overlay, ...layers.flatMap(({ clipId, source }) => [clipId, frameFor(source)])] : undefined;
}

/** Whether two frames are drawn from the same. */
export const isSameFrame = (parts: readonly unknown[] | undefined, before: readonly unknown[] | undefined): boolean =>
  parts !== undefined && parts.length === before?.length && parts.every((part, at) => part === before[at]);

/** Keeps the last drawn frame for as long as the film stands still, as it does on photos. */
export class StandingFrame {
  private last: { parts: unknown[]; frame: Promise<VideoFrame> } | undefined;

  /** A copy of the last frame, if one of these parts looks like it. */
  like(parts: unknown[] | undefined, timing: VideoFrameInit): Promise<VideoFrame> | undefined {
    const { last } = this;
    return last && isSameFrame(parts, last.parts) ? last.frame.then((frame) => new VideoFrame(frame, timing)) : undefined;
  }

  /** Remembers a frame that is being drawn, and answers it. */
  keep(parts: unknown[] | undefined, drawing: Promise<VideoFrame>): Promise<VideoFrame> {
    this.close();
    if (!parts) return drawing;
    const frame = drawing.then((drawn) => drawn.clone());
    // Whoever asked for the drawing hears of its failure.
    frame.catch(() => undefined);
    this.last = { parts, frame };
    return drawing;
  }

  /** Copies under way are made all the same. */
  close(): void {
    this.last?.frame.then((frame) => frame.close(), () => undefined);
    this.last = undefined;
  }
}
