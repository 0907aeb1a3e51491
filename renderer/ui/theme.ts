/** The choices of the preferences that concern the look of the whole window. */

const page = () => document.documentElement;

type Theme = 'dark' | 'light';

let usual: Theme = 'dark';
let preferred: Theme | null = null;

const showTheme = (): void => { page().dataset.theme = preferred ?? usual; };

/** The theme of the program. */
export function setTheme(theme: Theme): void {
  usual = theme;
  showTheme();
}

/** That of an editor with a theme of its own, until null brings the program's back. */
export function preferTheme(theme: Theme | null): void {
  preferred = theme;
  showTheme();
}

/** Size of all type in percent of its usual size. */
export function setFontScale(percent: number): void {
  page().style.fontSize = percent === 100 ? '' : `${Math.round((13 * percent) / 100)}px`;
}

/** Draws the whole window lighter or darker. 1 takes the filter away: it costs every frame and falsifies pictures. */
export function setBrightness(factor: number): void {
  page().style.filter = factor === 1 ? '' : `brightness(${factor.toFixed(3)})`;
}

/** True lets every transition and animation end at once, also where the system does not ask for it. */
export function setReducedMotion(reduced: boolean): void {
  if (reduced) page().dataset.motion = 'reduced';
  else delete page().dataset.motion;
}

/** A colour of the person's own ("#rrggbb") in place of the product's accent; null brings that back. */
export function setAccent(color: string | null): void {
  const tones: Record<string, string | null> = {
    '--mv-accent': color,
    '--mv-accent-hover': `color-mix(in oklab, ${color} 85%, var(--mv-text))`,
    '--mv-accent-press': `color-mix(in oklab, ${color} 85%, var(--mv-frame))`,
    '--mv-accent-soft': `color-mix(in oklab, ${color} 28%, var(--mv-panel))`,
    '--mv-on-accent': color && `var(${isLight(color) ? '--mv-ink' : '--mv-on-badge'})`,
  };
  for (const [name, tone] of Object.entries(tones)) page().style.setProperty(name, color && tone);
}

/** True when dark text reads better on the colour than white text does. */
function isLight(color: string): boolean {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const part = Number.parseInt(color.slice(at, at + 2), 16) / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue > 0.18;
}
