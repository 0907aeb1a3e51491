/*
 * Draws the captions panel: a transcript or a cue table of the shown caption track, with buttons
 * to add and merge captions and the track's settings below. View, track and selection come from
 * the app store, while the search and the transcript text live in the component and are handed
 * down. Without a sequence, or without a caption track, an empty state takes the place of the
 * rest.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { trackStyle } from '../../../model/captions/captionStyle';
import { Button, EmptyState, SegmentedControl } from '../../../ui';
import { deleteCues } from '../../core/commands/deleteCues';
import { typedCaption } from '../../core/commands/typeCaption';
import { useDelete } from '../../core/keys/useDelete';
import { useSelectAll } from '../../core/keys/useSelectAll';
import { dispatch } from '../../core/registry/commands';
import type { PanelViews } from '../../core/registry/panels';
import { selectCues } from '../../core/store/selection';
import { set } from '../../core/store/store';
import { useApp, useSequence } from '../../core/store/useApp';
import { captionCount } from '../../interchange/captions/captionTrack';
import { mergeCues } from '../../interchange/captions/cueEdits';
import { editCaptionTrack, shownCaptionTrack } from './captionEdits';
import { importCaptionFile } from './captionFiles';
import './captions.css';
import { CaptionRules, CaptionTrackStyleEditor } from './CaptionSettings';
import { addCaptionTrack, CaptionToolbar } from './CaptionToolbar';
import { CueTable, holds } from './CueTable';
import { TranscriptTab } from './TranscriptTab';

const VIEWS = [{ value: 'transcript', label: t('Transcript') }, { value: 'captions', label: t('Captions') }] as const;

/** Captions: when they come, what they say, how they look, and their files. */
function CaptionsPanel() {
  const hasSequence = useSequence() !== null;
  const view = useApp((state) => state.transcriptView);
  const track = useApp(shownCaptionTrack);
  // Stays undefined when no style is found, and then the style editor at the foot is left out.
  const styleId = useApp(({ project }) => trackStyle(project, track ?? {})?.id);
  // The store keeps one list of selected cues for the whole app, so it can hold ids that this
  // track doesn't have.
  const selected = useApp(({ selection }) => selection.cueIds);
  // Those of another track aren't seen here.
  const cueIds = selected.filter((id) => track?.cues.some((cue) => cue.id === id));
  const [search, setSearch] = useState('');
  // Kept here and not in TranscriptTab, which is unmounted while the cue table shows: text typed
  // there survives a change of view.
  const [transcript, setTranscript] = useState('');
  // Where it is out of sight, the letters would run commands.
  useEffect(() => typedCaption.subscribe(() => { if (typedCaption.get().cueId !== null) setSearch(''); }), []);
  // The test looks at the whole selection, but only cues of the shown track are handed on. With
  // cues of another track alone selected it still answers true, and nothing of that track is
  // deleted.
  useDelete(['captions', 'text'], () => {
    if (selected.length === 0) return false;
    deleteCues(cueIds);
    return true;
  });
  // Takes what can be seen: every cue in the transcript, but only those that match the search in
  // the table. Without a track it selects no cues.
  useSelectAll(['captions', 'text'], () => (
    selectCues(...track?.cues.filter((cue) => view === 'transcript' || holds(cue, search)).map(({ id }) => id) ?? [])
  ));
  // Has to stay below the hooks, since React needs the same hooks in the same order on each
  // render.
  if (!hasSequence) return <EmptyState icon="captions" title={t('No sequence open')} />;
  return (
    <div className="captions">
      <SegmentedControl label={t('Captions')} options={VIEWS} value={view} onChange={(transcriptView) => set({ transcriptView })} />
      {!track && (
        <EmptyState icon="captions" title={t('No caption track')} text={t('Add a caption track, or import an SRT/VTT/SCC file.')}>
          <Button variant="primary" onClick={addCaptionTrack}>{t('Add Caption Track')}</Button>
          <Button onClick={() => void importCaptionFile()}>{t('Import…')}</Button>
        </EmptyState>
      )}
      {track && (
        <>
          <CaptionToolbar track={track} search={search} onSearch={setSearch} />
          {view === 'transcript' ? <TranscriptTab trackId={track.id} text={transcript} onText={setTranscript} /> : <CueTable track={track} search={search} />}
          <div className="captions-foot">
            <Button size="sm" onClick={() => void dispatch('sequence.captions.addCaption')}><span className="mv-cut">{t('Add caption at playhead')}</span></Button>
            <Button
              variant="ghost" size="sm" disabled={cueIds.length < 2}
              onClick={() => editCaptionTrack(t('Merge Captions'), (now) => mergeCues(now, cueIds) !== undefined)}
            >
              {t('Merge')}
            </Button>
            <span className="mv-cut">{captionCount(track)}</span>
          </div>
          <div className="captions-settings">
            <CaptionRules track={track} />
            {styleId !== undefined && <CaptionTrackStyleEditor styleId={styleId} />}
          </div>
        </>
      )}
    </div>
  );
}

/**
 * Both names open the same component. Two open panels share the view through the store, but each
 * has its own search and transcript text.
 */
export default { captions: CaptionsPanel, text: CaptionsPanel } satisfies PanelViews;
