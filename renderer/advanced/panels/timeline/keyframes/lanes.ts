import type { AnimatedParam, Keyframe } from '../../../../../src/core/model/animation';
import type { Clip } from '../../../../../src/core/model/clip';
import { isAnimatedParam } from '../../../../../src/core/model/keyframes';
import type { Sequence, SequenceDisplay, Track } from '../../../../../src/core/model/sequence';
import { fixedEffectOf } from '../../../../model/attributes/clipEffects';
import { sequenceDuration } from '../../../../model/timeline/lookup';
import type { TimelineViewState } from '../../../core/state/timeline';
import { CLIP_GAP, NARROWEST, spanOf } from '../geometry';
import type { TrackRow } from '../rows';

/** The lowest and the highest value that a lane shows: percent, dB, places from left to right, and 1 for muted. */
const RANGES: Readonly<Record<string, readonly [low: number, high: number]>> = {
  opacity: [0, 100], volume: [-24, 6], pan: [-100, 100], balance: [-100, 100], mute: [0, 1],
};

export const keyframeValueRange = (view: string): readonly [low: number, high: number] => RANGES[view] ?? [0, 100];

/** Where the values of a clip's lane are kept. */
export const CLIP_PARAMS: Readonly<Record<string, { effectId: string; param: string; resting: number }>> = {
  opacity: { effectId: 'opacity', param: 'opacity', resting: 100 },
  volume: { effectId: 'volume', param: 'level', resting: 0 },
};

const TRACK_VIEW = 'track:';

/** Keyframes over a clip or a whole track. */
export interface KeyLane {
  track: Track;
  /** Absent for the track's own. */
  clip?: Clip;
  /** What they change: "opacity", "volume", "pan", "balance" or "mute". */
  view: string;
  /** Frames of the sequence that the lane covers. Keyframes count from its start. */
  start: number;
  duration: number;
  keys: readonly Keyframe[];
  /** The value without keyframes. */
  resting: number;
}

/** A clip's parameter as it is stored, if it is an animated one or can be. */
function clipParam(clip: Clip, view: string): AnimatedParam | undefined {
  const place = CLIP_PARAMS[view];
  const stored = place && fixedEffectOf(clip, place.effectId)?.params[place.param];
  if (isAnimatedParam(stored)) return stored;
  return typeof stored === 'number' ? { animated: false, value: stored, keyframes: [] } : undefined;
}

function clipLane(track: Track, clip: Clip, view: string): KeyLane {
  const param = clipParam(clip, view);
  const resting = typeof param?.value === 'number' ? param.value : CLIP_PARAMS[view]!.resting;
  return { track, clip, view, start: clip.start, duration: Math.max(1, clip.duration), keys: param?.animated ? param.keyframes ?? [] : [], resting };
}

const restingOfTrack = ({ volumeDb = 0, muted, pan = 0 }: Track, view: string): number => (
  view === 'volume' ? volumeDb : view === 'mute' ? Number(muted) : pan
);

const trackLane = (track: Track, view: string, duration: number): KeyLane =>
  ({ track, view, start: 0, duration, keys: track.keyframes?.[view] ?? [], resting: restingOfTrack(track, view) });

/** Whether a track's keyframes are shown at all, whichever it has chosen. */
const areShown = ({ kind }: Track, { videoKeyframes, audioKeyframes }: SequenceDisplay): boolean => (kind === 'video' ? videoKeyframes : audioKeyframes);

/** The keyframe lanes of a row: one over each clip, or one over the track. */
export function keyLanesOf(sequence: Sequence, { track }: TrackRow): KeyLane[] {
  const { keyframeView = 'none' } = track;
  if (!areShown(track, sequence.display)) return [];
  if (keyframeView.startsWith(TRACK_VIEW)) return [trackLane(track, keyframeView.slice(TRACK_VIEW.length), Math.max(1, sequenceDuration(sequence)))];
  return keyframeView in CLIP_PARAMS ? track.clips.map((clip) => clipLane(track, clip, keyframeView)) : [];
}

/** Pixels from the lanes' left edge and the first row's upper one. */
interface LaneBox {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** A clip's lane covers its box, a track's its whole row. */
export function boxOfLane(view: Pick<TimelineViewState, 'scale' | 'scroll'>, { top, height }: TrackRow, lane: KeyLane): LaneBox {
  const across = spanOf(view, lane, lane.clip ? NARROWEST.clip : 1);
  return lane.clip ? { ...across, top: top + CLIP_GAP, height: height - 2 * CLIP_GAP - 1 } : { ...across, top, height };
}

/** How far below a lane's upper edge a value lies, as a share of its height. */
export function heightOf(view: string, value: number): number {
  const [low, high] = keyframeValueRange(view);
  return 1 - Math.max(0, Math.min(1, (value - low) / (high - low)));
}

/** The value at a share of a lane's height below its upper edge, to a hundredth. */
export function valueAt(view: string, height: number): number {
  const [low, high] = keyframeValueRange(view);
  return Math.round((low + (1 - Math.max(0, Math.min(1, height))) * (high - low)) * 100) / 100;
}

export const keyValue = ({ value }: Pick<Keyframe, 'value'>): number => (typeof value === 'number' ? value : 0);
