import { fixed, t } from '../../../packages/app-core/i18n/translator';

/** How sliders write their values. */

export const percent = (value: number): string => t('{pct}%', { pct: Math.round(value) });

export const tenths = (seconds: number): string => t('{s} s', { s: fixed(seconds, 1) });

export function degrees(value: number, decimals = 0): string {
  const sign = Number(value.toFixed(decimals)) < 0 ? '−' : '';
  return `${sign}${fixed(Math.abs(value), decimals)}°`;
}

/** With a sign both ways, as it matters which way a horizon is turned. */
export const signedDegrees = (value: number): string => (Number(value.toFixed(1)) > 0 ? '+' : '') + degrees(value, 1);
