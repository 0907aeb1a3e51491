import type { Clip } from '../../../../src/core/model/clip';
import type { Track } from '../../../../src/core/model/sequence';

/** The clips of a track for formats without a switch for all of them: those of a hidden or muted track are off one by one. */
export const switchedClips = ({ clips, hidden, muted }: Track): readonly Clip[] =>
  (hidden || muted ? clips.map((clip) => ({ ...clip, enabled: false })) : clips);

/** A track for formats that know no clips that are off. */
export const withoutDisabled = (track: Track): Track => ({ ...track, clips: switchedClips(track).filter(({ enabled }) => enabled) });
