import { t } from '../../../../packages/app-core/i18n/translator';
import type { Marker } from '../../../../src/core/model/clip';
import { createMarker } from '../../../../src/core/model/clip';
import type { FormRows } from '../../controls';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';

const rows: FormRows<Marker> = [
  { control: 'text', field: 'name', label: t('Name') },
  { control: 'text', field: 'comment', label: t('Comment'), multiline: true },
  { control: 'timecode', field: 'duration', label: t('Duration'), format: 'frames' },
  {
    control: 'choice', field: 'kind', label: t('Type'),
    options: [
      { value: 'comment', label: t('Comment Marker') },
      { value: 'chapter', label: t('Chapter Marker') },
      { value: 'segmentation', label: t('Segmentation Marker') },
    ],
  },
  { control: 'color', field: 'color', label: t('Colour') },
];

export default {
  'edit-marker': formDialog<Marker>({
    title: t('Marker'),
    values({ markerId }) {
      const markers = activeSequence()?.markers ?? [];
      const marker = markers.find(({ id }) => id === markerId) ?? markers[0];
      // Markers of old files may lack some of it.
      return marker ? createMarker(marker) : t('There is no marker to edit. Add one with M first.');
    },
    rows,
    undo: t('Edit Marker'),
    edit(_, sequence, { id, name, comment, duration, kind, color }) {
      const marker = sequence?.markers.find((other) => other.id === id);
      return marker ? Object.assign(marker, { name, comment, duration, kind, color }) : false;
    },
  }),
  /** Its name is typed at once: elsewhere, the letters would cut the film. */
  'new-chapter': formDialog<Marker>({
    title: t('Chapter Marker'),
    values: () => createMarker({ start: getState().playhead, kind: 'chapter', name: t('Chapter'), color: '#8a8ad1' }),
    rows,
    undo: t('Add Chapter Marker'),
    edit(_, sequence, marker) {
      // Chapters stay in the order in which they were set.
      sequence?.markers.push(marker);
      return sequence !== undefined;
    },
  }),
} satisfies DialogViews;
