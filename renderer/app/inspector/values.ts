import { t } from '../../../packages/app-core/i18n/translator';

/** How sliders write their values. */

export const percent = (value: number): string => `${Math.round(value)}%`;

export const tenths = (seconds: number): string => t('{s} s', { s: seconds.toFixed(1) });

/** With a sign, as it matters which way something is turned. */
export function degrees(value: number, decimals = 0): string {
  const size = Math.abs(value).toFixed(decimals);
  const sign = Number(size) === 0 ? '' : value > 0 ? '+' : '−';
  return `${sign}${size}°`;
}
