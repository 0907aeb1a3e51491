import type { RefObject } from 'react';
import { useEffect, useEffectEvent } from 'react';
import { placedClip } from '../../../model/timeline/lookup';
import { activeSequence } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { rowsOf } from './rows';

/**
 * Scrolls to the track of a clip that was chosen elsewhere, such as a title that was just added. A clip of which anything is in
 * sight may be in somebody's hand: then nothing moves.
 */
export function useRevealedClip(scroller: RefObject<HTMLElement | null>): void {
  const clipId = useApp(({ selection }) => selection.focusedClipId);
  const reveal = useEffectEvent(() => {
    const [sequence, list] = [activeSequence(), scroller.current];
    const trackId = sequence && placedClip(sequence, clipId ?? '')?.track.id;
    const row = trackId && rowsOf(sequence).find(({ track }) => track.id === trackId);
    if (!row || !list) return;
    const { top, height } = row;
    if (top + height <= list.scrollTop) list.scrollTop = top;
    else if (top >= list.scrollTop + list.clientHeight) list.scrollTop = top + height - list.clientHeight;
  });
  useEffect(() => reveal(), [clipId]);
}
