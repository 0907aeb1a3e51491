import { audioEffectById } from '../../../../src/core/catalogue/effectRegistry';
import type { Keyframe } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { interpolateKeyframes } from '../../../../src/core/model/keyframes';
import type { Sequence, Track } from '../../../../src/core/model/sequence';
import { isMoving, readNumberParam } from '../../../audio/effects/params';
import { SILENT } from '../../../model/effects/soundLevel';

/** Gains that don't reach this many dB aren't worth an effect. */
export const AUDIBLE_DB = 0.01;

/** Frames by which a clip's sound rises from silence at its head and falls to it at its tail. */
export interface FadeLengths {
  fadeIn: number;
  fadeOut: number;
}

/** What keyframes do from one time to another: their levels there and between. Those before and after may be what a trim cut off. */
function levelsWithin(keyframes: readonly Keyframe[], from: number, to: number): { time: number; level: number }[] {
  const between = keyframes.map(({ time }) => time).filter((time) => time > from && time < to).sort((a, b) => a - b);
  return [from, ...between, to].map((time) => ({ time, level: Number(interpolateKeyframes(keyframes, time)) }));
}

/** A volume that does no more than fade in and out: its level between. Nothing for one that moves in other ways. */
function fadedLevel({ duration }: Clip, { params }: EffectInstance): FadeLengths & { level: number } | undefined {
  const { level = 0 } = params;
  const steady = (at: number) => ({ level: at, fadeIn: 0, fadeOut: 0 });
  if (!isMoving(level)) return steady(readNumberParam(params, 'level'));
  const points = levelsWithin(level.keyframes, 0, duration);
  const isEven = (some: typeof points) => some.every((point) => point.level === some[0]!.level);
  if (isEven(points)) return steady(points[0]!.level);
  const between = points.filter((point) => point.level > SILENT || (point.time > 1 && point.time < duration - 1));
  const [first, last] = [between[0], between.at(-1)];
  return first && last && isEven(between) ? { level: first.level, fadeIn: first.time, fadeOut: duration - last.time } : undefined;
}

const isVolume = ({ effectId }: EffectInstance): boolean => effectId === 'volume';

const sounds = ({ enabled, params }: EffectInstance): boolean => enabled && !readNumberParam(params, 'bypass');

/** What a track's control plays at its time, instead of where it stands now. */
const recorded = ({ automationMode, keyframes }: Track, control: string) => (automationMode === 'off' ? [] : keyframes?.[control] ?? []);

/** dB by which a track's fader changes a clip; nothing while it moves under it. */
function faderLevel({ start, duration }: Clip, track: Track): number | undefined {
  const points = recorded(track, 'volume');
  if (points.length === 0) return track.volumeDb ?? 0;
  const levels = levelsWithin(points, start, start + duration).map(({ level }) => level);
  return Math.max(...levels) - Math.min(...levels) > AUDIBLE_DB ? undefined : levels[0];
}

/** dB by which a clip's sound is louder than its file's: its own gain, its volume and its track's. 0 when that can't be heard. */
export function steadyGainDb(clip: Clip, track: Track): number {
  const volumes = clip.effects.filter((effect) => isVolume(effect) && sounds(effect));
  const gain = volumes.reduce((sum, effect) => sum + (fadedLevel(clip, effect)?.level ?? 0), clip.gainDb + (faderLevel(clip, track) ?? 0));
  return Math.abs(gain) > AUDIBLE_DB ? gain : 0;
}

/** The fades that a clip's volume makes; 0 without. */
export function volumeFades(clip: Clip): FadeLengths {
  const fades = clip.effects.filter((effect) => isVolume(effect) && sounds(effect)).map((effect) => fadedLevel(clip, effect));
  const longest = (side: keyof FadeLengths) => Math.max(0, ...fades.map((fade) => fade?.[side] ?? 0));
  return { fadeIn: longest('fadeIn'), fadeOut: longest('fadeOut') };
}

const TRAVELLING = ['volume', 'motion', 'opacity'];

/** The effects that a person added to a clip and that stay behind when it goes to another program, which takes one gain for a clip. */
export const effectsLeftBehind = (clip: Clip): EffectInstance[] => clip.effects.filter((effect) =>
  sounds(effect) && (isVolume(effect) && !fadedLevel(clip, effect) || !effect.fixed && !TRAVELLING.includes(effect.effectId)));

/**
 * The names of what the mixer does to a track's clips, by itself or in its submix, and that stays behind: a moving fader and that of
 * the submix, panning, mutes while it plays, and inserts.
 */
export function trackEffectsLeftBehind(track: Track, { submixes }: Sequence): string[] {
  const output = submixes.find(({ id }) => id === track.outputId);
  const controls = [
    (output?.volumeDb || track.clips.some((clip) => faderLevel(clip, track) === undefined)) && 'volume',
    (track.pan || output?.pan || recorded(track, 'pan').length > 0 || recorded(track, 'balance').length > 0) && 'panner',
    recorded(track, 'mute').length > 0 && 'mute',
  ];
  const inserts = [track, output].flatMap((strip) => strip?.inserts ?? []).filter((effect) => effect && sounds(effect)).map((effect) => effect!.effectId);
  return [...controls, ...inserts].flatMap((id) => (id && audioEffectById(id)?.name) || []);
}
