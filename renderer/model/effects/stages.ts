import { effectById } from '../../../src/core/catalogue/effectRegistry';
import { nodeParamKey } from '../../../src/core/catalogue/gradeParams';
import { graphOf } from '../../../src/core/catalogue/nodeGraph';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalBoolParam, evalNumberParam } from '../../../src/core/model/keyframes';
import { isTextEffect } from './effects';

/**
 * Effects that are measured on the source picture act before it is placed, in this order: background mattes, the
 * stabiliser's correction, the simple editor's crop. Every other effect acts on the frame, where it stands.
 */
export function sourceRank({ effectId, masks, params }: EffectInstance): number | undefined {
  if (masks?.some(({ kind }) => kind === 'matte')) return 0;
  if (effectId === 'warp-stabilizer') return 1;
  return effectId === 'crop' && evalBoolParam(params.movriCrop) ? 2 : undefined;
}

export const actsOnSource = (effect: EffectInstance): boolean => sourceRank(effect) !== undefined;

export const isFlip = ({ effectId }: EffectInstance): boolean => effectId.endsWith('-flip');

/**
 * Whether an effect may act after a motion that follows it, on a frame that is moved along: the picture then keeps its detail, and what it
 * has outside the frame. It must read its picture near each place alone, and no other one.
 */
export function isCarriable({ effectId, masks }: EffectInstance): boolean {
  const { geometric, temporal } = effectById(effectId) ?? {};
  if (temporal || effectId === 'track-matte-key' || effectId.startsWith('vr-')) return false;
  return !geometric || (effectId === 'mosaic' && !!masks?.length);
}

const KEEPING_SHAPE: ReadonlySet<string> = new Set(['opacity', 'ruzudod', 'node-grade']);

/** Whether an effect leaves the picture's shape and transparency as they are. */
export const keepsShape = ({ effectId }: EffectInstance): boolean => KEEPING_SHAPE.has(effectId);

/**
 * Effects that shade a picture's outline, or let it glow. Around one that fills the frame nothing of them is seen: they have to act on it
 * once it is smaller.
 */
const AROUND_PICTURE: ReadonlySet<string> = new Set(['drop-shadow', 'radial-shadow', 'bevel-alpha', 'alpha-glow']);

/** Whether an effect has to act on the picture as it lies in the frame. */
export const isAroundPicture = ({ effectId, masks }: EffectInstance): boolean => AROUND_PICTURE.has(effectId) && !masks?.length;

/** Effects that cut or project the frame as it lies, by settings that are mere numbers. */
const BY_NUMBERS: ReadonlySet<string> = new Set(['rounded-crop', 'roughen-edges', 'vr-projection', 'vr-plane-to-sphere', 'vr-rotate-sphere']);

/** The nodes of a grade that are limited to a place. */
export const windowNodes = (effect: EffectInstance): string[] => (effect.effectId !== 'node-grade' ? []
  : graphOf(effect).nodes.map(({ id }) => id).filter((id) => evalNumberParam(effect.params[nodeParamKey(id, 'wShape')]) > 0.5));

/** Whether an effect belongs to places of the picture. A motion takes along what it does there, such as the blur over a face. */
export function isOnPicture(effect: EffectInstance): boolean {
  const { effectId, masks } = effect;
  // Texts have to be read, also where the picture is enlarged.
  if (effectId === 'motion' || isTextEffect(effect) || actsOnSource(effect)) return false;
  if (masks?.length || windowNodes(effect).length > 0) return true;
  const { geometric = false, params = [] } = effectById(effectId) ?? {};
  return !AROUND_PICTURE.has(effectId) && (geometric || BY_NUMBERS.has(effectId) || params.some(({ type }) => type === 'point'));
}

/**
 * Whether a motion has to act before an effect of a clip, whose picture may reach beyond the frame or have a blurred copy behind it: the
 * effect would cut off what lies outside, and let the copy move along.
 */
export function needsFrame(effect: EffectInstance, { frameScaling }: Clip): boolean {
  const isMore = frameScaling === 'none' || frameScaling === 'fill-frame' || frameScaling === 'fit-blur';
  return isMore && !isFlip(effect) && (BY_NUMBERS.has(effect.effectId) || !isCarriable(effect));
}
