import { sequenceDuration } from '../../../model/timeline/lookup';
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
      if (sequence && width) set(({ timelineView }) => ({ timelineView: { ...timelineView, scale: Math.max(1, sequenceDuration(sequence)) / width, scroll: 0 } }));
    },
  },
  'timeline.showNextScreen': turnsPages(1),
  'timeline.showPreviousScreen': turnsPages(-1),
} satisfies Commands;
