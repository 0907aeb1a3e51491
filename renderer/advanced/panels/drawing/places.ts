import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { actsOnSource } from '../../../model/effects/stages';
import { frameUnder } from '../../../model/frameGraph/layout';
import type { Placement } from '../../../model/frameGraph/placement';
import { placeInFrame, placeInPicture } from '../../../model/frameGraph/placement';
import type { Point } from '../../media/tracking/follow';
import { lying } from '../../media/tracking/follow';

/** How places on something that lies in the frame are seen in it. All are fractions from the top left. */
export interface Lying {
  toFrame: (place: Point) => Point;
  fromFrame: (place: Point) => Point;
}

interface Shown {
  project: Project;
  sequence: Sequence;
  clip: Clip;
}

const inFrame = (placement: Placement): Lying =>
  ({ toFrame: (place) => placeInFrame(placement, place), fromFrame: (place) => placeInPicture(placement, place) });

/** Of a clip's picture, at a time from its start. */
export const pictureLying = (shown: Shown, time: number): Lying => inFrame(lying(shown, time));

/** Of an effect's masks: what acts after the effect moves them along. */
export const masksLying = (shown: Shown, effect: EffectInstance, time: number): Lying =>
  // An effect on the source itself has its masks there, too.
  (actsOnSource(effect) ? pictureLying(shown, time) : inFrame(frameUnder(shown, effect, time)));

/** How far a movement in the frame goes there. */
export function movedBy({ fromFrame }: Lying, [dx, dy]: Point): Point {
  const [from, to] = [fromFrame([0, 0]), fromFrame([dx, dy])];
  return [to[0] - from[0], to[1] - from[1]];
}
