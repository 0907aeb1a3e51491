import { t } from '../../../../packages/app-core/i18n/translator';
import type { Sequence } from '../../../../src/core/model/sequence';
import { makeSplitEdit } from '../../../model/reshaping/trimToPlayhead';
import { findClip } from '../../../model/timeline/lookup';
import { onPlainTracks } from '../../../model/timeline/plainTracks';
import { shotsOf } from '../../../model/timeline/shots';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { getState } from '../../core/store/store';

interface SplitEdit {
  cut: 'j-cut' | 'l-cut';
  /** Frames. */
  offset: number;
}

/** Of each shot among the clips its picture, if it has one. */
function pictures(sequence: Sequence, clipIds: readonly string[]): Set<string> {
  const clips = clipIds.flatMap((id) => findClip(sequence, id) ?? []);
  return new Set(clips.map(shotsOf(sequence)).map((shot) => shot.clips[0]!.id));
}

export default {
  'split-edit': formDialog<SplitEdit>({
    title: t('Make Split Edit'),
    confirmLabel: t('Make Split Edit'),
    values: () => ({ cut: 'j-cut', offset: 12 }),
    rows: [
      {
        control: 'choice', field: 'cut', label: t('Cut{place}', { place: null }),
        options: [
          { value: 'j-cut', label: t('J-Cut — audio leads the picture') },
          { value: 'l-cut', label: t('L-Cut — audio follows the picture') },
        ],
      },
      { control: 'number', field: 'offset', label: t('Offset'), min: 1, max: 600, precision: 0, unit: t(' frames') },
      { note: t('The linked audio is trimmed on its own; the picture stays where it is.') },
    ],
    undo: ({ cut }) => (cut === 'j-cut' ? t('J Cut') : t('L Cut')),
    edit(project, sequence, { cut, offset }) {
      if (!sequence) return undefined;
      const warnings: string[] = [];
      onPlainTracks(sequence, (plain) => {
        for (const id of pictures(plain, getState().selection.clipIds)) warnings.push(...makeSplitEdit({ project, sequence: plain }, id, cut, offset).warnings ?? []);
      });
      return { warnings };
    },
  }),
} satisfies DialogViews;
