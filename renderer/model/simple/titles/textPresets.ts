import { markMessage } from '../../../../packages/app-core/i18n/translator';
import type { Graphic, GraphicAnimation } from '../../../../src/core/model/graphics';

/** How a title or a sticker comes and goes. */
export type SimpleAnimation = Omit<GraphicAnimation, 'madeFor'>;

/** One that was made in the advanced editor stands still until somebody chooses. */
export function animationOf({ movri }: Pick<Graphic, 'movri'>): SimpleAnimation {
  const { animIn = 'none', animOut = 'none', animInSec = 0.5, animOutSec = 0.5 }: Partial<SimpleAnimation> = movri ?? {};
  return { animIn, animOut, animInSec, animOutSec };
}

/** What the simple editor sets on a text. */
export interface SimpleTextProps extends SimpleAnimation {
  text: string;
  font: string;
  /** Pixels of a 1080-line frame. */
  size: number;
  color: string;
  align: 'left' | 'center' | 'right';
  shadow: boolean;
  background: boolean;
  /** Fractions of the frame. */
  x: number;
  y: number;
  /** Percent. */
  scale: number;
}

export const TEXT_DEFAULTS: Readonly<SimpleTextProps> = {
  text: markMessage('Your title'),
  font: 'Inter',
  size: 96,
  color: '#ffffff',
  align: 'center',
  shadow: false,
  background: false,
  x: 0.5,
  y: 0.5,
  scale: 100,
  animIn: 'fade',
  animOut: 'fade',
  animInSec: 0.5,
  animOutSec: 0.5,
};

export interface TextPreset {
  id: string;
  group: 'title' | 'lower' | 'caption';
  /** English; translated where it is shown. */
  name: string;
  props: Partial<SimpleTextProps>;
  /** Characters that a line must have room for, so that subtitles that follow each other are of one size. */
  lineLength?: number;
}

const title = (id: string, name: string, props: Partial<SimpleTextProps>): TextPreset => ({ id, group: 'title', name, props });
const lower = (id: string, name: string, props: Partial<SimpleTextProps>): TextPreset => ({ id, group: 'lower', name, props });
const caption = (id: string, name: string, props: Partial<SimpleTextProps>, lineLength?: number): TextPreset =>
  ({ id, group: 'caption', name, props: { y: 0.88, animIn: 'none', animOut: 'none', ...props }, lineLength });

/** Longest line of a caption made from speech. */
const SUBTITLE = 42;

export const TEXT_STYLES: readonly TextPreset[] = [
  title('title-clean', markMessage('Clean title'), { size: 120 }),
  title('title-bold', markMessage('Bold title'), { size: 150, font: 'Archivo Black', animIn: 'pop' }),
  title('title-serif', markMessage('Elegant'), { size: 110, font: 'Playfair Display' }),
  title('title-type', markMessage('Typewriter'), { size: 90, font: 'JetBrains Mono', animIn: 'typewriter' }),
  title('title-rise', markMessage('Rise'), { size: 120, animIn: 'slide-up' }),
  title('title-marker', markMessage('Highlight'),
    { size: 110, font: 'Archivo Black', color: '#141414', background: true, animIn: 'pop' }),
  lower('lower-simple', markMessage('Name and role'),
    { size: 54, color: '#141414', align: 'left', x: 0.08, y: 0.84, background: true, animIn: 'slide-up' }),
  lower('lower-line', markMessage('Plain line'), { size: 50, align: 'left', x: 0.08, y: 0.86, shadow: true }),
  lower('lower-place', markMessage('Place and date'), { size: 46, align: 'right', x: 0.92, y: 0.88, shadow: true }),
  caption('cap-clean', markMessage('Subtitle'), { size: 52, shadow: true }, SUBTITLE),
  caption('cap-box', markMessage('Boxed subtitle'), { size: 50, color: '#141414', background: true }, SUBTITLE),
  caption('cap-big', markMessage('Big words'), { size: 84, font: 'Archivo Black', y: 0.72, shadow: true, animIn: 'pop' }),
  title('title-script', markMessage('Handwritten'), { size: 130, font: 'Dancing Script' }),
  title('title-poster', markMessage('Poster'), { size: 170, font: 'Anton', animIn: 'slide-up' }),
  title('title-modern', markMessage('Modern'), { size: 110, font: 'Montserrat', animIn: 'slide-up', animOut: 'slide-up' }),
  title('title-retro', markMessage('Retro'), { size: 120, font: 'Pacifico', color: '#F2C94C', shadow: true, animIn: 'pop' }),
  title('title-classic', markMessage('Classic'), { size: 100, font: 'Lora' }),
  title('title-tall', markMessage('Tall'), { size: 160, font: 'Oswald', animIn: 'slide-up' }),
  lower('lower-box', markMessage('Name in a box'), {
    size: 50, font: 'Montserrat', color: '#141C3F', align: 'left', x: 0.06, y: 0.82, background: true,
    animIn: 'slide-up', animOut: 'slide-up',
  }),
  lower('lower-bold', markMessage('Bold caption'),
    { size: 60, font: 'Oswald', align: 'left', x: 0.06, y: 0.86, shadow: true, animIn: 'slide-up' }),
  lower('lower-note', markMessage('Handwritten note'), { size: 64, font: 'Caveat', align: 'right', x: 0.94, y: 0.86, shadow: true }),
  caption('cap-type', markMessage('Typed'),
    { size: 46, font: 'JetBrains Mono', color: '#141C3F', background: true, animIn: 'typewriter' }, SUBTITLE),
  caption('cap-yellow', markMessage('Yellow subtitle'), { size: 52, color: '#F2C94C', shadow: true }, SUBTITLE),
  caption('cap-top', markMessage('Top subtitle'), { size: 50, y: 0.12, shadow: true }, SUBTITLE),
];
