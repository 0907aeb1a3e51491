import type { Sequence } from '../../../../src/core/model/sequence';
import { soundsOfMutedPictures } from '../../../model/timeline/lookup';

/**
 * The sequence with its muted videos as other programs know them: their sounds are off, clip by clip. The simple editor mutes the track of
 * their pictures, which would hide these elsewhere.
 */
export function withMutedPictures(sequence: Sequence): Sequence {
  if (!sequence.videoTracks.some(({ muted }) => muted)) return sequence;
  const isSilenced = soundsOfMutedPictures(sequence);
  return {
    ...sequence,
    videoTracks: sequence.videoTracks.map((track) => ({ ...track, muted: false })),
    audioTracks: sequence.audioTracks.map((track) => (
      { ...track, clips: track.clips.map((clip) => (isSilenced(clip) ? { ...clip, enabled: false } : clip)) }
    )),
  };
}
