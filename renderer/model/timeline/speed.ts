import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip, ClipSpeed } from '../../../src/core/model/clip';
import type { Track } from '../../../src/core/model/sequence';
import { sourceSpan } from '../time/clipSpeed';
import { clearRange, shiftTrack, sortClips } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { sourceAhead } from './handles';
import { linkPartners, relinkPieces } from './links';
import { allTracks, clipEnd, clipNeighbours, placedClip } from './lookup';
import { trackEdit } from './plainTracks';
import { keepTransitions } from './transitionUpkeep';

/** What is absent stays as it is. */
export interface ClipSpeedRequest extends Partial<Pick<ClipSpeed, 'reverse' | 'maintainAudioPitch' | 'interpolation'>> {
  /** Factor. Goes before `durationFrames`. */
  speed?: number;
  durationFrames?: number;
  /** Absent or true: linked clips change too. */
  linkedChange?: boolean;
  /** Later clips of the track move by the change of length. Else a longer clip overwrites what it reaches. */
  rippleTrailing?: boolean;
}

/** Source frames to play at a new speed: never more than there are, whatever rounding made of the length. */
const playableSpan = (clip: Clip): number => Math.max(1, Math.min(sourceSpan(clip), sourceAhead(clip)));

function rateAndLength(clip: Clip, { speed, durationFrames }: ClipSpeedRequest): { rate: number; duration: number } {
  const span = playableSpan(clip);
  if (speed !== undefined) {
    const rate = Math.max(0.01, Math.abs(speed));
    return { rate, duration: Math.max(1, Math.round(span / rate)) };
  }
  if (durationFrames !== undefined) {
    const duration = Math.max(1, Math.round(durationFrames));
    return { rate: span / duration, duration };
  }
  return { rate: clip.speed.rate, duration: clip.duration };
}

function changeSpeed(track: Track, clip: Clip, request: ClipSpeedRequest): void {
  const { rate, duration } = rateAndLength(clip, request);
  const end = clipEnd(clip);
  const change = duration - clip.duration;
  clip.speed = {
    rate,
    reverse: request.reverse ?? clip.speed.reverse,
    maintainAudioPitch: request.maintainAudioPitch ?? clip.speed.maintainAudioPitch,
    interpolation: request.interpolation ?? clip.speed.interpolation,
  };
  if (!request.rippleTrailing) clearRange(track, end, end + change, false);
  clip.duration = duration;
  if (request.rippleTrailing) shiftTrack(track, end, change);
  sortClips(track);
}

/** Gives clips another speed, length or direction. */
export const setClipSpeed = trackEdit((
  { sequence }: EditContext,
  ids: readonly string[],
  request: ClipSpeedRequest,
): EditResult => {
  const handled = new Set<string>();
  relinkPieces(sequence, () => keepTransitions(allTracks(sequence).filter((track) => !track.locked), () => {
    for (const id of ids) {
      const placed = placedClip(sequence, id);
      if (!placed || placed.track.locked || handled.has(id)) continue;
      const group = request.linkedChange === false ? [placed.clip] : linkPartners(sequence, placed.clip);
      for (const clip of group) {
        // An earlier one of the group may have overwritten it.
        const member = placedClip(sequence, clip.id);
        if (!member || member.track.locked || handled.has(clip.id)) continue;
        handled.add(clip.id);
        changeSpeed(member.track, member.clip, request);
      }
    }
  }));
  return editResult(t('Clip Speed / Duration'));
});

/** Stretches the clip to a new length by its speed, as far as its neighbour. The other end stays. */
export const rateStretch = trackEdit((
  { sequence }: EditContext,
  clipId: string,
  frames: number,
  side: 'in' | 'out' = 'out',
): EditResult => {
  const placed = placedClip(sequence, clipId);
  if (placed && !placed.track.locked) {
    const { clip, track } = placed;
    const { prev, next } = clipNeighbours(track, clip);
    const end = clipEnd(clip);
    const room = side === 'in' ? end - (prev ? clipEnd(prev) : 0) : (next?.start ?? Infinity) - clip.start;
    const duration = Math.max(1, Math.round(Math.min(room, frames)));
    const rate = playableSpan(clip) / duration;
    keepTransitions([track], () => {
      if (side === 'in') clip.start = end - duration;
      clip.duration = duration;
      clip.speed = { ...clip.speed, rate };
    });
  }
  return editResult(t('Rate Stretch'));
});
