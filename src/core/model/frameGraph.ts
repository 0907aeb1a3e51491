import type { FrameScaling } from './clip';
import type { EffectInstance } from './effects';
import type { Rational } from '../time/rational';
import type { Transition } from './transitions';

export type GeneratorKind = 'black' | 'transparent' | 'color-matte' | 'bars-and-tone' | 'counting-leader' | 'graphic';

/** What to fetch for one picture. */
export interface FrameSource {
  /** The item shown; for a multi-camera clip the active angle's. */
  itemId: string;
  /** Counted at the item's own rate. */
  sourceFrame: number;
  /** Frames a second of a nested sequence, and of a file that belongs to no item. */
  rate?: Rational;
  path?: string;
  proxyPath?: string;
  /** A photo: all its frames are one picture. */
  still?: boolean;
  nestedSequenceId?: string;
  /** The nested sequence's frame, when this source shows one. */
  nested?: FrameGraph;
  generator?: GeneratorKind;
  color?: string;
  graphicId?: string;
  /** Graphics: where the title stands, and how long it is. Frames of its own, like the length that its keyframes were made for. */
  titleFrame?: number;
  titleDuration?: number;
  titleMadeFor?: number;
  /** Frame blending: the frame that follows, the one before in a reversed clip, and its weight, 0 to 1. */
  blendWith?: { sourceFrame: number; mix: number };
  /**
   * The item's own picture size, upright and in pixels of the sequence's shape, by which it is placed. Absent for
   * generators that fill the frame, and for unknown media.
   */
  width?: number;
  height?: number;
  /** Seconds into the file, for what is measured on the source picture (background mattes). */
  sourceSeconds?: number;
}

/**
 * One side of a layer: a source with its effects at its own clip time. A plain layer has one, a transition draws two.
 */
export interface LayerSide {
  clipId: string;
  source: FrameSource;
  /** The item's master effects, then the clip's own; enabled ones only. Renderers leave out the opacity effect. */
  effects: EffectInstance[];
  /** Frames from this clip's start: the time at which its effects are read. */
  clipTime: number;
  placement?: FrameScaling;
  /** 0 to 1, from the clip's opacity effect at its own time. */
  opacity: number;
}

export interface LayerTransition {
  instance: Transition;
  /** 0 to 1. */
  progress: number;
  incomingClipId?: string;
  incoming?: FrameSource;
  incomingEffects?: EffectInstance[];
  /** What the renderers draw. A missing side is transparent. */
  outgoingSide?: LayerSide;
  incomingSide?: LayerSide;
}

/** An adjustment layer's effects with the time at which they are read. */
export interface AdjustmentPass {
  clipId: string;
  clipTime: number;
  effects: EffectInstance[];
  /** How their result lies over the picture without them; absent: it takes its place. */
  blending?: { opacity: number; blendMode: string };
}

export interface FrameLayer {
  /** The clip drawn; during a transition the outgoing one. */
  clipId: string;
  trackId: string;
  trackIndex: number;
  source: FrameSource;
  effects: EffectInstance[];
  /** Effects of the adjustment layers above this track. */
  adjustmentEffects: EffectInstance[];
  /** The adjustment layers above this track, each with its own clip time. */
  adjustments: AdjustmentPass[];
  /** 0 to 1. */
  opacity: number;
  blendMode: string;
  clipTime: number;
  enabled: boolean;
  placement?: FrameScaling;
  incomingPlacement?: FrameScaling;
  transition?: LayerTransition;
  /** The video track whose picture serves as this layer's matte. */
  matteTrackId?: string;
  /** By the id of an effect that looks back (an echo, motion blur): the layer one and two of its steps before. */
  past?: Record<string, readonly (FrameLayer | undefined)[]>;
}

/** A colour that a caption's text marks: of all letters from this one to the next colour. */
export interface CaptionColor {
  from: number;
  /** As its file names it, such as "yellow" or "#ff0"; absent: the style's. */
  color?: string;
}

export interface FrameCaption {
  trackId: string;
  cueId: string;
  text: string;
  colors?: CaptionColor[];
  /** The letters with which slanted and bold words begin and end, by turns. */
  italic?: number[];
  bold?: number[];
  styleId?: string;
  /** Both alignments count in place of the style's. */
  align?: 'left' | 'center' | 'right';
  verticalAlign?: 'top' | 'middle' | 'bottom';
  /** Fractions of the frame; absent: where the style puts it. */
  x?: number;
  y?: number;
}

/** What a film keeps of a picture whose edges it cuts off, as shares of its width and height. Captions stay within. */
export interface KeptMiddle {
  width: number;
  height: number;
}

/** Everything that one sequence frame shows. */
export interface FrameGraph {
  frame: number;
  /** Pixels, at `scale`. */
  width: number;
  height: number;
  scale: number;
  /** How wide a pixel is seen for its height; absent: as wide as high. */
  pixelAspect?: number;
  /** Lowest track first: drawn first. */
  layers: FrameLayer[];
  captions: FrameCaption[];
  /** Where only the middle of the picture is kept. */
  kept?: KeptMiddle;
  empty: boolean;
}

/**
 * A decoded picture. Whoever made it owns it and the platform picture inside: others use it only during the draw for
 * which they got it, and never close it. One record is one picture: renderers know it again by the record, so a surface
 * that is drawn anew is handed out in a new one.
 */
export interface DecodedFrame {
  /** RGBA, rows from the top; empty when `image` is set. */
  data: Uint8Array | Uint8ClampedArray;
  image?: VideoFrame | ImageBitmap | OffscreenCanvas | HTMLCanvasElement;
  width: number;
  height: number;
  /** Milliseconds on the window's monotonic clock. */
  at: number;
}

/** Answers a source's picture from what is decoded, or nothing on a miss. Never waits. */
export type FrameProvider = (source: FrameSource) => DecodedFrame | undefined;
