import { videoEffectById } from '../../../src/core/catalogue/effectRegistry';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { FrameGraph, FrameProvider } from '../../../src/core/model/frameGraph';
import { evalParam } from '../../../src/core/model/keyframes';

/** Built-in properties of a clip, which change nothing while they stand at their defaults. */
const PROPERTIES = new Set(['opacity', 'motion', 'time-remapping']);

function isIdle({ effectId, params, masks }: EffectInstance, time: number): boolean {
  if (!PROPERTIES.has(effectId) || masks?.length) return false;
  const definitions = videoEffectById(effectId)?.params ?? [];
  return definitions.every(({ id, default: idle }) => {
    const value = evalParam(params[id], time) ?? idle;
    return effectId === 'time-remapping' || JSON.stringify(value) === JSON.stringify(idle);
  });
}

/** Whether encoders see the same colours in a decoded frame as in a drawn one. */
function isExportable({ format, colorSpace: { matrix, primaries, transfer, fullRange } }: VideoFrame): boolean {
  return (format === 'I420' || format === 'NV12') && matrix === 'bt709' && primaries === 'bt709' && transfer === 'bt709' && fullRange === false;
}

const isUpright = (frame: VideoFrame): boolean => !(frame as { rotation?: number }).rotation && !(frame as { flip?: boolean }).flip;

/**
 * The decoded frame that a graph shows as it is: one clip at the frame's size, with nothing done to it and nothing over
 * it. Drawing it would only cost time and sharpness. Nothing for every other graph.
 */
export function plainFrame(graph: FrameGraph, frameFor: FrameProvider): VideoFrame | undefined {
  const [layer, ...others] = graph.layers;
  if (!layer || others.length > 0 || graph.captions.length > 0) return undefined;
  const { source, transition, adjustments, blendMode, opacity, effects, clipTime } = layer;
  if (transition || adjustments.length > 0 || blendMode !== 'normal' || opacity !== 1 || source.blendWith) return undefined;
  if (!effects.every((effect) => isIdle(effect, clipTime))) return undefined;
  const image = frameFor(source)?.image;
  if (!(image instanceof VideoFrame) || !isExportable(image) || !isUpright(image)) return undefined;
  const { width, height } = image.visibleRect ?? { width: 0, height: 0 };
  const isSameSize = [width, image.displayWidth, source.width].every((length) => length === graph.width)
    && [height, image.displayHeight, source.height].every((length) => length === graph.height);
  return isSameSize ? image : undefined;
}
