import { t } from '../../../../packages/app-core/i18n/translator';
import { ALIGNMENTS } from '../../../../src/core/catalogue/transitions/common';
import type { Track } from '../../../../src/core/model/sequence';
import type { Transition } from '../../../../src/core/model/transitions';
import { findTransition, trackById } from '../../../model/timeline/lookup';
import { maxTransitionDuration, setTransitionAlignment, setTransitionDuration, shareBeforeCut } from '../../../model/timeline/transitions';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';

interface Shape extends Pick<Transition, 'duration' | 'alignment' | 'reverse' | 'showActualSources'> {
  track: Track;
  cutAt: number;
}

const longest = ({ track, cutAt, alignment }: Shape): number => Math.max(1, maxTransitionDuration(track, cutAt, alignment));

/** The length with the room that an alignment leaves it. */
const fitted = (shape: Shape): Partial<Shape> => ({ duration: Math.min(longest(shape), Math.max(1, shape.duration)) });

export default {
  'transition-duration': formDialog<Shape>({
    title: t('Set Transition Duration'),
    values({ transitionId }) {
      const sequence = activeSequence();
      const transition = sequence && findTransition(sequence, String(transitionId));
      const track = transition && trackById(sequence, transition.trackId);
      if (!track) return t('Select a transition in the timeline.');
      if (track.locked) return t('This track is locked. Unlock it first.');
      const { cutAt, duration = 25, alignment = 'center-at-cut', reverse = false, showActualSources = false } = transition;
      return { track, cutAt, duration, alignment, reverse, showActualSources };
    },
    rows: [
      {
        label: t('Duration'),
        line: [
          { control: 'number', field: 'duration', label: t('Duration'), min: 1, precision: 0, unit: t(' frames'), also: fitted },
          { control: 'timecode', field: 'duration', label: t('Duration as timecode'), also: fitted },
        ],
      },
      { control: 'choice', field: 'alignment', label: t('Alignment'), also: fitted, options: ALIGNMENTS },
      { control: 'checkbox', field: 'reverse', label: t('Reverse') },
      { control: 'checkbox', field: 'showActualSources', label: t('Show Actual Sources') },
      { note: (shape) => t('Longest possible here: {value} frames (limited by the media handles on both sides).', { value: longest(shape) }) },
    ],
    undo: t('Set Transition Duration'),
    edit(_, sequence, { duration, alignment, reverse, showActualSources }, { transitionId }) {
      const transition = sequence && findTransition(sequence, String(transitionId));
      if (!transition) return false;
      const { id } = transition;
      const beforeCut = shareBeforeCut(transition);
      setTransitionAlignment(sequence, id, alignment);
      setTransitionDuration(sequence, id, duration, beforeCut);
      return Object.assign(transition, { reverse, showActualSources });
    },
  }),
} satisfies DialogViews;
