import { t } from '../../../../packages/app-core/i18n/translator';
import type { MulticamOptions } from '../../../model/timeline/multicamSequence';
import { createMulticamSequence, startText } from '../../../model/timeline/multicamSequence';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { selectedFootage } from '../../core/commands/subjects';
import { mismatchOf } from '../../core/project/clipMismatch';
import { targetBin } from '../../core/project/targetBin';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { listenFor } from './listenFor';
import { syncItemsByAudio } from './syncByAudio';
import { timelessNote, unclockedNote, unmarkedNote } from './unmarked';

interface Cameras extends Required<Omit<MulticamOptions, 'audioOffsets'>> {
  itemIds: string[];
}

/** What the first camera is, and what the open sequence is, whose settings the new one gets. */
function cameraMismatch(): { clip: string; sequence: string } | undefined {
  const sequence = activeSequence();
  return sequence ? mismatchOf(getState().project, selectedFootage().find(({ media }) => media?.video), sequence) : undefined;
}

const createSource = ({ itemIds, ...chosen }: Cameras) => workOn('multicam-source', async (place) => {
  const sequence = activeSequence();
  if (!sequence) return;
  const options: MulticamOptions = { ...chosen };
  if (chosen.syncPoint === 'audio') {
    const weakMatch = (value: string) => t('The sound of {value} matched only weakly; check the angles.', { value });
    const audioOffsets = await listenFor(place, syncItemsByAudio(getState().project, sequence, itemIds), weakMatch);
    if (!audioOffsets) return;
    options.audioOffsets = audioOffsets;
  }
  let made = '';
  const isStep = place.mutate(t('Create Multi-Camera Source Sequence'), (project, cut) => {
    if (!cut) return false;
    made = createMulticamSequence({ project, sequence: cut }, itemIds.filter((id) => project.items[id]), options).sequence.name;
    return true;
  });
  const { project } = getState();
  const elsewhere = targetBin(project) === project.rootBinId ? undefined : t('It lies in the outermost bin, “{bin}”.', { bin: project.name });
  if (isStep) toast('success', t('{name} is ready.', { name: made }), elsewhere);
});

export default {
  'multicam-source': formDialog<Cameras>({
    title: t('Create Multi-Camera Source Sequence'),
    values: () => ({ itemIds: selectedFootage().map(({ id }) => id), syncPoint: 'timecode', ignoreHours: false, audio: 'camera-1', cameraNames: 'auto' }),
    rows: [
      {
        control: 'choice', field: 'syncPoint', label: t('Synchronize point'),
        options: [
          { value: 'in-points', label: t('In Points') },
          { value: 'out-points', label: t('Out Points') },
          { value: 'timecode', label: t('Timecode') },
          { value: 'clip-marker', label: t('Clip Marker') },
          { value: 'audio', label: t('Audio') },
        ],
      },
      { control: 'checkbox', field: 'ignoreHours', label: t('Ignore hours'), shown: ({ syncPoint }) => syncPoint === 'timecode' },
      unclockedNote(({ syncPoint }) => syncPoint === 'timecode', selectedFootage),
      timelessNote(({ syncPoint }) => syncPoint === 'timecode' && selectedFootage().some(startText), selectedFootage),
      unmarkedNote(({ syncPoint }) => syncPoint === 'clip-marker', selectedFootage),
      {
        control: 'choice', field: 'audio', label: t('Audio'),
        options: [{ value: 'camera-1', label: t('Camera 1') }, { value: 'all-cameras', label: t('All Cameras') }, { value: 'switch-audio', label: t('Switch Audio') }],
      },
      {
        control: 'choice', field: 'cameraNames', label: t('Camera names'),
        options: [{ value: 'auto', label: t('Automatic') }, { value: 'clip-names', label: t('Clip Names') }, { value: 'timecode', label: t('Timecode') }],
      },
      {
        note: ({ itemIds, syncPoint }) => [
          t('{items} clip(s) selected.', { items: itemIds.length }), ...syncPoint === 'audio' ? [t('The cameras are lined up by their sound.')] : [],
        ].join(' '),
      },
      {
        note: () => [
          t('The cameras film {clip}, and the new sequence will be {sequence}, like the open one.', cameraMismatch()),
          t('To get a sequence like the clip, choose File › New › Sequence From Clip.'),
        ].join(' '),
        shown: () => cameraMismatch() !== undefined,
      },
    ],
    confirmDisabled: ({ itemIds }) => itemIds.length < 2,
    confirm: (cameras) => void createSource(cameras),
  }),
} satisfies DialogViews;
