import type { FrameScaling } from '../../src/core/model/clip';
import type { EffectInstance } from '../../src/core/model/effects';
import type { LayerSide } from '../../src/core/model/frameGraph';
import { evalBoolParam, evalNumberParam, evalPointParam } from '../../src/core/model/keyframes';
import { isOwnMotion } from '../model/simple/effects';
import type { Motion, Placement, Size } from './placement';
import { coversFrame, cropped, FILLING, isUpright, mirrored, moved, placed, within } from './placement';
import { hasOwnSize } from './sources';

/** Where a side's picture lies, and what is left to draw. */
export interface Layout {
  placement: Placement;
  /** Effects on the source, before it is placed. */
  onSource: EffectInstance[];
  /** Effects on the frame. */
  onFrame: EffectInstance[];
}

/**
 * Effects that are measured on the source picture act before it is placed, in this order: background mattes, the
 * stabiliser's correction, the simple editor's crop. Every other effect acts on the frame, where it stands.
 */
function sourceRank({ effectId, masks, params }: EffectInstance): number | undefined {
  if (masks?.some(({ kind }) => kind === 'matte')) return 0;
  if (effectId === 'warp-stabilizer') return 1;
  return effectId === 'crop' && evalBoolParam(params.movriCrop) ? 2 : undefined;
}

function stagesOf(effects: readonly EffectInstance[]): Pick<Layout, 'onSource' | 'onFrame'> {
  const drawn = effects.filter(({ effectId }) => effectId !== 'opacity');
  const ranked = (rank?: number) => drawn.filter((effect) => sourceRank(effect) === rank);
  return { onSource: [0, 1, 2].flatMap(ranked), onFrame: ranked() };
}

/** A plain crop only narrows the window through which the picture is seen. Nothing for one that has to be drawn. */
function cropWindow({ effectId, params, masks }: EffectInstance, time: number): Placement['window'] | undefined {
  const value = (id: string) => evalNumberParam(params[id], time) / 100;
  if (effectId !== 'crop' || masks?.length) return undefined;
  if (evalBoolParam(params.zoom, time) || value('edgeFeather') > 0) return undefined;
  return [value('left'), value('top'), 1 - value('right'), 1 - value('bottom')];
}

const radians = (degrees: number) => degrees * Math.PI / 180;

function motionOf({ params }: EffectInstance, time: number): Motion {
  const pair = (id: string): [number, number] => {
    const [x = 0.5, y = 0.5] = evalPointParam(params[id], time, [0.5, 0.5]);
    return [x, y];
  };
  const scale = evalNumberParam(params.scale, time, 100) / 100;
  const isUniform = evalBoolParam(params.uniformScale, time, true);
  return {
    position: pair('position'),
    anchor: pair('anchorPoint'),
    scale: [isUniform ? scale : evalNumberParam(params.scaleWidth, time, 100) / 100, scale],
    rotation: radians(evalNumberParam(params.rotation, time)),
  };
}

function correctionOf({ params }: EffectInstance, time: number): Motion {
  const scale = evalNumberParam(params.correctionScale, time, 100) / 100;
  return {
    position: [0.5 + evalNumberParam(params.offsetX, time), 0.5 + evalNumberParam(params.offsetY, time)],
    anchor: [0.5, 0.5],
    scale: [scale, scale],
    rotation: radians(evalNumberParam(params.correctionRotation, time)),
  };
}

/** The placement under an effect that only moves or mirrors the picture. Nothing for one that has to be drawn. */
function movedBy(
  effect: EffectInstance | undefined, placement: Placement, time: number, aspect: number,
): Placement | undefined {
  if (!effect || effect.masks?.length) return undefined;
  if (effect.effectId === 'horizontal-flip') return mirrored(placement, 'x');
  if (effect.effectId === 'vertical-flip') return mirrored(placement, 'y');
  const isPlain = effect.effectId === 'motion' && evalNumberParam(effect.params.antiFlicker, time) <= 0.1;
  // Framing reaches what a picture that fills the frame leaves outside; a picture in the picture is the frame's.
  const what = isOwnMotion(effect) ? 'picture' : 'frame';
  return isPlain ? moved(placement, motionOf(effect, time), aspect, what) : undefined;
}

export const isOnBackdrop = (scaling: FrameScaling | undefined, placement: Placement): boolean =>
  scaling === 'fit-blur' && !coversFrame({ ...placement, window: FILLING.window });

const aspectOf = ({ width, height }: Size) => width / Math.max(1, height);

/**
 * Where a side's picture lies in the frame, with every crop, motion, flip and correction that can be told without
 * drawing it. `size`: the source's own pixels.
 */
export function layoutOf(
  { source, effects, placement: scaling, clipTime }: LayerSide, frame: Size & { scale: number }, size: Size,
): Layout {
  const { onSource, onFrame } = stagesOf(effects);
  let placement = hasOwnSize(source) ? placed(size, frame, scaling, frame.scale) : FILLING;
  for (let crop = onSource.at(-1); crop; crop = onSource.at(-1)) {
    const window = cropWindow(crop, clipTime);
    if (!window) break;
    placement = cropped(placement, window);
    onSource.pop();
  }
  if (isOnBackdrop(scaling, placement)) return { placement, onSource, onFrame };

  while (isUpright(placement)) {
    const next = movedBy(onFrame[0], placement, clipTime, aspectOf(frame));
    if (!next) break;
    placement = next;
    onFrame.shift();
  }
  const correction = onSource.at(-1);
  if (correction?.effectId === 'warp-stabilizer' && !correction.masks?.length) {
    const corrected = moved(FILLING, correctionOf(correction, clipTime), aspectOf(size));
    // A turned picture can only be cut along its own sides.
    if (coversFrame(placement) || isUpright(corrected)) {
      placement = within(placement, corrected);
      onSource.pop();
    }
  }
  return { placement, onSource, onFrame };
}
