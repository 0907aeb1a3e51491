import { t } from '../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../src/core/model/project';
import type { MergeOptions } from '../../../model/placing/mergeClips';
import { mergeClips } from '../../../model/placing/mergeClips';
import { formDialog } from '../../controls';
import { selectedItems } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { timelessNote, unmarkedNote } from './unmarked';

interface Merge extends Required<Pick<MergeOptions, 'point' | 'removeAudioFromAV'>> {
  items: ProjectItem[];
  /** Empty without a picture among them. */
  videoId: string;
}

const hasPicture = ({ media }: ProjectItem): boolean => media?.video !== undefined;

export default {
  'merge-clips': formDialog<Merge>({
    title: t('Merge Clips'),
    values() {
      const items = selectedItems();
      return { items, videoId: items.find(hasPicture)?.id ?? '', point: 'timecode', removeAudioFromAV: true };
    },
    rows: ({ items }) => [
      {
        control: 'choice', field: 'videoId', label: t('Video clip'), nameOf: () => t('None'),
        options: items.map((item) => ({ value: item.id, label: item.name, disabled: !hasPicture(item) })),
      },
      {
        control: 'choice', field: 'point', label: t('Synchronize point'),
        options: [{ value: 'clip-start', label: t('In Points') }, { value: 'timecode', label: t('Timecode') }, { value: 'clip-marker', label: t('Clip Marker') }],
      },
      timelessNote(({ point }) => point === 'timecode', () => items),
      unmarkedNote(({ point }) => point === 'clip-marker', () => items),
      { control: 'checkbox', field: 'removeAudioFromAV', label: t('Remove audio from AV clip') },
      { note: t('{value} audio clip(s) will be merged with the video.', { value: Math.max(0, items.length - 1) }) },
    ],
    confirmDisabled: ({ videoId }) => !videoId,
    undo: t('Merge Clips'),
    edit(project, sequence, { items, videoId, ...options }) {
      if (!sequence) return false;
      return mergeClips({ project, sequence }, videoId, items.map(({ id }) => id).filter((id) => id !== videoId), options).result;
    },
  }),
} satisfies DialogViews;
