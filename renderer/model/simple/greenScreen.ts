import type { StoredParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { evalStringParam } from '../../../src/core/model/keyframes';
import { clampNumber } from './clampNumber';
import { findEffect, NAMES, newEffect, paramNumber, placeEffect, removeEffect, setParams } from './effects';

export interface GreenScreenSettings {
  on: boolean;
  colour: 'green' | 'blue';
  /** 0 to 100. */
  strength: number;
}

const KEY_COLORS = { green: '#00B140', blue: '#0047FF' } as const;

const keyOf = (clip: Clip) => findEffect(clip, 'ultra-key', NAMES.greenScreen);

export function getGreenScreen(clip: Clip): GreenScreenSettings {
  const key = keyOf(clip);
  const isBlue = evalStringParam(key?.params.keyColor).toLowerCase() === KEY_COLORS.blue.toLowerCase();
  return { on: !!key, colour: isBlue ? 'blue' : 'green', strength: paramNumber(key, 'tolerance', 50) };
}

/** Makes the colour behind a person see-through. */
export function setGreenScreen(clip: Clip, part: Partial<GreenScreenSettings>): void {
  const { on, colour, strength } = { ...getGreenScreen(clip), ...part };
  if (!on) {
    removeEffect(clip, 'ultra-key', NAMES.greenScreen);
    return;
  }
  const color: Record<string, StoredParam> = { keyColor: KEY_COLORS[colour] };
  const tolerance: Record<string, StoredParam> = { tolerance: clampNumber(strength, 0, 100) };
  const present = keyOf(clip);
  if (!present) placeEffect(clip, newEffect('ultra-key', NAMES.greenScreen, { setting: 'custom', ...color, ...tolerance }));
  else setParams(present, { ...part.colour && color, ...part.strength !== undefined && tolerance });
}
