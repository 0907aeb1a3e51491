/** The number with at most `decimals` decimals, followed by its unit; "—" for what is no number. */
export function numberText(value: number, decimals: number, unit = ''): string {
  if (!Number.isFinite(value)) return '—';
  const fixed = value.toFixed(decimals);
  const short = fixed.includes('.') ? fixed.replace(/\.?0+$/, '') : fixed;
  return `${short === '-0' ? '0' : short.replace('-', '−')}${unit}`;
}

/**
 * The number that a person typed, or null. The unit may stand behind it; a comma is a decimal comma where the field
 * has decimals, else it parts thousands.
 */
export function typedNumber(text: string, decimals: number, unit = ''): number | null {
  const bare = text.trim().replace(/[−–]/g, '-');
  const own = unit.trim();
  const digits = (own && bare.endsWith(own) ? bare.slice(0, -own.length) : bare).replace(/\s/g, '');
  const plain = decimals > 0 && !digits.includes('.') ? digits.replace(',', '.') : digits.replaceAll(',', '');
  return /^[+-]?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : null;
}
