/*
 * Makes captions of a track from a pasted or typed text, and loads the text back from the
 * captions. The text belongs to the parent, which gets each change through onText. To create
 * captions, the whole text becomes one long caption, reflowCues splits it by the track's settings,
 * and the result replaces what lies in the marked range, all in one edit.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { joinedTexts } from '../../../model/captions/captionWords';
import { Button, TextArea } from '../../../ui';
import { sequenceFps } from '../../core/commands/subjects';
import { mutate } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { useApp, useSequence } from '../../core/store/useApp';
import { reflowCues } from '../../interchange/captions/lineRules';

/** Seconds that captions cover at least, and frames for each character, where nothing is marked. */
const SHORTEST = 10;
/**
 * In frames, not seconds: 100 characters take 300 frames, which is 12 seconds at 25 a second.
 */
const FRAMES_A_CHARACTER = 3;

/** Spreads a text as captions over what is marked, in place of those that the track has there; without marks, in place of all. */
function createCaptions(trackId: string, text: string): void {
  const fps = sequenceFps();
  // Set inside the edit and read after it, for the message.
  let count = 0;
  const isDone = mutate(t('Create Captions from Transcript'), (_, sequence) => {
    const track = sequence?.captionTracks.find(({ id }) => id === trackId);
    if (!sequence || !track) return false;
    const { inPoint, outPoint } = sequence;
    const start = inPoint ?? 0;
    // At 25 frames a second 100 characters give max(250, 300) = 300 frames, and 40 characters give
    // 250.
    const end = outPoint ?? Math.max(start + fps * SHORTEST, start + text.length * FRAMES_A_CHARACTER);
    // The end is rounded because a rate needn't be whole: 29.97 * 10 is 299.7.
    const made = reflowCues([{ start, duration: Math.round(end) - start, text: text.trim() }], track, fps);
    // A caption that reaches across a mark is in neither list and is replaced whole. With no Out
    // mark nothing after the start stays.
    const before = track.cues.filter((cue) => cue.start + cue.duration <= start);
    const after = track.cues.filter((cue) => outPoint !== null && cue.start >= outPoint);
    track.cues = [...before, ...made, ...after].sort((one, other) => one.start - other.start);
    count = made.length;
    return true;
  });
  if (isDone) toast('success', t('Created {cues} captions.', { cues: count }));
}

interface TranscriptProps {
  trackId: string;
  text: string;
  onText: (text: string) => void;
}

export function TranscriptTab({ trackId, text, onText }: TranscriptProps) {
  const cues = useSequence()?.captionTracks.find(({ id }) => id === trackId)?.cues ?? [];
  // Counts those of the first transcript; without one it is undefined, and the hint is left out.
  const segments = useApp(({ project }) => Object.values(project.transcripts ?? {})[0]?.segments.length);
  return (
    <div className="captions-transcript">
      <p className="mv-hint">
        {t('Captions from speech are made on this PC in Simple mode (Text › Captions from speech). Or paste or type a transcript here: it is split into captions using the track\'s length, minimum duration and gap settings.')}
      </p>
      <TextArea label={t('Transcript')} hideLabel placeholder={t('Paste the transcript…')} dir="auto" value={text} onChange={({ target }) => onText(target.value)} />
      <div className="captions-line">
        <Button size="sm" variant="primary" disabled={!text.trim()} onClick={() => createCaptions(trackId, text)}>{t('Create captions')}</Button>
        {cues.length > 0 && <Button size="sm" onClick={() => onText(joinedTexts(cues.map((cue) => cue.text)))}>{t('Load from captions')}</Button>}
      </div>
      {segments !== undefined && <p className="mv-hint">{t('{count} transcript segments in this project.', { count: segments })}</p>}
    </div>
  );
}
