/*
 * Reads stylesheets as plain text and checks rules that no single component could keep. For both
 * themes it gathers the colours from theme.css, works out the contrast of each listed pair, and
 * collects those that fall short. A second check searches the sheets of the whole renderer for a
 * costly kind of selector.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const css = readFileSync(new URL('theme.css', import.meta.url), 'utf8');

/** The plain colours of the rules whose selector names the theme, later ones over earlier ones. */
function colorsOf(theme: string): Record<string, string> {
  // Only the line with the opening brace counts as the selector, so the theme's name has to stand
  // on it.
  const rules = [...css.matchAll(/^([^{}\n]*)\{([^{}]*)\}/gm)].filter(([, selector]) => selector?.includes(`[data-theme="${theme}"]`));
  // Takes six-digit colours in small letters only; other notations and references to variables are
  // passed over.
  return Object.fromEntries(rules.flatMap(([, , body]) => [...(body ?? '').matchAll(/--mv-([\w-]+): (#[0-9a-f]{6});/g)].map(([, name, color]) => [name, color])));
}

/**
 * The relative luminance of WCAG, from 0 for black to 1 for white.
 */
function luminance(color: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) / 255)
    .map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

const CLIPS = ['video', 'overlay', 'title', 'sticker', 'voice', 'music', 'sound', 'adjust'];
const PLACES = ['frame', 'sunken', 'panel', 'raised', 'overlay'];

/** [colours in front, surfaces behind, least ratio]: 4.5 for text, 3 for edges and marks. */
const PAIRS: [string[], string[], number][] = [
  [['text', 'text-2', 'text-3'], [...PLACES, 'hover'], 4.5],
  [['accent', 'danger', 'warning', 'success'], PLACES, 4.5],
  [['text', 'text-2', 'accent'], ['accent-soft'], 4.5],
  [['on-accent'], ['accent', 'accent-hover', 'accent-press'], 4.5],
  [['on-danger'], ['danger-fill'], 4.5],
  [['edge'], PLACES, 3],
  [['playhead'], ['frame', 'sunken', 'panel', ...CLIPS.map((kind) => `clip-${kind}`)], 3],
  [['live'], ['sunken', 'panel'], 3],
  [['clip-text'], CLIPS.map((kind) => `clip-${kind}`), 4.5],
  ...CLIPS.map((kind): [string[], string[], number] => [[`clip-${kind}-mark`], [`clip-${kind}`, 'sunken', 'panel'], 3]),
];

test.each(['dark', 'light'])('what is written and drawn can be told from its surface, %s', (theme) => {
  const colors = colorsOf(theme);
  const weak = PAIRS.flatMap(([fronts, backs, least]) => fronts.flatMap((front) => backs.flatMap((back) => {
    // A name without a colour gives NaN, which fails the comparison below, so a misspelt or
    // missing colour is reported as weak.
    const [high = 0, low = 0] = [front, back].map((name) => luminance(colors[name] ?? '')).toSorted((a, b) => b - a);
    // White on black gives 1.05 / 0.05 = 21, the highest there is.
    const ratio = (high + 0.05) / (low + 0.05);
    return ratio >= least ? [] : [`${front} on ${back}: ${ratio.toFixed(2)}, needs ${least}`];
  })));
  expect(weak).toEqual([]);
});

test('no rule asks every element what it holds: one row that comes or goes would restyle the whole window', () => {
  const renderer = new URL('../', import.meta.url);
  const sheets = readdirSync(renderer, { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.css'));
  // Finds `:has(` only after a space, comma or combinator, where it applies to any element;
  // `.row:has(` is allowed.
  const rules = sheets.flatMap((file) => readFileSync(new URL(file, renderer), 'utf8').match(/^.*[\s>+~,]:has\(.*$/gm) ?? []);
  // Guards against a search that finds no sheets and so passes without checking anything.
  expect(sheets.length).toBeGreaterThan(10);
  expect(rules).toEqual([]);
});
