import path from 'node:path';

/** Parameters come from the window: each is checked once, where a method takes it. */

export function pathIn(value: unknown, what: string): string {
  if (typeof value !== 'string' || !path.isAbsolute(value)) throw new Error(`${what} is not an absolute path`);
  return value;
}

/** A number between two limits, or `otherwise` when it is none. */
export function numberIn(value: unknown, least: number, most: number, otherwise: number): number {
  const number = typeof value === 'number' && Number.isFinite(value) ? value : otherwise;
  return Math.min(most, Math.max(least, number));
}

/** The stretch of a file that a job works on, in seconds. */
export function rangeIn({ start, seconds }: { start?: unknown; seconds?: unknown }): { start: number; seconds: number } {
  return { start: numberIn(start, 0, 1e7, 0), seconds: numberIn(seconds, 0, 1e7, 0) };
}
