/*
 * Completes short catalogue entries with the kind, unit and step they would otherwise repeat.
 */
import type { EffectDef } from '../model/effects';
import type { ParamDef } from '../model/params';
import { numberParam } from '../model/params';

/**
 * The helpers below supply the kind.
 */
type Entry = Omit<EffectDef, 'kind'>;

/**
 * Written after the spread, the kind here wins.
 */
export const videoEffectDef = (entry: Entry): EffectDef => ({ ...entry, kind: 'video' });

/** An effect that moves pixels. */
export const geometricEffectDef = (entry: Entry): EffectDef => ({ ...entry, kind: 'video', geometric: true });

export const audioEffectDef = (entry: Entry): EffectDef => ({ ...entry, kind: 'audio' });

/**
 * A gain moves in tenths of a decibel.
 */
export const dbParam = (id: string, name: string, value = 0, min = -96, max = 24): ParamDef =>
  numberParam(id, name, value, min, max, { unit: 'dB', step: 0.1 });

/**
 * A frequency moves in whole hertz.
 */
export const hzParam = (id: string, name: string, value: number, min = 20, max = 20000): ParamDef =>
  numberParam(id, name, value, min, max, { unit: 'Hz', step: 1 });
