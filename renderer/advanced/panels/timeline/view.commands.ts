/*
 * Offers the timeline's zoom and paging commands as handlers bound to the timeline panel. Each
 * reads the present view from the store when it runs and hands a new scale or scroll on. Only
 * fitting the whole sequence writes both to the store in one step.
 */
import { sequenceDuration } from '../../../model/timeline/lookup';
import { SCROLL_ZONE } from '../../../ui';
import type { CommandHandler, Commands } from '../../core/registry/commands';
import { activeSequence } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { stage } from './stage';
import { placeLookedAt, scrollTo, zoomTo } from './view';

const turnsPages = (pages: number): CommandHandler =>
  ({ panel: 'timeline', run: () => scrollTo(getState().timelineView.scroll + pages * stage.get().width) });

/**
 * The change gets the present frames per pixel, and the place that keys zoom at stays where it is.
 */
const zooms = (change: (scale: number) => number): CommandHandler =>
  ({ panel: 'timeline', run: () => zoomTo(change(getState().timelineView.scale), placeLookedAt()) });

/**
 * The outer min and max keep a scale that is already past a limit, as fitting a long film may
 * leave it: zooming out at 600 gives max(600, min(400, 900)), so 600 and not a jump back to 400.
 * Zooming in at 0.025 stops at 0.02.
 */
export default {
  'sequence.zoomIn': zooms((scale) => Math.min(scale, Math.max(0.02, scale / 1.5))),
  'sequence.zoomOut': zooms((scale) => Math.max(scale, Math.min(400, scale * 1.5))),
  'timeline.zoomToSequence': {
    panel: 'timeline',
    run() {
      const sequence = activeSequence();
      const { width } = stage.get();
      // Clips can be taken to the film's end without scrolling on.
      const room = Math.max(1, width - SCROLL_ZONE);
      // An empty sequence counts as one frame, because a scale of zero would break the divisions
      // by it.
      if (sequence && width) set(({ timelineView }) => ({ timelineView: { ...timelineView, scale: Math.max(1, sequenceDuration(sequence)) / room, scroll: 0 } }));
    },
  },
  'timeline.showNextScreen': turnsPages(1),
  'timeline.showPreviousScreen': turnsPages(-1),
} satisfies Commands;
