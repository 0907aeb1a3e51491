/*
 * Draws the row of tools above the captions: which track is shown, its format and stream, adding a
 * track, import, export and search. Choosing a track only sets captionTrackId in the store, while
 * format and stream are edits to the project. The search text belongs to the parent, which gets
 * each change through onSearch.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionTrack } from '../../../../src/core/model/captions';
import { Button, SearchField, SelectField } from '../../../ui';
import { mutate } from '../../core/store/edits';
import { set } from '../../core/store/store';
import { useSequence } from '../../core/store/useApp';
import { captionFileFormats } from '../../interchange/captions/captionFormats';
import { addCaptionTrack as addTrackTo, captionStandards, captionStreams } from '../../interchange/captions/captionTrack';
import { editCaptionTrack } from './captionEdits';
import { exportShownCaptions, importCaptionFile } from './captionFiles';

/** Adds an empty track and shows it. */
export function addCaptionTrack(): void {
  // Carries the new track's id out of the edit, which itself answers only whether it was done.
  let captionTrackId = '';
  const isDone = mutate(t('Add Caption Track'), (project, sequence) => {
    if (!sequence) return false;
    captionTrackId = addTrackTo(project, sequence).id;
    return true;
  });
  // The track is shown only after the edit has succeeded; without a sequence the edit answers
  // false and the shown track stays as it was.
  if (isDone) set({ captionTrackId });
}

interface ToolbarProps {
  track: CaptionTrack;
  search: string;
  onSearch: (text: string) => void;
}

export function CaptionToolbar({ track, search, onSearch }: ToolbarProps) {
  const tracks = useSequence()?.captionTracks ?? [];
  // The export select works as a menu: its value stays empty, so it returns to its caption and the
  // same format can be chosen twice in a row. Choosing the caption itself exports nothing.
  return (
    <div className="captions-tools">
      <SelectField
        label={t('Caption track')} hideLabel size="sm" className="captions-track" value={track.id} options={tracks.map(({ id, name }) => ({ value: id, label: name }))}
        onChange={({ target }) => set({ captionTrackId: target.value })}
      />
      <SelectField
        label={t('Format')} hideLabel size="sm" value={track.format} options={captionStandards.map(({ id, label }) => ({ value: id, label }))}
        onChange={({ target: { value } }) => editCaptionTrack(t('Caption Format'), (now) => { now.format = value; })}
      />
      <SelectField
        label={t('Stream')} hideLabel size="sm" value={track.stream} options={captionStreams}
        onChange={({ target: { value } }) => editCaptionTrack(t('Caption Stream'), (now) => { now.stream = value; })}
      />
      <span />
      <Button variant="ghost" size="sm" onClick={addCaptionTrack}>{t('+ Track')}</Button>
      <Button variant="ghost" size="sm" onClick={() => void importCaptionFile()}>{t('Import…')}</Button>
      <SelectField
        label={t('Export captions')} hideLabel size="sm" value="" options={[{ value: '', label: t('Export…') }, ...captionFileFormats.map(({ id, label }) => ({ value: id, label }))]}
        onChange={({ target }) => { if (target.value) void exportShownCaptions(target.value); }}
      />
      <SearchField label={t('Search captions')} placeholder={t('Search captions…')} value={search} onChange={({ target }) => onSearch(target.value)} />
    </div>
  );
}
