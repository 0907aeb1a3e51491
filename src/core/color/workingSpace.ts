import type { WorkingColorSpace } from '../model/sequence';

export type LumaWeights = readonly [red: number, green: number, blue: number];

/** Luma weights by working colour space. */
export const LUMA_COEFFICIENTS: Readonly<Record<WorkingColorSpace, LumaWeights>> = {
  rec709: [0.2126, 0.7152, 0.0722],
  rec601: [0.299, 0.587, 0.114],
  rec2020: [0.2627, 0.678, 0.0593],
  linear: [0.2126, 0.7152, 0.0722],
};

/**
 * The colours that films have. The window draws all pictures in those of Rec. 709, whatever space a sequence works in: players would show
 * others than the monitors if a film said that they are wider, or linear.
 */
export const drawnSpace = (space?: WorkingColorSpace): WorkingColorSpace => (space === 'rec601' ? space : 'rec709');

/** An unknown or missing space counts as Rec.709. */
export function lumaWeights(space = 'rec709'): LumaWeights {
  const known = Object.hasOwn(LUMA_COEFFICIENTS, space) ? space as WorkingColorSpace : 'rec709';
  return LUMA_COEFFICIENTS[known];
}
