import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip, ClipSpeed } from '../../../../src/core/model/clip';
import { formDialog } from '../../controls';
import { selectedClips } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { changeSelectedClips } from './selectedClips';

interface TimeInterpolation {
  interpolation: ClipSpeed['interpolation'] | 'optical-flow';
}

/** What a dialog starts from: the first selected clip. */
const fromFirst = <Values extends object>(valuesOf: (clip: Clip) => Values) => (): Values | string => {
  const [first] = selectedClips();
  return first ? valuesOf(first) : t('Select a clip in the timeline first.');
};

const USUAL_FIELDS = { mode: 'none', reverseFieldDominance: false } as const;

const KEPT = t('The choice is kept with the clip. Pictures are drawn whole.');

export default {
  'field-options': formDialog<NonNullable<Clip['fieldOptions']>>({
    title: t('Field Options'),
    values: fromFirst(({ fieldOptions }) => ({ ...USUAL_FIELDS, ...fieldOptions })),
    rows: [
      { control: 'checkbox', field: 'reverseFieldDominance', label: t('Reverse Field Dominance'), idle: KEPT },
      {
        control: 'radio', field: 'mode', label: t('Field Options'), hideLabel: true, idle: KEPT,
        options: [
          { value: 'none', label: t('None') },
          { value: 'interlace-consecutive', label: t('Interlace Consecutive Frames') },
          { value: 'always-deinterlace', label: t('Always Deinterlace') },
          { value: 'flicker-removal', label: t('Flicker Removal') },
        ],
      },
    ],
    undo: t('Field Options'),
    edit(_, sequence, options) {
      changeSelectedClips(sequence, (clip) => {
        const { mode, reverseFieldDominance } = { ...USUAL_FIELDS, ...clip.fieldOptions };
        if (mode !== options.mode || reverseFieldDominance !== options.reverseFieldDominance) clip.fieldOptions = { ...options };
      });
    },
  }),
  'time-interpolation': formDialog<TimeInterpolation>({
    title: t('Time Interpolation'),
    values: fromFirst(({ speed: { interpolation } }) => ({ interpolation })),
    rows: [
      {
        control: 'radio', field: 'interpolation', label: t('Time Interpolation'), hideLabel: true,
        options: [
          { value: 'frame-sampling', label: t('Frame Sampling'), note: t('Repeats or drops whole frames. Exact, no blending.') },
          { value: 'frame-blending', label: t('Frame Blending'), note: t('Cross-dissolves neighbouring frames for smoother slow motion.') },
        ],
      },
      {
        control: 'radio', field: 'interpolation', label: t('Optical Flow'), hideLabel: true, idle: t('This program has no optical flow.'),
        options: [{ value: 'optical-flow', label: t('Optical Flow'), disabled: true }],
      },
    ],
    undo: t('Time Interpolation'),
    edit(_, sequence, { interpolation }) {
      if (interpolation === 'optical-flow') return;
      changeSelectedClips(sequence, (clip) => {
        if (clip.speed.interpolation !== interpolation) clip.speed = { ...clip.speed, interpolation };
      });
    },
  }),
} satisfies DialogViews;
