import type { PointerEvent } from 'react';
import type { Project } from '../../../../../src/core/model/project';
import { expandSelection } from '../../../../model/timeline/links';
import { asWholeStep } from '../../../../model/timeline/plainTracks';
import { snapPoint } from '../../../../model/timeline/snap';
import type { Movement } from '../../../../ui';
import { EdgeScroll, useDrag } from '../../../../ui';
import { editOrTell } from '../../../core/commands/editSequence';
import { getState } from '../../../core/store/store';
import { RULER_HEIGHT, snapReach, TRACK_HEADER_WIDTH } from '../geometry';
import type { Scene } from '../scene';
import { Lanes, presentScene } from '../scene';
import type { Carried } from '../stage';
import { stage } from '../stage';
import type { ClipThing } from '../things';
import { showSnap } from '../view';
import type { Pull } from './clipPlans';
import { planMove, tracksTo } from './clipPlans';
import type { Plan } from './plan';
import { preview } from './plan';
import { showCut } from './showCut';

/** Pixels that the pointer travels before a press becomes a drag. */
const THRESHOLD = 3;
export const STILL = { x: TRACK_HEADER_WIDTH, y: RULER_HEIGHT };

export const isDrag = ({ dx, dy }: Movement): boolean => Math.max(Math.abs(dx), Math.abs(dy)) >= THRESHOLD;

export interface ClipDrag {
  /** What the hand does now. Nothing when that isn't there any more. */
  read(scene: Scene, lanes: Lanes, movement: Movement): Plan | undefined;
  /** Given, clips follow the hand. */
  carries?: Pick<Carried, 'ids' | 'kind'>;
  /** After a press without a movement. */
  onClick?(): void;
}

/** Follows a hand that edits clips: shows what would come of it, and changes the project once, when it lets go. */
export function useClipDrag() {
  const follow = useDrag();
  return (event: PointerEvent<HTMLElement>, { read, carries, onClick }: ClipDrag) => {
    const lanes = new Lanes(event.currentTarget);
    let last: Movement | undefined;
    let shown: { on: Project; key: string; placed: readonly string[]; moved?: number } | undefined;
    /** Clips land on tracks only; ends that are pulled go on beside them. */
    const isAway = (movement: Movement) => carries !== undefined && lanes.isOutside(movement);

    const draw = () => {
      const scene = last && presentScene();
      if (!scene) return;
      const isRefused = isAway(last!);
      const plan = isRefused ? undefined : read(scene, lanes, last!);
      const { project } = getState();
      if (!plan) {
        shown = undefined;
        stage.set({ drag: null });
        showCut();
      } else if (shown?.key !== plan.key || shown.on !== project) {
        const { view, placed } = preview(scene, plan);
        const seen = plan.seen?.(view.sequence);
        shown = { on: project, key: plan.key, placed, moved: seen?.moved };
        stage.set({ drag: view });
        showCut(view.sequence, seen);
      }
      const isThere = plan?.way === undefined || plan.way === shown?.moved;
      showSnap((isThere ? plan?.snapped : undefined) ?? null);
      if (carries) stage.set({ carried: { ...carries, x: last!.dx, y: last!.dy, isRefused: isRefused || shown?.placed.length === 0 } });
    };

    const edge = new EdgeScroll(lanes.scrolled, STILL, draw);
    follow(event, {
      onMove(movement) {
        if (!last && !isDrag(movement)) return;
        last = movement;
        edge.follow(movement, carries !== undefined);
        draw();
      },
      onEnd(movement) {
        edge.stop();
        const isClick = movement && !last && !isDrag(movement);
        // Read while the page is as it was drawn: a change of it would have to be laid out for that.
        const scene = movement && !isClick ? presentScene() : undefined;
        const plan = scene && !isAway(movement!) && read(scene, lanes, movement!);
        stage.set({ drag: null, carried: null });
        showSnap(null);
        showCut();
        if (isClick) onClick?.();
        if (plan) editOrTell(plan.label, asWholeStep(plan.edit));
      },
    });
  };
}

/** Drags by which a clip's ends, its source or its speed follow the hand along the film. Edges snap as clips do that are moved. */
export function dragAlong({ plan, edge }: Pull, pressedAt: number): ClipDrag {
  return {
    read({ sequence, view }, lanes, { x }) {
      const frames = lanes.framesTo(x) - pressedAt;
      if (frames === 0) return undefined;
      const snapped = edge && snapPoint(sequence, edge.frame + frames, snapReach(view), { ignoreClipIds: edge.along, attracts: (frame) => frame !== edge.frame });
      if (snapped === undefined) return plan(frames);
      const way = snapped - edge!.frame;
      return { ...plan(way), snapped, way };
    },
  };
}

/** Drags clips to another place, and to the track of their kind that is under the pointer. `isAlone`: clips linked to them stay. */
export function dragClips({ track }: ClipThing, clipIds: readonly string[], isAlone: boolean, pressedAt: number, onClick: () => void): ClipDrag | undefined {
  const scene = presentScene();
  if (!scene) return undefined;
  const lifts = new Set(expandSelection(scene.sequence, clipIds, !isAlone && scene.sequence.linkedSelection));
  return {
    carries: { ids: lifts, kind: track.kind },
    onClick,
    read({ rows, view, sequence }, lanes, { x, y, ctrlKey }) {
      const deltaFrames = lanes.frame(x) - pressedAt;
      const deltaTracks = tracksTo(rows, track, lanes.place({ x, y }).y);
      if (deltaFrames === 0 && deltaTracks === 0) return undefined;
      return planMove(sequence, {
        clipIds, isAlone, lifts, deltaFrames, deltaTracks, isRearranging: ctrlKey, snapThreshold: snapReach(view),
      });
    },
  };
}
