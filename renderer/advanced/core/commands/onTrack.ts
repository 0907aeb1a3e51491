import { t } from '../../../../packages/app-core/i18n/translator';
import type { Track } from '../../../../src/core/model/sequence';
import { followSpeech } from '../../../model/simple/ducking';
import { trackById } from '../../../model/timeline/lookup';
import { forReading } from '../../../model/timeline/reading';
import type { ProjectEdit } from '../store/edits';
import { toast } from '../store/notices';

/** An edit of one track of the open sequence, unless it has gone. */
export const onTrack = (trackId: string | undefined, edit: (track: Track) => unknown): ProjectEdit => (_, sequence) => {
  const track = sequence && trackId !== undefined ? trackById(sequence, trackId) : undefined;
  return track ? edit(track) : false;
};

type Switch = { [Name in keyof Track]-?: Track[Name] extends boolean | undefined ? Name : never }[keyof Track];

/** Flips a switch of a track. Who is silent for a moment only, while another is soloed, has the music make room again afterwards. */
export const flipping = (trackId: string, name: Switch): ProjectEdit => (_, sequence) => {
  const track = sequence && trackById(sequence, trackId);
  if (!track) return false;
  const before = forReading(sequence);
  track[name] = !track[name];
  followSpeech(sequence, before, forReading(sequence));
  return true;
};

/** Makes a track's row as many pixels high, within what can be read and what leaves room for others. */
export function resizeTrack(track: Track, height: number): void {
  track.height = Math.max(24, Math.min(240, Math.round(height)));
}

/** For whoever marks a track for recording, and would speak to nobody: the mark records nothing by itself. */
export const tellWhereToRecord = (): void =>
  toast('info', t('Nothing is recorded here. To speak over the film, choose “Simple” at the top, then “Voice-over”.'));
