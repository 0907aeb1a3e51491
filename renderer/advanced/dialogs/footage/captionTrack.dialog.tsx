/*
 * Edits the properties of one caption track: its name, standard, stream, language and line limits.
 * The track is picked when the dialog opens, and only its id and a copy of its properties go
 * through the form. On confirmation the id is looked up again in the project that is being edited,
 * and the values are written onto the track found there.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionTrack } from '../../../../src/core/model/captions';
import type { Project } from '../../../../src/core/model/project';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeOf, activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { captionStandards, captionStreams } from '../../interchange/captions/captionTrack';

/**
 * The id has no row of its own: it travels with the values to tell the edit which track is meant.
 */
type Settings = Pick<CaptionTrack, 'id' | 'name' | 'format' | 'stream' | 'language' | 'lines' | 'maxLineLength'>;

/** The open sequence comes first: subsequences have copies of its tracks, with their ids. */
const trackIn = (project: Project, trackId: string | undefined): CaptionTrack | undefined =>
  [activeOf(project), ...Object.values(project.sequences)].flatMap((sequence) => sequence?.captionTracks ?? []).find(({ id }) => id === trackId);

export default {
  'modify-captions': formDialog<Settings>({
    title: t('Captions'),
    values({ itemId }) {
      const { project, captionTrackId } = getState();
      // Without a clicked item the key becomes the text "undefined", which finds no item, and the
      // search goes on with the tracks of the open sequence.
      const clicked = trackIn(project, project.items[String(itemId)]?.captionTrackId);
      const tracks = activeSequence()?.captionTracks ?? [];
      const track = clicked ?? tracks.find(({ id }) => id === captionTrackId) ?? tracks[0];
      // A text in place of values gives the reason why there is nothing to edit.
      if (!track) return t('This sequence has no caption track yet.');
      // Older or sparse tracks may lack these fields. The defaults fill the form, and OK writes
      // them into the track with the rest.
      const { id, name, format = 'subtitle', stream = 'CC1', language = 'en', lines = 2, maxLineLength = 32 } = track;
      return { id, name, format, stream, language, lines, maxLineLength };
    },
    rows: [
      { control: 'text', field: 'name', label: t('Name') },
      { control: 'choice', field: 'format', label: t('Caption Standard'), options: captionStandards.map(({ id: value, label }) => ({ value, label })) },
      { control: 'choice', field: 'stream', label: t('Stream'), options: captionStreams },
      { control: 'text', field: 'language', label: t('Language') },
      { control: 'choice', field: 'lines', label: t('Lines'), options: [{ value: 1, label: t('1 line') }, { value: 2, label: t('2 lines') }] },
      { control: 'number', field: 'maxLineLength', label: t('Characters / line'), min: 10, max: 80, precision: 0 },
    ],
    // A name of blanks alone counts as empty, in step with the trimming below.
    confirmDisabled: ({ name }) => !name.trim(),
    undo: t('Modify Captions'),
    edit(project, _, { id, name, ...settings }) {
      const track = trackIn(project, id);
      // Object.assign returns the track, which counts as a change; false says that the track is
      // gone.
      return track ? Object.assign(track, { name: name.trim(), ...settings }) : false;
    },
  }),
} satisfies DialogViews;
