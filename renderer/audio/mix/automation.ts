import { markMessage } from '../../../packages/app-core/i18n/translator';
import type { Keyframe } from '../../../src/core/model/animation';
import { interpolateKeyframes } from '../../../src/core/model/keyframes';
import type { AutomationMode, Track } from '../../../src/core/model/sequence';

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

/**
 * Records a value on a track that is being written. When a touched control is let go, the track returns to the level
 * that it had before.
 */
export function writeAutomationPoint(
  track: Track,
  param: string,
  frame: number,
  value: number,
  options: { touchRelease?: boolean } = {},
): void {
  const mode = track.automationMode ?? 'read';
  if (!isAutomationWriteMode(mode)) return;
  const points = ((track.keyframes ??= {})[param] ??= []);
  const add = (time: number, level: Keyframe['value']) => {
    points.push({ time, value: level, interpolation: 'linear' });
    points.sort((a, b) => a.time - b.time);
  };
  const here = points.find((point) => point.time === frame);
  if (here) here.value = value;
  else add(frame, value);
  const earlier = points.findLast((point) => point.time < frame);
  if (mode === 'touch' && options.touchRelease && earlier && !points.some((point) => point.time === frame + 1)) {
    add(frame + 1, earlier.value);
  }
}
