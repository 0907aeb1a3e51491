import type { EffectInstance } from '../../../src/core/model/effects';
import type { DecodedFrame, FrameGraph, FrameLayer, FrameSource } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import type { GpuCompositor, RenderOptions } from '../compositor';

export type Rgba = readonly [red: number, green: number, blue: number, alpha: number];

/** A picture from a function of the pixel, in bytes. */
export function picture(width: number, height: number, colorAt: (x: number, y: number) => Rgba): DecodedFrame {
  const data = new Uint8Array(width * height * 4);
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) data.set(colorAt(x, y), (y * width + x) * 4);
  return { data, width, height, at: 0 };
}

export const plain = (width: number, height: number, color: Rgba): DecodedFrame => picture(width, height, () => color);

export const effect = (
  effectId: string, params: EffectInstance['params'] = {}, fields: Partial<EffectInstance> = {},
): EffectInstance =>
  ({ id: `fx-${effectId}`, effectId, name: effectId, enabled: true, params, ...fields });

/** A layer that shows the picture named by its item. */
export function layer(itemId: string, fields: Partial<FrameLayer> = {}): FrameLayer {
  const source: FrameSource = { itemId, sourceFrame: 0, path: itemId };
  return {
    clipId: `clip-${itemId}`, trackId: `track-${itemId}`, trackIndex: 0, source, effects: [], adjustmentEffects: [],
    adjustments: [], opacity: 1, blendMode: 'normal', clipTime: 0, enabled: true, ...fields,
  };
}

export function graph(
  width: number, height: number, drawn: FrameLayer[], fields: Partial<FrameGraph> = {},
): FrameGraph {
  const layers = drawn.map((each, trackIndex) => ({ ...each, trackIndex }));
  return { frame: 0, width, height, scale: 1, layers, captions: [], empty: false, ...fields };
}

export const options = (
  pictures: Record<string, DecodedFrame>, fields: Partial<RenderOptions> = {},
): RenderOptions => ({
  project: { items: {}, sequences: {}, captionStyles: {} } as unknown as Project,
  frameFor: ({ itemId }) => pictures[itemId],
  background: 'black',
  ...fields,
});

/** Draws and answers the bytes of a pixel counted from the top left. Fails when drawing did. */
export function drawn(
  compositor: GpuCompositor, frame: FrameGraph, how: RenderOptions,
): (x: number, y: number) => number[] {
  compositor.render(frame, how);
  if (compositor.lastError !== null) throw new Error(compositor.lastError);
  const pixels = compositor.readPixels();
  return (x, y) => Array.from(pixels.subarray((y * frame.width + x) * 4, (y * frame.width + x) * 4 + 4));
}
