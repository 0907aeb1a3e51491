import { countUpTo } from '../../../../src/core/model/bisect';
import type { Track } from '../../../../src/core/model/sequence';
import type { Transition, TransitionAlignment } from '../../../../src/core/model/transitions';
import { clipEnd } from '../../../model/timeline/lookup';
import { createTransition, transitionStart } from '../../../model/timeline/transitions';

const ALIGNMENTS: readonly TransitionAlignment[] = ['center-at-cut', 'start-at-cut', 'end-at-cut'];

/** Where a transition from elsewhere lies, in frames of the sequence. */
export interface JointSpan {
  start: number;
  end: number;
  cutAt: number;
}

/** A transition between the clips of a track, which lie in a row: a dissolve unless told otherwise. Nothing where no clip meets the cut. */
export function jointOf(
  { id, kind, clips }: Track, { start, end, cutAt }: JointSpan, effect?: Pick<Transition, 'effectId' | 'params'>,
): Transition | undefined {
  const outgoing = clips[countUpTo(clips, cutAt - 1, (clip) => clip.start) - 1];
  const incoming = clips[countUpTo(clips, cutAt, (clip) => clip.start) - 1];
  const isJoined = [outgoing && clipEnd(outgoing) === cutAt, incoming?.start === cutAt];
  if (end <= start || !isJoined.includes(true)) return undefined;
  const duration = end - start;
  return createTransition({
    effectId: kind === 'audio' ? 'constant-power' : 'cross-dissolve',
    trackId: id,
    kind,
    start,
    duration,
    alignment: ALIGNMENTS.find((alignment) => transitionStart(cutAt, duration, alignment) === start) ?? 'custom',
    side: isJoined[0] && isJoined[1] ? 'both' : isJoined[0] ? 'outgoing' : 'incoming',
    cutAt,
    ...effect,
  });
}
