import { t } from '../../../../packages/app-core/i18n/translator';
import type { FrameHold } from '../../../../src/core/model/clip';
import { removeFrameHold, setFrameHold } from '../../../model/reshaping/frameHold';
import { formDialog } from '../../controls';
import { focusedClip, selectedClips } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { getState } from '../../core/store/store';

interface HoldOptions extends Omit<FrameHold, 'frame'> {
  isHeld: boolean;
  /** What was touched. Selected clips that are held already keep the rest as it is with them, and the picture that they show. */
  touched: Partial<Omit<HoldOptions, 'touched'>>;
}

const isFree = ({ isHeld }: HoldOptions) => !isHeld;

const touches = (field: keyof HoldOptions['touched']) =>
  (values: HoldOptions): Partial<HoldOptions> => ({ touched: { ...values.touched, [field]: values[field] } });

export default {
  'frame-hold-options': formDialog<HoldOptions>({
    title: t('Frame Hold Options'),
    values() {
      const focused = focusedClip();
      if (!focused) return t('Select a clip in the timeline first.');
      // Selected together with its sound, a picture is often not the focused one.
      const clip = [focused, ...selectedClips()].find(({ kind }) => kind !== 'audio');
      if (!clip) return t('A sound has no picture that could be held.');
      const { reference = 'in-point', holdFilters = false, deinterlace = false } = clip.frameHold ?? {};
      return { isHeld: clip.frameHold !== undefined, reference, holdFilters, deinterlace, touched: {} };
    },
    rows: [
      { control: 'checkbox', field: 'isHeld', label: t('Hold On'), also: touches('isHeld') },
      {
        control: 'choice', field: 'reference', label: t('Hold Frame'), disabled: isFree, also: touches('reference'),
        options: [
          { value: 'source-timecode', label: t('Source Timecode') },
          { value: 'sequence-timecode', label: t('Sequence Timecode') },
          { value: 'in-point', label: t('In Point') },
          { value: 'out-point', label: t('Out Point') },
          { value: 'playhead', label: t('Playhead') },
        ],
      },
      { control: 'checkbox', field: 'holdFilters', label: t('Hold Filters'), disabled: isFree, also: touches('holdFilters') },
      {
        control: 'checkbox', field: 'deinterlace', label: t('Deinterlace'), disabled: isFree, also: touches('deinterlace'),
        idle: t('The choice is kept with the clip. Pictures are drawn whole.'),
      },
    ],
    undo: t('Frame Hold Options'),
    edit(project, sequence, { isHeld, touched, ...hold }) {
      if (!sequence) return false;
      const { clipIds } = getState().selection;
      return isHeld ? setFrameHold({ project, sequence }, clipIds, hold, touched) : removeFrameHold({ project, sequence }, clipIds);
    },
  }),
} satisfies DialogViews;
