import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import { cameraClips, flattenMulticam } from '../../../model/reshaping/flattenMulticam';
import { openClips } from '../../../model/timeline/lookup';
import { enableMulticam } from '../../../model/timeline/multicamAngles';
import { formDialog } from '../../controls';
import { focusedClip, selectedClips } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';

/** Cameras that have a number key. */
const KEYS = 9;

/** How many cameras the focused clip's sequence has. */
function angleCount(): number {
  const { items, sequences } = getState().project;
  return sequences[items[focusedClip()?.itemId ?? '']?.sequenceId ?? '']?.videoTracks.length ?? 0;
}

export default {
  'multicam-enable': formDialog<{ angles: number }>({
    title: t('Enable Multi-Camera'),
    values() {
      const angles = angleCount();
      return angles < 2 ? t('Select a clip made from a multi-camera source sequence.') : { angles };
    },
    rows: ({ angles }) => [
      { note: t('This clip has {angles} camera angles. Number keys 1–{value} switch angles during playback.', { angles, value: Math.min(KEYS, angles) }) },
    ],
    undo: t('Enable Multi-Camera'),
    edit({ items, sequences }, sequence, { angles }) {
      const clips = sequence ? openClips(sequence, getState().selection.clipIds).map(({ clip }) => clip) : [];
      const camerasOf = ({ itemId = '' }: Clip) => sequences[items[itemId]?.sequenceId ?? ''];
      // Sound goes on as the cameras' sequence mixes it, and cameras that were switched already stay so.
      const chosen = clips.filter((clip) => (clip.kind === 'audio' ? camerasOf(clip)?.switchesSound : camerasOf(clip)) && clip.multicam?.angleCount !== angles);
      for (const clip of chosen) {
        if (clip.multicam) clip.multicam.angleCount = angles;
        else enableMulticam(clip, angles);
      }
      return chosen.length > 0;
    },
  }),
  'multicam-flatten': formDialog<{ cameras: number }>({
    title: t('Flatten Multi-Camera Clip'),
    values() {
      const sequence = activeSequence();
      const clip = selectedClips().find(({ kind, multicam }) => kind !== 'audio' && multicam);
      // Switches behind the clip's end are kept for a longer one, and make no cut.
      return sequence && clip ? { cameras: cameraClips(getState().project, sequence, clip).length } : t('Select a multi-camera clip first.');
    },
    rows: ({ cameras }) => [
      {
        note: t(
          'Flattening bakes the recorded camera switches into ordinary cuts. The multi-camera clip becomes {value} clip(s) and the switches can no longer be changed.',
          { value: cameras },
        ),
      },
    ],
    undo: t('Flatten Multi-Camera Clip'),
    edit(project, sequence) {
      if (!sequence) return false;
      for (const id of getState().selection.clipIds) flattenMulticam({ project, sequence }, id);
      return true;
    },
  }),
} satisfies DialogViews;
