import type { Clip } from '../../../../../src/core/model/clip';
import type { Project } from '../../../../../src/core/model/project';
import type { Sequence, Track } from '../../../../../src/core/model/sequence';
import type { Transition } from '../../../../../src/core/model/transitions';
import type { EditContext } from '../../../../model/timeline/edit';
import { copyTrack } from '../../../../model/timeline/plainTracks';

// Field by field in words: by names in a list, thousands of clips take milliseconds.
const isSameClip = (was: Clip, is: Clip): boolean => was.id === is.id && was.start === is.start && was.duration === is.duration
  && was.inPoint === is.inPoint && was.inFraction === is.inFraction && was.speed === is.speed && was.effects === is.effects && was.multicam === is.multicam;
const isSameTransition = (was: Transition, is: Transition): boolean => was.id === is.id && was.start === is.start && was.duration === is.duration;

const areSame = <Item>(was: readonly Item[], is: readonly Item[], isSame: (was: Item, is: Item) => boolean): boolean =>
  was.length === is.length && is.every((item, at) => isSame(was[at]!, item));

/** The track as it was, if the edit left it alone. A new one was nothing. */
const kept = (was: Track | undefined, is: Track): Track =>
  (was && areSame(was.clips, is.clips, isSameClip) && areSame(was.transitions, is.transitions, isSameTransition) ? was : is);

/**
 * The sequence as an edit of its clips would leave it, and what the edit answers. It runs on plain copies: a step of the
 * project takes several times as long, and a hand that drags tries many.
 */
export function tryOut<Result>(project: Project, sequence: Sequence, edit: (context: EditContext) => Result): { after: Sequence; result: Result } {
  const [videoTracks, audioTracks] = [sequence.videoTracks.map(copyTrack), sequence.audioTracks.map(copyTrack)];
  const after: Sequence = { ...sequence, videoTracks, audioTracks };
  const result = edit({ project, sequence: after, isTrial: true });
  return {
    result,
    after: {
      ...after,
      videoTracks: after.videoTracks.map((track, at) => kept(sequence.videoTracks[at], track)),
      audioTracks: after.audioTracks.map((track, at) => kept(sequence.audioTracks[at], track)),
    },
  };
}
