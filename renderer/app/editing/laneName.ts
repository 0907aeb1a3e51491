import { t } from '../../../packages/app-core/i18n/translator';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { extraVoiceTracks, mainTrack, musicTrack, overlayTrack, textTracks, voiceTrack } from '../../model/simple/lanes';

/** What a lane is called on the timeline. */
export function laneName(sequence: Sequence, track: Track): string {
  const texts = textTracks(sequence);
  const text = texts.findIndex(({ id }) => id === track.id);
  if (text >= 0) return texts.length === 1 ? t('Text') : t('Text {n}', { n: text + 1 });
  if (track.id === overlayTrack(sequence).id) return t('Overlay');
  if (track.id === voiceTrack(sequence).id) return t('Voice');
  if (track.id === musicTrack(sequence).id) return t('Music');
  // The advanced editor only counts its tracks.
  if (track.name && !/^[VA]\d+$/.test(track.name)) return track.name;
  if (track.id === mainTrack(sequence).id) return t('Video');
  const voice = extraVoiceTracks(sequence).findIndex(({ id }) => id === track.id);
  return voice < 0 ? t('Sound') : t('Voice {n}', { n: voice + 2 });
}
