import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip, FrameHold } from '../../../src/core/model/clip';
import type { Track } from '../../../src/core/model/sequence';
import { sourceSpan } from '../time/clipSpeed';
import { remappedSourceFrame } from '../time/sourceMoment';
import { pieceOf, shiftTrack, sortClips, splitClipAt } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult, sequenceTimebase } from './edit';
import { relinkPieces } from './links';
import { clipEnd, findClip, placedClip } from './lookup';
import { trackEdit } from './plainTracks';
import { keepTransitions, reconcileTransitions } from './transitionUpkeep';

export interface FrameHoldRequest extends Omit<FrameHold, 'frame'> {
  /** A source frame; absent: the one that the reference names. */
  frame?: number;
}

function referencedFrame(clip: Clip, reference: FrameHold['reference'], playhead: number): number {
  if (reference === 'playhead') return remappedSourceFrame(clip, playhead);
  const first = clip.inPoint;
  const last = first + Math.max(1, sourceSpan(clip)) - 1;
  return (reference === 'out-point') !== clip.speed.reverse ? last : first;
}

/** Freezes clips on one of their frames. */
export const setFrameHold = trackEdit((
  { sequence }: EditContext,
  ids: readonly string[],
  request: FrameHoldRequest,
): EditResult => {
  const { reference, holdFilters, deinterlace } = request;
  for (const id of ids) {
    const clip = findClip(sequence, id);
    if (!clip) continue;
    delete clip.frameHold;
    const frame = request.frame ?? referencedFrame(clip, reference, sequence.playhead);
    clip.frameHold = { reference, frame, holdFilters, deinterlace };
  }
  return editResult(t('Frame Hold Options'));
});

export function removeFrameHold({ sequence }: EditContext, ids: readonly string[]): EditResult {
  for (const id of ids) delete findClip(sequence, id)?.frameHold;
  return editResult(t('Remove Frame Hold'));
}

/** The clip in two at the playhead, with a hold on the frame seen there; nothing unless the playhead is inside it. */
function cutForHold({ sequence }: EditContext, clipId: string) {
  const placed = placedClip(sequence, clipId);
  if (!placed) return undefined;
  const { clip, track } = placed;
  const { playhead } = sequence;
  const frame = remappedSourceFrame(clip, playhead);
  const halves = splitClipAt(track, clip, playhead);
  const hold: FrameHold = { reference: 'playhead', frame, holdFilters: false, deinterlace: false };
  return halves && { track, left: halves[0], right: halves[1], hold };
}

/** Holds the frame at the playhead for the rest of the clip. */
export const addFrameHold = trackEdit((context: EditContext, clipId: string): EditResult => {
  const created = relinkPieces(context.sequence, () => {
    const cut = cutForHold(context, clipId);
    if (!cut) return [];
    cut.right.frameHold = cut.hold;
    reconcileTransitions(cut.track);
    return [cut.right];
  });
  return { ...editResult(t('Add Frame Hold')), created };
});

/** Opens a stretch at the playhead that holds its frame, two seconds unless a length is given. */
export const insertFrameHoldSegment = trackEdit((context: EditContext, clipId: string, frames?: number): EditResult => {
  const { num, den } = sequenceTimebase(context);
  const length = Math.max(1, Math.round(frames ?? (2 * num) / den));
  const created = relinkPieces(context.sequence, () => {
    const cut = cutForHold(context, clipId);
    return cut ? insertHold(cut.track, cut.left, cut.right, cut.hold, length) : [];
  });
  return { ...editResult(t('Insert Frame Hold Segment')), created };
});

function insertHold(track: Track, left: Clip, right: Clip, frameHold: FrameHold, length: number): Clip[] {
  const from = clipEnd(left);
  const held = pieceOf(left, left.start, from);
  const hold = { ...held, start: from, duration: length, inPoint: frameHold.frame, frameHold };
  keepTransitions([track], () => {
    shiftTrack(track, from, length);
    track.clips.push(hold);
    sortClips(track);
  });
  return [hold, right];
}
