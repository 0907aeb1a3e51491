import { sequenceDuration } from '../../../model/timeline/lookup';
import { SCROLL_ZONE } from '../../../ui';
import type { CommandHandler, Commands } from '../../core/registry/commands';
import { activeSequence } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { stage } from './stage';
import { scrollTo } from './view';

const turnsPages = (pages: number): CommandHandler =>
  ({ panel: 'timeline', run: () => scrollTo(getState().timelineView.scroll + pages * stage.get().width) });

export default {
  'timeline.zoomToSequence': {
    panel: 'timeline',
    run() {
      const sequence = activeSequence();
      const { width } = stage.get();
      // Clips can be taken to the film's end without scrolling on.
      const room = Math.max(1, width - SCROLL_ZONE);
      if (sequence && width) set(({ timelineView }) => ({ timelineView: { ...timelineView, scale: Math.max(1, sequenceDuration(sequence)) / room, scroll: 0 } }));
    },
  },
  'timeline.showNextScreen': turnsPages(1),
  'timeline.showPreviousScreen': turnsPages(-1),
} satisfies Commands;
