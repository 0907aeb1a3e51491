import { markMessage } from '../../../packages/app-core/i18n/translator';
import type { Keyframe } from '../../../src/core/model/animation';
import { interpolateKeyframes, thinned } from '../../../src/core/model/keyframes';
import type { AutomationMode, Track } from '../../../src/core/model/sequence';
import { forReading } from '../../model/timeline/reading';

/** English labels, translated where they are shown. */
export const AUTOMATION_MODES: readonly { id: AutomationMode; label: string }[] = [
  { id: 'off', label: markMessage('Off') },
  { id: 'read', label: markMessage('Read') },
  { id: 'latch', label: markMessage('Latch') },
  { id: 'touch', label: markMessage('Touch') },
  { id: 'write', label: markMessage('Write') },
];

/** Moving a control records it. */
export const isAutomationWriteMode = (mode: AutomationMode): boolean =>
  mode === 'latch' || mode === 'touch' || mode === 'write';

/** The values of keyframes at `count × perFrame` instants from a frame on; nothing without keyframes. */
export function sampleEnvelope(
  keyframes: readonly Keyframe[] | undefined,
  start: number,
  count: number,
  perFrame: number,
  fallback: number,
): Float32Array | undefined {
  if (!keyframes?.length) return undefined;
  return Float32Array.from({ length: Math.max(1, Math.round(count * perFrame)) }, (_, i) => {
    const value = interpolateKeyframes(keyframes, start + i / perFrame);
    return typeof value === 'number' ? value : fallback;
  });
}

const pointAt = (time: number, value: Keyframe['value']): Keyframe => ({ time, value, interpolation: 'linear' });

/**
 * The points of a movement with another one. `since`: the time of the point that the same hand wrote before, while the film
 * plays. What lay between belongs to an earlier movement and goes, and a value that stays keeps its first and its last point.
 */
export function recordPoint(points: readonly Keyframe[], time: number, value: number, since?: number): Keyframe[] {
  const sorted = [...points].sort((a, b) => a.time - b.time);
  const before = sorted.filter((point) => point.time < time && (since === undefined || point.time <= since));
  const [start, last] = before.slice(-2);
  if (last && last.time === since && last.value === value && start?.value === value) before.pop();
  const here = sorted.find((point) => point.time === time);
  return [...before, here ? { ...here, value } : pointAt(time, value), ...sorted.filter((point) => point.time > time)];
}

/** How far a level may lie beside the line between the points that stay, in dB. Nobody hears it. */
const UNHEARD = 0.1;

/** The points without those of a movement, from one time to another, that lie on the line between others. */
export function thinnedPoints(points: readonly Keyframe[], from: number, to: number): Keyframe[] {
  const isMoved = ({ time }: Keyframe) => time >= from && time <= to;
  const kept = new Set(thinned(points.filter(isMoved), UNHEARD));
  return points.filter((point) => kept.has(point) || !isMoved(point));
}

/**
 * Records a value on a track that is being written, as {@link recordPoint} does. When a touched control is let go, the track
 * returns to the level that it had before.
 */
export function writeAutomationPoint(
  track: Track,
  param: string,
  frame: number,
  value: number,
  { touchRelease, since }: { touchRelease?: boolean; since?: number } = {},
): void {
  const mode = track.automationMode ?? 'read';
  if (!isAutomationWriteMode(mode)) return;
  const lanes = (track.keyframes ??= {});
  const points = recordPoint(forReading(lanes[param] ?? []), frame, value, since);
  const earlier = points.findLast((point) => point.time < frame);
  const returns = mode === 'touch' && touchRelease && earlier && !points.some((point) => point.time === frame + 1);
  lanes[param] = returns ? recordPoint(points, frame + 1, Number(earlier.value)) : points;
}
