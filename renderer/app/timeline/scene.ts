import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { seqOf } from '../../model/simple/lanes';
import { SNAP_PIXELS } from '../../model/timeline/snap';
import { simpleStore } from '../store/simpleStore';
import type { LaneView } from './lanes';
import { lanesHeight, lanesOf } from './lanes';
import type { Magnet } from './snapping';
import { LANE_HEAD_WIDTH } from './zoom';

export const RULER_HEIGHT = 24;
/** What stands still while the lanes scroll, in pixels. */
export const STILL = { x: LANE_HEAD_WIDTH, y: RULER_HEIGHT };
/** Pixels of the tools above the ruler, and of the scrollbar below the lanes. */
const TOOLS_AND_SCROLLBAR = 50;

/** The height of the whole timeline with all its lanes in sight. Pixels. */
export const panelHeight = (sequence: Sequence): number => TOOLS_AND_SCROLLBAR + RULER_HEIGHT + lanesHeight(lanesOf(sequence));

/** The film and how it lies on the screen, at the moment of a press, a drag or a drop. */
export interface Scene {
  project: Project;
  magnet: Magnet;
  lanes: readonly LaneView[];
  /** Pixels a frame. */
  perFrame: number;
}

export function presentScene(): Scene | undefined {
  const { project, playhead, snap, zoom } = simpleStore.get();
  if (!project) return undefined;
  const sequence = seqOf(project);
  const { num, den } = sequence.settings.timebase;
  const perFrame = zoom * den / num;
  const magnet = { sequence, playhead, reach: snap ? SNAP_PIXELS / perFrame : 0 };
  return { project, magnet, lanes: lanesOf(sequence), perFrame };
}

/** Pixels of the window. */
export interface Point {
  x: number;
  y: number;
}

export interface Place {
  frame: number;
  /** Nothing beside the lanes, and over their names. */
  lane?: LaneView;
}

/** What is under a point of the timeline's scroll area. */
export function placeAt({ lanes, perFrame }: Scene, area: HTMLElement, { x, y }: Point): Place {
  const { left, top } = area.getBoundingClientRect();
  const across = x - left - LANE_HEAD_WIDTH;
  const down = y - top - RULER_HEIGHT;
  const isOnLanes = across >= 0 && x < left + area.clientWidth && down >= 0 && y < top + area.clientHeight;
  const height = down + area.scrollTop;
  return {
    frame: Math.max(0, Math.round((across + area.scrollLeft) / perFrame)),
    lane: isOnLanes ? lanes.find((lane) => height >= lane.top && height < lane.top + lane.height) : undefined,
  };
}
