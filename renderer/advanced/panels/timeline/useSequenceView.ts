import { useLayoutEffect } from 'react';
import type { RefObject } from 'react';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { activeSequence, projectCheckpoint } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { useSequence } from '../../core/store/useApp';
import { TRACK_HEADER_WIDTH } from './geometry';
import { rowsOf } from './rows';
import { stage } from './stage';
import { showFrom, showPlayhead } from './view';

/** Frames per pixel. */
const USUAL_SCALE = 2;

interface SequenceView {
  scale: number;
  /** Pixels along the film, and down its rows. */
  scroll: number;
  top: number;
  /** Since when its project had been open. */
  session: number;
}

const views = new Map<string, SequenceView>();

/** Shows a sequence that wasn't seen yet at its playhead, and the tracks where pictures and sounds meet. */
function showAnew(rows: HTMLElement): void {
  showFrom(0, USUAL_SCALE);
  showPlayhead(rows.clientWidth - TRACK_HEADER_WIDTH);
  const sounds = rowsOf(activeSequence()!).find(({ kind }) => kind === 'audio')?.top ?? 0;
  rows.scrollTo({ top: sounds - rows.clientHeight / 2 });
}

/** Keeps each sequence as a person left it, for as long as the program runs: its zoom and its place on both axes. */
export function useSequenceView(scroller: RefObject<HTMLElement | null>): void {
  const id = useSequence()?.id;
  const { session } = projectCheckpoint();
  useLayoutEffect(() => {
    const rows = scroller.current;
    if (id === undefined || !rows) return undefined;
    const known = views.get(id);
    // A copy of a project has sequences of the same ids, which may have become much shorter.
    if (known && known.scroll * known.scale <= sequenceDuration(activeSequence()!)) {
      showFrom(known.scroll * known.scale, known.scale);
      rows.scrollTo({ top: known.top });
      // Its playhead may have gone on in the simple editor.
      if (known.session !== session) showPlayhead(rows.clientWidth - TRACK_HEADER_WIDTH);
    } else showAnew(rows);
    stage.set({ top: rows.scrollTop });
    return () => {
      const { scale, scroll } = getState().timelineView;
      views.set(id, { scale, scroll, top: stage.get().top, session });
    };
  }, [id, session, scroller]);
}
