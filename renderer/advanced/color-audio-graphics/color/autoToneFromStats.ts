import type { LumaStats } from '../scopes/lumaStats';

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value)) || 0;
const whole = (value: number) => Math.round(value) || 0;

/** Tone settings that stretch a frame over the whole range of brightness, its middle at 45 %. */
export function autoToneFromStats({ minLuma, maxLuma, avgLuma }: LumaStats) {
  const [low, high] = [clamp(minLuma, 0, 1), clamp(maxLuma, 0, 1)];
  const spread = Math.max(0.05, high - low);
  return {
    exposure: Math.round(clamp(Math.log2(0.45 / clamp(avgLuma, 0.0001, 1)), -2, 2) * 100) / 100,
    contrast: whole(clamp((1 - spread) * 120, 0, 60)),
    whites: whole(clamp((1 - high) * 100, 0, 60)),
    blacks: whole(clamp(-low * 100, -60, 0)),
    saturation: 100,
  };
}
