import type { Sprite } from './pixels';
import { blend } from './pixels';

/** The theme's colours of what lies on the lanes: the box, its edge and marks, its words. */
const LOOKS = {
  video: ['clip-video', 'clip-video-mark', 'clip-text'],
  title: ['clip-title', 'clip-title-mark', 'clip-text'],
  adjust: ['clip-adjust', 'clip-adjust-mark', 'clip-text'],
  dialogue: ['clip-voice', 'clip-voice-mark', 'clip-text'],
  music: ['clip-music', 'clip-music-mark', 'clip-text'],
  sfx: ['clip-sound', 'clip-sound-mark', 'clip-text'],
  ambience: ['clip-overlay', 'clip-overlay-mark', 'clip-text'],
  missing: ['sunken', 'danger', 'text'],
  cue: ['raised', 'edge', 'text-2'],
  transition: ['text-2', 'text-2', 'frame'],
  chosenTransition: ['accent', 'accent', 'on-accent'],
} as const;

export type Look = keyof typeof LOOKS;

/** How a box on the lanes is coloured. Packed for {@link Pixels}, unless it says otherwise. */
export interface Tone {
  box: number;
  edge: number;
  /** Waveforms. */
  mark: number;
  /** The box's colour and that of its words, for a canvas. */
  ground: string;
  text: string;
  /** 0 to 1, for pictures over the box. */
  opacity: number;
  /** Pixels of the edge. */
  edgeWidth: number;
  /** Of thin lines through the box, where there is no picture to see. */
  hatch?: number;
  /** The box's upper left corner, rounded over the lane. */
  corner: Sprite;
}

export interface ToneRequest {
  /** Or the person's own colour, "#rrggbb". */
  color: Look | string;
  isSelected: boolean;
  /** 0 to 1. */
  opacity: number;
  /** What lies below. */
  lane: string;
}

const CORNER = 3;

const mix = (color: string, share: number, other: string, space = 'oklab') =>
  (share === 1 ? color : `color-mix(in ${space}, ${color} ${share * 100}%, ${other})`);

const hex = (packed: number): string =>
  `#${[0, 8, 16].map((shift) => ((packed >>> shift) & 255).toString(16).padStart(2, '0')).join('')}`;

/** The theme's colours for a picture that no stylesheet reaches. */
export class Palette {
  private readonly styles: CSSStyleDeclaration;
  private readonly tokens = new Map<string, string>();
  private readonly packedColors = new Map<string, number>();
  private readonly tones = new Map<string, Tone>();
  private readonly sample = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;

  /** `ratio`: the picture's pixels for each of the page. */
  constructor(element: Element, private readonly ratio: number) {
    this.styles = getComputedStyle(element);
  }

  /** A token of the theme, such as "accent". Asking the styles each time would take a fifth of a frame. */
  token(name: string): string {
    const known = this.tokens.get(name) ?? this.styles.getPropertyValue(`--mv-${name}`).trim();
    this.tokens.set(name, known);
    return known;
  }

  /** Any colour of CSS, in the order of a picture's bytes. */
  packed(color: string): number {
    let packed = this.packedColors.get(color);
    if (packed === undefined) {
      this.sample.clearRect(0, 0, 1, 1);
      this.sample.fillStyle = color;
      this.sample.fillRect(0, 0, 1, 1);
      packed = new Uint32Array(this.sample.getImageData(0, 0, 1, 1).data.buffer)[0]!;
      this.packedColors.set(color, packed);
    }
    return packed;
  }

  /** What lies under the clips of a row. */
  lane(kind: 'video' | 'audio' | 'caption'): string {
    const sunken = this.token('sunken');
    return kind === 'audio' ? mix(this.token('clip-voice'), 0.14, sunken) : sunken;
  }

  tone(request: ToneRequest): Tone {
    const key = Object.values(request).join();
    const tone = this.tones.get(key) ?? this.mixTone(request);
    this.tones.set(key, tone);
    return tone;
  }

  private mixTone({ color, isSelected, opacity, lane }: ToneRequest): Tone {
    const [ownBox, ownMark, ownText] = color in LOOKS
      ? LOOKS[color as Look].map((name) => this.token(name)) as [string, string, string]
      : [mix(color, 0.35, this.token('panel')), color, this.token('clip-text')] as const;
    const [box, mark, text] = isSelected ? [this.token('accent-soft'), ownMark, this.token('text')] : [ownBox, ownMark, ownText];
    const seen = (shown: string) => this.packed(mix(shown, opacity, lane, 'srgb'));
    const hatch = color === 'missing' ? seen(ownMark) : undefined;
    const edge = isSelected ? this.packed(this.token('accent')) : hatch ?? seen(mix(mark, 0.38, box));
    const edgeWidth = Math.round((isSelected ? 2 : 1) * this.ratio);
    return {
      box: seen(box),
      edge,
      mark: seen(mix(mark, 0.8, box)),
      ground: hex(seen(box)),
      text: hex(seen(text)),
      opacity,
      edgeWidth,
      hatch,
      corner: this.round(edge, seen(box), this.packed(lane), edgeWidth),
    };
  }

  /** The pixels of a rounded corner: lane, edge and box. */
  private round(edge: number, box: number, below: number, edgeWidth: number): Sprite {
    const radius = Math.round(CORNER * this.ratio);
    const share = (distance: number) => Math.max(0, Math.min(1, distance + 0.5));
    const colors = Uint32Array.from({ length: radius ** 2 }, (_, at) => {
      const distance = Math.hypot(radius - at % radius - 0.5, radius - Math.floor(at / radius) - 0.5);
      return blend(blend(edge, share(distance + edgeWidth - radius), box), share(radius - distance), below);
    });
    return { width: radius, height: radius, colors };
  }
}
