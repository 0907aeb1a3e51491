import type { Rational } from '../time/rational';
import type { Keyframe, StoredParam } from './animation';
import { newId } from './ids';
import type { ParamDef } from './params';
import { defaultParamValues } from './params';

/** A catalogue entry. Shared by all its instances and never changed. */
export interface EffectDef {
  id: string;
  name: string;
  /** The English category text: the grouping key, translated where it is shown. */
  category: string;
  kind: 'video' | 'audio';
  params: readonly ParamDef[];
  /** Body of the shader function `applyEffect`, with parameters written as "@id". Absent: nothing is drawn. */
  glsl?: string;
  /** How often the body runs in a row, each pass reading the one before. Absent: once. */
  passes?: number;
  /** Reads earlier frames or changes timing. */
  temporal?: boolean;
  /** Moves pixels instead of recolouring them. */
  geometric?: boolean;
  /** A built-in property of every clip. */
  intrinsic?: boolean;
  /** The processing kind by which the audio engine runs the effect. */
  dsp?: string;
  note?: string;
  measuresOnly?: boolean;
  needsAmbisonic?: boolean;
}

/** An effect placed on a clip, an item, a track, a submix or the master. */
export interface EffectInstance {
  id: string;
  effectId: string;
  name: string;
  enabled: boolean;
  params: Record<string, StoredParam>;
  /** One of the effects that every clip has: not removable, left out of presets. */
  fixed?: boolean;
  masks?: Mask[];
}

export type MaskKind = 'ellipse' | 'rectangle' | 'bezier' | 'matte';

export interface Mask {
  id: string;
  name: string;
  kind: MaskKind;
  /** Fractions of the layer, from its top left. Ellipse and rectangle: two opposite corners. */
  points: [number, number][];
  /** Pixels. */
  feather: number;
  /** Percent. */
  opacity: number;
  /** Pixels; negative shrinks. */
  expansion: number;
  inverted: boolean;
  keyframes?: { offset?: Keyframe<number[]>[] };
  tracked?: boolean;
  /** The header of the background-matte file that a mask of kind matte reads. */
  matte?: { file: string; rate: number; start: number; count: number; width: number; height: number };
}

export interface EffectPreset {
  id: string;
  name: string;
  /** How keyframes are fitted to the clip that the preset is applied to. */
  type: 'scale' | 'anchor-in' | 'anchor-out';
  effects: EffectInstance[];
  /** Frames of the clip that the effects come from. Absent: keyframes stay at their times. */
  duration?: number;
  /** Frames a second of the sequence that the effects come from: times count them. Absent: as where the preset is applied. */
  timebase?: Rational;
  createdAt: number;
}

export function createEffectInstance(
  definition: Pick<EffectDef, 'id' | 'name' | 'params'>,
  fields: Partial<EffectInstance> = {},
): EffectInstance {
  return {
    id: newId('fx'),
    effectId: definition.id,
    name: definition.name,
    enabled: true,
    params: fields.params ?? defaultParamValues(definition),
    ...fields,
  };
}
