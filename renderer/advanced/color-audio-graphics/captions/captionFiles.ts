/*
 * Brings a caption file into the shown track and writes that track to a file, both as work under
 * workOn. The import asks for the path and reads the file first, then changes the project in a
 * single edit, so a file that can't be read changes nothing. The shown track is noted before the
 * dialog opens, and the captions go there even if another is chosen meanwhile.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { CAPTION_ENDINGS } from '../../../../src/core/export/mediaExtensions';
import { workOn } from '../../core/commands/laterWork';
import { requireSequence } from '../../core/commands/subjects';
import { host } from '../../core/host/hostAdapter';
import { activeSequence } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState, set } from '../../core/store/store';
import { addCaptionTrack } from '../../interchange/captions/captionTrack';
import { exportCaptionTrack } from '../../interchange/captions/exportCaptionTrack';
import { openCaptionFile } from '../../interchange/captions/openCaptionFile';
import { shownCaptionTrack } from './captionEdits';

/** Reads a caption file into the track that is shown, in place of its captions, or into a new one. */
export const importCaptionFile = (): Promise<void> => workOn('import-captions', async (place) => {
  if (!requireSequence()) return;
  const film = activeSequence()!;
  const shownId = shownCaptionTrack(getState())?.id;
  const [path] = await host.dialog.open({
    title: t('Import Captions'), filters: [{ name: t('Caption files'), extensions: CAPTION_ENDINGS }],
  });
  // A dialog that is cancelled gives no path.
  if (path === undefined) return;
  const { name, cues, format } = await openCaptionFile(path, film);
  let trackId = shownId;
  let replaced = { name: '', count: 0 };
  const isDone = place.mutate(t('Import Captions'), (project, sequence) => {
    if (!sequence) return false;
    // Looked up again inside the edit, as the track may have gone while the file was read; then a
    // new one is made.
    const track = sequence.captionTracks.find(({ id }) => id === shownId);
    if (track) {
      // Noted before the next line overwrites both.
      replaced = { name: track.name, count: track.cues.length };
      // Takes over the name and the captions; the track's id, style and other settings stay.
      Object.assign(track, { name, cues });
    } else trackId = addCaptionTrack(project, sequence, { name, cues }).id;
    return true;
  });
  if (!isDone) return;
  set({ captionTrackId: trackId ?? null });
  const imported = t('Imported {cues} captions ({value}).', { cues: cues.length, value: format.toUpperCase() });
  // A new or empty track lost nothing, so there is no warning.
  if (replaced.count === 0) toast('success', imported);
  else {
    toast('warning', imported, t(
      'They took the place of {count, plural, one {# caption} other {# captions}} in {name}. To keep both, undo, add a track with “+ Track”, then import again.',
      replaced,
    ));
  }
});

/** Writes the captions of the track that is shown. */
export const exportShownCaptions = (formatId: string): Promise<void> => workOn('export-captions', async () => {
  const [sequence, track] = [activeSequence(), shownCaptionTrack(getState())];
  if (sequence && track) await exportCaptionTrack(getState().project, sequence, track, formatId);
});
