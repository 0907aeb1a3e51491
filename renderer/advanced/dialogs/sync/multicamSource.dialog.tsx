import { t } from '../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../src/core/model/project';
import type { Sequence, SequenceSettings } from '../../../../src/core/model/sequence';
import { settingsLike } from '../../../model/housekeeping/sequenceSettings';
import type { MulticamOptions } from '../../../model/reshaping/multicamSequence';
import { createMulticamSequence } from '../../../model/reshaping/multicamSequence';
import { isSoundAlone, startText } from '../../../model/time/itemTimecode';
import { allTracks } from '../../../model/timeline/lookup';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { selectedFootage } from '../../core/commands/subjects';
import { mismatchNotice, mismatchOf } from '../../core/project/clipMismatch';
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

const firstCamera = (): ProjectItem | undefined => selectedFootage().find(({ media }) => media?.video);

const isEmpty = (sequence: Sequence): boolean => allTracks(sequence).every(({ clips }) => clips.length === 0);

/** The settings of the new sequence: those of the open one, at the cameras' own rate while nobody has cut anything there. */
function newSettings(sequence: Sequence): SequenceSettings {
  const camera = isEmpty(sequence) ? firstCamera() : undefined;
  const { timebase, displayFormat } = (camera && settingsLike(getState().project, camera)) ?? sequence.settings;
  return { ...sequence.settings, timebase, displayFormat };
}

/** What the first camera is, and what the new sequence will be. */
function cameraMismatch(): { clip: string; sequence: string } | undefined {
  const sequence = activeSequence();
  return sequence ? mismatchOf(getState().project, firstCamera(), { settings: newSettings(sequence) }) : undefined;
}

const createSource = ({ itemIds, ...chosen }: Cameras) => workOn('multicam-source', async (place) => {
  const sequence = activeSequence();
  if (!sequence) return;
  const settings = newSettings(sequence);
  const options: MulticamOptions = { ...chosen };
  if (chosen.syncPoint === 'audio') {
    const weakMatch = (value: string) => t('The sound of {value} matched only weakly; check the angles.', { value });
    const audioOffsets = await listenFor(place, syncItemsByAudio(getState().project, { ...sequence, settings }, itemIds), weakMatch);
    if (!audioOffsets) return;
    options.audioOffsets = audioOffsets;
  }
  let made: ProjectItem | undefined;
  const isStep = place.mutate(t('Create Multi-Camera Source Sequence'), (project, cut) => {
    if (!cut) return false;
    made = createMulticamSequence({ project, sequence: { ...cut, settings } }, itemIds.filter((id) => project.items[id]), options).item;
    return true;
  });
  if (!isStep || !made) return;
  const { project } = getState();
  // Whoever has cut nothing yet can still choose another rate.
  const notice = isEmpty(sequence) ? mismatchNotice(made, sequence) : undefined;
  const elsewhere = targetBin(project) === project.rootBinId ? undefined : t('It lies in the outermost bin, “{bin}”.', { bin: project.name });
  toast('success', t('{name} is ready.', { name: made.name }), [notice?.text, elsewhere].filter(Boolean).join('\n') || undefined, notice?.offer);
});

export default {
  'multicam-source': formDialog<Cameras>({
    title: t('Create Multi-Camera Source Sequence'),
    values() {
      const items = selectedFootage();
      // Whoever brings a sound recorder wants to hear that, and no camera's microphone.
      const audio = items.some(isSoundAlone) ? 'recordings' : 'camera-1';
      return { itemIds: items.map(({ id }) => id), syncPoint: 'timecode', ignoreHours: false, audio, cameraNames: 'auto' };
    },
    rows: ({ audio }) => [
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
        options: [
          ...audio === 'recordings' ? [{ value: audio, label: t('Sound Recordings') }] : [],
          { value: 'camera-1', label: t('Camera 1') }, { value: 'all-cameras', label: t('All Cameras') }, { value: 'switch-audio', label: t('Switch Audio') },
        ],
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
