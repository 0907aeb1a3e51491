import type { Keyframe, ParamValue, StoredParam } from '../../../src/core/model/animation';
import { evalNumberParam, evalParam, interpolateKeyframes, keysAround, keysOf } from '../../../src/core/model/keyframes';

/** dB below which nobody hears a sound. */
export const SILENT = -60;

const isSilent = ({ value }: Keyframe): boolean => Number(value) <= SILENT;

/** The level in dB between keyframes. Nothing without any. */
function levelBetween(keyframes: readonly Keyframe[], time: number): number | undefined {
  const around = keysAround(keyframes, time);
  if (!around.some(isSilent)) return interpolateKeyframes(around, time) as number | undefined;
  const gains = around.map((key) => ({ ...key, value: 10 ** (Number(key.value) / 20) }));
  return 20 * Math.log10(interpolateKeyframes(gains, time)!);
}

/**
 * A sound's level in dB, `time` being frames from the clip's start. Between keyframes it runs straight in dB, but evenly in loudness to
 * and from silence: most of the way down in dB is never heard.
 */
export const levelAt = (level: StoredParam | undefined, time: number): number => levelBetween(keysOf(level), time) ?? evalNumberParam(level);

/** Straight pieces by which a line that bends is drawn. */
const PIECES = 16;

type LinePoint = Pick<Keyframe, 'time' | 'value'>;

/** A sound's keyframes, with others between them where its level isn't straight in dB. */
export const levelLine = (keyframes: readonly Keyframe[]): LinePoint[] => keyframes.flatMap((key, at): LinePoint[] => {
  const next = keyframes[at + 1];
  if (!next || !(isSilent(key) || isSilent(next))) return [key];
  return Array.from({ length: PIECES }, (_, piece) => {
    const time = key.time + (next.time - key.time) * piece / PIECES;
    return { time, value: levelBetween(keyframes, time)! };
  });
});

/** What a parameter of an effect is at a time, as it is seen or heard there. */
export const paramAt = (effectId: string, id: string, stored: StoredParam | undefined, time: number): ParamValue | undefined =>
  (effectId === 'volume' && id === 'level' ? levelAt(stored, time) : evalParam(stored, time));
