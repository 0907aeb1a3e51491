import type { Keyframe } from './animation';

export interface GradientStop {
  /** 0 to 1. */
  offset: number;
  color: string;
  /** 0 to 1. */
  opacity: number;
}

export interface LayerStroke {
  enabled: boolean;
  /** Pixels of a 1080-line frame, like every size of a title. */
  width: number;
  color: string;
  alignment: 'inner' | 'outer' | 'center';
}

export interface LayerAppearance {
  fillEnabled: boolean;
  fillKind: 'solid' | 'linear-gradient' | 'radial-gradient';
  fillColor: string;
  gradientStops: GradientStop[];
  gradientAngle: number;
  strokes: LayerStroke[];
  backgroundEnabled: boolean;
  backgroundColor: string;
  /** What the letters go back to without the background: on it they couldn't be read. */
  fillBefore?: string;
  /** Whether the letters get their shadow back without the background. */
  shadowBefore?: boolean;
  backgroundOpacity: number;
  backgroundSize: number;
  backgroundCornerRadius: number;
  shadowEnabled: boolean;
  shadowColor: string;
  shadowOpacity: number;
  shadowAngle: number;
  shadowDistance: number;
  shadowSize: number;
  shadowBlur: number;
  /** What lies below the layer is shown only within its shape; inverted, only around it. */
  maskWithText: boolean;
  maskInvert: boolean;
}

export interface TextStyle {
  fontFamily: string;
  fontStyle: string;
  fontSize: number;
  align: 'left' | 'center' | 'right' | 'justify';
  tracking: number;
  kerning: number;
  leading: number;
  baselineShift: number;
  fauxBold: boolean;
  fauxItalic: boolean;
  underline: boolean;
  smallCaps: boolean;
  allCaps: boolean;
  superscript: boolean;
  subscript: boolean;
  orientation: 'horizontal' | 'vertical';
}

export interface Responsive {
  pinTo: 'none' | 'parent' | 'frame';
  pinTop: boolean;
  pinBottom: boolean;
  pinLeft: boolean;
  pinRight: boolean;
}

export interface RollSettings {
  mode: 'none' | 'roll' | 'crawl-left' | 'crawl-right';
  startOffscreen: boolean;
  endOffscreen: boolean;
  /** Frames. */
  preroll: number;
  postroll: number;
  easeIn: number;
  easeOut: number;
}

export interface SavedTextStyle {
  id: string;
  name: string;
  textStyle: TextStyle;
  appearance: LayerAppearance;
}

export type GraphicLayerKind =
  | 'text' | 'vertical-text' | 'rectangle' | 'ellipse' | 'polygon' | 'path' | 'group' | 'file' | 'clip';

export interface GraphicLayer {
  id: string;
  kind: GraphicLayerKind;
  name: string;
  visible: boolean;
  text?: string;
  textStyle?: TextStyle;
  /** The font size that somebody chose, where the simple editor made it smaller for long words or a narrow frame; of a shape its width. */
  fullSize?: number;
  /** What a title that was put nearer to the frame's edges than new ones keeps free there, as a fraction of the width, in frames of all shapes. */
  margin?: number;
  appearance: LayerAppearance;
  /** The anchor's place in fractions of the graphic. */
  position: [number, number];
  /** Which point of the layer's box stands at `position`, in fractions of the box. */
  anchor: [number, number];
  /** Percent. */
  scale: [number, number];
  lockAspect: boolean;
  /** Degrees. */
  rotation: number;
  /** 0 to 100. */
  opacity: number;
  /** Shapes and paths: fractions of the graphic. */
  size: [number, number];
  cornerRadius: number;
  polygonSides: number;
  responsive: Responsive;
  /** Groups only; the first is frontmost. */
  children?: GraphicLayer[];
  keyframes?: Partial<Record<'position' | 'scale' | 'rotation' | 'opacity' | 'reveal', Keyframe[]>>;
  styleId?: string;
  pathData?: string;
  filePath?: string;
  clipItemId?: string;
}

export type TitleAnimation = 'none' | 'fade' | 'slide-up' | 'pop' | 'typewriter';

/** How the simple editor's titles and stickers come and go. */
export interface GraphicAnimation {
  animIn: TitleAnimation;
  animOut: TitleAnimation;
  animInSec: number;
  animOutSec: number;
  /** The clip length, in frames, that the layer's keyframes were made for. */
  madeFor?: number;
}

/** A title, a sticker or rolling credits. */
export interface Graphic {
  id: string;
  name: string;
  /** The first is frontmost. */
  layers: GraphicLayer[];
  responsiveTime: { introDuration: number; outroDuration: number };
  roll: RollSettings;
  width: number;
  height: number;
  movri?: GraphicAnimation;
  /** The layer that the simple editor wrote and goes on changing, also once the advanced one has put others in front of it. */
  movriText?: string;
}

export function defaultAppearance(): LayerAppearance {
  return {
    fillEnabled: true,
    fillKind: 'solid',
    fillColor: '#ffffff',
    gradientStops: [{ offset: 0, color: '#ffffff', opacity: 1 }, { offset: 1, color: '#000000', opacity: 1 }],
    gradientAngle: 90,
    strokes: [],
    backgroundEnabled: false,
    backgroundColor: '#000000',
    backgroundOpacity: 0.7,
    backgroundSize: 8,
    backgroundCornerRadius: 0,
    shadowEnabled: false,
    shadowColor: '#000000',
    shadowOpacity: 0.6,
    shadowAngle: 135,
    shadowDistance: 6,
    shadowSize: 0,
    shadowBlur: 10,
    maskWithText: false,
    maskInvert: false,
  };
}

export function defaultTextStyle(): TextStyle {
  return {
    fontFamily: 'Inter',
    fontStyle: 'Regular',
    fontSize: 72,
    align: 'left',
    tracking: 0,
    kerning: 0,
    leading: 0,
    baselineShift: 0,
    fauxBold: false,
    fauxItalic: false,
    underline: false,
    smallCaps: false,
    allCaps: false,
    superscript: false,
    subscript: false,
    orientation: 'horizontal',
  };
}

export function defaultResponsive(): Responsive {
  return { pinTo: 'none', pinTop: false, pinBottom: false, pinLeft: false, pinRight: false };
}

export function defaultRoll(): RollSettings {
  return { mode: 'none', startOffscreen: true, endOffscreen: true, preroll: 0, postroll: 0, easeIn: 0, easeOut: 0 };
}
