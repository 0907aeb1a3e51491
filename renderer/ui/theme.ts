/** The choices of the preferences that concern the look of the whole window. */

const page = () => document.documentElement;

type Theme = 'dark' | 'light';

let usual: Theme = 'dark';
let preferred: Theme | null = null;
let light = 1;
let accent: string | null = null;

function showTheme(): void {
  page().dataset.theme = preferred ?? usual;
  recolor();
}

/** The theme of the program. */
export function setTheme(theme: Theme): void {
  usual = theme;
  showTheme();
}

/** Shows the theme of an editor that has one of its own, until null brings the program's back. */
export function preferTheme(theme: Theme | null): void {
  preferred = theme;
  showTheme();
}

/** Size of all type in percent of its usual size. */
export function setFontScale(percent: number): void {
  page().style.fontSize = percent === 100 ? '' : `${Math.round((13 * percent) / 100)}px`;
}

/** Makes the interface darker (below 1) or lighter. Pictures, the stage around them and clips keep their colours. */
export function setBrightness(factor: number): void {
  light = factor;
  recolor();
}

/** True lets every transition and animation end at once, also where the system does not ask for it. */
export function setReducedMotion(reduced: boolean): void {
  if (reduced) page().dataset.motion = 'reduced';
  else delete page().dataset.motion;
}

/** A colour of the person's own ("#rrggbb") in place of the product's accent; null brings that back. */
export function setAccent(color: string | null): void {
  accent = color;
  recolor();
}

/** What the brightness changes, so that what is written stays as legible as it was. */
const INTERFACE = [
  'frame', 'sunken', 'panel', 'raised', 'hover', 'press', 'overlay', 'field', 'line', 'edge', 'text', 'text-2', 'text-3',
  'danger', 'danger-fill', 'on-danger', 'warning', 'success', 'accent', 'accent-hover', 'accent-press', 'accent-soft', 'on-accent',
];
const ACCENT = ['accent', 'accent-hover', 'accent-press', 'accent-soft', 'on-accent'];
/** Contrast of text. */
const LEGIBLE = 4.5;
/** Luminance at which black reads as well as white. */
const MIDDLE = 0.18;

/** Puts the person's colours over those of the theme. */
function recolor(): void {
  const { style } = page();
  const theme = getComputedStyle(page());
  const colorOf = (name: string) => theme.getPropertyValue(`--mv-${name}`);
  const put = (name: string, color: string) => style.setProperty(`--mv-${name}`, color);
  for (const name of INTERFACE) style.removeProperty(`--mv-${name}`);
  if (light !== 1) {
    const lit = INTERFACE.map((name) => [name, colorOf(name)] as const).filter(([, color]) => color.startsWith('#'));
    for (const [name, color] of lit) put(name, lightened(color, light));
  }
  if (accent === null) return;
  const panel = colorOf('panel');
  const own = panel.startsWith('#') ? legible(accent, panel) : accent;
  const tones = [
    own, `color-mix(in oklab, ${own} 85%, var(--mv-text))`, `color-mix(in oklab, ${own} 85%, var(--mv-frame))`,
    `color-mix(in oklab, ${accent} 28%, var(--mv-panel))`, `var(${luminance(own) > MIDDLE ? '--mv-ink' : '--mv-on-badge'})`,
  ];
  for (const [index, name] of ACCENT.entries()) put(name, tones[index]!);
}

type Parts = readonly number[];

/** Red, green and blue of "#rrggbb" from 0 to 1, also of "#rgb", to which the build shortens some. */
function partsOf(color: string): Parts {
  const digits = color.length === 4 ? color.replace(/[^#]/g, '$&$&') : color;
  return [1, 3, 5].map((at) => Number.parseInt(digits.slice(at, at + 2), 16) / 255);
}
const colorFrom = (parts: Parts): string => `#${parts.map((part) => Math.round(part * 255).toString(16).padStart(2, '0')).join('')}`;

/** Dark colours grow by the factor; what is nearly white only comes nearer to it, so that surfaces stay apart. */
const lightened = (color: string, factor: number): string =>
  colorFrom(partsOf(color).map((part) => Math.min(part * factor, factor > 1 ? part + (1 - part) * (factor - 1) : 1)));

function luminance(color: string): number {
  const [red = 0, green = 0, blue = 0] = partsOf(color).map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(one: string, other: string): number {
  const [low = 0, high = 0] = [luminance(one), luminance(other)].toSorted((a, b) => a - b);
  return (high + 0.05) / (low + 0.05);
}

/** The colour, as much darker or lighter as it takes to be read on a surface. */
function legible(color: string, surface: string): string {
  const end = luminance(surface) > MIDDLE ? 0 : 1;
  const steps = Array.from({ length: 21 }, (_, step) => colorFrom(partsOf(color).map((part) => part + (end - part) * (step / 20))));
  return steps.find((tone) => contrast(tone, surface) >= LEGIBLE) ?? color;
}
