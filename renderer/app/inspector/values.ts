import { fixed, t } from '../../../packages/app-core/i18n/translator';

/** How sliders write their values. */

export const percent = (value: number): string => t('{pct}%', { pct: Math.round(value) });

export const tenths = (seconds: number): string => t('{s} s', { s: fixed(seconds, 1) });

/** With a sign, as it matters which way something is turned. */
export function degrees(value: number, decimals = 0): string {
  const sign = Number(value.toFixed(decimals)) === 0 ? '' : value > 0 ? '+' : '−';
  return `${sign}${fixed(Math.abs(value), decimals)}°`;
}
