import type { EffectInstance } from '../../../src/core/model/effects';
import type { AdjustmentPass, FrameGraph } from '../../../src/core/model/frameGraph';
import { sidesOf } from '../../model/frameGraph/sides';

/** The effects that the processor draws. */
export const SOFTWARE_EFFECTS = [
  'motion', 'opacity', 'transform', 'crop', 'horizontal-flip', 'vertical-flip', 'brightness-contrast',
  'black-and-white', 'gamma-correction', 'levels', 'posterize', 'threshold', 'solarize', 'mosaic', 'gaussian-blur',
  'sharpen', 'tint', 'color-balance-rgb', 'ruzudod', 'alpha-adjust', 'edge-feather', 'replicate', 'channel-mixer',
  'color-key', 'luma-key', 'find-edges', 'time-remapping', 'proc-amp',
] as const;

export type SoftwareEffect = (typeof SOFTWARE_EFFECTS)[number];

export const isSoftwareEffect = (effectId: string): effectId is SoftwareEffect =>
  (SOFTWARE_EFFECTS as readonly string[]).includes(effectId);

/**
 * Whether the effect can be drawn as it is set. Masks can't: drawn without its mask, what hides a background would hide
 * the whole clip.
 */
export const isDrawnInSoftware = ({ effectId, masks }: EffectInstance): boolean =>
  isSoftwareEffect(effectId) && !masks?.length;

/** Its work is done when the frame graph holds the source's frames. */
const needsNoDrawing = (effectId: string) => effectId === 'posterize-time';

/** Whether people see what an effect does when the processor draws. */
export const isSeenInSoftware = (effectId: string): boolean => isSoftwareEffect(effectId) || needsNoDrawing(effectId);

const missing = (effects: readonly EffectInstance[]): string[] =>
  effects.filter((effect) => !isDrawnInSoftware(effect) && !needsNoDrawing(effect.effectId)).map(({ effectId }) => effectId);

/** The effects that a graph is drawn with, each list with the time at which it is read: those of sequences inside it, too. */
export const effectPasses = (graph: FrameGraph): Pick<AdjustmentPass, 'effects' | 'clipTime'>[] => graph.layers.flatMap((layer) => [
  ...sidesOf(layer).flatMap((side) => [...side.source.nested ? effectPasses(side.source.nested) : [], side]),
  ...layer.adjustments,
]);

/** The effects that a picture drawn by the processor lacks: each id once, in the order met. */
export const unsupportedSoftwareEffects = (graph: FrameGraph): string[] =>
  [...new Set(effectPasses(graph).flatMap(({ effects }) => missing(effects)))];
