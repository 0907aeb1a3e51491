import type { Keyframe } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import { evalNumberParam, evalStringParam } from '../../../../src/core/model/keyframes';
import type { Sequence } from '../../../../src/core/model/sequence';
import { storedFixedEffect } from '../../../model/attributes/clipEffects';
import { isDucked, levelUnducked, setDuckedLevels } from '../../../model/attributes/duckedLevels';
import { ownVolume } from '../../../model/effects/fades';
import type { FrameRange } from '../../../model/timeline/gaps';
import { clipEnd, findClip } from '../../../model/timeline/lookup';
import type { AudioType, DuckingSettings } from '../state/sound';

export const defaultDucking = (): DuckingSettings =>
  ({ enabled: false, duckAgainst: ['dialogue'], sensitivity: 6, duckAmount: -18, fades: 1, fadeDurationMs: 800 });

export const fpsOf = ({ settings: { timebase } }: Sequence): number => timebase.num / timebase.den;

/** When others are heard that a clip is to make room for, in frames of the sequence. Between them it stays down for `pause` frames. */
function heardOver(
  { audioTracks }: Sequence, clip: Clip, { duckAgainst }: DuckingSettings, typeOf: (clip: Clip) => AudioType | null, pause: number,
): FrameRange[] {
  const spans = audioTracks.flatMap(({ clips }) => clips).flatMap((other): FrameRange[] => {
    const type = typeOf(other);
    const [from, to] = [Math.max(other.start, clip.start), Math.min(clipEnd(other), clipEnd(clip))];
    return other.id !== clip.id && type !== null && duckAgainst.includes(type) && from < to ? [[from, to]] : [];
  });
  const merged: FrameRange[] = [];
  for (const [from, to] of spans.sort((a, b) => a[0] - b[0])) {
    const last = merged.at(-1);
    if (last && from - last[1] <= pause) last[1] = Math.max(last[1], to);
    else merged.push([from, to]);
  }
  return merged;
}

const AMOUNTS = ['sensitivity', 'duckAmount', 'fades', 'fadeDurationMs'] as const;
const noteOf = (setting: keyof DuckingSettings) => `movriDucked_${setting}`;

/** The settings that a clip is lowered with, as the same effect remembers them; nothing while it isn't. */
export function duckingOf(clip: Pick<Clip, 'effects'>): DuckingSettings | undefined {
  const params = isDucked(clip) && ownVolume(clip)?.params;
  if (!params) return undefined;
  const ducking = defaultDucking();
  for (const name of AMOUNTS) ducking[name] = evalNumberParam(params[noteOf(name)], 0, ducking[name]);
  const against = evalStringParam(params[noteOf('duckAgainst')], 0, ducking.duckAgainst.join(' '));
  return { ...ducking, enabled: true, duckAgainst: against.split(' ').filter(Boolean) as AudioType[] };
}

function noteDucking(clip: Clip, ducking: DuckingSettings): void {
  const { params } = storedFixedEffect(clip, 'volume');
  // Also while nobody is heard over it.
  params.movriDucked = true;
  for (const name of AMOUNTS) params[noteOf(name)] = ducking[name];
  params[noteOf('duckAgainst')] = ducking.duckAgainst.join(' ');
}

/** The levels of a clip that goes down under others and comes back up to its own. Times are frames from its start. */
export function generateDuckingKeyframes(
  sequence: Sequence, clipId: string, ducking: DuckingSettings, typeOf: (clip: Clip) => AudioType | null, fps: number,
): Keyframe<number>[] {
  const clip = findClip(sequence, clipId);
  if (!clip) return [];
  const own = levelUnducked(clip);
  const fade = Math.max(1, Math.round(ducking.fadeDurationMs / 1000 * ducking.fades * fps));
  // What would come up in a pause shorter than a fade would do so under the others.
  const pause = Math.max(Math.round(ducking.sensitivity / 10 * fps), fade - 1);
  const spans = heardOver(sequence, clip, ducking, typeOf, pause);
  return spans.flatMap(([from, to], at) => {
    // In a pause, up and down share the room that there is.
    const rise = Math.min(fade, Math.floor(((spans[at + 1]?.[0] ?? Infinity) - to) / 2));
    const fall = Math.min(fade, Math.floor((from - (spans[at - 1]?.[1] ?? -Infinity)) / 2));
    const [start, end] = [from - clip.start, to - clip.start];
    const levels: [time: number, change: number][] = [
      [Math.max(0, start - fall), 0], [start, ducking.duckAmount], [end, ducking.duckAmount], [Math.min(clip.duration, end + rise), 0],
    ];
    return levels.map(([time, change]): Keyframe<number> => ({ time, value: own + change, interpolation: 'linear' }));
  });
}

export const typeOf = ({ movriSound }: Clip): AudioType | null => movriSound ?? null;

/** Lowers a clip under what is heard over it now, from its own level. */
export function duck(sequence: Sequence, clip: Clip, ducking: DuckingSettings): void {
  setDuckedLevels(sequence, clip, generateDuckingKeyframes(sequence, clip.id, ducking, typeOf, fpsOf(sequence)));
  noteDucking(clip, ducking);
}
