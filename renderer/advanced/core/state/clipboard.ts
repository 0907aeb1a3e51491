import type { Clip, ClipSpeed } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';

/** What Paste Attributes can give to other clips. */
export interface ClipAttributes {
  motion?: EffectInstance;
  opacity?: EffectInstance;
  timeRemapping?: EffectInstance;
  volume?: EffectInstance;
  /** All that aren't fixed, in order. */
  effects: EffectInstance[];
  speed: ClipSpeed;
  blendMode: string;
  gainDb: number;
}

/** Copied clips. They outlive the project that they come from. */
export interface ClipboardContent {
  clips: { clip: Clip; trackKind: 'video' | 'audio'; trackIndex: number }[];
  /** The earliest start among them. */
  baseFrame: number;
  /** Present when one clip was copied alone. */
  attributes?: ClipAttributes;
}
