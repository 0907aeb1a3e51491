/*
 * Reads settings of a grade so that callers get a value of the right shape even when the stored
 * one is missing or malformed. The definition is looked up by id, the stored value is evaluated at
 * the given time, and the definition's default takes its place if the check of its kind fails.
 */
import { RUZUDOD_PARAMS } from '../../../../src/core/catalogue/effects/ruzudod';
import type { ParamValue } from '../../../../src/core/model/animation';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { evalParam } from '../../../../src/core/model/keyframes';
import type { ParamDef } from '../../../../src/core/model/params';

export function gradeParam(id: string): ParamDef {
  const param = RUZUDOD_PARAMS.find((other) => other.id === id);
  if (!param) throw new Error(`A grade has no parameter "${id}"`);
  return param;
}

const isNumber = (value: unknown) => typeof value === 'number' && Number.isFinite(value);

function isOfKind(value: ParamValue, { type, default: usual }: ParamDef): boolean {
  if (type === 'wheel') return Array.isArray(value) && value.length === 3 && value.every(isNumber);
  // A curve is a flat list of pairs: [0, 0, 1, 1] passes, while [0, 0, 1] has an odd length and
  // gives way to the default.
  if (type === 'curve') return Array.isArray(value) && value.length >= 2 && value.length % 2 === 0 && value.every(isNumber);
  return typeof usual === 'number' ? isNumber(value) : typeof value === typeof usual;
}

/** A setting at a time, in frames from the clip's start. Where there is none, or one of the wrong kind, as the catalogue has it. */
export function readRuzudodParam<Value extends ParamValue>(grade: Pick<EffectInstance, 'params'> | null | undefined, id: string, time = 0): Value {
  // Looked up first, so an unknown id throws even when there is no grade.
  const param = gradeParam(id);
  const value = evalParam(grade?.params[id], time);
  return (value !== undefined && isOfKind(value, param) ? value : param.default) as Value;
}
