import type { PointerEvent } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import { keyTimeAt } from '../../../../model/attributes/writeParam';
import { useDrag } from '../../../../ui';
import { useTaken } from '../../../controls';
import type { ProjectEdit } from '../../../core/store/edits';
import { mutate, previewEdit } from '../../../core/store/edits';
import { isDrag } from '../drags/useClipDrag';
import type { Point } from '../scene';
import { Lanes, presentScene } from '../scene';
import type { Thing } from '../things';
import type { KeyPoint } from './edits';
import { addKey, moveKey, placeOfLane, removeKey } from './edits';
import type { KeyLane } from './lanes';
import { boxOfLane, valueAt } from './lanes';

/** The time and the value under a point of the page, as near as the lane has them. */
function pointOnLane(lane: KeyLane, lanes: Lanes, point: Point): KeyPoint | undefined {
  const scene = presentScene();
  const row = scene?.rows.find(({ track }) => track.id === lane.track.id);
  if (!scene || !row || row.kind === 'caption') return undefined;
  const { left, top, width, height } = boxOfLane(scene.view, row, lane);
  const { x, y } = lanes.place(point);
  const frame = Math.max(0, Math.round((x - left) / Math.max(1, width) * lane.duration));
  const time = lane.clip ? keyTimeAt({ effectId: lane.view }, { keyframes: lane.keys }, Math.min(lane.duration - 1, frame)) : frame;
  return { time, value: valueAt(lane.view, (y - top) / Math.max(1, height)) };
}

/** Names the steps by what they change: a clip or a track. */
const labels = ({ clip }: KeyLane) => (clip
  ? { add: t('Add Keyframe'), move: t('Move Keyframe'), remove: t('Remove Keyframe') }
  : { add: t('Add Track Keyframe'), move: t('Move Track Keyframe'), remove: t('Remove Track Keyframe') });

/** Lets keyframes be added, moved and removed on the lanes. One that is moved shows in the monitors meanwhile. */
export function useKeyframes() {
  const follow = useDrag();
  const remove = (lane: KeyLane, time: number) => mutate(labels(lane).remove, (_, sequence) => removeKey(sequence, placeOfLane(lane), time));
  const [, take] = useTaken<{ lane: KeyLane; time: number }>(({ lane, time }) => { remove(lane, time); });
  return (event: PointerEvent<HTMLElement>, thing: Extract<Thing, { kind: 'keyframe' | 'key-lane' }>) => {
    const { lane } = thing;
    const place = placeOfLane(lane);
    const lanes = new Lanes(event.currentTarget);
    let time: number;
    let isNew = false;
    if (thing.kind === 'key-lane') {
      const point = pointOnLane(lane, lanes, { x: event.clientX, y: event.clientY });
      if (!point) return;
      isNew = mutate(labels(lane).add, (_, sequence) => addKey(sequence, place, point));
      // This press goes on to drag the new keyframe.
      ({ time } = point);
    } else {
      ({ time } = thing.key);
      if (event.altKey) {
        remove(lane, time);
        return;
      }
    }
    take({ lane, time });
    let isMoving = false;
    const moveTo = (point: KeyPoint): ProjectEdit => (_, sequence) => moveKey(sequence, place, time, point);
    follow(event, {
      onMove(movement) {
        isMoving ||= isDrag(movement);
        const point = isMoving && pointOnLane(lane, lanes, movement);
        if (isMoving) previewEdit(point ? moveTo(point) : null);
      },
      onEnd(movement) {
        previewEdit(null);
        const point = movement && isMoving && pointOnLane(lane, lanes, movement);
        if (point && mutate(labels(lane)[isNew ? 'add' : 'move'], moveTo(point), { goesOn: isNew })) take({ lane, time: point.time });
      },
    });
  };
}
