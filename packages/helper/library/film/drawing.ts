/** A small vocabulary for drawing pictures as SVG text. Pictures are 1920 by 1080. */

export const WIDTH = 1920;
export const HEIGHT = 1080;

const short = (value: number) => String(Math.round(value * 100) / 100);

/** Fills `${…}` of numbers with at most two decimals. */
export function svg(parts: TemplateStringsArray, ...values: readonly (number | string)[]): string {
  return parts.reduce((text, part, index) => {
    const value = values[index - 1]!;
    return text + (typeof value === 'number' ? short(value) : value) + part;
  });
}

export const repeat = (count: number, draw: (index: number) => string): string => Array.from({ length: count }, (_, index) => draw(index)).join('');

/** Numbers from 0 to 1 that look random and are the same for the same index. */
export function scattered(index: number, row = 0): number {
  const value = Math.sin(index * 127.1 + row * 311.7 + 7.3) * 43_758.5453;
  return value - Math.floor(value);
}

/** A gradient from the top to the bottom of what it fills. Each stop: place from 0 to 1, colour. */
export function downward(id: string, stops: readonly (readonly [number, string])[]): string {
  return `<linearGradient id="${id}" x2="0" y2="1">${stops.map(([at, color]) => `<stop offset="${at}" stop-color="${color}"/>`).join('')}</linearGradient>`;
}

/** Light that fades from its middle. */
export function glow(id: string, color: string, strength = 1): string {
  return `<radialGradient id="${id}"><stop offset="0" stop-color="${color}" stop-opacity="${strength}"/>`
    + `<stop offset=".35" stop-color="${color}" stop-opacity="${strength * 0.45}"/><stop offset="1" stop-color="${color}" stop-opacity="0"/></radialGradient>`;
}

export const fill = (paint: string): string => `<rect width="${WIDTH}" height="${HEIGHT}" fill="${paint}"/>`;

/** Land or water below a line: `line` gives its height at a place. */
export function ground(line: (x: number) => number, paint: string, step = 24): string {
  let path = `M0 ${HEIGHT}`;
  for (let x = 0; x <= WIDTH; x += step) path += svg`L${x} ${line(x)}`;
  return `<path d="${path}L${WIDTH} ${HEIGHT}Z" fill="${paint}"/>`;
}

/** A line of hills or mountains; `rough` from 0 (dunes) to 1 (rocks). */
export function ridge(level: number, height: number, length: number, rough: number, row: number): (x: number) => number {
  return (x) => {
    const place = x / length + row * 3.7;
    const hills = Math.sin(place * 2.1) * 0.5 + Math.sin(place * 3.7 + row) * 0.3;
    const rocks = Math.abs(((place * 2.3) % 2 + 2) % 2 - 1) * 1.1 + Math.abs(((place * 5.9 + row) % 2 + 2) % 2 - 1) * 0.35 - 0.7;
    return level - height * (hills * (1 - rough) + rocks * rough);
  };
}

/** A cloud of soft round parts; `size` is about half its width. */
export function cloud(x: number, y: number, size: number, color = '#fff', opacity = 0.85): string {
  const parts = [[0, 0, 0.42], [-0.45, 0.12, 0.3], [0.48, 0.1, 0.33], [0.2, -0.16, 0.34], [-0.2, -0.1, 0.3], [-0.78, 0.22, 0.18], [0.8, 0.22, 0.2]] as const;
  return `<g fill="${color}" opacity="${opacity}">${parts.map(([dx, dy, r]) => svg`<ellipse cx="${x + dx * size}" cy="${y + dy * size}" rx="${r * size}" ry="${r * size * 0.72}"/>`).join('')}</g>`;
}
