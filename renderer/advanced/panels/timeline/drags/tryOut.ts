import type { Clip } from '../../../../../src/core/model/clip';
import type { Project } from '../../../../../src/core/model/project';
import type { Sequence, Track } from '../../../../../src/core/model/sequence';
import type { Transition } from '../../../../../src/core/model/transitions';
import type { EditContext } from '../../../../model/timeline/edit';
import { copyTrack } from '../../../../model/timeline/plainTracks';

const CLIP_FIELDS = ['id', 'start', 'duration', 'inPoint', 'inFraction', 'speed', 'effects'] as const satisfies readonly (keyof Clip)[];
const TRANSITION_FIELDS = ['id', 'start', 'duration'] as const satisfies readonly (keyof Transition)[];

const isSame = <T>(fields: readonly (keyof T)[], was: readonly T[], is: readonly T[]): boolean =>
  was.length === is.length && is.every((item, at) => fields.every((field) => item[field] === was[at]![field]));

/** The track as it was, if the edit left it alone. */
const kept = (was: Track, is: Track): Track =>
  (isSame<Clip>(CLIP_FIELDS, was.clips, is.clips) && isSame<Transition>(TRANSITION_FIELDS, was.transitions, is.transitions) ? was : is);

/**
 * The sequence as an edit of its clips would leave it, and what the edit answers. It runs on plain copies: a step of the
 * project takes several times as long, and a hand that drags tries many.
 */
export function tryOut<Result>(project: Project, sequence: Sequence, edit: (context: EditContext) => Result): { after: Sequence; result: Result } {
  const [videoTracks, audioTracks] = [sequence.videoTracks.map(copyTrack), sequence.audioTracks.map(copyTrack)];
  const after: Sequence = { ...sequence, videoTracks, audioTracks };
  const result = edit({ project, sequence: after });
  return {
    result,
    after: {
      ...after,
      videoTracks: after.videoTracks.map((track, at) => (sequence.videoTracks[at] ? kept(sequence.videoTracks[at], track) : track)),
      audioTracks: after.audioTracks.map((track, at) => kept(sequence.audioTracks[at]!, track)),
    },
  };
}
