/*
 * Three form dialogs that add, delete and rename tracks of the active sequence. `values` makes the
 * form's starting state, or returns a text saying why there is nothing to edit. The rows then
 * change that state, and `edit` receives it along with the sequence to change. Deleting and
 * renaming pass track ids around rather than positions, and a missing sequence makes `edit` give
 * false.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionTrack } from '../../../../src/core/model/captions';
import type { Sequence, Submix, Track } from '../../../../src/core/model/sequence';
import { allTracks, trackById } from '../../../model/timeline/lookup';
import type { TrackAddRequest, TrackPlacement } from '../../../model/timeline/tracks';
import { addTracks, deleteTracks } from '../../../model/timeline/tracks';
import { Button } from '../../../ui';
import type { FormRow, Option } from '../../controls';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { captionCount } from '../../interchange/captions/captionTrack';

/**
 * Shared by the video and the audio row, so both offer the same two places.
 */
const PLACEMENTS: readonly Option<TrackPlacement>[] = [
  { value: 'after-last', label: t('After Last Track') }, { value: 'before-first', label: t('Before First Track') },
];

/**
 * A caption track holds `cues` where the others hold `clips`; the test `'cues' in track` tells
 * them apart for the compiler as well.
 */
type AnyTrack = Track | CaptionTrack;

interface Deletion {
  sequence: Sequence;
  trackIds: string[];
}

/**
 * Takes one argument, so it also serves as the filter behind "Select empty tracks".
 */
const isEmpty = (track: AnyTrack): boolean => ('cues' in track ? track.cues : track.clips).length === 0;

/**
 * Empty tracks are answered first, so the counts below are at least 1.
 */
function contentsOf(track: AnyTrack): string {
  if (isEmpty(track)) return t('(empty)');
  if ('cues' in track) return `(${captionCount(track)})`;
  const count = track.clips.length;
  // `value` carries the English plural ending: 1 gives "(1 clip)", 3 gives "(3 clips)".
  return t('({count} clip{value})', { count, value: count === 1 ? '' : 's' });
}

/**
 * The id comes from the dialog's untyped arguments. Submixes are searched when `trackById` finds
 * nothing, and they are compared strictly, so an id that is no string matches no submix.
 */
const trackOrSubmix = (sequence: Sequence, id: unknown): Track | Submix | undefined =>
  trackById(sequence, String(id)) ?? sequence.submixes.find((submix) => submix.id === id);

/** Tracks of one kind: a camera's picture and its sound have the same name. */
const tracksToTick = (label: string, tracks: readonly AnyTrack[]): FormRow<Deletion> => ({
  control: 'several', field: 'trackIds', label, shown: () => tracks.length > 0,
  options: tracks.map((track) => ({ value: track.id, label: `${track.name} ${contentsOf(track)}` })),
});

export default {
  'add-tracks': formDialog<Required<TrackAddRequest>>({
    title: t('Add Tracks'),
    width: 520,
    // Confirming at once adds one video track and one stereo audio track, both after the last, and
    // no submix. `Required` makes the compiler demand a start value for each field.
    values: () => ({ video: 1, videoPlacement: 'after-last', audio: 1, audioPlacement: 'after-last', audioChannelLayout: 'stereo', submix: 0 }),
    rows: [
      {
        label: t('Video tracks'),
        line: [
          { control: 'number', field: 'video', label: t('Video tracks'), min: 0, max: 32, precision: 0 },
          { control: 'choice', field: 'videoPlacement', label: t('Place of the video tracks'), options: PLACEMENTS },
        ],
      },
      {
        label: t('Audio tracks'),
        line: [
          { control: 'number', field: 'audio', label: t('Audio tracks'), min: 0, max: 32, precision: 0 },
          { control: 'choice', field: 'audioPlacement', label: t('Place of the audio tracks'), options: PLACEMENTS },
          {
            control: 'choice', field: 'audioChannelLayout', label: t('Track type'),
            options: [
              { value: 'stereo', label: t('Stereo') }, { value: 'mono', label: t('Mono') }, { value: '5.1', label: '5.1' }, { value: 'adaptive', label: t('Adaptive') },
            ],
          },
        ],
      },
      { control: 'number', field: 'submix', label: t('Submix tracks'), min: 0, max: 16, precision: 0 },
    ],
    undo: t('Add Tracks'),
    // Without a sequence this is false and `addTracks` isn't called.
    edit: (_, sequence, request) => sequence !== null && addTracks(sequence, request),
  }),
  'delete-tracks': formDialog<Deletion>({
    title: t('Delete Tracks'),
    // The sequence goes into the form because the rows are built from its tracks; `trackIds`
    // starts empty, so nothing is deleted by merely confirming.
    values() {
      const sequence = activeSequence();
      return sequence ? { sequence, trackIds: [] } : t('Open a sequence first.');
    },
    // The three groups write to the same field `trackIds`, so one confirmation can delete tracks
    // of several kinds. A group without tracks is hidden.
    rows: ({ sequence: { videoTracks, audioTracks, captionTracks } }) => [
      tracksToTick(t('Video tracks'), videoTracks),
      tracksToTick(t('Audio tracks'), audioTracks),
      tracksToTick(t('Captions'), captionTracks),
      null,
      {
        // Both buttons replace the ticked ids and don't add to them: if V1 has clips and A1 has
        // none, a tick on V1 is lost and A1 is ticked. Caption tracks are appended to `allTracks`
        // so that empty ones are selected too.
        draw: ({ sequence }, change) => (
          <>
            <Button size="sm" onClick={() => change({ trackIds: [...allTracks(sequence), ...sequence.captionTracks].filter(isEmpty).map(({ id }) => id) })}>{t('Select empty tracks')}</Button>
            <Button size="sm" onClick={() => change({ trackIds: [] })}>{t('Clear{selection}', { selection: null })}</Button>
          </>
        ),
      },
    ],
    confirmDisabled: ({ trackIds }) => trackIds.length === 0,
    undo: t('Delete Tracks'),
    // Works on the sequence that `edit` is given, not on the one kept in the form for drawing.
    edit: (_, sequence, { trackIds }) => sequence !== null && deleteTracks(sequence, trackIds),
  }),
  'rename-track': formDialog<{ name: string }>({
    title: t('Rename Track'),
    // No open sequence and an unknown id end in the same message.
    values({ trackId }) {
      const sequence = activeSequence();
      const track = sequence && trackOrSubmix(sequence, trackId);
      return track ? { name: track.name } : t('This track is no longer there.');
    },
    rows: [{ control: 'text', field: 'name', label: t('Name') }],
    // A name of blanks counts as none, since `edit` trims it.
    confirmDisabled: ({ name }) => !name.trim(),
    undo: t('Rename Track'),
    // The track is looked up again in the sequence handed over for editing, and changed in place.
    // `Object.assign` returns the track, which is truthy; false tells that there was nothing to
    // rename.
    edit(_, sequence, { name }, { trackId }) {
      const track = sequence && trackOrSubmix(sequence, trackId);
      return track ? Object.assign(track, { name: name.trim() }) : false;
    },
  }),
} satisfies DialogViews;
