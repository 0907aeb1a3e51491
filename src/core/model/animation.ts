export type ParamValue = number | number[] | string | boolean;

export type Interpolation = 'linear' | 'hold' | 'bezier' | 'ease-in' | 'ease-out' | 'ease-in-out';

export interface Keyframe<V extends ParamValue = ParamValue> {
  /** Frames from the clip's start; for title layers from the graphic's start. */
  time: number;
  value: V;
  /** Shapes the segment that starts here. */
  interpolation: Interpolation;
  /** Bézier handles as [frames, value] offsets; the in handle's frames are negative. */
  inHandle?: [number, number];
  outHandle?: [number, number];
}

export interface AnimatedParam<V extends ParamValue = ParamValue> {
  animated: boolean;
  /** Used while `animated` is off or no keyframe exists. */
  value: V;
  keyframes: Keyframe<V>[];
}

/** What an instance stores for a parameter: a bare value for one that can't be animated. */
export type StoredParam = ParamValue | AnimatedParam;

export function staticParam<V extends ParamValue>(value: V): AnimatedParam<V> {
  return { animated: false, value, keyframes: [] };
}
