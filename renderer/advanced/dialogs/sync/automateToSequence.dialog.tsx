import { t } from '../../../../packages/app-core/i18n/translator';
import type { AutomateOptions } from '../../../model/placing/automateToSequence';
import { automateToSequence } from '../../../model/placing/automateToSequence';
import { formDialog } from '../../controls';
import { editAndSelect } from '../../core/commands/editSequence';
import { requireSequence, selectedFootage } from '../../core/commands/subjects';
import { usualScaling } from '../../core/project/usualScaling';
import type { DialogViews } from '../../core/registry/dialogs';
import { getState } from '../../core/store/store';

interface Placing extends Omit<AutomateOptions, 'transitions' | 'transitionDefaults' | 'scalingOf' | 'startAt'> {
  itemIds: string[];
  applyDefaultVideo: boolean;
  applyDefaultAudio: boolean;
}

export default {
  'automate-to-sequence': formDialog<Placing>({
    title: t('Automate to Sequence'),
    values() {
      const items = selectedFootage();
      if (items.length === 0) return t('Select items in the Project panel first.');
      return {
        itemIds: items.map(({ id }) => id), ordering: 'sort-order', placement: 'sequentially', method: 'overwrite', clipOverlap: 0,
        clipOverlapUnits: 'seconds', applyDefaultVideo: false, applyDefaultAudio: false, ignoreAudio: false, ignoreVideo: false,
      };
    },
    rows: ({ itemIds }) => [
      {
        control: 'choice', field: 'ordering', label: t('Ordering'),
        options: [{ value: 'sort-order', label: t('Sort Order') }, { value: 'selection-order', label: t('Selection Order') }],
      },
      {
        control: 'choice', field: 'placement', label: t('Placement'),
        options: [{ value: 'sequentially', label: t('Sequentially') }, { value: 'at-unnumbered-markers', label: t('At Unnumbered Markers') }],
      },
      {
        control: 'choice', field: 'method', label: t('Method'),
        options: [{ value: 'insert', label: t('Insert Edit') }, { value: 'overwrite', label: t('Overwrite Edit') }],
      },
      {
        label: t('Clip overlap'),
        line: [
          { control: 'number', field: 'clipOverlap', label: t('Clip overlap'), min: 0, max: 300, step: 0.5, precision: 1 },
          { control: 'choice', field: 'clipOverlapUnits', label: t('Units'), options: [{ value: 'seconds', label: t('Seconds') }, { value: 'frames', label: t('Frames') }] },
        ],
      },
      null,
      { control: 'checkbox', field: 'applyDefaultVideo', label: t('Apply default video transition') },
      { control: 'checkbox', field: 'applyDefaultAudio', label: t('Apply default audio transition') },
      { control: 'checkbox', field: 'ignoreAudio', label: t('Ignore audio') },
      { control: 'checkbox', field: 'ignoreVideo', label: t('Ignore video') },
      { note: t('{count} item(s) selected in the Project panel.', { count: itemIds.length }) },
    ],
    confirm({ itemIds, applyDefaultVideo, applyDefaultAudio, ...options }) {
      if (!requireSequence()) return;
      const transitions = { applyDefaultVideo, applyDefaultAudio };
      const { transitionDefaults } = getState();
      editAndSelect(t('Automate to Sequence'), (context) => (
        automateToSequence(context, itemIds, { ...options, transitions, transitionDefaults, scalingOf: usualScaling })
      ));
    },
  }),
} satisfies DialogViews;
