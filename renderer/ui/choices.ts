import type { KeyboardEvent } from 'react';
import { sideStep } from './direction';

export interface Choice<Value> {
  value: Value;
  disabled?: boolean;
  /** Heading that it stands under, in a `ChoiceGroup`. Options of one group follow each other. */
  group?: string;
}

/** The option that Tab reaches: the chosen one, else the first that can be chosen. */
export function tabStop<Value>(options: readonly Choice<Value>[], value: Value): Choice<Value> | undefined {
  const enabled = options.filter((option) => !option.disabled);
  return enabled.find((option) => option.value === value) ?? enabled[0];
}

/**
 * Index of the option that an arrow key leads to: the next or previous enabled one, wrapping at both ends, or -1 for
 * every other key. From a value that is no enabled option, onwards leads to the first and back to the last.
 */
export function arrowTarget<Value>(
  event: KeyboardEvent, options: readonly Choice<Value>[], value: Value, upAndDown = false,
): number {
  const vertical = upAndDown ? Number(event.key === 'ArrowDown') - Number(event.key === 'ArrowUp') : 0;
  const step = sideStep(event.key, event.currentTarget) || vertical;
  const enabled = options.flatMap((option, index) => (option.disabled ? [] : [index]));
  if (!step || !enabled.length) return -1;
  const at = enabled.findIndex((index) => options[index]?.value === value);
  const outside = step > 0 ? 0 : -1;
  return enabled.at(at < 0 ? outside : (at + step) % enabled.length) ?? -1;
}
