/*
 * Holds two dialogs about the channels of sound: one changes how clips or project items are heard,
 * the other makes mono items out of the channels of a source. Each computes its starting values
 * when it opens, and its edit function then changes the project that it is given, under the name
 * in "undo". The first decides between timeline clips and project items only when it is confirmed.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { ItemInterpretation, ProjectItem } from '../../../../src/core/model/project';
import { breakOutToMono, setChannelFormat } from '../../../model/attributes/clipSound';
import { itemHasAudio } from '../../../model/housekeeping/sourceItem';
import { formDialog } from '../../controls';
import { focusedItems, meantItems, namesOf, selectedItems } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { getState } from '../../core/store/store';

/**
 * The items are settled before the rows are drawn, so that the title, the note and the edit all
 * speak of the same ones.
 */
interface Breakout {
  items: ProjectItem[];
  inNewBin: boolean;
}

export default {
  'modify-audio-channels': formDialog<Required<Pick<ItemInterpretation, 'audioChannels'>>>({
    title: t('Audio Channels'),
    // The form begins with stereo whatever the clips have now, so OK alone sets stereo.
    values: () => ({ audioChannels: 'stereo' }),
    rows: [
      {
        control: 'choice', field: 'audioChannels', label: t('Clip Channel Format'),
        options: [
          { value: 'mono', label: t('Mono') }, { value: 'stereo', label: t('Stereo') }, { value: '5.1', label: '5.1' }, { value: 'adaptive', label: t('Adaptive') },
        ],
      },
      { note: t('Breakout to Mono creates one mono clip per source channel; Merge Clips builds a merged clip from separate audio.') },
    ],
    undo: t('Audio Channels'),
    edit(project, sequence, { audioChannels }) {
      const { clipIds } = getState().selection;
      if (!focusedItems()?.length) return sequence !== null && setChannelFormat({ project, sequence }, clipIds, audioChannels);
      // Reached only with focused items: those without sound are left out, and if none remains the
      // edit returns false.
      const items = selectedItems().filter(itemHasAudio);
      for (const { id } of items) (project.items[id]!.interpret ??= {}).audioChannels = audioChannels;
      return items.length > 0;
    },
  }),
  'breakout-to-mono': formDialog<Breakout>({
    title: t('Breakout to Mono'),
    subject: ({ items }) => namesOf(items),
    values(clicked) {
      const items = meantItems(clicked).filter(({ media }) => media?.audio.length);
      return items.length > 0 ? { items, inNewBin: true } : t('Select audio master clips in the Project panel first.');
    },
    // Built from the values, since the note counts the items: "1 selected item", but "2 selected
    // items".
    rows: ({ items }) => [
      { note: t('Creates one mono master clip per source channel for {items} selected item{value}.', { items: items.length, value: items.length === 1 ? '' : 's' }) },
      { control: 'checkbox', field: 'inNewBin', label: t('Place the mono clips in a new bin') },
    ],
    undo: t('Breakout to Mono'),
    edit(project, _, { items, inNewBin }) {
      for (const { id } of items) breakOutToMono(project, id, inNewBin);
    },
  }),
} satisfies DialogViews;
