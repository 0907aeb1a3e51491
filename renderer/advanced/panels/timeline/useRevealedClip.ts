import type { RefObject } from 'react';
import { useEffect, useEffectEvent } from 'react';
import type { Sequence } from '../../../../src/core/model/sequence';
import { placedClip } from '../../../model/timeline/lookup';
import { activeSequence } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { rowsOf } from './rows';

/** Pixels of a track that are enough to see its clips and to take them. */
const GRIP = 10;

/**
 * Scrolls to the track of a clip or a caption that was chosen elsewhere, such as a title that was just added. A track that can be
 * pressed where it is may be in somebody's hand: then nothing moves.
 */
export function useRevealedClip(scroller: RefObject<HTMLElement | null>): void {
  const clipId = useApp(({ selection }) => selection.focusedClipId);
  const cueId = useApp(({ selection }) => selection.cueIds.at(-1));
  const reveal = useEffectEvent((trackOf: (sequence: Sequence) => { id: string } | undefined) => {
    const [sequence, list] = [activeSequence(), scroller.current];
    const chosen = sequence && trackOf(sequence);
    const row = chosen && rowsOf(sequence).find(({ track }) => track.id === chosen.id);
    if (!row || !list) return;
    const { top, height } = row;
    if (top + height < list.scrollTop + GRIP) list.scrollTop = top;
    else if (top > list.scrollTop + list.clientHeight - GRIP) list.scrollTop = top + height - list.clientHeight;
  });
  useEffect(() => reveal((sequence) => placedClip(sequence, clipId ?? '')?.track), [clipId]);
  useEffect(() => reveal(({ captionTracks }) => captionTracks.find(({ cues }) => cues.some(({ id }) => id === cueId))), [cueId]);
}
