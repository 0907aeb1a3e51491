import { fixed } from '../../packages/app-core/i18n/translator';

/** The number with at most `decimals` decimals, followed by its unit; "—" for what is no number. */
export function numberText(value: number, decimals: number, unit = ''): string {
  if (!Number.isFinite(value)) return '—';
  return fixed(value, decimals, 0).replace('-', '−') + unit;
}

/** A whole number whose thousands are parted, by points in half of Europe. */
const PARTED = /^[+-]?\d{1,3}([.,]\d{3})+$/;

/** Minutes and seconds, as players and rulers show times. */
const MINUTES = /^(\d+):([0-5]\d(?:[.,]\d+)?)$/;

/**
 * The number that a person typed, or null. The unit may stand behind it, and marks of direction around it. The last comma or
 * point begins the decimals, unless the field has none and it parts thousands: "33.333" is a third where at most `max` 10,000 is taken.
 * A field of seconds takes "1:30", too.
 */
export function typedNumber(text: string, decimals: number, unit = '', max = Infinity): number | null {
  const bare = text.trim().replace(/[−–]/g, '-');
  const own = unit.trim();
  const digits = (own && bare.endsWith(own) ? bare.slice(0, -own.length) : bare).replace(/[\s\u200e\u200f\u061c]/g, '');
  const [, minutes, seconds] = (own === 's' && MINUTES.exec(digits)) || [];
  if (minutes && seconds) return 60 * Number(minutes) + Number(seconds.replace(',', '.'));
  const isParted = decimals === 0 && PARTED.test(digits) && Number(digits.replace(/[.,]/g, '')) <= max;
  const [whole = '', rest] = isParted ? [digits] : digits.split(/[.,](?=[^.,]*$)/);
  const plain = whole.replace(/[.,]/g, '') + (rest === undefined ? '' : `.${rest}`);
  return /^[+-]?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : null;
}
