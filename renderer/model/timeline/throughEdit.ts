import type { Clip } from '../../../src/core/model/clip';
import { momentOf, SLACK } from '../time/moment';
import { sourceMoment } from '../time/sourceMoment';
import { clipEnd } from './lookup';
import { multicamAngleAt } from './multicamAngles';

/** Whether nothing changes at the cut between two clips: the second goes on in the source where the first one stops, with the same camera. */
export function isThroughEdit(first: Clip, second: Clip): boolean {
  const cut = momentOf(second.start);
  return clipEnd(first) === second.start && first.itemId !== undefined && first.itemId === second.itemId
    && first.speed.rate === second.speed.rate && first.speed.reverse === second.speed.reverse && !first.frameHold && !second.frameHold
    && multicamAngleAt(first, second.start - 1) === multicamAngleAt(second, second.start)
    && Math.abs(sourceMoment(first, cut).at - sourceMoment(second, cut).at) < SLACK;
}
