import type { AnimatedParam, ParamValue, StoredParam } from '../../../src/core/model/animation';
import { isAnimatedParam, keysOf } from '../../../src/core/model/keyframes';

export type EffectParams = Readonly<Record<string, StoredParam>>;

/** Whether a parameter follows keyframes. */
export const isMoving = (param: StoredParam): param is AnimatedParam =>
  keysOf(param).length > 0;

const stillValue = (param: StoredParam | undefined): ParamValue | undefined =>
  isAnimatedParam(param) ? param.value : param;

/** A flag reads as 1 or 0. */
export function readNumberParam(params: EffectParams, id: string, fallback = 0): number {
  const value = stillValue(params[id]);
  if (typeof value === 'boolean') return value ? 1 : 0;
  return typeof value === 'number' ? value : fallback;
}

export function readStringParam(params: EffectParams, id: string, fallback = ''): string {
  const value = stillValue(params[id]);
  return typeof value === 'string' ? value : fallback;
}

/** Reads one effect's parameters by id, each with the value that holds when it is missing. */
export class ParamReader {
  constructor(readonly params: EffectParams) {}

  number(id: string, fallback = 0): number {
    return readNumberParam(this.params, id, fallback);
  }

  /** A percentage as a share of 1. */
  share(id: string, fallback: number): number {
    return this.number(id, fallback) / 100;
  }

  isOn(id: string, fallback = false): boolean {
    return this.number(id, fallback ? 1 : 0) > 0.5;
  }

  text(id: string, fallback: string): string {
    return readStringParam(this.params, id, fallback);
  }

  has(id: string): boolean {
    return this.params[id] !== undefined;
  }

  /** A flat list of numbers, stored bare. */
  list(id: string, fallback: number[]): number[] {
    const value = stillValue(this.params[id]);
    return Array.isArray(value) ? value : fallback;
  }
}
