import { useCallback } from 'react';
import { onStripsDrawnAnew } from '../../../media/strips/drawnAnew';
import { whenRestored } from '../../../ui';
import { selectedGap } from '../../core/commands/subjects';
import type { Selection } from '../../core/state/selection';
import type { AppState } from '../../core/store/appState';
import { activeOf, shownProject } from '../../core/store/edits';
import { getState, subscribe } from '../../core/store/store';
import { LanesPicture } from './picture/lanesPicture';
import type { LanesView } from './picture/lanesView';
import { rowsOf } from './rows';
import { stage } from './stage';

const selections = new WeakMap<Selection, ReadonlySet<string>>();

/** The ids of the selected clips, transitions and captions: one set for as long as nothing else is selected. */
function selectedIds(selection: Selection): ReadonlySet<string> {
  const ids = selections.get(selection) ?? new Set([...selection.clipIds, ...selection.transitionIds, ...selection.cueIds]);
  selections.set(selection, ids);
  return ids;
}

const NOTHING: ReadonlySet<string> = new Set();
const NOWHERE: LanesView['landing'] = new Map();
const gaps = new WeakMap<NonNullable<Selection['gap']>, LanesView['landing']>();

/** The selected gap as a box, the same one for as long as it is selected. */
function gapOf(state: AppState): LanesView['landing'] {
  const gap = selectedGap(state);
  if (!gap) return NOWHERE;
  const box = gaps.get(gap) ?? new Map([[gap.trackId, [gap.range]]]);
  gaps.set(gap, box);
  return box;
}

/** What the lanes show now, with what is being dragged; null leaves that out. */
export function presentView(drag = stage.get().drag): LanesView | undefined {
  const state = getState();
  const { selection, lostFiles: lost, timelineView: { scale, scroll } } = state;
  // Also an edit that a hand is still making.
  const project = shownProject(state);
  const { top, width, height } = stage.get();
  const sequence = drag?.sequence ?? activeOf(project);
  return sequence ? {
    project, lost, sequence, rows: rowsOf(sequence), scale, top, width, height,
    // Whole pixels of the display: else boxes would change their widths while they scroll.
    scroll: Math.round(scroll * devicePixelRatio) / devicePixelRatio,
    selected: drag?.selected ?? selectedIds(selection), lifted: drag?.lifted ?? NOTHING, landing: drag?.landing ?? gapOf(state),
  } : undefined;
}

/** Pixels that are drawn ahead while a film plays: it scrolls on and on, which then costs next to nothing. */
const AHEAD = 128;

/**
 * Draws the lanes on the canvas that gets the `ref`, at most once for each frame of the display. The canvas behind it is for names
 * that stand still while the first one is moved.
 */
export function useLanesPicture(): (canvas: HTMLCanvasElement | null) => (() => void) | undefined {
  return useCallback((canvas: HTMLCanvasElement | null) => {
    if (!canvas) return undefined;
    const names = canvas.nextElementSibling as HTMLCanvasElement;
    let frame = 0;
    const draw = () => {
      frame = 0;
      const view = presentView();
      if (!view || view.width === 0) return;
      const ahead = getState().playback.playing ? AHEAD : 0;
      const scroll = ahead ? Math.floor(view.scroll / ahead) * ahead : view.scroll;
      picture.draw({ ...view, scroll, width: view.width + ahead }, ahead);
      canvas.style.transform = scroll === view.scroll ? '' : `translateX(${scroll - view.scroll}px)`;
      names.hidden = ahead === 0;
      if (ahead) picture.writeAtEdge(names, view.scroll - scroll);
    };
    const wake = () => { frame ||= requestAnimationFrame(draw); };
    const picture = new LanesPicture(canvas, wake);
    const lookAgain = () => {
      picture.forgetLook();
      wake();
    };
    const theme = new MutationObserver(lookAgain);
    theme.observe(document.documentElement, { attributes: true });
    document.fonts.addEventListener('loadingdone', lookAgain);
    const followFiles = () => {
      picture.forgetMedia();
      wake();
    };
    const ends = [subscribe(wake), stage.subscribe(wake), onStripsDrawnAnew(followFiles), whenRestored(canvas, lookAgain)];
    wake();
    return () => {
      for (const end of ends) end();
      theme.disconnect();
      document.fonts.removeEventListener('loadingdone', lookAgain);
      cancelAnimationFrame(frame);
      picture.dispose();
    };
  }, []);
}
