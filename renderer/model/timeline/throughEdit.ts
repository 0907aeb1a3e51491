import type { Clip } from '../../../src/core/model/clip';
import { curveOf } from '../time/curve';
import { SLACK } from '../time/moment';
import { clipEnd } from './lookup';
import { multicamAngleAt } from './multicamAngles';

/** Whether nothing changes at the cut between two clips: the second goes on in the source where the first one stops, with the same camera. */
export function isThroughEdit(first: Clip, second: Clip): boolean {
  const cut = second.start;
  return clipEnd(first) === cut && first.itemId !== undefined && first.itemId === second.itemId
    && first.speed.rate === second.speed.rate && first.speed.reverse === second.speed.reverse && !first.frameHold && !second.frameHold
    && multicamAngleAt(first, cut - 1) === multicamAngleAt(second, cut)
    && Math.abs(curveOf(first).at(cut) - curveOf(second).at(cut)) < SLACK;
}
