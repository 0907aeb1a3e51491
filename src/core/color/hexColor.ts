/** Red, green and blue, 0 to 1, of "#rgb", "#rrggbb" or "#rrggbbaa". What can't be read is black. */
export function hexToRgb(text: string): [number, number, number] {
  let digits = text.replace('#', '');
  if (digits.length === 3) digits = digits.replace(/./g, '$&$&');
  const value = Number.parseInt(/^[0-9a-f]{0,6}/i.exec(digits)?.[0] || '0', 16);
  return [(value >> 16 & 255) / 255, (value >> 8 & 255) / 255, (value & 255) / 255];
}
